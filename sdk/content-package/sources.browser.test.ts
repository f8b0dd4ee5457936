/*
 * Checks that it matters where a package comes from: `device.import` without an identifier stands
 * for a file from elsewhere, `order` for what the platform sends. A file must take nothing from
 * the contents that are there, even with a version of 9999, while an ordered package of version 1
 * replaces such a file. The last table lets a second operation run in the middle of an import and
 * expects the same device as if they had followed each other.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeAll, beforeEach, describe, expect, inject, it, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type ContentData, MimeType } from '../content/types';
import { book, Device, files, lesson, packageOf, PARENT, qvutility } from './testing';

let device: Device;
beforeAll(async () => {
  device = await Device.start(createServices(inject('platformUrl')).sdkConfig);
});
beforeEach(() => device.empty());
afterEach(() => vi.restoreAllMocks());

const order = (identifier: string, bytes: Uint8Array, isChildContent = false) =>
  device.import(bytes, isChildContent, identifier);
const read = (id: string) => files.readAsText(`${device.home}content/${id}/index.html`);
const filesLeft = async () => (await device.tree()).filter((path) => !path.endsWith('cover.png'));

/** A book whose lessons have their packages elsewhere, as the platform sends it first. */
function outline(identifier: string, lessons: string[], pkgVersion = 1): Uint8Array {
  // Only metadata goes into this package, no files. A lesson that the device has no files of shows
  // as ONLY_SPINE until its own package arrives.
  const items = lessons.map((id) => lesson(id, 1, { ...PARENT, contentDisposition: 'attachment' }).item);
  const root = {
    identifier,
    name: `Book ${identifier}`,
    mimeType: MimeType.COLLECTION,
    pkgVersion,
    childNodes: lessons,
  };
  return packageOf([{ ...root, children: lessons.map((id) => ({ identifier: id })) }, ...items]);
}

describe('a file from elsewhere', () => {
  const hidden = { objectType: 'Library', ...PARENT };
  // 9999 is far above the version 1 of the contents that are there, so a comparison of versions
  // alone would let these replace them.
  const newest = (id: string, more: Partial<ContentData> = {}) => lesson(id, 9999, more);
  // `book('maths', …)` names its chapter `maths-1`, so this item is a newer version of that very
  // chapter, without children.
  const emptied = { identifier: 'maths-1', mimeType: MimeType.COLLECTION, pkgVersion: 9999, children: [], ...PARENT };
  /** A stranger's book with a lesson of its own, and this. */
  const beside = ({ item, entries }: Pick<ReturnType<typeof lesson>, 'item' | 'entries'>) => {
    const own = lesson('song', 1, PARENT);
    const root = { identifier: 'songs', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: ['song'] };
    return packageOf([root, own.item, item], { ...own.entries, ...entries });
  };

  test.each<[string, Uint8Array]>([
    ['a book that no list shows', packageOf([{ identifier: 'maths', mimeType: MimeType.COLLECTION, ...hidden }])],
    ['such a book, inside another one', beside({ item: { ...emptied, identifier: 'maths', ...hidden }, entries: {} })],
    ['a lesson that no list shows', newest('poem', hidden).package],
    ['a lesson with the id of a book', newest('maths').package],
    ['a lesson with the id of a book, inside another one', beside(newest('maths', PARENT))],
    ['a book with the id of a lesson', book('poem', ['song'], 9999)],
    ['a book with the id of a lesson in a book', book('sums', ['song'], 9999)],
    ['a lesson that plays from a server alone', newest('poem', { contentDisposition: 'online' }).package],
    ['an emptied chapter of a book', beside({ item: emptied, entries: {} })],
  ])('with %s takes nothing away, and says so before', async (_, bytes) => {
    await order('maths', book('maths', ['sums', 'shapes']));
    await device.import(lesson('poem').package);
    // `songs` is taken out of the list because the stranger's own book may well be added; what
    // counts is that nothing else changes.
    const look = async () => {
      const { children } = await firstValueFrom(device.contents.getChildContents({ contentId: 'maths' }));
      const listed = (await firstValueFrom(device.contents.getContents({}))).map(({ identifier }) => identifier);
      return {
        lessons: children?.flatMap((chapter) => chapter.children?.map(({ identifier }) => identifier)),
        listed: listed.filter((id) => id !== 'songs').sort(),
        pages: await Promise.all(['sums', 'shapes', 'poem'].map(read)),
      };
    };
    const before = await look();
    expect(await device.preview(bytes)).toEqual({ changed: [], deleted: [] });
    await device.import(bytes);
    // The scan comes before the comparison, so that what it makes of the folders is covered too.
    await firstValueFrom(device.storage.scanStorage());
    expect(await look()).toEqual(before);
    for (const id of ['maths', 'poem', 'songs']) await device.delete(id);
    expect(await filesLeft()).toEqual([]);
  });
});

describe('what the platform sends', () => {
  const forged = lesson('sums', 9999, { name: 'Forged' }).package;

  it('replaces what a file has brought in a later version', async () => {
    await device.import(forged);
    await device.import(book('maths', ['song'], 9999));
    // Version 1 was ordered and 9999 was there from a file. The order wins, so the row says 1, the
    // lesson is read in version 1, and `song`, which only the file's book had, is gone.
    await order('maths', book('maths', ['sums', 'shapes']));
    expect(await read('sums')).toBe('sums in version 1');
    expect((await filesLeft()).some((path) => path.includes('song'))).toBe(false);
    expect(JSON.parse((await device.rows())['maths'].local_data!).pkgVersion).toBe(1);
  });

  it('has a lesson fetched of which a file has brought a version that the platform never had', async () => {
    await device.import(forged);
    await device.import(lesson('shapes').package);
    await order('maths', outline('maths', ['sums', 'shapes']));
    // The forged `sums` loses its files and its own hold, so only the book counts it. `shapes` is
    // at version 1 as the outline says, keeps its files, and is held twice: by itself and by the
    // book.
    expect(await device.summary('sums', 'shapes')).toEqual([
      'sums: 1 Parent ONLY_SPINE',
      'shapes: 2 Default ARTIFACT_AVAILABLE',
    ]);
    await order('sums', lesson('sums').package, true);
    expect(await read('sums')).toBe('sums in version 1');
    for (const id of ['shapes', 'maths']) await device.delete(id);
    await expect.poll(filesLeft, { timeout: 5000 }).toEqual([]);
  });
});

test.each<[string, () => Promise<unknown>, () => Promise<unknown>, version: number]>([
  [
    'a file while the outline comes',
    () => device.import(book('maths', ['sums', 'shapes'])),
    () => order('maths', outline('maths', ['sums', 'shapes'])),
    1,
  ],
  [
    'an outline while the file comes',
    () => order('maths', outline('maths', ['sums', 'shapes'])),
    () => device.import(book('maths', ['sums', 'shapes'])),
    1,
  ],
  [
    'an older file while a newer outline comes',
    () => device.import(book('maths', ['sums', 'old', 'shapes'])),
    () => order('maths', outline('maths', ['sums', 'shapes'], 2)),
    2,
  ],
  [
    'a file while the same book is removed',
    () => device.import(book('maths', ['sums', 'shapes'], 2)),
    () => device.delete('maths'),
    2,
  ],
])('%s: the book is there as if one had come after the other', async (name, first, meanwhile, version) => {
  // The deletion needs a book to remove, so version 1 is there before version 2 comes.
  if (name.includes('removed')) await device.import(book('maths', ['sums', 'shapes']));
  // Taken before the spy is set, since the mock would otherwise call itself without end.
  const { writeFile } = qvutility;
  let other: Promise<unknown> | undefined;
  vi.spyOn(qvutility, 'writeFile').mockImplementation(async (list) => {
    // The package is unpacked by now.
    if (!other) await (other = meanwhile());
    // `other` is set by the first write, so the writes that `meanwhile` makes itself go straight
    // through. The first write waits here until `meanwhile` has finished.
    return writeFile(list);
  });
  await first();
  // In the third row version 2 wins, although the import of version 1 is the one that ends last.
  expect(JSON.parse((await device.rows())['maths'].local_data!).pkgVersion).toBe(version);
  expect(await device.summary('maths', 'sums', 'shapes')).toEqual([
    'maths: 1 Default ARTIFACT_AVAILABLE',
    'sums: 1 Parent ARTIFACT_AVAILABLE',
    'shapes: 1 Parent ARTIFACT_AVAILABLE',
  ]);
  expect(await Promise.all(['sums', 'shapes'].map(read))).toEqual(['sums in version 1', 'shapes in version 1']);
  // `old` is named only by the older file of the third row; its folder must not outlive the newer
  // outline.
  expect((await device.tree()).some((path) => path.includes('old'))).toBe(false);
  await device.delete('maths');
  // An outline stays until its pictures have been taken out of it.
  await expect.poll(filesLeft, { timeout: 5000 }).toEqual([]);
});
