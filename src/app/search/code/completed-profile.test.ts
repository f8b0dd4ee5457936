/*
 * Runs `completedProfile` over a table of reader profiles and books, and compares the outcome with
 * the expected profile, or with `undefined` where the reader's profile should stay as it is. The
 * rows share one small framework in which a term's code is its name in lower case, so a book says
 * "South" where a profile stores "south".
 */
import type { Framework, Profile } from '@sdk';
import { expect, test } from 'vitest';
import { completedProfile, type Readership } from './completed-profile';

const names = { board: ['North', 'South'], medium: ['Hindi', 'Urdu'], gradeLevel: ['Five', 'Six'] };
const framework = {
  identifier: 'state',
  categories: Object.entries(names).map(([code, terms]) => ({
    code,
    terms: terms.map((name) => ({ name, code: name.toLowerCase() })),
  })),
} as Framework;
const reader = {
  syllabus: ['state'],
  board: ['north'],
  medium: ['hindi'],
  grade: ['five'],
  gradeValue: { five: 'Five' },
  subject: ['maths'],
};
const book = { board: 'South', medium: 'Urdu', gradeLevel: ['Six'] };
/**
 * `syllabus` comes from the framework's identifier. `subject` is emptied because a change of board
 * clears it.
 */
const ofBook = {
  ...reader,
  board: ['south'],
  medium: ['urdu'],
  grade: ['six'],
  gradeValue: { six: 'Six' },
  subject: [],
};

// In the row that spreads `names`, the book's mediums become `hindi` and `urdu`. The first is in
// the profile already, so `urdu` is not added either.
test.each<[string, Partial<Profile>, Readership, Partial<Profile> | undefined]>([
  ['a newcomer takes all', {}, book, ofBook],
  ['another board replaces all', reader, book, ofBook],
  ['of several boards the first known one counts', reader, { ...book, board: ['West', 'South', 'North'] }, ofBook],
  [
    'the same board adds medium and class',
    reader,
    { ...book, board: 'North' },
    { ...reader, medium: ['hindi', 'urdu'], grade: ['five', 'six'], gradeValue: { five: 'Five', six: 'Six' } },
  ],
  ['only the first medium and class are compared', reader, { ...names, board: 'North' }, undefined],
  ['without a medium the class is not compared', reader, { board: 'North', gradeLevel: ['Six'] }, undefined],
  ['a complete profile stays complete', reader, { ...book, gradeLevel: ['Ten'] }, undefined],
  ['a newcomer takes what is known', {}, { ...book, gradeLevel: ['Ten'] }, { ...ofBook, grade: [], gradeValue: {} }],
])('%s', (_, profile, readership, expected) => {
  // `reader` is shared by several rows, so a change made in place would spoil the rows after it.
  const before = structuredClone(profile);
  expect(completedProfile(profile as Profile, readership, framework)).toEqual(expected);
  expect(profile).toEqual(before);
});
