/*
 * Sets up one device with two books and a poem, then asks it what further packages would change or
 * delete, and compares the names it gives. The device is filled once and shared by all cases, so
 * each case relies on a preview leaving the contents as they were.
 */
import { strToU8 } from 'fflate';
import { beforeAll, expect, inject, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type ContentData, MimeType } from '../content/types';
import { book, Device, lesson, packageOf, PARENT } from './testing';

let device: Device;
beforeAll(async () => {
  device = await Device.start(createServices(inject('platformUrl')).sdkConfig);
  await device.import(book('maths', ['sums', 'dice', 'listed']));
  await device.import(book('games', ['dice']));
  await device.import(lesson('poem').package);
  // The book maths goes on naming this lesson, but the lesson itself is no longer held. That is
  // why its case expects the book alone and not the lesson.
  await device.delete('listed', true);
});

const sums = (more: Partial<ContentData>) => lesson('sums', 1, more).package;

/** A stranger's book that claims a chapter of one that is here. */
function withForeignChapter() {
  const collection = { name: 'Songs', mimeType: MimeType.COLLECTION, pkgVersion: 1 };
  const chapter = { ...collection, identifier: 'maths-1', children: [], ...PARENT };
  const { item, entries } = lesson('song', 1, PARENT);
  return packageOf([{ ...collection, identifier: 'songs' }, chapter, item], entries);
}

// Books come before the lesson's own name in `changed`, and the order counts. The third column
// gives only the lists that hold something; the test fills in empty ones for the rest.
test.each<[string, Uint8Array, { changed?: string[]; deleted?: string[] }]>([
  ['something new', lesson('song').package, {}],
  ['the same version', book('maths', ['sums', 'dice']), {}],
  ['a newer lesson under another name', lesson('poem', 9999, { name: 'Songs' }).package, { changed: ['Lesson poem'] }],
  ['a lesson of two books', lesson('dice', 9999).package, { changed: ['Book maths', 'Book games', 'Lesson dice'] }],
  ['a lesson that a book here only lists', lesson('listed').package, { changed: ['Book maths'] }],
  ['a draft of the same version', sums({ status: 'Draft' }), { changed: ['Book maths', 'Lesson sums'] }],
  ['a new book with a lesson that is here', book('songs', ['sums']), {}],
  ['a new book with a chapter that is here', withForeignChapter(), {}],
  [
    'a newer book with other lessons',
    book('maths', ['song'], 9999),
    { changed: ['Book maths'], deleted: ['Lesson sums'] },
  ],
  ['a newer book without lessons', book('maths', [], 9999), {}],
  ['no package', strToU8('<html>'), {}],
])('%s: names what on the phone would change', async (_, bytes, expected) => {
  // Bytes that are no package make the manifest check reject. The preview then warns and goes on
  // without rows, so the last case expects two empty lists and not an error.
  vi.spyOn(console, 'warn').mockReturnValue();
  expect(await device.preview(bytes)).toEqual({ changed: [], deleted: [], ...expected });
});
