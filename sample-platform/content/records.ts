/*
 * Builds the catalogue in memory while the module loads: first a record and picture for each
 * lesson, then those of the collections with their units. Collections are recorded in two
 * editions, the first in records and the second in revised, and recordIn chooses between them.
 * Records hold no addresses of files; published adds those for a given server. Loading also brings
 * the files of the lessons into the cache of payloads.ts, because their sizes are counted.
 */
import { codesLinkedTo } from '../data/codes';
import { COURSE_DETAILS, SUBTOPICS } from '../data/courses';
import { COURSE_FRAMEWORK, frameworks } from '../data/frameworks';
import { rows } from '../data/names';
import { channelOf, CUSTODIAN, organisations } from '../data/organisations';
import { CONTRIBUTIONS, STATE_TEACHER } from '../data/staff';
import { REFERENCE_BOOK, TRAITS } from '../data/water-book';
import type { Json } from '../http';
import {
  collections,
  editionOf,
  isUnit,
  lessons,
  lessonsOf,
  unitsOf,
  type Audience,
  type Collection,
  type Lesson,
  type Unit,
} from './library';
import { WRITTEN_LESSONS } from './lessons';
import { bookCover, courseCover, lessonPicture } from './pictures';
import { filesOf, KINDS, printOf, questionsFor, linkOf } from './payloads';

const COLLECTION = 'application/vnd.drovan.content-collection';
const DAY = 24 * 60 * 60 * 1000;
/**
 * Dates and version keys are counted from here: the record at position 3 is dated three days
 * later, 4 April 2024 at 06:00 UTC.
 */
const FIRST_DAY = Date.parse('2024-04-01T06:00:00Z');

/** The metadata of everything that there is to learn, by identifier, without the addresses of its files. */
export const records = new Map<string, Json>();
/** The records of collections and units from version 2 of their collection on. */
const revised = new Map<string, Json>();
/** The collection of each unit. */
const owners = new Map<string, string>();
/** The pictures of lessons, textbooks and courses, by their identifier. */
export const pictures = new Map<string, string>();

/** Who has made the lessons and books, in turn. */
const PEOPLE = ['Anita Rao', 'Imran Siddiqui', 'Kavita Deshmukh', 'Suresh Pillai', 'Nasreen Akhtar', 'Harpreet Gill'];
/**
 * These ids get no entry in pictures, and so neither an icon address nor a cover in a package.
 */
const WITHOUT_PICTURE = ['letter'];
const LICENCE = {
  name: 'CC BY 4.0',
  url: 'https://creativecommons.org/licenses/by/4.0/',
  description: 'You may copy, share and change this if you name its authors.',
};

/**
 * Makes the fields that lessons and collections have in common. The framework has to be known and
 * its channel has to belong to an organisation, as neither lookup is checked.
 */
function common(id: string, title: string, { framework, medium, schoolClass, subject }: Audience): Json {
  const record = frameworks.find((each) => each['identifier'] === framework)!;
  // Without a code it gives the names of all terms in the category, with one only those that
  // match. A category the framework lacks gives an empty list.
  const namesOf = (category: string, code?: string): string[] => {
    const terms = (record['categories'] as Json[]).find((each) => each['code'] === category)?.['terms'] as
      Json[] | undefined;
    return (terms ?? []).filter((term) => !code || term['code'] === code).map((term) => term['name']);
  };
  const channel = channelOf(framework);
  const organisation = organisations.find((each) => each['id'] === channel)!['orgName'];
  // The number of records made so far drives the dates, authors and ratings, so a lesson put in
  // earlier shifts them for those after it. Position 5 gets 12 + 185 = 197 ratings with an average
  // of 3 + 15 / 10 = 4.5.
  const position = records.size;
  const day = new Date(FIRST_DAY + position * DAY).toISOString();
  const isContribution = CONTRIBUTIONS.includes(id);
  // Contributions name the state teacher; the others go round the list, so position 8 gets the
  // third name (8 % 6 = 2).
  const author = isContribution ? STATE_TEACHER.name : PEOPLE[position % PEOPLE.length];
  return {
    identifier: id,
    name: title,
    objectType: 'Content',
    status: 'Live',
    visibility: 'Default',
    framework,
    board: namesOf('board')[0],
    medium: namesOf('medium', medium),
    gradeLevel: namesOf('gradeLevel', schoolClass),
    subject: subject.split('+').flatMap((code) => namesOf('subject', code)),
    language: namesOf('medium', medium),
    channel,
    // What belongs to no state is for all of them.
    createdFor: channel === CUSTODIAN ? organisations.map((each) => each['id']) : [channel, CUSTODIAN],
    organisation: [organisation],
    orgDetails: { orgName: organisation, email: `${channel}@example.org` },
    owner: organisation,
    ...(isContribution && { createdBy: STATE_TEACHER.id }),
    creator: author,
    author,
    license: LICENCE.name,
    licenseDetails: LICENCE,
    copyright: organisation,
    copyrightYear: 2024,
    audience: [framework === COURSE_FRAMEWORK ? 'instructor' : 'learner'],
    compatibilityLevel: 1,
    pkgVersion: 1,
    versionKey: String(FIRST_DAY + position),
    createdOn: day,
    lastUpdatedOn: day,
    lastPublishedOn: day,
    me_totalRatingsCount: 12 + ((position * 37) % 200),
    me_averageRating: 3 + ((position * 7) % 20) / 10,
    os: ['All'],
  };
}

function addLesson(lesson: Lesson): void {
  const { id, title, text, kind, isUnlisted } = lesson;
  const { mimeType, contentType, resourceType, file } = KINDS[kind];
  // The size in the record is the sum of these bytes before any zipping.
  const files = filesOf(lesson);
  const isElsewhere = kind === 'youtube' || kind === 'link';
  if (!WITHOUT_PICTURE.includes(id)) pictures.set(id, lessonPicture(lesson));
  // Later spreads win: an unlisted lesson replaces the status Live, and the lesson's own fields
  // come last to override whatever was derived. Keywords are the distinct title words of more than
  // three characters, so "The Water Cycle" gives water and cycle.
  records.set(id, {
    ...common(id, title, lesson),
    description: text,
    mimeType,
    contentType,
    resourceType,
    keywords: [...new Set(title.toLowerCase().split(/[^\p{L}\p{M}\p{N}]+/u))].filter((word) => word.length > 3),
    ...codesOf(lesson),
    ...(isUnlisted && { status: 'Unlisted' }),
    ...(kind === 'quiz' && { totalQuestions: questionsFor(lesson).length }),
    attributions: ['Science Teachers of Amrapur', 'Open Pictures Project'],
    origin: `${id}-original`,
    originData: { name: title, author: PEOPLE[0], license: LICENCE.name, organisation: ['Teachers’ Resource Centre'] },
    contentDisposition: isElsewhere ? 'online' : 'inline',
    contentEncoding: file || isElsewhere ? 'identity' : 'gzip',
    size: Object.values(files).reduce((sum, bytes) => sum + bytes.length, 0),
    ...lesson.fields,
  });
}

function addCollection(collection: Collection): void {
  const { id, title, course } = collection;
  // Taken once, before any record of the collection is added, so both editions and their units
  // share dates, author and ratings.
  const shared = common(id, title, collection);
  pictures.set(id, course ? courseCover(collection) : bookCover(collection));
  for (const unit of unitsOf(collection)) owners.set(unit.id, id);
  // Only this edition makes records grow, by the collection and its units, which moves the
  // position of the next collection on by as many.
  for (const record of recordsOf(editionOf(collection, 1), shared)) records.set(record['identifier'], record);
  for (const record of recordsOf(editionOf(collection, 2), shared)) revised.set(record['identifier'], record);
}

/** The record of a collection, then those of its units. */
function recordsOf(collection: Collection, shared: Json): Json[] {
  const { id, course, children } = collection;
  const leaves = lessonsOf(collection);
  // The size adds up those of the lesson records, so the lessons have to be recorded already. A
  // course's details come late in order to override the fields before them.
  const root = {
    ...shared,
    ...holdings(collection),
    description: course
      ? `A course for teachers: ${children.map((unit) => unit.title).join(', ')}.`
      : `${shared['board']}, ${shared['gradeLevel']}`,
    contentType: course ? 'Course' : 'TextBook',
    resourceType: course ? 'Course' : 'Book',
    ...(course && {
      topic: [course.topic, ...subtopicsOf(id)],
      purpose: [course.purpose],
      audience: ['instructor', 'learner'],
      ...COURSE_DETAILS[id],
    }),
    leafNodes: leaves.map((lesson) => lesson.id),
    size: leaves.reduce((sum, lesson) => sum + records.get(lesson.id)!['size'], 0),
  };
  // Each parent contributes its direct units, so a nested unit names the unit above it, not the
  // collection. The index counts all children: a unit that follows two lessons gets 3.
  const units = [collection, ...unitsOf(collection)].flatMap((parent) =>
    parent.children.filter(isUnit).map((unit) => ({
      ...shared,
      ...holdings(unit),
      identifier: unit.id,
      name: unit.title,
      description: unit.title,
      visibility: 'Parent',
      contentType: course ? 'CourseUnit' : 'TextBookUnit',
      parent: parent.id,
      index: parent.children.indexOf(unit) + 1,
      ...TRAITS[unit.id]?.fields,
    })),
  );
  return [root, ...units];
}

/**
 * Splitting the list compares whole ids, so an id that is merely the beginning of another does not
 * match.
 */
const subtopicsOf = (id: string): string[] =>
  rows(SUBTOPICS).flatMap(([topic, courses]) => (courses.split(' ').includes(id) ? topic : []));

/** What the record of a collection or unit says of its contents. */
function holdings(unit: Unit): Json {
  const leaves = lessonsOf(unit);
  // The children are the direct members in their order; childNodes names the units from unitsOf
  // and then the lessons, without that nesting.
  return {
    mimeType: COLLECTION,
    ...codesOf(unit),
    children: unit.children.map((child, i) => childOf(child.id, child.title, i)),
    childNodes: [...unitsOf(unit), ...leaves].map(({ id }) => id),
    leafNodesCount: leaves.length,
  };
}

function codesOf({ id, code }: { id: string; code?: string }): Json {
  // A missing code becomes an empty list, which flattening removes together with the inner lists.
  const zorvcodes = [code ?? [], codesLinkedTo(id)].flat();
  // The empty object adds nothing when spread, so a record without codes lacks the field
  // altogether.
  return zorvcodes.length ? { zorvcodes } : {};
}

const childOf = (identifier: string, name: string, i: number): Json => ({
  identifier,
  name,
  index: i + 1,
  objectType: 'Content',
  relation: 'hasSequenceMember',
});

// Lessons must come first, because recordsOf reads their sizes from records and would throw on a
// missing one.
lessons.forEach(addLesson);
collections.forEach(addCollection);

/** Whose version decides on a record: for a unit that of its collection. */
export const ownerOf = (id: string): string => owners.get(id) ?? id;

/**
 * Versions above 1 share the second edition. Lessons are not in revised, so they fall back to
 * their one record in whatever version is asked for.
 */
export const recordIn = (version: number, id: string): Json | undefined =>
  (version > 1 ? revised.get(id) : undefined) ?? records.get(id);

/** The record with the addresses of its files. `origin`: the address of this server. */
export function published(record: Json, origin: string): Json {
  const id = record['identifier'] as string;
  // The version in the path is that of the record handed in: tides at version 2 has its outline at
  // /packages/tides/2/tides-outline.vkar.
  const packageOf = (variant = '') => `${origin}/packages/${id}/${record['pkgVersion']}/${id}${variant}.vkar`;
  const appIcon = pictures.has(id) ? { appIcon: `${origin}/pictures/${id}.svg` } : {};
  const lesson = lessons.get(id);
  if (lesson) {
    // The lesson's own fields are spread again at the end, as the addresses before them would
    // otherwise replace any they set.
    return {
      ...record,
      ...appIcon,
      downloadUrl: packageOf(),
      ...addresses(lesson, origin),
      ...lesson.fields,
    };
  }
  // Units have no package or picture address of their own and are returned as they are.
  if (record['visibility'] === 'Parent') return record;
  const outline = { vkarUrl: packageOf('-outline') };
  // Courses and the reference book offer the same outline under two names, other collections only
  // as spine.
  const variants =
    record['contentType'] === 'Course' || id === REFERENCE_BOOK
      ? { online: outline, spine: outline }
      : { spine: outline };
  return { ...record, ...appIcon, downloadUrl: packageOf(), variants };
}

/** Where the files of a lesson lie for those who don't download it. */
function addresses({ id, kind }: Lesson, origin: string): Json {
  const folder = `${origin}/content-files/${id}`;
  // Kinds without an ending are offered as a zip, under the same name that artifactOf gives in
  // packages.ts.
  const artifactUrl = linkOf(kind, origin) ?? `${folder}/${id}.${KINDS[kind].file ?? 'zip'}`;
  switch (kind) {
    case 'mp4':
      // A film is streamed from its playlist, while preview and download use the film itself.
      return { artifactUrl, previewUrl: artifactUrl, streamingUrl: `${folder}/${id}.m3u8` };
    // No player can stream it: it has to be downloaded.
    case 'webm':
    case 'doc':
      return { artifactUrl, previewUrl: artifactUrl };
    case 'pdf':
    case 'epub':
    case 'youtube':
    case 'link':
      return { artifactUrl, previewUrl: artifactUrl, streamingUrl: artifactUrl };
    case 'web':
    case 'h5p':
      // The zip is for downloading; the page opens from the folder with the files unpacked.
      return { artifactUrl, previewUrl: folder, streamingUrl: folder };
    default:
      // Reached by play and quiz. The playlist paths match those that writtenFiles makes. For
      // lessons without streamed films assetsMap is undefined, which JSON leaves out.
      return {
        artifactUrl,
        previewUrl: folder,
        streamingUrl: folder,
        assetsMap: WRITTEN_LESSONS[id]?.streamed?.map((film) => ({
          identifier: film,
          streamingUrl: `${folder}/assets/${film}.m3u8`,
        })),
        ...(printOf({ id, kind }) && { itemSetPreviewUrl: `${folder}/print.pdf` }),
      };
  }
}
