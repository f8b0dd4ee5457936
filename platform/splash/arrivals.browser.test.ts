/*
 * Follows files and links from their ways into the app (a share, a launch of the installed app, a
 * link) to the actions that `splashScreen.getActions` hands out, with real files in the inbox
 * folder. A test puts something in through `receive`, `takeShare`, `watch` or `openedAt`, then
 * reads the queue with `waiting`. The queue and the launch mark live in the browser's storage, so
 * `beforeEach` clears it: a mark left by one test would make the next look like a reload.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { files } from '../files';
import { locate, makeFolder } from '../files/opfs';
import { finishFile, watchArrivals } from './arrivals';
import { discardReceived, receive } from './inbox';
import { type LaunchAction, queueLaunchAction, splashScreen, takeLaunchLink } from './index';
import { originalOf } from './originals';
import { INBOX } from './received';
import { takeShare } from './share.worker';

const fileNamed = (name: string) => new File(['bytes'], name);
const waiting = async (): Promise<LaunchAction[]> => JSON.parse(await splashScreen.getActions());
const exists = (path: string) => files.resolve(path).then(Boolean, () => false);

async function fromEarlierRun(): Promise<string> {
  // Written past `receive`, so that this run knows nothing of the copy.
  const folder = INBOX + crypto.randomUUID();
  await makeFolder(locate(folder));
  await files.write(`${folder}/a.vkar`, 'bytes');
  return `${folder}/a.vkar`;
}

async function watch() {
  const [end, onQueued] = [new AbortController(), vi.fn()];
  onTestFinished(() => end.abort());
  await watchArrivals(onQueued, end.signal);
  return onQueued;
}

function openedAt(address: string | URL): void {
  const before = location.href;
  // Changes the address without loading a page; once `takeLaunchLink` has read it, the test page
  // gets its own back.
  history.replaceState(null, '', address);
  takeLaunchLink(() => false);
  history.replaceState(null, '', before);
}

beforeEach(async () => {
  sessionStorage.clear();
  localStorage.clear();
  await splashScreen.clearPrefs();
});
afterEach(() => vi.restoreAllMocks());

// What stands before the last slash or backslash goes, and so does what follows a known ending:
// "book.vkar (1)" becomes "book.vkar". The longest name is cut to 115 letters and the five signs
// of ".vkar", 120 in all.
test.each([
  ['कक्षा 6.vkar', 'कक्षा 6.vkar'],
  ['../../private/key.vkar', 'key.vkar'],
  ['C:\\books\\a.vkar', 'a.vkar'],
  ['..', 'file'],
  ['photo\u202erakv.zip', 'photorakv.zip'],
  ['Book.VKAR', 'Book.vkar'],
  ['book.vkar.zip', 'book.vkar'],
  ['book.vkar (1)', 'book.vkar'],
  ['book (1).vkar', 'book (1).vkar'],
  ['my.zip.vkar', 'my.zip.vkar'],
  ['vkar notes.txt', 'vkar notes.txt'],
  ['document 12', 'document 12.vkar', 'application/vkar'],
  [`${'a'.repeat(5000)}.vkar`, `${'a'.repeat(115)}.vkar`],
])('file %# is stored under a plain name, and removed with its folder', async (name, stored, type = '') => {
  const { filePath: path } = await receive(new File(['bytes'], name, { type }));
  // Exactly one name must be left after the folder, so no part of a given name may make a path.
  const [folder, ...rest] = path.slice(INBOX.length).split('/');
  expect([rest, await files.readAsText(path)]).toEqual([[stored], 'bytes']);
  await discardReceived(path);
  expect(await exists(INBOX + folder)).toBe(false);
});

test('a start offers the copies that the app had no time to note', async () => {
  // Of these only `cut` is forgotten: `queued` still waits, `inUse` was handed out but not
  // finished, and `justCome` was received by this run.
  const [cut, queued, inUse] = [await fromEarlierRun(), await fromEarlierRun(), await fromEarlierRun()];
  const { filePath: justCome } = await receive(fileNamed('a.vkar'));
  queueLaunchAction({ type: 'IMPORT', payload: { filePath: inUse } });
  await waiting();
  await splashScreen.markImportDone();
  queueLaunchAction({ type: 'IMPORT', payload: { filePath: queued } });
  // As copies that are cut short leave them.
  await files.write(`${cut}.crswap`, 'by');
  // A folder whose file was never begun is offered too, under a path where nothing lies.
  const unmade = crypto.randomUUID();
  await makeFolder(locate(INBOX + unmade));
  await watch();
  const [first, ...others] = (await waiting()).map(({ payload }) => payload);
  expect(first).toEqual({ filePath: queued });
  const forgotten = [cut, `${INBOX}${unmade}/file.vkar`].map((filePath) => ({ filePath, isSenderUnknown: true }));
  expect(others).toHaveLength(2);
  expect(others).toEqual(expect.arrayContaining(forgotten));
  expect(await Promise.all([cut, queued, inUse, justCome].map(exists))).toEqual([true, true, true, true]);
});

test('a file is offered again after a restart, also to the next user, until it has been dealt with', async () => {
  const payload = { ...(await receive(fileNamed('a.vkar'))) };
  queueLaunchAction({ type: 'IMPORT', payload });
  await waiting();
  await splashScreen.markImportDone();
  await splashScreen.clearPrefs();
  const stored = () => JSON.parse(localStorage.getItem('launch-actions')!);
  // Neither the done mark nor `clearPrefs` removes the entry; `finishFile` below does, together
  // with the copy.
  expect(stored()).toMatchObject([{ payload }]);
  await finishFile(payload.filePath);
  expect([stored(), await exists(payload.filePath)]).toEqual([[], false]);
});

test('a shared file without room for its copy is named as such', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const full = new DOMException('No room', 'QuotaExceededError');
  // Each attempt to write a file now fails as on a full disk; `takeShare` still answers with a
  // redirect, whose address carries the news.
  vi.spyOn(FileSystemFileHandle.prototype, 'createWritable').mockRejectedValue(full);
  const body = new FormData();
  body.append('files', fileNamed('a.vkar'));
  const { headers } = await takeShare(new Request('/share-target', { method: 'POST', body }));
  openedAt(headers.get('Location')!);
  const payload = { filePath: expect.stringMatching(/a\.vkar$/), hasNoRoom: true };
  expect(await waiting()).toEqual([{ type: 'IMPORT', payload }]);
});

test('a share that breaks off is told of as a file without a copy', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const headers = { 'Content-Type': 'multipart/form-data; boundary=end' };
  // The body stops inside the header of its first part, so it can't be read as a form.
  const request = new Request('/share-target', { method: 'POST', headers, body: '--end\r\nContent-Disposition: fo' });
  openedAt((await takeShare(request)).headers.get('Location')!);
  const [{ type, payload }] = await waiting();
  expect([type, await exists(String(payload['filePath']))]).toEqual(['IMPORT', false]);
});

test('an installed app takes each launch once: not the link that opened it, and nothing again after a reload', async () => {
  const [{ name: firstAddress }] = performance.getEntriesByType('navigation');
  const handle = { getFile: async () => fileNamed('a.vkar') };
  // Two launches have waited: the link that opened the page, which must be skipped, and one with a
  // file, which must be taken.
  const atStart = [firstAddress, '/'].map((targetURL, i) => ({ targetURL, files: i ? [handle] : [] }));
  let launch!: (params: object) => void;
  const { launchQueue } = window as unknown as { launchQueue: { setConsumer(consumer: typeof launch): void } };
  // Hands over both within `setConsumer`, while they count as having waited, and keeps the
  // consumer in `launch` for later ones.
  vi.spyOn(launchQueue, 'setConsumer').mockImplementation((consumer) => atStart.forEach((launch = consumer)));

  const onQueued = await watch();
  // `watchArrivals` doesn't wait for the copies of launched files.
  await expect.poll(() => onQueued).toHaveBeenCalled();
  const [{ payload }, ...others] = await waiting();
  expect([payload, others]).toEqual([{ filePath: expect.stringMatching(/\/a\.vkar$/) }, []]);
  expect(originalOf(String(payload['filePath']))).toBe(handle);

  const readFile = vi.spyOn(handle, 'getFile');
  // The mark in `sessionStorage` now stands, so the same two launches count as told before.
  await watch();
  const url = `${location.origin}/play/content/birds`;
  // These come after `setConsumer` has returned: the bare start page is ignored, the deeper
  // address becomes a link.
  for (const targetURL of [`${location.origin}/`, url]) launch({ targetURL, files: [] });
  expect(await waiting()).toEqual([{ type: 'DEEPLINK', payload: { url } }]);
  expect(readFile).not.toHaveBeenCalled();
});

// With an empty referrer the files are taken but flagged, from an Android app taken without the
// flag, from another website not taken at all.
test.each([
  ['', 2, true],
  ['android-app://org.example.messenger/', 2, undefined],
  ['https://stranger.example/', 0, undefined],
])('of two files shared from "%s", %i are taken', async (referrer, count, isSenderUnknown) => {
  const body = new FormData();
  // The text part is left out: of three parts, two are files.
  for (const part of [fileNamed('a.vkar'), 'no file', fileNamed('b.vkpr')]) body.append('files', part);
  const request = new Request('/share-target', { method: 'POST', body });
  // A page can't name another referrer than itself.
  Object.defineProperty(request, 'referrer', { value: referrer });
  const app = new URL((await takeShare(request)).headers.get('Location')!);
  const stored = await Promise.all(app.searchParams.getAll('received').map((path) => files.readAsText(path)));
  expect([app.pathname, stored]).toEqual(['/', Array(count).fill('bytes')]);

  openedAt(app);
  expect((await waiting()).map(({ payload }) => payload['isSenderUnknown'])).toEqual(
    Array(count).fill(isSenderUnknown),
  );
});
