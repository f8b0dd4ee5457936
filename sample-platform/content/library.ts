import { BOOKS } from '../data/books';
import { BATCHES, COURSES, ENROLMENTS, LATER_EDITIONS, LONGER_COURSES } from '../data/courses';
import { LONG_BOOKS } from '../data/long-books';
import { rows } from '../data/names';
import { MORE_BOOKS, MORE_COURSES } from '../data/shelves';
import { TRAITS, WATER_BOOK, type Traits } from '../data/water-book';

/** How a lesson is told: see KINDS in payloads.ts. */
export type Kind = 'pdf' | 'epub' | 'mp4' | 'webm' | 'youtube' | 'web' | 'h5p' | 'play' | 'quiz' | 'link' | 'doc';

/** For whom something is made: the codes of terms of its framework. */
export interface Audience {
  framework: string;
  medium: string;
  schoolClass: string;
  subject: string;
}

export interface Question {
  id: string;
  question: string;
  /** The first one is right. */
  answers: string[];
}

export interface Lesson extends Audience, Question, Traits {
  kind: Kind;
  title: string;
  text: string;
  /** What it asks after its first question. */
  further: Question[];
  /** Found by its link only. */
  isUnlisted: boolean;
  /** Found by its identifier only. */
  isHidden: boolean;
}

export interface Unit {
  id: string;
  title: string;
  /** The code printed at the head of a chapter; courses and parts of chapters have none. */
  code?: string;
  children: (Unit | Lesson)[];
}

/** A textbook or a course. */
export interface Collection extends Audience, Unit {
  course?: { topic: string; purpose: string };
}

export interface Batch {
  id: string;
  courseId: string;
  name: string;
  /** Days from today. A batch without an end has `Infinity`. */
  start: number;
  end: number;
  enrolmentEnd: number;
  enrolmentType: string;
  hasCertificate: boolean;
  hasCreator: boolean;
  /** Takes no progress any more: most go on doing so after their end. */
  isClosed?: boolean;
}

export const lessons = new Map<string, Lesson>();
export const collections = new Map<string, Collection>();
/** The outlines that hold from version 2 on, where more has changed than lessons that come and go. */
const laterEditions = new Map<string, Collection>();

const cells = (line: string) => line.split('|').map((cell) => cell.trim());

export const isUnit = (node: Unit | Lesson): node is Unit => 'children' in node;

/** Reads an outline, as described in data/books.ts. */
function read(outline: string, isCourse: boolean, shelf = collections): void {
  let collection!: Collection;
  let lesson!: Lesson;
  /** The collection and the units in it that are being filled, the innermost last. */
  let open: Unit[] = [];
  for (const line of outline.split('\n').filter(Boolean)) {
    const [, sign = '', content] = /^(?:([-=>?~+]+) )?(.*)/.exec(line)!;
    if (sign === '==') open = [(collection = addCollection(cells(content), isCourse, shelf))];
    else if (sign.startsWith('--')) open = [...open.slice(0, sign.length - 1), addUnit(content, open[sign.length - 2])];
    else if (sign === '>>') open.at(-1)!.children.push(lessons.get(content)!);
    else if (sign === '+') lesson.further.push(questionOf(`${lesson.id}-${lesson.further.length + 2}`, cells(content)));
    else {
      lesson = addLesson(cells(content), collection, sign);
      if (!sign) open.at(-1)!.children.push(lesson);
    }
  }
}

function addCollection(
  [id, title, framework, medium, schoolClass, subject, ...rest]: string[],
  isCourse: boolean,
  shelf: Map<string, Collection>,
): Collection {
  const extra = isCourse ? { course: { topic: rest[0], purpose: rest[1] } } : { code: `${rest[0]}00` };
  const collection = { id, title, framework, medium, schoolClass, subject, ...extra, children: [] };
  shelf.set(id, collection);
  return collection;
}

function addUnit(title: string, { id, code, children }: Unit): Unit {
  const number = children.filter(isUnit).length + 1;
  const unit = {
    id: `${id}-${number}`,
    title,
    code: code && collections.has(id) ? code.slice(0, 4) + String(number).padStart(2, '0') : undefined,
    children: [],
  };
  children.push(unit);
  return unit;
}

function questionOf(id: string, [question = '', answers = '']: string[]): Question {
  return { id, question, answers: answers.split(';').map((answer) => answer.trim()) };
}

function addLesson(line: string[], { framework, medium, schoolClass, subject }: Collection, sign: string): Lesson {
  const [id, kind, title, text, ...question] = line;
  const lesson: Lesson = {
    ...questionOf(id, question),
    ...{ kind: kind as Kind, title, text, further: [], isUnlisted: sign === '??', isHidden: sign === '~~' },
    ...{ framework, medium, schoolClass, subject },
    ...TRAITS[id],
  };
  lessons.set(id, lesson);
  return lesson;
}

read(WATER_BOOK, false);
read(BOOKS, false);
read(COURSES, true);
read(MORE_BOOKS, false);
read(MORE_COURSES, true);
read(LONGER_COURSES, true);
read(LATER_EDITIONS, true, laterEditions);
const listed = new Set([...lessons.keys(), ...collections.keys()]);
read(LONG_BOOKS, false);
/** The books that are there to measure with, and their lessons. */
export const forMeasuring = new Set([...lessons.keys(), ...collections.keys()].filter((id) => !listed.has(id)));

export const batches: Batch[] = rows(BATCHES).map(
  ([id, courseId, name, start, end, enrolmentEnd, enrolmentType, certificate, isAnonymous]) => ({
    id,
    courseId,
    name,
    start: Number(start),
    end: Number(end || Infinity),
    enrolmentEnd: Number(enrolmentEnd || Infinity),
    enrolmentType,
    hasCertificate: certificate === 'yes',
    hasCreator: !isAnonymous,
  }),
);

export const enrolments = rows(ENROLMENTS).map(([userName, batchId, done]) => ({
  userName,
  batchId,
  done: Number(done),
}));

/** All that a unit holds, in the order of reading. */
const contentsOf = (unit: Unit): (Unit | Lesson)[] =>
  unit.children.flatMap((child) => (isUnit(child) ? [child, ...contentsOf(child)] : child));

export const unitsOf = (unit: Unit): Unit[] => contentsOf(unit).filter(isUnit);

/** The lessons of a collection or unit, each once, in the order of its chapters. */
export const lessonsOf = (unit: Unit): Lesson[] => [
  ...new Set(contentsOf(unit).filter((node): node is Lesson => !isUnit(node))),
];

/** A collection or unit with those lessons that belong to this version of its book. */
export function editionOf<T extends Unit>(unit: T, version: number): T {
  const { children: all, title } = (version > 1 && laterEditions.get(unit.id)) || unit;
  const children = all
    .filter((child) => isUnit(child) || ((child.since ?? 0) <= version && version <= (child.until ?? Infinity)))
    .map((child) => (isUnit(child) ? editionOf(child, version) : child));
  return { ...unit, title, children };
}
