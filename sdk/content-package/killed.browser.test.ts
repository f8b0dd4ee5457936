/*
 * Cuts a page off at a chosen call, starts another one on the same device name, and checks that
 * the interrupted work is finished or has left no trace. All tests share `page`, which is replaced
 * at each start, and each test empties the device first. A kill has to be set up before the work
 * begins and awaited before the next start, or the work would run past the point in question.
 */
import { files } from '@platform/files';
import { strToU8, zipSync } from 'fflate';
import { firstValueFrom } from 'rxjs';
import { beforeAll, describe, expect, inject, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type ContentData, MimeType, State } from '../content/types';
import type { DownloadProgress } from '../download/types';
import type { EventsBusEvent } from '../events/types';
import { course, packageOf } from './testing';
import { type Page, startPage } from './testing-page';

const { sdkConfig } = createServices(inject('platformUrl'));
const start = (name: string) => startPage(sdkConfig, name);

let page: Page;
beforeAll(async () => {
  // A random name keeps this run apart from what an earlier one stored. Later starts reuse
  // page.device.name, so that they find the same contents.
  page = await start(`killed-${crypto.randomUUID()}`);
});

/** What the user has: the contents with their version and holders, and all files. */
async function stateOf({ device }: Page) {
  // A row becomes one line, such as "kept 1: 1 Parent ARTIFACT_AVAILABLE": version 1, one holder.
  // The lines are sorted, so the order of the rows doesn't matter.
  const rows = Object.values(await device.rows()).map(
    ({ identifier, ref_count, visibility, content_state, local_data }) =>
      `${identifier} ${JSON.parse(local_data!).pkgVersion}: ${ref_count} ${visibility} ${State[content_state]}`,
  );
  return { rows: rows.sort(), tree: await device.tree() };
}

/**
 * The lessons share the version of their book, and their page is named after it, as in
 * version-2.html. A mix of two versions therefore shows in the rows as well as in the tree.
 */
function book(pkgVersion: number, lessons: string[], identifier = 'book'): Uint8Array {
  const children = lessons.map((id, index) => ({ identifier: id, index }));
  const root = { identifier, mimeType: MimeType.COLLECTION, pkgVersion, children, childNodes: lessons };
  const items = lessons.map((identifier): Partial<ContentData> => {
    const payload = { contentDisposition: 'inline', contentEncoding: 'gzip', artifactUrl: `${identifier}.zip` };
    return { identifier, mimeType: MimeType.HTML, visibility: 'Parent', pkgVersion, ...payload };
  });
  // Inside this function `page` is the zipped payload, not the shared page. Each lesson gets the
  // same bytes under its own artifact name.
  const page = zipSync({ [`version-${pkgVersion}.html`]: strToU8('a page') });
  return packageOf([root, ...items], Object.fromEntries(lessons.map((id) => [`${id}.zip`, page])));
}

describe('an update that is killed', () => {
  const OLD = {
    rows: [
      'book 1: 1 Default ARTIFACT_AVAILABLE',
      'dropped 1: 1 Parent ARTIFACT_AVAILABLE',
      'kept 1: 1 Parent ARTIFACT_AVAILABLE',
    ],
    tree: [
      ...['content/book/manifest.json', 'content/dropped/manifest.json', 'content/dropped/version-1.html'],
      ...['content/kept/manifest.json', 'content/kept/version-1.html'],
    ],
  };
  // A dropped lesson keeps its row with the old version, but has no holder and no files.
  const NEW = {
    rows: [
      'added 2: 1 Parent ARTIFACT_AVAILABLE',
      'book 2: 1 Default ARTIFACT_AVAILABLE',
      'dropped 1: 0 Parent ONLY_SPINE',
      'kept 2: 1 Parent ARTIFACT_AVAILABLE',
    ],
    tree: [
      ...['content/added/manifest.json', 'content/added/version-2.html'],
      ...['content/book/manifest.json', 'content/kept/manifest.json', 'content/kept/version-2.html'],
    ],
  };
  // The transaction decides. An update cut off before its rows are written leaves the old version,
  // and one cut off later is completed by the next start. The last case needs the path, because
  // the first `rm` may concern another folder.
  test.each<[string, (page: Page) => Promise<void>, object]>([
    ['before it is written down', ({ killAt, qvutility }) => killAt(qvutility, 'writeFile'), OLD],
    ['before the rows are written', ({ killAt, device }) => killAt(device.db, 'transaction'), OLD],
    ['before the old files go', ({ killAt, qvutility }) => killAt(qvutility, 'rm'), NEW],
    ['before the new files come', ({ killAt, files }) => killAt(files, 'move'), NEW],
    [
      'before the dropped files go',
      ({ killAt, qvutility }) => killAt(qvutility, 'rm', (path: string) => path.includes('dropped')),
      NEW,
    ],
  ])('%s leaves one whole version', async (_, killed, expected) => {
    await page.device.empty();
    await page.device.import(book(1, ['kept', 'dropped']));
    // This is set up after the first import, which would otherwise run into it.
    const kill = killed(page);
    // Nobody awaits this import, because its page is cut off before it can finish.
    void page.device.import(book(2, ['kept', 'added']));
    await kill;
    page = await start(page.device.name);
    // What was interrupted may still be going on when the start returns, hence the repeated look
    // for up to five seconds.
    await vi.waitFor(async () => expect(await stateOf(page)).toEqual(expected), 5000);
  });
});

test('the pictures of an outline’s lessons come after the next start', async () => {
  await page.device.empty();
  const item = { identifier: 'sums', mimeType: MimeType.HTML, visibility: 'Parent', appIcon: 'sums.png' };
  const root = { identifier: 'book', mimeType: MimeType.COLLECTION, childNodes: ['sums'] };
  const { events } = page.device;
  // The array is emptied in place, so that the condition below, which reads the same array, turns
  // true only with an event of the import.
  events.length = 0;
  // The start looks for outlines, too.
  const isOfImport = (path: string) => path.endsWith('outlines') && events.length > 0;
  // The kept package is listed before its pictures are taken out, so the cut comes when the copy
  // exists and no picture does.
  const kill = page.killAt(page.files, 'readEntries', isOfImport);
  void page.device.import(packageOf([root, item], { 'sums.png': strToU8('picture') }));
  await kill;
  page = await start(page.device.name);
  // The whole tree is compared: the kept package has to be gone, too, and the lesson has its
  // picture but no manifest.
  await expect.poll(() => page.device.tree()).toEqual(['content/book/manifest.json', 'content/sums/sums.png']);
});

test('downloads go on after each start, and none is taken in twice', async () => {
  const server = inject('platformUrl');
  // The current time serves as the version, which makes it newer with each run and gives the
  // slowed package a path of its own.
  const [id, pkgVersion] = ['field-to-plate', Date.now()];
  const tell = (control: string, body: object) =>
    fetch(`${server}/_test/${control}`, { method: 'POST', body: JSON.stringify(body) });
  await tell('versions', { device: page.device.name, id, pkgVersion });
  // Slow enough for the second start to fall into the middle of the download.
  await tell('faults', { path: `/packages/${id}/${pkgVersion}`, bytesPerSecond: 50_000 });

  await page.device.empty();
  const entry = { destinationFolder: page.device.home, isChildContent: false };
  const contentImportArray = ['science6', id].map((contentId) => ({ ...entry, contentId }));
  // The first page is cut off when it asks the download manager to remove something, the second is
  // replaced while bytes are still coming in.
  const queueIsTold = page.killAt(page.downloadManager, 'remove');
  await firstValueFrom(page.device.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
  await queueIsTold;

  page = await start(page.device.name);
  // Events without a payload or without progress don't count, as undefined > 0 is false.
  const isHalfway = ({ payload }: EventsBusEvent) => {
    const { identifier, bytesDownloaded } = (payload ?? {}) as Partial<DownloadProgress>;
    return identifier === id && bytesDownloaded! > 0;
  };
  await vi.waitUntil(() => page.device.events.some(isHalfway), 10_000);

  page = await start(page.device.name);
  const queue = () => firstValueFrom(page.device.downloads.getActiveDownloadRequests());
  await vi.waitFor(async () => expect(await queue()).toEqual([]), 10_000);
  const { science6, [id]: lesson, 'food-groups': other } = await page.device.rows();
  // Taking a package in a second time would add a holder, so the exact counts show that the
  // restarts repeated nothing.
  expect([science6.ref_count, lesson.ref_count, other.ref_count]).toEqual([1, 2, 1]);
  expect(JSON.parse(lesson.local_data!).pkgVersion).toBe(pkgVersion);
  const tree = await page.device.tree();
  // Neither a temporary folder nor a downloaded package may be left over, here or in the download
  // directory below.
  expect(tree.filter((path) => !path.startsWith('content/'))).toEqual([]);
  expect(tree).toContain(`content/${id}/${id}/${id}.mp4`);
  expect(await files.readEntries(files.downloadDirectory)).toEqual([]);
});

describe('an order', () => {
  const queue = () => firstValueFrom(page.device.downloads.getActiveDownloadRequests());

  /** The app is closed before it has asked the server. From its next start on, that answers once as `fault` says. */
  async function orderAndClose(fault: object): Promise<void> {
    await page.device.empty();
    const search = '/api/content/v1/search';
    // `fetch` may be given a URL object instead of a string, and String makes an address of both.
    const isSearch = (address: unknown) => String(address).endsWith(search);
    const closed = page.killAt(page.window, 'fetch', isSearch);
    const contentImportArray = [{ contentId: 'magnets', destinationFolder: page.device.home, isChildContent: false }];
    void firstValueFrom(page.device.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
    await closed;
    const body = JSON.stringify({ path: search, device: page.device.name, ...fault });
    // The fault is set between the two pages. Set earlier, it could be used up by the first page,
    // and set later, the new page might ask before it is there.
    await fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body });
    page = await start(page.device.name);
  }

  test('comes although the app was closed before the server was asked, and started without a line', async () => {
    await orderAndClose({ drop: true });
    // A dropped connection is no final answer, so the order stays in the queue until the page
    // hears that it is online again.
    expect(await queue()).toHaveLength(1);
    page.window.dispatchEvent(new Event('online'));
    await vi.waitFor(async () => expect(await queue()).toEqual([]), 10_000);
    expect(await page.device.summary('magnets')).toEqual(['magnets: 1 Default ARTIFACT_AVAILABLE']);
  });

  test('that the server refuses for good leaves the queue', async () => {
    await orderAndClose({ status: 400 });
    // A status of 400 would be the same at the next try, so the order is given up and leaves no
    // row behind.
    await vi.waitFor(async () => expect(await queue()).toEqual([]), 10_000);
    expect(await page.device.rows()).toEqual({});
  });
});

test('the delete queue goes on, and gives up each content once', async () => {
  await page.device.empty();
  // The lesson shared gets three holders, one for each book, and each book has one lesson of its
  // own.
  for (const each of ['one', 'two', 'three']) await page.device.import(book(1, ['shared', `of-${each}`], each));
  const contentDeleteList = ['one', 'two'].map((contentId) => ({ contentId, isChildContent: false }));
  const filesGo = page.killAt(page.qvutility, 'rm');
  void firstValueFrom(page.device.contents.enqueueContentDelete({ contentDeleteList }));
  await filesGo;

  page = await start(page.device.name);
  const queue = () => firstValueFrom(page.device.contents.getContentDeleteQueue());
  await vi.waitFor(async () => expect(await queue()).toEqual([]), 5000);
  const { rows, tree } = await stateOf(page);
  // Two of three books are deleted, so shared goes from 3 holders to 1. If the restart gave up the
  // first book again, the count would reach 0 and the files that the third book needs would go.
  expect(rows).toEqual([
    'of-one 1: 0 Parent ONLY_SPINE',
    'of-three 1: 1 Parent ARTIFACT_AVAILABLE',
    'of-two 1: 0 Parent ONLY_SPINE',
    'one 1: 0 Parent ONLY_SPINE',
    'shared 1: 1 Parent ARTIFACT_AVAILABLE',
    'three 1: 1 Default ARTIFACT_AVAILABLE',
    'two 1: 0 Parent ONLY_SPINE',
  ]);
  // The second part of a path is the identifier: content/three/manifest.json gives three.
  const folders = new Set(tree.map((path) => path.split('/')[1]));
  expect([...folders]).toEqual(['of-three', 'shared', 'three']);
});

test('a deletion that is cut off takes no lesson that the book only claims', async () => {
  await page.device.empty();
  await page.device.import(book(1, ['shared']));
  const before = await stateOf(page);
  // An expired draft is not taken in, so the stranger names the lesson without becoming a holder
  // of it.
  const expired = { status: 'Draft', expires: '2020-01-01T00:00:00Z' };
  const claimed = { identifier: 'shared', mimeType: MimeType.HTML, visibility: 'Parent', ...expired };
  const root = { identifier: 'stranger', mimeType: MimeType.COLLECTION, pkgVersion: 1, children: [] };
  await page.device.import(packageOf([root, claimed]));
  const filesGo = page.killAt(page.qvutility, 'rm');
  void page.device.delete('stranger');
  await filesGo;

  page = await start(page.device.name);
  // A scan of the storage must not touch the other book's lesson either.
  await firstValueFrom(page.device.storage.scanStorage());
  const { rows, tree } = await stateOf(page);
  expect(rows.filter((row) => !row.startsWith('stranger'))).toEqual(before.rows);
  expect(tree).toEqual(before.tree);
});

test('a deletion that has not left the queue yet takes nothing from the course that shares the book', async () => {
  await page.device.empty();
  await page.device.import(book(1, ['shared']));
  await page.device.import(course('course', 'book', ['shared']));
  // The value '[]' is the emptied queue. The cut comes when the book has been given up but its
  // entry is still stored, so the next start meets the same deletion again.
  const queueIsTold = page.killAt(page.device.preferences, 'putString', (_: string, value: string) => value === '[]');
  const contentDeleteList = [{ contentId: 'book', isChildContent: false }];
  void firstValueFrom(page.device.contents.enqueueContentDelete({ contentDeleteList }));
  await queueIsTold;

  page = await start(page.device.name);
  await expect.poll(() => firstValueFrom(page.device.contents.getContentDeleteQueue())).toEqual([]);
  expect(await page.device.summary('shared')).toEqual(['shared: 1 Parent ARTIFACT_AVAILABLE']);
  // Once the course goes as well, nothing may be left. A file that stayed would mean that a holder
  // was counted too many.
  await page.device.delete('course');
  expect(await page.device.tree()).toEqual([]);
});
