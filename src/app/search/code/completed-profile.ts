import type { Framework, Profile } from '@sdk';
import { isProfileComplete } from '@src/util/active-profile';

type Names = string | string[];

/** Whom a textbook is for, by the names of its framework's terms. */
export interface Readership {
  board?: Names;
  medium?: Names;
  gradeLevel?: Names;
}

/**
 * The profile of somebody who reads this book; nothing when it stays as it is. Another board replaces all that was chosen,
 * while another medium or class of the same board is added.
 */
export function completedProfile(
  profile: Profile,
  book: Readership,
  framework: Pick<Framework, 'identifier' | 'categories'>,
): Profile | undefined {
  const termsOf = (category: keyof Readership) =>
    framework.categories?.find(({ code }) => code === category)?.terms ?? [];
  const codesOf = (category: keyof Readership) =>
    [book[category] ?? []].flat().flatMap((name) => termsOf(category).find((term) => term.name === name)?.code ?? []);
  const change = changeOf(profile, {
    syllabus: [framework.identifier],
    board: codesOf('board').slice(0, 1),
    medium: codesOf('medium'),
    grade: codesOf('gradeLevel'),
  });
  if (!change) return undefined;

  const completed = { ...profile, ...change };
  // A book that names no class, say, would leave its reader with an empty library.
  if (isProfileComplete(profile) && !isProfileComplete(completed)) return undefined;
  const grades = termsOf('gradeLevel').filter(({ code }) => completed.grade?.includes(code));
  const names = Object.fromEntries(grades.map(({ code, name }) => [code, name]));
  return { ...completed, gradeValue: { ...completed.gradeValue, ...names } };
}

type Codes = Record<'syllabus' | 'board' | 'medium' | 'grade', string[]>;

function changeOf(profile: Profile, book: Codes): Partial<Profile> | undefined {
  const anew = { ...book, subject: [], gradeValue: {} };
  if (profile.syllabus?.[0] !== book.syllabus[0]) return anew;
  if (!book.board.length) return undefined;
  if (profile.board?.length !== 1 || profile.board[0] !== book.board[0]) return anew;
  if (!book.medium.length) return undefined;
  const medium = added(profile.medium, book.medium);
  const grade = added(profile.grade, book.grade);
  return medium || grade ? { medium: medium ?? profile.medium, grade: grade ?? profile.grade } : undefined;
}

/** Nothing when the first of the book's codes is there already. */
const added = (own: string[] = [], ofBook: string[]): string[] | undefined =>
  ofBook.length && !own.includes(ofBook[0]) ? [...new Set([...own, ...ofBook])] : undefined;
