/*
 * Runs downloads, imports and removals against a scripted platform and checks what is left in the
 * queue and on the device. Many tests first hold one download at the moment its package is taken
 * in, so that the orders after it stay queued while a book is removed or imported. They compare
 * the queue in that state, release the held download, wait until the queue is empty and then
 * compare the stored rows. A test that holds a download must release it, or the queue never runs
 * empty.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, inject, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { book, Device, files, lesson, packageOf, PARENT } from '../content-package/testing';
import { MimeType, State } from './values';

const server = inject('platformUrl');
const { sdkConfig } = createServices(server);

let device: Device;
beforeEach(async () => {
  device = await Device.start(sdkConfig);
});
afterEach(() => {
  // The spy of `holdArrival` sits on the shared `files` object; left there, later tests would
  // still go through it.
  vi.restoreAllMocks();
  device.stop();
});

const queue = async () =>
  (await firstValueFrom(device.downloads.getActiveDownloadRequests())).map(({ identifier }) => identifier);
const isOver = () => expect.poll(queue, { timeout: 20_000 }).toEqual([]);

function order(identifiers: string[], isChildContent = false) {
  const entry = { isChildContent, destinationFolder: device.home };
  const contentImportArray = identifiers.map((contentId) => ({ contentId, ...entry }));
  return firstValueFrom(device.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
}

/** The contents whose files are on the device, and in how many ways they are held. */
async function stored(): Promise<string[]> {
  const rows = Object.values(await device.rows()).filter(
    ({ path, content_state }) => path && content_state === State.ARTIFACT_AVAILABLE,
  );
  // Gives texts such as 'shapes 1 Parent': id, number of holders, visibility. Sorting makes the
  // comparison independent of the order of the rows.
  return rows.map(({ identifier, ref_count, visibility }) => `${identifier} ${ref_count} ${visibility}`).sort();
}

/** Orders a lesson, and stops when its package has arrived and is about to be taken in. */
async function holdArrival(identifier: string, isChildContent = false) {
  // Taken before the spy replaces the method; looked up later, it would be the mock, which would
  // then call itself.
  const resolve = files.resolve.bind(files);
  let release = () => {};
  // A promise runs its callback at once, so `release` is the real resolver well before it is
  // returned.
  const released = new Promise<void>((done) => (release = done));
  const hold = vi.spyOn(files, 'resolve').mockImplementation(async (path) => {
    if (path.endsWith(`/${identifier}.vkar`)) await released;
    return resolve(path);
  });
  await order([identifier], isChildContent);
  // The order is answered before the package is there. Only a call for its path shows that the
  // download has reached the point where it is held.
  await vi.waitUntil(() => hold.mock.calls.some(([path]) => path.endsWith(`/${identifier}.vkar`)), 10_000);
  return release;
}

/** Puts a book on the device without the files of its lessons. */
function importOutline(identifier: string, lessons: string[]) {
  const root = { identifier, mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: lessons };
  const items = lessons.map((id) => lesson(id, 0, { ...PARENT, artifactUrl: undefined, appIcon: undefined }).item);
  return device.import(packageOf([{ ...root, children: lessons.map((id) => ({ identifier: id })) }, ...items]));
}

test('a book that is removed while it arrives leaves nothing behind but what others want', async () => {
  await importOutline('maths2', ['counting', 'number-line', 'shapes']);
  await importOutline('other', ['shapes']);

  const release = await holdArrival('counting', true);
  await order(['number-line', 'shapes'], true);
  await order(['magnets']);
  const removed = device.delete('maths2');
  // Number-line leaves at once because only maths2 held it, and shapes stays for the other book.
  // Counting is already being taken in, so the removal waits for it; awaiting `removed` before the
  // release would never end.
  await expect.poll(queue).toEqual(['counting', 'shapes', 'magnets']);
  release();
  await removed;
  expect(await stored()).toEqual(['other 1 Default']);
  await isOver();
  // Shapes has arrived as a part of the other book, its one holder. Magnets was ordered on its
  // own, so the removal didn't touch it.
  expect(await stored()).toEqual(['magnets 1 Default', 'other 1 Default', 'shapes 1 Parent']);
});

test('a lesson that no book holds any more is a download of its own', async () => {
  await importOutline('maths2', ['counting']);
  await device.delete('maths2');
  // Ordered as a part, but its book is gone by now: it has to end up visible by itself, as
  // 'Default' and not 'Parent', or no list would show it.
  await order(['counting'], true);
  await isOver();
  expect(await stored()).toEqual(['counting 1 Default']);
});

test('a book that is removed before the server has answered the order of its lessons gets none', async () => {
  await importOutline('maths2', ['counting', 'shapes']);
  const fault = { path: '/api/content/v1/search', device: device.name, delay: 1000 };
  await fetch(`${server}/_test/faults`, { method: 'POST', body: JSON.stringify(fault) });
  // Not awaited yet: the search answer is delayed by a second, which leaves time to remove the
  // book while the order is still open.
  const ordered = order(['counting', 'shapes'], true);
  await device.delete('maths2');
  await ordered;
  expect(await queue()).toEqual([]);
});

test('what waits for its update is removed for good, and so is a lesson that its book drops', async () => {
  await device.import(book('maths2', ['shapes', 'number-line'], 0));
  await device.import(lesson('counting', 0).package);
  // Keeps the queue from moving on, so that the orders below are still waiting when their contents
  // are deleted or dropped.
  const release = await holdArrival('magnets');
  await order(['counting']);
  await order(['shapes', 'number-line'], true);
  await device.delete('counting');
  expect(await queue()).toEqual(['magnets', 'shapes', 'number-line']);
  // The book now lists shapes alone. Number-line loses its last holder with that and leaves the
  // queue.
  await device.import(book('maths2', ['shapes'], 1));
  expect(await queue()).toEqual(['magnets', 'shapes']);
  release();
  await isOver();
  expect(await stored()).toEqual(['magnets 1 Default', 'maths2 1 Default', 'shapes 1 Parent']);
});

test('what a file has brought is not fetched as well, unless the platform has a newer version', async () => {
  await importOutline('maths2', ['counting', 'number-line', 'shapes']);
  const release = await holdArrival('magnets');
  await order(['counting', 'number-line', 'shapes'], true);
  await device.import(packageOf([lesson('counting', 0).item], lesson('counting', 0).entries));
  await device.import(book('maths2', ['shapes']));
  // The platform has never had this version.
  await device.import(lesson('number-line', 9999).package);
  // Shapes is gone from the queue because its files came with the book. Counting stays, as version
  // 0 is older than the one ordered. Number-line stays too: 9999 came from a file and is above the
  // platform's version, so it doesn't count as present.
  expect(await queue()).toEqual(['magnets', 'counting', 'number-line']);
  release();
  await isOver();
});

test.each([
  ['a book', 1],
  ['a book of a course', 2],
])('the lessons that %s brings in its package are not fetched once more', async (_, holders) => {
  const isOfCourse = holders > 1;
  const [name, lessons] = [`${device.name}.vkar`, ['sums', 'shapes']];
  // The course names the book and also its lessons, so each lesson has two holders in that case:
  // 'whole' and 'year'.
  const year = { identifier: 'year', mimeType: MimeType.COLLECTION, childNodes: ['whole', ...lessons] };
  if (isOfCourse) await device.import(packageOf([year]));
  const base64 = btoa(String.fromCharCode(...book('whole', lessons)));
  const post = (path: string, body: object) => fetch(server + path, { method: 'POST', body: JSON.stringify(body) });
  await post('/_test/packages', { name, base64 });
  const whole = { mimeType: MimeType.COLLECTION, downloadUrl: `${server}/_test/packages/${name}` };
  // This test puts no package of that name on the server; the lessons are to come out of the
  // book's package.
  const missing = { mimeType: MimeType.HTML, downloadUrl: `${server}/_test/packages/gone.vkar` };
  const content = ['whole', ...lessons].map((identifier) => ({
    ...{ identifier, pkgVersion: 1 },
    ...(identifier === 'whole' ? whole : missing),
  }));
  const search = { path: '/api/content/v1/search', device: device.name, status: 200, times: 9 };
  await post('/_test/faults', { ...search, body: { result: { content } } });

  const orders = content.map(({ identifier }) => ({
    ...{ contentId: identifier, destinationFolder: device.home, isChildContent: identifier !== 'whole' || isOfCourse },
    collection: identifier === 'whole' ? undefined : 'whole',
  }));
  await firstValueFrom(device.contents.importContent({ contentImportArray: orders, contentStatusArray: ['Live'] }));
  await isOver();
  const expected = [`shapes ${holders} Parent`, `sums ${holders} Parent`, `whole ${holders} Default`];
  // Rows besides these three are allowed.
  expect(await stored()).toEqual(expect.arrayContaining(expected));
});

test('all downloads can be cancelled while a package is being taken in, which is on the device then', async () => {
  const release = await holdArrival('counting');
  await order(['shapes', 'number-line']);
  // Awaiting this before the release would block the test, since cancelling waits for the package
  // that is being taken in.
  const cancelled = firstValueFrom(device.downloads.cancelAll());
  await expect.poll(queue).toEqual(['counting']);
  release();
  await cancelled;
  expect(await queue()).toEqual([]);
  expect(await stored()).toEqual(['counting 1 Default']);
});
