import { BOOKS } from '../data/books';
import { BATCHES, COURSES, ENROLMENTS } from '../data/courses';
import { rows } from '../data/names';

/** How a lesson is told: see KINDS in payloads.ts. */
export type Kind = 'pdf' | 'epub' | 'mp4' | 'webm' | 'youtube' | 'web' | 'h5p' | 'play' | 'quiz';

/** For whom something is made: the codes of terms of its framework. */
export interface Audience {
  framework: string;
  medium: string;
  schoolClass: string;
  subject: string;
}

export interface Lesson extends Audience {
  id: string;
  kind: Kind;
  title: string;
  text: string;
  question: string;
  /** The first one is right. */
  answers: string[];
  /** Found by its link only. */
  isUnlisted: boolean;
}

export interface Unit {
  id: string;
  title: string;
  /** The code printed at the head of the chapter; courses have none. */
  code?: string;
  lessons: Lesson[];
}

/** A textbook or a course. */
export interface Collection extends Audience {
  id: string;
  title: string;
  code?: string;
  course?: { topic: string; purpose: string };
  units: Unit[];
}

export interface Batch {
  id: string;
  courseId: string;
  name: string;
  /** Days from today. */
  start: number;
  end: number;
  enrolmentEnd: number;
  enrolmentType: string;
  hasCertificate: boolean;
}

export const lessons = new Map<string, Lesson>();
export const collections = new Map<string, Collection>();

const cells = (line: string) => line.split('|').map((cell) => cell.trim());

/** Reads an outline, as described in data/books.ts. */
function read(outline: string, isCourse: boolean): void {
  let collection!: Collection;
  for (const line of outline.split('\n').filter(Boolean)) {
    const content = line.slice(3);
    if (line.startsWith('== ')) collection = addCollection(cells(content), isCourse);
    else if (line.startsWith('-- ')) addUnit(content.trim(), collection);
    else if (line.startsWith('>> ')) collection.units.at(-1)!.lessons.push(lessons.get(content.trim())!);
    else if (line.startsWith('?? ')) addLesson(cells(content), collection, true);
    else collection.units.at(-1)!.lessons.push(addLesson(cells(line), collection, false));
  }
}

function addCollection(
  [id, title, framework, medium, schoolClass, subject, ...rest]: string[],
  isCourse: boolean,
): Collection {
  const extra = isCourse ? { course: { topic: rest[0], purpose: rest[1] } } : { code: `${rest[0]}00` };
  const collection = { id, title, framework, medium, schoolClass, subject, ...extra, units: [] };
  collections.set(id, collection);
  return collection;
}

function addUnit(title: string, { id, code, units }: Collection): void {
  const number = units.length + 1;
  units.push({
    id: `${id}-${number}`,
    title,
    code: code && code.slice(0, 4) + String(number).padStart(2, '0'),
    lessons: [],
  });
}

function addLesson(
  line: string[],
  { framework, medium, schoolClass, subject }: Collection,
  isUnlisted: boolean,
): Lesson {
  const [id, kind, title, text, question, answers] = line;
  const lesson: Lesson = {
    ...{ id, kind: kind as Kind, title, text, question, isUnlisted },
    answers: answers.split(';').map((answer) => answer.trim()),
    ...{ framework, medium, schoolClass, subject },
  };
  lessons.set(id, lesson);
  return lesson;
}

read(BOOKS, false);
read(COURSES, true);

export const batches: Batch[] = rows(BATCHES).map(
  ([id, courseId, name, start, end, enrolmentEnd, enrolmentType, certificate]) => ({
    id,
    courseId,
    name,
    start: Number(start),
    end: Number(end),
    enrolmentEnd: Number(enrolmentEnd),
    enrolmentType,
    hasCertificate: certificate === 'yes',
  }),
);

export const enrolments = rows(ENROLMENTS).map(([userName, batchId, done]) => ({
  userName,
  batchId,
  done: Number(done),
}));

/** The lessons of a collection, each once, in the order of its chapters. */
export const lessonsOf = (collection: Collection): Lesson[] => [
  ...new Set(collection.units.flatMap((unit) => unit.lessons)),
];
