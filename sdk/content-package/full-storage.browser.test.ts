/*
 * Tests what deleting and importing do when storage runs out, by setting a quota that leaves a
 * chosen number of bytes. Each test starts on a fresh device with a small book. The checks look at
 * files, rows and events together, since a failure must neither leave them contradicting each
 * other nor go unreported.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, inject, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { ContentEventType, MimeType } from '../content/types';
import { leaveFree, setQuota } from '../testing/quota';
import { book, Device, files, lesson, packageOf, PARENT } from './testing';

const { sdkConfig } = createServices(inject('platformUrl'));

let device: Device;
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  device = await Device.start(sdkConfig);
  await device.import(book('maths', ['sums']));
  // Sizes are measured after the import has returned. Waiting for them keeps that work from
  // running into the quota a test sets.
  await expect.poll(async () => (await device.rows())['maths'].size_on_device).toBeGreaterThan(0);
});
afterEach(async () => {
  // The device stops before the quota changes, so none of its remaining work runs on into the next
  // test.
  device.stop();
  await setQuota();
  vi.restoreAllMocks();
});

const isToldOfNoRoom = () => device.events.some(({ type }) => type === ContentEventType.IMPORT_OUT_OF_SPACE);

const request = { contentDeleteList: [{ contentId: 'maths', isChildContent: false }] };
const alone = () => firstValueFrom(device.contents.deleteContent(request));
const queued = () => firstValueFrom(device.contents.enqueueContentDelete(request));

test.each([
  ['alone, with not a byte free', alone, 0],
  ['from the queue, with not a byte free', queued, 0],
  ['alone, with more in use than is allowed', alone, -7_000_000],
  ['from the queue, with more in use than is allowed', queued, -7_000_000],
])('a book is deleted %s', async (_, deleteBook, free) => {
  // Only the cases with a negative figure need this file. It has to be written before the quota is
  // set, because there would be no room for it afterwards.
  if (free) await files.write(`${device.home}content/sums/film.mp4`, new Uint8Array(10_000_000));
  await leaveFree(free);
  await deleteBook();
  // The lesson's cover stays, as the outline of the book still shows it; payload and manifests go.
  await expect.poll(() => device.tree()).toEqual(['content/sums/sums/cover.png']);
  expect(await device.summary('maths', 'sums')).toEqual(['maths: 0 Parent ONLY_SPINE', 'sums: 0 Parent ONLY_SPINE']);
  // Polled, because the queue may drop its entry a little after the files are gone.
  await expect.poll(() => firstValueFrom(device.contents.getContentDeleteQueue())).toEqual([]);
});

test('an update on a nearly full storage leaves one whole version and tells of it, wherever the room ends', async () => {
  const sourceFilePath = `${files.externalCacheDirectory}update.vkar`;
  await device.import(lesson('poem', 1).package);
  await files.write(sourceFilePath, lesson('poem', 2).package);
  let version = 1;
  // Tries 2000 bytes, then 3000, 4500 and so on, until version 2 fits. The room thus ends at a
  // different step in each round.
  for (let free = 2000; version === 1; free *= 1.5) {
    await leaveFree(Math.round(free));
    // Cleared in each round, or an event from an earlier failure would count for this one.
    device.events.length = 0;
    await firstValueFrom(
      device.contents.importVkar({ sourceFilePath, destinationFolder: device.home, isChildContent: false }),
    );
    version = JSON.parse((await device.rows())['poem'].local_data!).pkgVersion;
    // The file has to match the version in the row: neither a new row with old files nor the
    // reverse may remain.
    expect(await files.readAsText(`${device.home}content/poem/index.html`)).toBe(`poem in version ${version}`);
    expect(isToldOfNoRoom(), `with ${free} bytes free`).toBe(version === 1);
  }
});

test('the outline of a book comes although there is no room for the pictures of its lessons', async () => {
  const { item } = lesson('poem', 1, PARENT);
  const root = { identifier: 'songs', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: ['poem'] };
  // Random bytes hardly compress, so the picture really needs about 2,000,000 bytes, twice what is
  // left free below.
  const picture = Uint8Array.from({ length: 2_000_000 }, () => Math.random() * 256);
  const sourceFilePath = `${files.externalCacheDirectory}songs.vkar`;
  await files.write(sourceFilePath, packageOf([root, item], { [item.appIcon!]: picture }));
  // Set after the package has been written, so that its own size doesn't use up the room meant for
  // the import.
  await leaveFree(1_000_000);
  const request = { sourceFilePath, destinationFolder: device.home, isChildContent: false };
  await firstValueFrom(device.contents.importVkar(request));
  expect(isToldOfNoRoom()).toBe(false);
  expect(await device.summary('songs', 'poem')).toEqual([
    'songs: 1 Default ARTIFACT_AVAILABLE',
    'poem: 1 Parent ONLY_SPINE',
  ]);
});

test('a package whose rows find no room is told of, and a broken one is not taken for that', async () => {
  // A hundred zero bytes are no zip archive, so this import fails for a reason other than room.
  await device.import(new Uint8Array(100));
  expect(isToldOfNoRoom()).toBe(false);

  const transaction = device.db.transaction.bind(device.db);
  // The room vanishes only when the transaction starts, after the files have been unpacked. The
  // failure therefore falls on the rows, whose description alone has 10,000,000 characters.
  vi.spyOn(device.db, 'transaction').mockImplementation(async (work) => {
    await leaveFree(0);
    return transaction(work);
  });
  // The reserve has no room for them, either.
  await device.import(lesson('poem', 1, { description: 'long '.repeat(2_000_000) }).package);
  expect(await device.rows()).not.toHaveProperty('poem');
  expect(isToldOfNoRoom()).toBe(true);
});
