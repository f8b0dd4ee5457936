/*
 * Drives the real download manager in a browser against a test server that is told beforehand how
 * to mistreat the next requests for a file. A test usually makes an offer, enqueues its order,
 * polls the manager until the wanted state shows, and compares the digest of the stored file with
 * the expected one. The tests share one manager with its lasting list and its speed log, so each
 * offer gets an address and a target of its own, and the log is emptied before anything in it is
 * measured.
 */
import { afterEach, expect, inject, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { files } from '../files';
import { fileAt, locate } from '../files/opfs';
import { openPreferences } from '../preferences';
import { DownloadQueue } from './download-queue';
import { downloadManager, DownloadState, type DownloadManager } from './index';

const server = inject('platformUrl');
/**
 * 22 characters a thousand times make 22,000 bytes. All of them are ASCII, so positions in the
 * string are also byte positions, which the ranges below depend on.
 */
const TEXT = 'the file as it is now '.repeat(1000);
/**
 * Starting from the clock keeps the paths of this run apart from files and list entries that an
 * earlier run left in the browser's storage.
 */
let version = Date.now();

const digest = async (bytes: BufferSource) => new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)).join();

/** A package at an address of its own, some 70 kB large, and how the server treats the next requests for it. */
async function offer(...faults: object[]) {
  const path = `/packages/birds/${++version}/birds.vkar`;
  // The reference bytes are fetched before any fault is posted, or this request would itself use
  // up the first fault.
  const bytes = await (await fetch(server + path)).arrayBuffer();
  for (const fault of faults) {
    await fetch(`${server}/_test/faults`, { method: 'POST', body: JSON.stringify({ path, ...fault }) });
  }
  // This reads the shared counter again after the fetch, so offers have to be awaited one after
  // the other; two at once would get the same subPath.
  const subPath = `${version}/birds.vkar`;
  const target = files.downloadDirectory + subPath;
  return {
    order: { uri: server + path, title: 'Birds', subPath },
    target,
    size: bytes.byteLength,
    digest: await digest(bytes),
    stored: async () => digest(new Uint8Array(await files.readAsBytes(target))),
  };
}

/**
 * An id that is unknown gives undefined, which fails the match like a wrong state does, so both
 * are simply asked about again until the ten seconds are over.
 */
const until = (id: string, state: object, manager = downloadManager) =>
  vi.waitFor(async () => expect(await manager.query(id)).toMatchObject(state), { timeout: 10_000, interval: 10 });
const done = { status: DownloadState.Successful };

// Without this, a test that plays being offline would leave navigator.onLine false for those after
// it.
afterEach(() => vi.restoreAllMocks());

test('a download that is cut again and again ends byte for byte in its place', async () => {
  // Whoever doesn't go on where it stopped never gets to the end.
  const { order, target, size, ...birds } = await offer({ cutAfter: 20_000, times: 50 });
  // The finished download has to replace what already lies at its target.
  await files.write(target, 'an older file');
  // Taking the log empties it, so the total below counts only this download.
  await downloadManager.fetchSpeedLog();
  const id = await downloadManager.enqueue(order);
  await until(id, { ...done, bytesDownloadedSoFar: size, totalSizeBytes: size, localUri: target });
  expect(await birds.stored()).toBe(birds.digest);
  const { totalKBdownloaded, distributionInKBPS } = await downloadManager.fetchSpeedLog();
  expect(totalKBdownloaded).toBe(Math.round(size / 1024));
  expect(Object.keys(distributionInKBPS).length).toBeGreaterThan(0);
});

test('a download that begins anew and breaks at the same place every time fails in the end', async () => {
  // Each reply is a 200 from the first byte, cut at 9000 of 22,000. The first attempt sets the
  // furthest point, the next three get no further, and the third vain one is the limit in
  // Setbacks. 50 times is more than enough for the fault not to run out first.
  const { order } = await offer({ status: 200, body: TEXT, cutAfter: 9000, times: 50 });
  const id = await downloadManager.enqueue(order);
  await until(id, { status: DownloadState.Failed, reason: 'The connection was lost.', bytesDownloadedSoFar: 9000 });
  await downloadManager.remove(id);
});

test('a download whose server lets no other origin read it fails, and says why', async () => {
  // The browser hides such a reply and fetch rejects with a mere TypeError. The worker then finds
  // out that the server runs all the same and calls the reply withheld; five of these in a row end
  // the download.
  const headers = { 'Access-Control-Allow-Origin': 'https://another.example' };
  const { order } = await offer({ status: 200, body: TEXT, headers, times: 50 });
  const id = await downloadManager.enqueue(order);
  const reason = `${server} doesn't let ${location.origin} read its files.`;
  await until(id, { status: DownloadState.Failed, reason });
  await downloadManager.remove(id);
});

const OLD = { status: 200, headers: { ETag: '"old"' } };
// Each row gives the replies before the real file is served, and the text expected in the end,
// where undefined stands for the real file. In the second row 100,000 bytes are here when the real
// file has only some 70,000, so the range from byte 99,999 gets a 416 and the worker asks again
// from 0. In the last two rows even the range from 0 gets a 416, and a request without a range
// follows.
test.each([
  ['the file changes in between', [{ ...OLD, body: 'x'.repeat(50_000), cutAfter: 30_000 }], undefined],
  ['the file becomes shorter', [{ ...OLD, body: 'x'.repeat(200_000), cutAfter: 100_000 }], undefined],
  [
    'the server ignores ranges',
    [
      { ...OLD, body: TEXT, cutAfter: 9000 },
      { ...OLD, body: TEXT },
    ],
    TEXT,
  ],
  [
    'the server does not name the version',
    [
      { status: 206, body: TEXT, cutAfter: 9000 },
      { status: 206, body: TEXT },
    ],
    TEXT,
  ],
  ['the file is empty', [{ status: 416 }, { status: 200, body: '' }], ''],
  ['a proxy refuses each range', [{ status: 416 }], undefined],
])('starts over where it must: %s', async (_, faults, text) => {
  const birds = await offer(...faults);
  await until(await downloadManager.enqueue(birds.order), done);
  expect(await birds.stored()).toBe(text === undefined ? birds.digest : await digest(new TextEncoder().encode(text)));
});

test('a file of which something on the way sends a part at a time arrives whole', async () => {
  // The end of a Content-Range is inclusive, so part(0, 9000) says "bytes 0-8999/22000". From the
  // 22000 the worker knows that more must come, though the reply itself ended properly, and its
  // next request starts at 8999.
  const part = (start: number, end: number) => ({
    status: 206,
    body: TEXT.slice(start, end),
    headers: { ETag: '"now"', 'Content-Range': `bytes ${start}-${end - 1}/${TEXT.length}` },
  });
  // The last byte comes again.
  const { order, stored } = await offer(part(0, 9000), part(8999, TEXT.length));
  await until(await downloadManager.enqueue(order), { ...done, totalSizeBytes: TEXT.length });
  expect(await stored()).toBe(await digest(new TextEncoder().encode(TEXT)));
});

/** The app on a page of its own, which can be closed in the middle of its work. */
async function openApp() {
  // A frame loads the module anew and so has a manager of its own, but it shares the origin and
  // with it the stored list and files. Removing the frame ends its page as closing the app would.
  const frame = document.createElement('iframe');
  const module = new URL('./index.ts', import.meta.url).href;
  frame.srcdoc = `<script type="module">import { downloadManager } from '${module}'; window.manager = downloadManager;</script>`;
  document.body.append(frame);
  const page = frame.contentWindow as Window & { manager?: DownloadManager };
  await vi.waitFor(() => expect(page.manager).toBeDefined(), { timeout: 5000 });
  return { manager: page.manager!, close: () => frame.remove() };
}

test('a download goes on after the app was closed in the middle of it', async () => {
  // At this speed some 70 kB take about 0.7 seconds. The worker reports progress every half
  // second, so a report of roughly 50,000 bytes comes while the download is still running.
  const slowly = { bytesPerSecond: 100_000 };
  const birds = await offer(slowly, slowly);
  const first = await openApp();
  const id = await first.manager.enqueue(birds.order);
  await vi.waitFor(async () => expect((await first.manager.query(id))!.bytesDownloadedSoFar).toBeGreaterThan(40_000), {
    timeout: 5000,
  });
  first.close();

  const second = await openApp();
  // waitUntil returns the first count that isn't 0. Had the second app begun anew, this would be a
  // small number.
  const received = await vi.waitUntil(async () => (await second.manager.query(id))!.bytesDownloadedSoFar, 5000);
  expect(received).toBeGreaterThan(40_000);
  await until(id, done, second.manager);
  expect(await birds.stored()).toBe(birds.digest);
  second.close();
});

test('a complete file that is ordered again is only compared with the one on the server', async () => {
  // The empty fault lets the first request through as it is. The second order asks only for the
  // last byte, which a cut after two bytes doesn't touch, while a full reload would be cut at
  // once.
  const birds = await offer({}, { cutAfter: 2, times: 50 });
  const id = await downloadManager.enqueue(birds.order);
  await until(id, done);
  expect(await downloadManager.enqueue(birds.order)).toBe(id);
  await until(id, done);
  expect(await birds.stored()).toBe(birds.digest);
});

test('a download whose address has run out goes on under a new one', async () => {
  // The 403 meets the second request, which wants to go on from the 20,000 bytes. It counts as a
  // refusal, so the download fails without further attempts but keeps its piece.
  const { order, size, ...birds } = await offer({ cutAfter: 20_000 }, { status: 403 });
  await downloadManager.fetchSpeedLog();
  const id = await downloadManager.enqueue({ ...order, uri: `${order.uri}?signature=old` });
  await downloadManager.ended(id);
  const refused = { status: DownloadState.Failed, isRefused: true, bytesDownloadedSoFar: 20_000 };
  expect(await downloadManager.query(id)).toMatchObject(refused);
  // Only the query differs and the subPath is the same, so the order is taken for the known
  // download and keeps its id.
  expect(await downloadManager.enqueue({ ...order, uri: `${order.uri}?signature=new` })).toBe(id);
  await downloadManager.ended(id);
  expect(await downloadManager.query(id)).toMatchObject(done);
  expect(await birds.stored()).toBe(birds.digest);
  // No byte has come twice.
  expect((await downloadManager.fetchSpeedLog()).totalKBdownloaded).toBe(Math.round(size / 1024));
});

test('fails, with the reason, only where trying again would not help', async () => {
  const missing = await offer({ status: 404 });
  // Both answers count as busy, and two setbacks are far from the limit of 12, so the third
  // request gets the file.
  const busy = await offer({ status: 503 }, { status: 429 });
  const reason = "The file isn't on the server.";
  await until(await downloadManager.enqueue(missing.order), { status: DownloadState.Failed, reason });
  await until(await downloadManager.enqueue(busy.order), done);
});

/** Waits for this state, and ends each pause between two attempts. */
const hurryTo = (id: string, state: object) =>
  vi.waitFor(
    async () => {
      // Sent before every look, since the pauses would otherwise add up to more than the timeout:
      // eight server failures alone take some 40 seconds.
      window.dispatchEvent(new Event('online'));
      expect(await downloadManager.query(id)).toMatchObject(state);
    },
    { timeout: 10_000, interval: 10 },
  );

// A 500 is a server failure, and the eighth in a row ends the download. A 503 only counts as busy,
// with a limit of 12, so nine of them are endured and the tenth request succeeds.
test.each([
  [
    500,
    50,
    'fails, so that others get their turn',
    { status: DownloadState.Failed, reason: 'The server failed with 500.' },
  ],
  [503, 9, 'is only busy, and is waited for', done],
])('a server that goes on answering %i, %i times, %s', async (status, times, _, state) => {
  const { order } = await offer({ status, times });
  const id = await downloadManager.enqueue(order);
  await hurryTo(id, state);
  await downloadManager.remove(id);
});

test('a page that something on the way sends in the place of a file is never taken for it', async () => {
  const page = { status: 200, headers: { 'Content-Type': 'text/html' }, body: '<!doctype html>This site is blocked.' };
  // The page comes as a 200 in answer to a range. The worker has to recognise it before it
  // truncates the partial file, or the first 20,000 bytes would be lost.
  const { order, size, ...birds } = await offer({ cutAfter: 20_000 }, { ...page, times: 2 });
  await downloadManager.fetchSpeedLog();
  await until(await downloadManager.enqueue(order), done);
  expect(await birds.stored()).toBe(birds.digest);
  // What had come before stayed.
  expect((await downloadManager.fetchSpeedLog()).totalKBdownloaded).toBe(Math.round(size / 1024));

  // The type says HTML here too, but the text doesn't begin with "<", so it is accepted as the
  // file.
  const misnamed = await offer({ ...page, body: TEXT });
  await until(await downloadManager.enqueue(misnamed.order), done);
  expect(await misnamed.stored()).toBe(await digest(new TextEncoder().encode(TEXT)));

  const blocked = await offer({ ...page, times: 50 });
  const id = await downloadManager.enqueue(blocked.order);
  await hurryTo(id, { status: DownloadState.Failed, reason: `${server} sends a page in the place of the file.` });
  await downloadManager.remove(id);
});

test('a download whose server is gone, though the line works, fails, so that others get their turn', async () => {
  // Browsers block port 1 for fetch, so the request fails whatever runs on this machine, while the
  // app's own server still answers.
  const gone = 'http://127.0.0.1:1';
  const id = await downloadManager.enqueue({ uri: `${gone}/birds.vkar`, title: 'Birds', subPath: 'gone.vkar' });
  await hurryTo(id, { status: DownloadState.Failed, reason: `${gone} can't be reached.` });
  await downloadManager.remove(id);
});

test('servers that take the request and say nothing hold up only their own downloads', async () => {
  const silent = [];
  for (let count = 0; count < 3; count++) {
    // After five seconds without a byte the worker reports silence, though its request stays open.
    // The ordinary download must then be done within the ten seconds of until, long before these
    // replies are due.
    const { order } = await offer({ delay: 60_000 });
    silent.push({ ...order, id: await downloadManager.enqueue(order) });
  }
  const { order } = await offer();
  await until(await downloadManager.enqueue(order), done);
  for (const { id, subPath } of silent) {
    expect(await downloadManager.findId(subPath)).toBe(id);
    expect(await downloadManager.remove(id)).toBe(1);
  }
});

test('waits while there is no connection and goes on when it returns', async () => {
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const { order } = await offer({ status: 503 });
  const id = await downloadManager.enqueue(order);
  await until(id, { status: DownloadState.Paused, reason: 'The server failed with 503.' });
  // Long enough to notice an attempt that is made although there is no connection.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await downloadManager.query(id)).toMatchObject({ status: DownloadState.Paused });
  onLine.mockReturnValue(true);
  // Changing the mocked value fires no event, so the news has to be sent by hand.
  window.dispatchEvent(new Event('online'));
  await until(id, done);
});

test('a list that could not be read at first is read by the next call', async () => {
  vi.spyOn(openPreferences('downloads'), 'getString').mockRejectedValueOnce(new Error('The disk is busy.'));
  // A new queue has not read the list yet, which downloadManager may have done long ago. If it
  // kept the failed reading, the second query would fail as well.
  const manager = new DownloadQueue();
  await expect(manager.query('any')).rejects.toThrow('The disk is busy.');
  expect(await manager.query('any')).toBeUndefined();
});

test('a download that finds no room fails, and says why', async () => {
  const { order, size } = await offer();
  const browser = cdp() as unknown as { send(method: string, params: object): Promise<{ usage: number }> };
  const { origin } = location;
  const { usage } = await browser.send('Storage.getUsageAndQuota', { origin });
  // Registered before the quota is changed, so that it is lifted even when the test fails. Without
  // a quotaSize the override ends.
  onTestFinished(async () => void (await browser.send('Storage.overrideQuotaForOrigin', { origin })));
  // This leaves room for half the file. The worker compares the announced size with the free space
  // before it writes, so the download fails without loading the rest.
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + size / 2 });
  const id = await downloadManager.enqueue(order);
  await until(id, { status: DownloadState.Failed, isOutOfSpace: true });
  await downloadManager.remove(id);
});

test('an order that could not be stored is forgotten, not begun with the next one', async () => {
  const [refused, next] = [await offer(), await offer()];
  const list = openPreferences('downloads');
  vi.spyOn(list, 'putString').mockRejectedValueOnce(new Error('The storage is full.'));
  await expect(downloadManager.enqueue(refused.order)).rejects.toThrow('The storage is full.');
  await until(await downloadManager.enqueue(next.order), done);
  // Enqueuing the second order has written the whole list again, so a refused order still kept in
  // memory would show up here.
  const stored = await list.getString('list', '');
  expect(stored).toContain(next.order.uri);
  expect(stored).not.toContain(refused.order.uri);
});

// The waiting download stays offline, as it would otherwise try again after its single 503 and
// complete. At 1000 bytes a second the running one needs over a minute.
test.each([
  ['complete', {}, done, true],
  ['running', { bytesPerSecond: 1000 }, { status: DownloadState.Running }, true],
  ['waiting', { status: 503 }, { status: DownloadState.Paused }, false],
])('removing a %s download deletes its file', async (_, fault, state, isOnline) => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
  const { order, target } = await offer(fault);
  const id = await downloadManager.enqueue(order);
  await until(id, state);
  expect(await downloadManager.remove(id)).toBe(1);
  expect(await downloadManager.query(id)).toBeUndefined();
  await expect(files.resolve(target)).rejects.toMatchObject({ code: 'NOT_FOUND' });
  // The count of removed downloads is 0 for an id that is no longer known.
  expect(await downloadManager.remove(id)).toBe(0);
});

test('whoever waits for the end of a download also hears that it was removed, or had ended before', async () => {
  const slow = [];
  // The last one has to wait for its turn.
  for (let count = 0; count < 4; count++) {
    const { order } = await offer({ bytesPerSecond: 1000 });
    slow.push(await downloadManager.enqueue(order));
  }
  const ends = slow.map((id) => downloadManager.ended(id));
  // From the last to the first, so that the one still waiting is removed before a place becomes
  // free for it.
  for (const id of slow.toReversed()) await downloadManager.remove(id);
  // Asking again after the removal must resolve too, not wait for an end that can't come any more.
  await Promise.all([...ends, ...slow.map((id) => downloadManager.ended(id))]);

  const { order } = await offer();
  const id = await downloadManager.enqueue(order);
  await until(id, done);
  await downloadManager.ended(id);
});

test('a download whose file is in use stays known until it can be removed', async () => {
  const { order, target } = await offer({});
  const id = await downloadManager.enqueue(order);
  await until(id, done);
  // An open writable locks the file against removal. Aborting it later gives the lock back and
  // leaves the contents alone, whereas closing it would put an empty file in their place.
  const user = await (await fileAt(locate(target))).createWritable();
  await expect(downloadManager.remove(id)).rejects.toMatchObject({ code: 'NOT_READABLE' });
  await user.abort();
  // The 1 shows that the failed removal had not dropped the entry from the list.
  expect(await downloadManager.remove(id)).toBe(1);
  await expect(files.resolve(target)).rejects.toMatchObject({ code: 'NOT_FOUND' });
});

// Only one half of each order is wrong: first an address that isn't on the web, then a path that
// climbs out of the download directory.
test.each([
  ['file:///device/internal/a', 'a.vkar'],
  [server + '/a', '../../profile'],
])('refuses %s into %s', async (uri, subPath) => {
  await expect(downloadManager.enqueue({ uri, title: '', subPath })).rejects.toThrow();
});
