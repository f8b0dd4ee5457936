import { rows } from './names';

/**
 * One code of each sort: code | what it leads to | what is linked to it.
 * Without a third cell it is printed in a book, or linked to nothing. The platform doesn't know any other code that leads nowhere.
 */
export const SAMPLE_CODES = rows(`
  WA7E03 | A chapter with five lessons                    |
  SC8E01 | A chapter with one lesson                      |
  EV3E03 | A chapter that is still being written          |
  SC6E00 | A whole textbook                               |
  LESSON | A lesson that stands in no book                | paper-boat
  SHARED | A lesson of two books, and one of none         | magnets night-sky
  BUNDLE | Chapters of two books, a lesson and a course   | science6-1 science6-2 evs3-1 paper-boat storytelling
  COURSE | A course                                       | storytelling
  UNUSED | A code that nothing is linked to yet           |
`).map(([code, meaning, linked]) => ({ code, meaning, linked: linked.split(' ').filter(Boolean) }));

/** The codes that lead to a lesson, unit or collection, beside the one that is printed at its head. */
export const codesLinkedTo = (id: string): string[] =>
  SAMPLE_CODES.filter(({ linked }) => linked.includes(id)).map(({ code }) => code);
