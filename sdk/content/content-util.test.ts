/*
 * Checks the rules by which metadata is read and stored rows are compared with items, and how a
 * content's trail between devices is kept. Most cases call a function of `SdkContentUtil` with
 * small records and compare what it returns. The virality functions differ: they change the item
 * they are given, so the order of calls matters there.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest';
import { SdkContentUtil } from './content-util';
import type { ContentData } from './records';
import { contentRow } from './testing';
import { State } from './values';
import {
  addOrUpdateViralityMetadata,
  addViralityMetadataIfMissing,
  readOriginFromContentMap,
  readTransferCountFromContentMap,
} from './virality';

/**
 * `more` is spread last, so a test can replace the defaults as well as add to them.
 */
const lesson = (more: Partial<ContentData> = {}): ContentData => ({
  identifier: 'lesson',
  name: 'Lesson',
  mimeType: 'application/pdf',
  ...more,
});
const version = (pkgVersion?: number) => lesson({ pkgVersion });

// One test stops the clock; without this, later ones would go on at its fixed time.
afterEach(() => vi.useRealTimers());

// Versions are compared as numbers: as text, "10" would come before "9". A missing version counts
// as -1, and both sides must be above 0, so 0 against -1 is no update although it is higher.
test.each([
  [2, 1.5, true],
  [2, 2, false],
  [10, 9, true],
  [2, undefined, false],
  [undefined, 1, false],
  [2, 0, false],
  [0, -1, false],
])('server version %s against local %s: an update is %s', (server, local, expected) => {
  expect(SdkContentUtil.isUpdateAvailable(version(server), version(local))).toBe(expected);
});

test('the audience is sorted and never empty', () => {
  // A single text and a list are read alike. Empty entries are dropped before the default is
  // chosen, so "" gives "Learner" too.
  const audiences = ['Instructor', ['Learner', 'Instructor'], [], undefined, ''];
  expect(audiences.map((audience) => SdkContentUtil.readAudience(lesson({ audience })))).toEqual([
    'Instructor',
    'Instructor,Learner',
    'Learner',
    'Learner',
    'Learner',
  ]);
});

test('a draft ends with its day', () => {
  vi.useFakeTimers({ now: Date.parse('2024-05-01T12:00:00Z') });
  // One second before and one second after the stopped clock; without a date a draft doesn't
  // expire.
  const days = ['2024-05-01T11:59:59Z', '2024-05-01T12:00:01Z', undefined];
  expect(days.map(SdkContentUtil.isExpired)).toEqual([true, false, false]);
});

test('the rollup names the first four ancestors', () => {
  const ancestors = ['a', 'b', 'c', 'd', 'e'].map((identifier) => ({ identifier, contentType: 'textbook' }));
  const expected = { l1: 'a', l2: 'b', l3: 'c', l4: 'd' };
  expect(SdkContentUtil.getRollup('x', ancestors)).toEqual(expected);
  expect(SdkContentUtil.getContentRollup('x', ancestors)).toEqual(expected);
  // An empty list and a missing one differ: `getRollup` names the content itself only when the
  // list is undefined. `getContentRollup` treats both as missing.
  expect(SdkContentUtil.getRollup('x', [])).toEqual({});
  expect(SdkContentUtil.getContentRollup('x', [])).toEqual({ l1: 'x' });
  expect(SdkContentUtil.getRollup('x', undefined)).toEqual({ l1: 'x' });
});

describe('a stored row', () => {
  const row = contentRow({ identifier: 'lesson', pkgVersion: 3 });

  // The row has version 3. Against 4 it is older, so it stays only if the lower version is to be
  // kept; against 2 or 3 it stays only if not.
  test.each([
    ['newer than the item', 2, false, true],
    ['as new', 3, false, true],
    ['older', 4, false, false],
    ['newer, but the lower version is kept', 2, true, false],
    ['older, and the lower version is kept', 4, true, true],
  ])('that is %s', (_, pkgVersion, shouldKeepLower, stays) => {
    expect(SdkContentUtil.doesContentExist(row, 'lesson', pkgVersion, shouldKeepLower)).toBe(stays);
  });

  it('without its files does not stand for the content', () => {
    // Version 3 would be new enough for 1, so it is the state alone that decides here.
    const spine = { ...row, content_state: State.ONLY_SPINE };
    expect(SdkContentUtil.doesContentExist(spine, 'lesson', 1, false)).toBe(false);
    expect(SdkContentUtil.doesContentExist(undefined, 'lesson', 1, false)).toBe(false);
  });

  it('is the imported file when version and visibility agree', () => {
    // The row needs at least the version of the item: 3 is enough for 3 but not for 4. The last
    // item fails by its visibility alone.
    const imports = [version(3), version(4), { ...version(3), visibility: 'Parent' }];
    expect(imports.map((item) => SdkContentUtil.isImportFileExist(row, item))).toEqual([true, false, false]);
  });

  // A stored visibility other than "Parent" is kept, so a content that stands by itself isn't
  // hidden when found within a book. A stored "Parent" gives way to what was found, unless the
  // type is "Library".
  test.each([
    [undefined, 'Default', undefined, 'Default'],
    ['Default', 'Default', undefined, 'Default'],
    ['Default', 'Parent', undefined, 'Default'],
    ['Parent', 'Default', undefined, 'Default'],
    ['Parent', 'Default', 'Library', 'Parent'],
  ])('of visibility %s found again as %s %s', (stored, found, objectType, visibility) => {
    const known = stored ? { ...row, visibility: stored } : undefined;
    expect(SdkContentUtil.getContentVisibility(known, objectType, found)).toBe(visibility);
  });
});

test("a folder's path has two forms, and each leads to the other", () => {
  const paths = ['/device/a/', 'file:///device/a/', '', undefined];
  expect(paths.map(SdkContentUtil.getBasePath)).toEqual(['file:///device/a/', '/device/a/', '', '']);
});

test('records are those of a user, of a content, of both or of all', () => {
  const filter = SdkContentUtil.getUidnIdentifierFiler;
  // The values must stand in the order of the placeholders, first the user and then the content.
  expect(filter('u', 'c')).toEqual({ selection: 'uid = ? AND identifier = ?', selectionArgs: ['u', 'c'] });
  expect(filter(undefined, 'c')).toEqual({ selection: 'identifier = ?', selectionArgs: ['c'] });
  expect(filter()).toEqual({ selection: '', selectionArgs: [] });
});

test('ids that would leave their folder are not taken for names', () => {
  // Dots are allowed within a name, but not as the whole of it; either kind of slash is refused
  // anywhere.
  const ids = ['do_123', 'a.b', 'पाठ 1', '', '.', '..', '../x', 'a/b', 'a\\b', '/a'];
  expect(ids.filter(SdkContentUtil.isPlainIdentifier)).toEqual(['do_123', 'a.b', 'पाठ 1']);
});

// 30 characters are kept whole; of 31, the first 27 remain and three dots bring them back to 30.
// Slashes are replaced, as they would split the file name into folders.
test.each([
  ['n'.repeat(30), 'n'.repeat(30)],
  ['n'.repeat(31), 'n'.repeat(27) + '...'],
  ['Acids/Bases\\Salts', 'Acids_Bases_Salts'],
])('a package of "%s" is named after it', (name, expected) => {
  const rows = [contentRow({ identifier: 'a', name, pkgVersion: 2 })];
  expect(SdkContentUtil.getExportedFileName(rows, 'Quorvel')).toBe(`quorvel_${expected}-v2.vkar`);
});

describe('the trail of a content from device to device', () => {
  const trailOf = (item: ContentData) => [readOriginFromContentMap(item), readTransferCountFromContentMap(item)];

  it('starts with the first device and counts the next ones', () => {
    const item = lesson();
    expect(trailOf(item)).toEqual(['', 0]);
    // The first device becomes the origin and isn't counted as a transfer; the second raises the
    // count to 1.
    addOrUpdateViralityMetadata(item, 'phone-1');
    expect(trailOf(item)).toEqual(['phone-1', 0]);
    addOrUpdateViralityMetadata(item, 'phone-2');
    expect(trailOf(item)).toEqual(['phone-1', 1]);
    // Leaves a trail that is already there as it is: "phone-3" is neither origin nor counted.
    addViralityMetadataIfMissing(item, 'phone-3');
    expect(trailOf(item)).toEqual(['phone-1', 1]);
  });

  it('goes on under the spelling of other writers', () => {
    // The key has a capital D and the count is text, so 5 is reached only if "4" is read as a
    // number before 1 is added.
    const item = lesson({ contentMetaData: { virality: { origin: 'phone-0', transferCount: '4' } } });
    addOrUpdateViralityMetadata(item, 'phone-1');
    expect(trailOf(item)).toEqual(['phone-0', 5]);
    // The trail must be continued where it was found; a second record under the other spelling
    // would leave two that disagree.
    expect(item).not.toHaveProperty('contentMetadata');
  });
});
