/*
 * Lets a stranger's book come that names or brings parts of the book `maths`, deletes it again,
 * and expects `maths` to be as before. What is watched is the count of holders in the rows and the
 * files in the folders: one hold too few would take lessons away from `maths`, one too many would
 * leave files behind after the last deletion. `beforeEach` gives each test a fresh `maths` with
 * `sums` and `shapes`.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeAll, beforeEach, expect, inject, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type ContentData, MimeType } from '../content/types';
import { book, Device, lesson, packageOf, PARENT } from './testing';

const { sdkConfig } = createServices(inject('platformUrl'));
/**
 * A draft whose date has passed; the rows that use it speak of items that are listed but not taken
 * in.
 */
const EXPIRED = { status: 'Draft', expires: '2020-01-01T00:00:00Z' };

let device: Device;
beforeAll(async () => {
  device = await Device.start(sdkConfig);
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await device.empty();
  await device.import(book('maths', ['sums', 'shapes']));
});
afterEach(() => vi.restoreAllMocks());

const stateOfMaths = async () => ({
  rows: await device.summary('maths', 'maths-1', 'sums', 'shapes'),
  files: (await device.tree()).filter((path) => /^content\/(maths|sums|shapes)\//.test(path)),
});
/** All files but the pictures that lists keep. */
const filesLeft = async () => (await device.tree()).filter((path) => !path.endsWith('cover.png'));

/** A stranger's book with one lesson of its own, which names others and brings these items too. */
function stranger(named: string[], items: Partial<ContentData>[] = [], pkgVersion = 1, identifier = 'songs') {
  const own = lesson(`${identifier}-1`, 1, PARENT);
  const childNodes = [`${identifier}-1`, ...named];
  const children = childNodes.map((id) => ({ identifier: id }));
  const root = { identifier, mimeType: MimeType.COLLECTION, pkgVersion, childNodes, children };
  // The files of `sums` are in each of these packages, also when no item lists it, so leftovers of
  // unpacking would show in `filesLeft`.
  return packageOf([root, own.item, ...items], { ...own.entries, ...lesson('sums').entries });
}
const part = (identifier: string, more: Partial<ContentData> = {}) =>
  lesson(identifier, 1, { ...PARENT, ...more }).item;
const chapter = (identifier: string, more = {}) => ({ identifier, mimeType: MimeType.COLLECTION, ...PARENT, ...more });

test.each<[string, Uint8Array[]]>([
  ['brings a lesson of it', [stranger(['sums'], [part('sums')])]],
  ['lists a lesson of it that is not taken in', [stranger([], [part('sums', EXPIRED)])]],
  ['names a lesson of it, and then lets go of that', [stranger(['sums']), stranger([], [], 2)]],
  ['names a lesson of it, and brings that later', [stranger(['sums']), stranger(['sums'], [part('sums')], 2)]],
  ['lists all of it as a chapter that is not taken in', [stranger(['maths'], [chapter('maths', EXPIRED)])]],
  ['lists itself as a chapter', [stranger(['songs'], [chapter('songs')])]],
])('a book stays as it was when another one comes and goes that %s', async (_, packages) => {
  const before = await stateOfMaths();
  // Two packages are two versions of `songs`, 1 and then 2, so the second replaces the names that
  // the first one gave.
  for (const bytes of packages) expect(await device.import(bytes)).toEqual([]);
  await device.delete('songs');
  expect(await stateOfMaths()).toEqual(before);
  await device.delete('maths');
  expect(await filesLeft()).toEqual([]);
});

test('a lesson that comes as a second download beside a book is held by itself too', async () => {
  // Being Default, `sums` is held by itself besides the two books. Each book that goes takes its
  // own hold along, which leaves 1.
  await device.import(stranger(['sums'], [part('sums', { visibility: 'Default' })]));
  for (const id of ['songs', 'maths']) await device.delete(id);
  expect(await device.summary('sums')).toEqual(['sums: 1 Default ARTIFACT_AVAILABLE']);
  expect(await filesLeft()).toEqual(['content/sums/index.html', 'content/sums/manifest.json']);
});

test.each([
  ['list', [part('dances-1', EXPIRED)], [part('songs-1', EXPIRED)]],
  ['name', [], []],
])('of two books that %s each other’s lessons, nothing is left when both are gone', async (_, ofDances, ofSongs) => {
  await device.import(stranger(['dances-1'], ofDances));
  await device.import(stranger(['songs-1'], ofSongs, 1, 'dances'));
  await device.delete('songs');
  // `dances` still holds its own lesson; the hold that `songs` had by naming it is gone.
  expect(await device.summary('dances-1')).toEqual(['dances-1: 1 Parent ARTIFACT_AVAILABLE']);
  for (const id of ['dances', 'maths']) await device.delete(id);
  await firstValueFrom(device.storage.scanStorage());
  expect(await filesLeft()).toEqual([]);
});
