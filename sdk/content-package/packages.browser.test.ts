/*
 * Imports, exports and deletes packages on a scripted device, then compares the rows, files and
 * events that result. One Device serves all the tests and is emptied before each, so they share
 * the object but not its contents. Packages are built in memory, and device.import answers with a
 * list of problems, where [] means there were none. Spies hold up or fail single steps on shared
 * objects. A summary line gives a number, a visibility and a state: 'old: 0 Parent ONLY_SPINE' is
 * a content whose row remains although the content itself is gone.
 */
import { files } from '@platform/files';
import { strToU8, zipSync } from 'fflate';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeAll, beforeEach, describe, expect, inject, it, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type ContentData, ContentDeleteStatus, ContentImportStatus, MimeType } from '../content/types';
import { tangle } from '../content/testing';
import { MAX_MANIFEST_SIZE } from './read-manifest';
import { book, course, Device, lesson, packageOf, PARENT, qvutility } from './testing';

const { sdkConfig } = createServices(inject('platformUrl'));
const { ALREADY_EXIST, IMPORT_FAILED, NOT_COMPATIBLE, NOT_FOUND } = ContentImportStatus;

let device: Device;
const read = (path: string) => files.readAsText(`${device.home}content/${path}`);
const summary = (...identifiers: string[]) => device.summary(...identifiers);
beforeAll(async () => {
  device = await Device.start(sdkConfig);
});
// Packages that fail on purpose make takeOut log through console.error, so that is silenced anew
// for each test.
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await device.empty();
});
// The spies sit on objects that outlive a test, such as files and device.db. One left in place
// would hold up or fail the imports of the next test.
afterEach(() => vi.restoreAllMocks());

// Version 2 of maths drops both shared and old. Only old falls to 0, because games still needs
// shared.
it('keeps what another book needs when a newer book drops it, and frees exactly its own files when a book goes', async () => {
  expect(await device.import(book('maths', ['sums', 'shared', 'old']))).toEqual([]);
  expect(await device.import(book('games', ['shared', 'dice']))).toEqual([]);
  expect(await device.import(book('maths', ['sums', 'new'], 2))).toEqual([]);
  expect(await summary('maths', 'sums', 'new', 'shared', 'old')).toEqual([
    'maths: 1 Default ARTIFACT_AVAILABLE',
    'sums: 1 Parent ARTIFACT_AVAILABLE',
    'new: 1 Parent ARTIFACT_AVAILABLE',
    'shared: 1 Parent ARTIFACT_AVAILABLE',
    'old: 0 Parent ONLY_SPINE',
  ]);
  expect(await read('shared/index.html')).toBe('shared in version 1');
  // These prefixes pick out the folders that must come through the deletion of maths untouched,
  // including the one lesson that both books had.
  const ofGames = ['content/dice', 'content/games', 'content/shared'];
  const filesOfGames = async () => (await device.tree()).filter((path) => ofGames.some((of) => path.startsWith(of)));
  const before = await filesOfGames();

  expect(await device.delete('maths')).toBe(ContentDeleteStatus.DELETED_SUCCESSFULLY);
  expect(await filesOfGames()).toEqual(before);
  // The cover pictures of lessons stay behind after a deletion, so these three paths are all that
  // may be left besides the files of games.
  const pictures = ['new', 'old', 'sums'].map((id) => `content/${id}/${id}/cover.png`);
  expect((await device.tree()).filter((path) => !before.includes(path))).toEqual(pictures);
  // The row of maths outlives its files, so a second deletion still succeeds. Only an identifier
  // that never had a row is NOT_FOUND.
  expect(await device.delete('maths')).toBe(ContentDeleteStatus.DELETED_SUCCESSFULLY);
  expect(await device.delete('unknown')).toBe(ContentDeleteStatus.NOT_FOUND);
  expect(await summary('dice', 'shared', 'sums')).toEqual([
    'dice: 1 Parent ARTIFACT_AVAILABLE',
    'shared: 1 Parent ARTIFACT_AVAILABLE',
    'sums: 0 Parent ONLY_SPINE',
  ]);
});

// A draft never counts as present in PayloadExtractionTask, so its repeat isn't skipped there as
// that of maths is. If a repeat counted the lessons once more, a single deletion of each book
// would leave their files behind.
it('holds its lessons once, however often a book comes', async () => {
  const draft = book('notes', ['sketch'], 0, { status: 'Draft' });
  for (const bytes of [book('maths', ['sums']), draft, book('maths', ['sums']), draft]) await device.import(bytes);
  await device.delete('maths');
  await device.delete('notes');
  expect(await device.tree()).toEqual(['content/sketch/sketch/cover.png', 'content/sums/sums/cover.png']);
});

// A book that came inside a course has a row but no folder of its own. Both orders are tried
// because the folder is then either there already or has to be added by the later import.
describe('a book that is also part of a course', () => {
  const [alone, inside] = [book('maths', ['sums']), course('year', 'maths', ['sums'])];
  test.each([
    ['comes first', [alone, inside]],
    ['comes last', [inside, alone]],
  ])('can be shared and deleted when it %s', async (_, packages) => {
    for (const bytes of packages) expect(await device.import(bytes)).toEqual([]);
    const request = { contentIds: ['maths'], destinationFolder: device.home };
    const { exportedFilePath } = await firstValueFrom(device.contents.exportContent(request));
    expect(exportedFilePath).toContain('Book maths');
    // The book still holds the lesson once the course has gone. Only the deletion of the book
    // itself brings both down to 0.
    await device.delete('year');
    expect(await read('sums/index.html')).toBe('sums in version 1');
    await device.delete('maths');
    expect(await summary('maths', 'sums')).toEqual(['maths: 0 Parent ONLY_SPINE', 'sums: 0 Parent ONLY_SPINE']);
  });

  // Deleting the book takes away its standing as a download, so its visibility turns from Default
  // to Parent. The course still counts it, which keeps the number at 1.
  it("leaves the downloads when it is deleted, and the course's lessons stay", async () => {
    for (const bytes of [alone, inside]) await device.import(bytes);
    await device.delete('maths');
    expect(await summary('maths')).toEqual(['maths: 1 Parent ARTIFACT_AVAILABLE']);
    expect(await read('sums/index.html')).toBe('sums in version 1');
  });

  // The row that the deleted course left behind must not add to the count: the book ends at 1, so
  // one deletion is enough to free it.
  it('is not held by a course that was deleted before', async () => {
    await device.import(inside);
    await device.delete('year');
    await device.import(alone);
    expect(await summary('maths')).toEqual(['maths: 1 Default ARTIFACT_AVAILABLE']);
  });
});

// The lesson is on the device in the same version already, so no new files are called for. Its
// visibility still has to change in two places, the row and the manifest in its folder, and they
// must agree.
test('a lesson of a book that is then downloaded on its own is described as such', async () => {
  await device.import(book('maths', ['sums']));
  await device.import(lesson('sums').package);
  const inRow = JSON.parse((await device.rows())['sums'].local_data!);
  const [inFolder] = JSON.parse(await read('sums/manifest.json')).archive.items;
  expect([inRow.visibility, inFolder.visibility]).toEqual(['Default', 'Default']);
});

describe('a package of one lesson', () => {
  const listed = async () =>
    (await firstValueFrom(device.contents.getContents({}))).map(({ identifier }) => identifier);
  // Both lessons carry something that could keep them out of the list: the marks of a book's part,
  // or no content type. As the only content of their package they have to show up all the same.
  test.each<[string, Partial<ContentData>]>([
    ['that another app took out of a book', PARENT],
    ['without a type', { contentType: undefined }],
  ])('%s is listed, and deleted as any other', async (_, odd) => {
    expect(await device.import(lesson('poem', 1, odd).package)).toEqual([]);
    expect(await listed()).toEqual(['poem']);
    const [inFolder] = JSON.parse(await read('poem/manifest.json')).archive.items;
    // A manifest may leave the visibility out, which counts as Default here.
    expect(inFolder.visibility ?? 'Default').toBe('Default');
    await device.delete('poem');
    expect([await listed(), await device.tree()]).toEqual([[], ['content/poem/poem/cover.png']]);
  });

  // The deleted book leaves a row for sums that still says Parent. The new import has to overrule
  // it, or the lesson would be on the device without being listed.
  it('that comes after its book has gone is a download of its own', async () => {
    await device.import(book('maths', ['sums']));
    await device.delete('maths');
    await device.import(lesson('sums').package, true);
    expect(await listed()).toEqual(['sums']);
  });
});

// The spy lets the measuring finish, then deletes the book before it hands over the result. The
// size is out of date by then and must not be written over the 0.
test('a book that is deleted while it is measured has no size', async () => {
  const { getMetaData } = qvutility;
  let deletion: Promise<unknown> | undefined;
  vi.spyOn(qvutility, 'getMetaData').mockImplementation(async (items) => {
    const sizes = await getMetaData(items);
    const isSizePass = items.length === 1 && items[0].identifier === 'maths';
    // The assignment happens once, so a repeated measuring waits for the same deletion instead of
    // starting another.
    if (isSizePass) await (deletion ??= device.delete('maths'));
    return sizes;
  });
  await device.import(book('maths', ['sums']));
  await vi.waitUntil(() => !!deletion);
  await deletion;
  // A 0 that is read too early proves nothing, as the late size might still be written. The flag
  // tells that the pass is through.
  await expect
    .poll(() => firstValueFrom(device.preferences.getBoolean('is_update_size_on_device_successful')))
    .toBe(true);
  expect((await device.rows())['maths'].size_on_device).toBe(0);
});

test('sizes agree with the files', async () => {
  const onDevice = async (...ids: string[]) => {
    const measured = await files.sizes(ids.map((id) => `${device.home}content/${id}`));
    return measured.reduce((sum, size) => sum + size, 0);
  };
  const sizeOf = async (id: string) => (await device.rows())[id].size_on_device;
  // Sizes may be written after the import has returned, hence the wait of up to five seconds. The
  // size of a book is that of its own folder plus those of its lessons.
  const settled = (id: string, ...parts: string[]) =>
    vi.waitFor(async () => expect(await sizeOf(id)).toBe(await onDevice(id, ...parts)), 5000);
  // The third path is the first without its scheme. Both must give the same total, and a folder
  // elsewhere gives 0.
  const paths = [device.home, '/device/elsewhere/', device.home.slice('file://'.length)];
  const expectUsage = async (...ids: string[]) => {
    const usage = await firstValueFrom(device.contents.getContentSpaceUsageSummary({ paths }));
    const all = await onDevice(...ids);
    expect(usage).toEqual([all, 0, all].map((sizeOnDevice, i) => ({ path: paths[i], sizeOnDevice })));
  };

  await device.import(book('maths', ['sums', 'shared']));
  await device.import(book('games', ['shared', 'dice']));
  await settled('maths', 'sums', 'shared');
  expect(await sizeOf('sums')).toBe(await onDevice('sums'));
  // Version 2 of dice has a longer name and so a longer manifest. The size of games has to follow,
  // although games itself wasn't imported again.
  await device.import(lesson('dice', 2, { name: 'A longer name than before' }).package, true);
  await settled('games', 'shared', 'dice');
  await expectUsage('maths', 'games', 'sums', 'shared', 'dice');
  await device.delete('maths');
  await device.delete('dice', true);
  await settled('games', 'shared');
  expect([await sizeOf('maths'), await sizeOf('dice')]).toEqual([0, 0]);
  // A lesson that both books had counts in the size of each, but only once in the usage. Pictures
  // left behind by deleted lessons don't count.
  await expectUsage('games', 'shared');
});

// The payload brings a manifest.json of its own, holding '{}'. takeOut reserves that name, so the
// manifest written by the import has to win. The large film gives the extraction and the writing
// of manifests, which run side by side, time to overlap.
it('describes a lesson by its own manifest, whatever its files are called', async () => {
  const { item, entries } = lesson('app');
  const payload = zipSync({
    'index.html': strToU8('page'),
    'manifest.json': strToU8('{}'),
    'film.mp4': new Uint8Array(5_000_000),
  });
  await device.import(packageOf([item], { ...entries, 'app/files.zip': payload }));
  expect(JSON.parse(await read('app/manifest.json')).archive.items).toEqual([item]);
});

// The book and its 44 lessons make 45 items. Progress is reported at the start and after each
// batch of 20, which gives 0, 20, 40 and, after the last 5, 45. The lessons have no artifactUrl,
// so there is nothing to extract for them.
it('tells how far it is, and what has come', async () => {
  const lessons = Array.from({ length: 44 }, (_, i) => ({
    ...lesson(`of-${i}`).item,
    ...PARENT,
    artifactUrl: undefined,
  }));
  const root = { identifier: 'b', name: 'Book', mimeType: MimeType.COLLECTION, pkgVersion: 1 };
  // Emptied in place, so that the device goes on adding to the same array and earlier events don't
  // count.
  device.events.length = 0;
  await device.import(packageOf([root, ...lessons]));
  const sourceFilePath = expect.stringMatching(/^file:.*\.vkar$/);
  expect(device.events.map(({ type, payload }) => [type, payload])).toEqual([
    ...[0, 20, 40, 45].map((currentCount) => ['IMPORT_PROGRESS', { currentCount, totalCount: 45, sourceFilePath }]),
    ['CONTENT_EXTRACT_COMPLETED', { contentId: 'b', sourceFilePath }],
    ['IMPORT_COMPLETED', { contentId: 'b', sourceFilePath }],
  ]);
});

test('a download that is cancelled while it is taken in, and ordered anew, still comes', async () => {
  const id = 'field-to-plate';
  const contentImportArray = [{ contentId: id, destinationFolder: device.home, isChildContent: false }];
  const order = () =>
    firstValueFrom(device.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
  // Taken before the spy replaces it, since the mock still needs the real function.
  const { resolve } = files;
  // The promise runs its callback at once, so goOn is set before anything can call it.
  let goOn!: () => void;
  const held = new Promise<void>((released) => (goOn = released));
  let isTakenIn = false;
  vi.spyOn(files, 'resolve').mockImplementation(async (path) => {
    // Stays true once the downloaded package has been asked for. From then on every resolve waits
    // until goOn is called, which stops the import midway.
    isTakenIn ||= path.endsWith(`${id}.vkar`);
    if (isTakenIn) await held;
    return resolve(path);
  });

  await order();
  await vi.waitUntil(() => isTakenIn);
  // Not awaited yet: the second order has to arrive while the first import is still held. Only
  // goOn lets all of them finish.
  const cancelled = firstValueFrom(device.contents.cancelDownload(id));
  await order();
  goOn();
  await cancelled;
  const queue = () => firstValueFrom(device.downloads.getActiveDownloadRequests());
  await expect.poll(queue).toEqual([]);
  expect(await summary(id)).toEqual([`${id}: 1 Default ARTIFACT_AVAILABLE`]);
});

// A package that fails must leave rows and files as they were and must not stand in the way of a
// later try. Where the failure lies decides the answer: IMPORT_FAILED names the lesson, while
// NOT_FOUND comes with an empty identifier.
describe('a broken package', () => {
  const withPayload = (payload: Uint8Array, pkgVersion = 1) => {
    const { item, entries } = lesson('a', pkgVersion);
    return packageOf([item], { ...entries, 'a/files.zip': payload });
  };
  // Sixty bytes hold the local header, 30 bytes plus 10 for the name, and the beginning of the
  // data. The central directory at the end of the archive is lost.
  const cut = zipSync({ 'index.html': strToU8('never seen'.repeat(100)) }).slice(0, 60);

  // The empty tree matters for the second try: a leftover folder or row could make the whole
  // package look like one that is there already. Only the third import is answered with
  // ALREADY_EXIST.
  it('can be repaired by trying again', async () => {
    expect(await device.import(withPayload(cut))).toEqual([{ identifier: 'a', status: IMPORT_FAILED }]);
    expect(await device.tree()).toEqual([]);
    expect(await device.import(lesson('a').package)).toEqual([]);
    expect(await device.import(lesson('a').package)).toEqual([{ identifier: 'a', status: ALREADY_EXIST }]);
    expect(await read('a/index.html')).toBe('a in version 1');
  });

  it('leaves the version on the device as it is', async () => {
    await device.import(lesson('a').package);
    const before = [await device.rows(), await device.tree()];
    const withoutFiles = packageOf([lesson('a', 2).item]);
    const unreadable = packageOf([lesson('a', 2, { contentDisposition: 'attachment' }).item], lesson('a', 2).entries);
    const nameless = packageOf([lesson('a', 2, { artifactUrl: undefined }).item]);
    // In the first two the payload is damaged or absent from the package. In the others findFiles
    // gives no payload at all, because of the disposition or the absent artifactUrl. Since the
    // lesson is the root of its package, each case ends in abandon.
    for (const broken of [withPayload(cut, 2), withoutFiles, unreadable, nameless]) {
      device.events.length = 0;
      expect(await device.import(broken)).toEqual([{ identifier: 'a', status: IMPORT_FAILED }]);
      expect([await device.rows(), await device.tree()]).toEqual(before);
      // Screens take the end of an import for its success.
      expect(device.events.map(({ type }) => type)).not.toContain('IMPORT_COMPLETED');
    }
    // None of the four failures may keep a whole version 2 from replacing version 1.
    expect(await device.import(lesson('a', 2).package)).toEqual([]);
    expect(await read('a/index.html')).toBe('a in version 2');
  });

  // One field of the wrong kind is enough to refuse the package as a whole, so the answer can't
  // name a lesson.
  test.each<[string, object]>([
    ['a type that is a record', { mimeType: {} }],
    ['an identifier that is a list', { identifier: ['a'] }],
    ['children that are no list', { children: 7 }],
    ['a picture that is a number', { appIcon: 7 }],
  ])('with %s leaves the old version playing', async (_, odd) => {
    await device.import(lesson('a').package);
    const before = await device.rows();
    expect(await device.import(lesson('a', 2, odd).package)).toEqual([{ identifier: '', status: NOT_FOUND }]);
    expect([await device.rows(), await read('a/index.html')]).toEqual([before, 'a in version 1']);
  });

  // Row and folder have to stay in step. If version 2 were left in the folder while its row could
  // not be written, the old row would describe files that are no longer there.
  it('leaves the old version playing when its rows can’t be written', async () => {
    await device.import(lesson('a').package);
    const before = await device.rows();
    vi.spyOn(device.db, 'transaction').mockRejectedValue(new Error('There is not enough free space on this device.'));
    expect(await device.import(lesson('a', 2).package)).toEqual([{ identifier: '', status: NOT_FOUND }]);
    expect([await device.rows(), await read('a/index.html')]).toEqual([before, 'a in version 1']);
  });

  it('can be imported again when the device would not put its files in place', async () => {
    const move = vi.spyOn(files, 'move').mockRejectedValue(new Error('in use'));
    expect(await device.import(lesson('a').package)).toEqual([{ identifier: '', status: NOT_FOUND }]);
    // The second import needs the real move, so this can't wait for afterEach.
    move.mockRestore();
    expect(await device.import(lesson('a').package)).toEqual([]);
    expect(await read('a/index.html')).toBe('a in version 1');
  });

  // The root is a collection and so never essential. A damaged lesson is only noted, the import
  // succeeds, and the lesson is left as an outline: counted, but ONLY_SPINE.
  it('gives the lessons of a book that are whole', async () => {
    const whole = lesson('whole', 1, PARENT);
    const broken = lesson('broken', 1, PARENT);
    const root = { identifier: 'b', name: 'Book', mimeType: MimeType.COLLECTION, pkgVersion: 1 };
    // The last key wins over the two spreads, so only the payload of broken is replaced.
    const entries = { ...whole.entries, ...broken.entries, 'broken/files.zip': cut };
    expect(await device.import(packageOf([root, whole.item, broken.item], entries))).toEqual([]);
    expect(await summary('b', 'whole', 'broken')).toEqual([
      'b: 1 Default ARTIFACT_AVAILABLE',
      'whole: 1 Parent ARTIFACT_AVAILABLE',
      'broken: 1 Parent ONLY_SPINE',
    ]);
    // The lesson on its own fills the gap later and remains a part of the book, with visibility
    // Parent.
    expect(await device.import(lesson('broken').package, true)).toEqual([]);
    expect((await summary('broken'))[0]).toBe('broken: 1 Parent ARTIFACT_AVAILABLE');
  });

  // The table below is built while the tests are collected, before the device has started, so it
  // may use only plain bytes and constants.
  const { item, entries } = lesson('a');
  const notFound = [{ identifier: '', status: NOT_FOUND }];
  // Cutting 40 bytes takes off the end record of the archive, which is at least 22 bytes long. The
  // description alone fills MAX_MANIFEST_SIZE, so the rest of that manifest goes beyond it. Only
  // the package for newer apps names its lesson, because its manifest could be read.
  test.each<[string, Uint8Array, object[]]>([
    ['that is cut off', lesson('a').package.slice(0, -40), notFound],
    ['that is no package', strToU8('<html>Sign in to the network</html>'), notFound],
    ['without a manifest', zipSync(entries), notFound],
    ['with an unreadable manifest', zipSync({ ...entries, 'manifest.json': strToU8('{') }), notFound],
    ['without contents', packageOf([], {}, { archive: {} }), notFound],
    ['whose chapters share their children', packageOf(tangle(24)), notFound],
    ['with a huge manifest', packageOf([{ ...item, description: ' '.repeat(MAX_MANIFEST_SIZE) }], entries), notFound],
    ['of the first version', packageOf([item], entries, { ver: 1 }), notFound],
    [
      'for newer apps',
      lesson('a', 1, { compatibilityLevel: 5 }).package,
      [{ identifier: 'a', status: NOT_COMPATIBLE }],
    ],
  ])('%s changes nothing', async (_, bytes, answer) => {
    expect(await device.import(bytes)).toEqual(answer);
    expect([await device.rows(), await device.tree()]).toEqual([{}, []]);
  });
});

// The answers aren't checked, as a package may be refused or taken in without the odd part. What
// counts is that victim keeps its text and that nothing new appears outside content/safe.
it('writes nothing outside the folder of its content', async () => {
  const safe = lesson('safe');
  const evil = strToU8('evil');
  // With the identity encoding, artifactUrl names a plain file to copy and not an archive to
  // unpack, which is a separate way for a path to come in.
  const single = { contentEncoding: 'identity' };
  const hostile: Record<string, Uint8Array> = {
    entry: packageOf([safe.item], { ...safe.entries, '../../victim/index.html': evil }),
    'entry of the payload': packageOf([safe.item], {
      ...safe.entries,
      'safe/files.zip': zipSync({ '../victim/index.html': evil }),
    }),
    identifier: lesson('../victim', 2).package,
    'identifier of a parent': lesson('..', 2).package,
    'picture upwards': lesson('safe', 1, { appIcon: '../victim/index.html' }).package,
    'picture by a detour': packageOf([{ ...safe.item, appIcon: '../package/x' }], { ...safe.entries, x: evil }),
    'file upwards': packageOf([{ ...safe.item, ...single, artifactUrl: '../../../victim/index.html' }], { x: evil }),
    'file by a detour': packageOf([{ ...safe.item, ...single, artifactUrl: '../package/x' }], { x: evil }),
  };
  await device.import(lesson('victim').package);
  const before = await device.tree();
  // The device isn't emptied between the packages, so files of safe may pile up. They are filtered
  // out before the comparison, and the name of the way shows which package failed.
  for (const [way, bytes] of Object.entries(hostile)) {
    await device.import(bytes);
    expect(await read('victim/index.html'), way).toBe('victim in version 1');
    const others = (await device.tree()).filter((path) => !path.startsWith('content/safe/'));
    expect(others, way).toEqual(before);
  }
});
