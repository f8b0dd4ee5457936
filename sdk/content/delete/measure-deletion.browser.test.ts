/*
 * Compares the size announced for a deletion with what the deletion then takes from the device.
 * Each case imports its packages, measures, deletes the same list, and counts lessons before and
 * after. All cases share one device, which is emptied before each of them.
 */
import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { beforeAll, beforeEach, expect, inject, test } from 'vitest';
import { createServices } from '../../api/testing/scripted-platform';
import { book, course, Device, lesson, withLessonsOf } from '../../content-package/testing';

/** Of a lesson. Beside it, manifests and pictures weigh nothing. */
const WEIGHT = 500_000;

let device: Device;
beforeAll(async () => {
  device = await Device.start(createServices(inject('platformUrl')).sdkConfig);
});
beforeEach(() => device.empty());

/**
 * Recognises a lesson by its exact size, so files of another size don't count.
 */
const lessonsOnDevice = async () => {
  const sizes = await files.sizes((await device.tree('content/')).map((path) => device.home + path));
  return sizes.filter((size) => size === WEIGHT).length;
};

/**
 * Both books hold b. Deleting maths alone therefore frees only a, while deleting both frees a, b
 * and c: three lessons, not four.
 */
const [maths, games] = [book('maths', ['a', 'b']), book('games', ['b', 'c'])];
const year = course('year', 'maths', ['a', 'b']);
const alone = lesson('a').package;

// The last case differs in kind: b goes although games holds it too, because the lesson itself is
// the one to be deleted.
test.each<[string, held: Uint8Array[], wanted: string[], isChildContent: boolean, lessons: number]>([
  ['a book', [maths], ['maths'], false, 2],
  ['a book that shares a lesson', [maths, games], ['maths'], false, 1],
  ['both books that share a lesson', [maths, games], ['maths', 'games'], false, 3],
  ['two of three books that share a lesson', [maths, games, book('more', ['b'])], ['maths', 'games'], false, 2],
  ['a book of a course', [maths, year], ['maths'], false, 0],
  ['a course and its book', [maths, year], ['year', 'maths'], false, 2],
  ['a book with a lesson that is a download too', [maths, alone], ['maths'], false, 1],
  ['that lesson and its book', [maths, alone], ['a', 'maths'], false, 2],
  ['a lesson inside one of its books', [maths, games], ['b'], true, 1],
])('what is said to go with %s is what goes', async (_, held, wanted, isChildContent, lessons) => {
  for (const bytes of held) await device.import(withLessonsOf(WEIGHT, bytes));
  const before = await lessonsOnDevice();
  const contentDeleteList = wanted.map((contentId) => ({ contentId, isChildContent }));
  const size = await firstValueFrom(device.contents.measureDeletion({ contentDeleteList }));
  // Rounding drops the small files: 1,000,300 bytes, for example, still make 2 lessons. A missing
  // size becomes NaN and fails the case.
  expect(Math.round(size! / WEIGHT)).toBe(lessons);
  await firstValueFrom(device.contents.deleteContent({ contentDeleteList }));
  expect(before - (await lessonsOnDevice())).toBe(lessons);
});
