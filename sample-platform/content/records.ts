import { COURSE_FRAMEWORK, frameworks } from '../data/frameworks';
import { channelOf, CUSTODIAN, organisations } from '../data/organisations';
import type { Json } from '../http';
import { collections, lessons, lessonsOf, type Audience, type Collection, type Lesson, type Unit } from './library';
import { bookCover, courseCover, lessonPicture } from './pictures';
import { filesOf, KINDS, printOf, questionsFor, YOUTUBE } from './payloads';

const COLLECTION = 'application/vnd.drovan.content-collection';
const DAY = 24 * 60 * 60 * 1000;
const FIRST_DAY = Date.parse('2024-04-01T06:00:00Z');

/** The metadata of everything that there is to learn, by identifier, without the addresses of its files. */
export const records = new Map<string, Json>();
/** The pictures of lessons, textbooks and courses, by their identifier. */
export const pictures = new Map<string, string>();

/** Who has made the lessons and books, in turn. */
const PEOPLE = ['Anita Rao', 'Imran Siddiqui', 'Kavita Deshmukh', 'Suresh Pillai', 'Nasreen Akhtar', 'Harpreet Gill'];
const WITHOUT_PICTURE = ['letter'];
const LICENCE = {
  name: 'CC BY 4.0',
  url: 'https://creativecommons.org/licenses/by/4.0/',
  description: 'You may copy, share and change this if you name its authors.',
};

function common(id: string, title: string, { framework, medium, schoolClass, subject }: Audience): Json {
  const record = frameworks.find((each) => each['identifier'] === framework)!;
  const namesOf = (category: string, code?: string): string[] => {
    const terms = (record['categories'] as Json[]).find((each) => each['code'] === category)?.['terms'] as
      Json[] | undefined;
    return (terms ?? []).filter((term) => !code || term['code'] === code).map((term) => term['name']);
  };
  const channel = channelOf(framework);
  const organisation = organisations.find((each) => each['id'] === channel)!['orgName'];
  const position = records.size;
  const day = new Date(FIRST_DAY + position * DAY).toISOString();
  const author = PEOPLE[position % PEOPLE.length];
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
    subject: namesOf('subject', subject),
    language: namesOf('medium', medium),
    channel,
    // What belongs to no state is for all of them.
    createdFor: channel === CUSTODIAN ? organisations.map((each) => each['id']) : [channel, CUSTODIAN],
    organisation: [organisation],
    orgDetails: { orgName: organisation, email: `${channel}@example.org` },
    owner: organisation,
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
  const files = filesOf(lesson);
  if (!WITHOUT_PICTURE.includes(id)) pictures.set(id, lessonPicture(lesson));
  records.set(id, {
    ...common(id, title, lesson),
    description: text,
    mimeType,
    contentType,
    resourceType,
    keywords: [...new Set(title.toLowerCase().split(/[^\p{L}\p{M}\p{N}]+/u))].filter((word) => word.length > 3),
    ...(isUnlisted && { status: 'Unlisted' }),
    ...(kind === 'quiz' && { totalQuestions: questionsFor(lesson).length }),
    contentDisposition: kind === 'youtube' ? 'online' : 'inline',
    contentEncoding: file || kind === 'youtube' ? 'identity' : 'gzip',
    size: Object.values(files).reduce((sum, bytes) => sum + bytes.length, 0),
  });
}

function addCollection(collection: Collection): void {
  const { id, title, code, course, units } = collection;
  const leaves = lessonsOf(collection);
  const shared = common(id, title, collection);
  pictures.set(id, course ? courseCover(collection) : bookCover(collection));
  records.set(id, {
    ...shared,
    description: course
      ? `A course for teachers: ${units.map((unit) => unit.title).join(', ')}.`
      : `${shared['board']}, ${shared['gradeLevel']}`,
    mimeType: COLLECTION,
    contentType: course ? 'Course' : 'TextBook',
    resourceType: course ? 'Course' : 'Book',
    ...(course && { topic: [course.topic], purpose: [course.purpose], audience: ['instructor', 'learner'] }),
    ...(code && { zorvcodes: [code] }),
    children: units.map((unit, i) => childOf(unit.id, unit.title, i)),
    childNodes: [...units.map((unit) => unit.id), ...leaves.map((lesson) => lesson.id)],
    leafNodes: leaves.map((lesson) => lesson.id),
    leafNodesCount: leaves.length,
    size: leaves.reduce((sum, lesson) => sum + records.get(lesson.id)!['size'], 0),
  });
  units.forEach((unit, i) => addUnit(unit, i, collection, shared));
}

function addUnit(
  { id, title, code, lessons: leaves }: Unit,
  i: number,
  { id: parent, course }: Collection,
  shared: Json,
): void {
  records.set(id, {
    ...shared,
    identifier: id,
    name: title,
    description: title,
    visibility: 'Parent',
    mimeType: COLLECTION,
    contentType: course ? 'CourseUnit' : 'TextBookUnit',
    ...(code && { zorvcodes: [code] }),
    parent,
    index: i + 1,
    children: leaves.map((lesson, k) => childOf(lesson.id, lesson.title, k)),
    childNodes: leaves.map((lesson) => lesson.id),
    leafNodesCount: leaves.length,
  });
}

const childOf = (identifier: string, name: string, i: number): Json => ({
  identifier,
  name,
  index: i + 1,
  objectType: 'Content',
  relation: 'hasSequenceMember',
});

lessons.forEach(addLesson);
collections.forEach(addCollection);

/** The record with the addresses of its files. `origin`: the address of this server. */
export function published(record: Json, origin: string): Json {
  const id = record['identifier'] as string;
  const packageOf = (variant = '') => `${origin}/packages/${id}/${record['pkgVersion']}/${id}${variant}.vkar`;
  const appIcon = pictures.has(id) ? { appIcon: `${origin}/pictures/${id}.svg` } : {};
  const lesson = lessons.get(id);
  if (lesson) {
    return { ...record, ...appIcon, downloadUrl: packageOf(), ...addresses(lesson, `${origin}/content-files/${id}`) };
  }
  if (record['visibility'] === 'Parent') return record;
  const outline = { vkarUrl: packageOf('-outline') };
  const variants = record['contentType'] === 'Course' ? { online: outline, spine: outline } : { spine: outline };
  return { ...record, ...appIcon, downloadUrl: packageOf(), variants };
}

/** Where the files of a lesson lie for those who don't download it. */
function addresses({ id, kind }: Lesson, folder: string): Json {
  const { file } = KINDS[kind];
  const artifactUrl = kind === 'youtube' ? YOUTUBE : file ? `${folder}/${id}.${file}` : `${folder}/${id}.zip`;
  switch (kind) {
    case 'mp4':
      return { artifactUrl, previewUrl: artifactUrl, streamingUrl: `${folder}/${id}.m3u8` };
    // No playlist can name it: it has to be downloaded.
    case 'webm':
      return { artifactUrl, previewUrl: artifactUrl };
    case 'pdf':
    case 'epub':
    case 'youtube':
      return { artifactUrl, previewUrl: artifactUrl, streamingUrl: artifactUrl };
    default:
      return {
        artifactUrl,
        previewUrl: folder,
        streamingUrl: folder,
        ...(printOf({ id, kind }) && { itemSetPreviewUrl: `${folder}/print.pdf` }),
      };
  }
}
