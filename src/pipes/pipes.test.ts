/*
 * Calls the pipes as plain classes, without Angular's test bed, since none of them injects
 * anything. The cases centre on the edges: empty lists, missing values, and input that has to come
 * back as the very same object.
 */
import { MimeType } from '@src/app/constants';
import { describe, expect, it, test } from 'vitest';
import { CountedPipe } from './counted.pipe';
import { CSAPipe } from './csa.pipe';
import { FilterPipe } from './filter.pipe';
import { MimeTypePipe } from './mime-type.pipe';
import { SortByPipe } from './sort-by.pipe';

test('lists are shown with commas, anything else as it is', () => {
  const csa = new CSAPipe();
  expect(csa.transform(['English', 'Hindi'])).toBe('English, Hindi');
  expect(csa.transform([])).toBe('');
  expect(csa.transform('English')).toBe('English');
  expect(csa.transform(undefined)).toBeUndefined();
});

// The last word begins with the same letters as a counting word, but no blank follows them, so it
// stays apart from the number.
test.each([
  ['characters left', '2 characters left'],
  ['টি অক্ষর বাকি', '2টি অক্ষর বাকি'],
  ['টা আখৰ বাকী আছে', '2টা আখৰ বাকী আছে'],
  ['ଟି ବଛାଯାଇଛି', '2ଟି ବଛାଯାଇଛି'],
  ['টিকিট', '2 টিকিট'],
])('a counting word is written onto its number, all else apart: %s', (words, shown) => {
  expect(new CountedPipe().transform(2, words)).toBe(shown);
});

test('a list is filtered by name without regard to capitals', () => {
  const list = [{ name: 'Mathematics' }, { name: 'Science' }, {}];
  expect(new FilterPipe().transform(list, 'MAT')).toEqual([{ name: 'Mathematics' }]);
  // `toBe` asks for the same array, not an equal one: an empty key returns the list untouched.
  expect(new FilterPipe().transform(list, '')).toBe(list);
});

describe('hasMimeType', () => {
  // Both places are needed: the outer type tells a leaf from a collection, the one in
  // `contentData` is compared with the wanted types.
  const leaf = (mimeType: string) => ({ mimeType, contentData: { mimeType } });
  const collection = (...children: object[]) => ({ mimeType: MimeType.COLLECTION, children });
  const video = leaf('video/mp4');
  const pdf = leaf('application/pdf');
  const audio = leaf('audio/mp3');

  // With `all`, a leaf passes unchecked, but the contents of a collection are compared with the
  // playable types. So the audio is accepted alone and refused inside a collection.
  it.each([
    ['a leaf of the type', video, ['video/mp4'], true],
    ['a leaf of another type', pdf, ['video/mp4'], false],
    ['a leaf, all types', audio, ['all'], true],
    ['a type deep inside', collection(collection(pdf), audio), ['application/pdf'], true],
    ['a type that nothing inside has', collection(audio), ['video/mp4'], false],
    ['something playable deep inside', collection(collection(pdf)), ['all'], true],
    ['only links inside', collection(leaf('text/x-url')), ['all'], true],
    ['nothing playable inside', collection(audio), ['all'], false],
    ['no type wanted', video, [], false],
    ['no filter', collection(), null, true],
  ])('%s', (_, item, types, answer) => {
    expect(new MimeTypePipe().transform(item, types)).toBe(answer);
  });

  it('shows every chapter of a table of contents unless it is filtered', () => {
    expect(new MimeTypePipe().transform(collection(), ['all'], true)).toBe(true);
    expect(new MimeTypePipe().transform(collection(), ['video/mp4'], true)).toBe(false);
  });
});

test('a sorted list is a copy, with its gaps last', () => {
  const sort = (values: unknown[], order: 'asc' | 'desc') =>
    new SortByPipe()
      .transform(
        values.map((v) => ({ v })),
        'v',
        order,
      )
      .map(({ v }) => v);
  // Compared as texts, 2 would come before 10 here.
  expect(sort([2, 10, 1], 'desc')).toEqual([10, 2, 1]);
  // The type names are compared first: "number", "string", "undefined". Among texts, capitals
  // precede small letters.
  expect(sort(['b', undefined, 'B', 3, 'a'], 'asc')).toEqual([3, 'B', 'a', 'b', undefined]);
  const list = [{ v: 2 }, { v: 1 }];
  expect(new SortByPipe().transform(list, 'v', '')).toBe(list);
});
