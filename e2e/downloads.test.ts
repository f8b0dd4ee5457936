/*
 * Checks downloads from order to deletion: lost connections, items that can't be had, moves
 * between storages, books passed on as files, and full storage. The helper order sets up how the
 * server behaves for a content before it asks the app for it, so a test decides how fast each
 * package comes. Free space is taken away by lowering the browser's quota, and readableVolumes
 * proves that contents can really be read and don't merely stand in the database.
 */
import type { Page } from '@playwright/test';
import type { EventNamespace } from '../sdk/events/types';
import { App } from './app';
import { BOOK, expect, test } from './fixtures';
import { untilKept } from './kept';
import { reserve } from './reserve';

const VOLUME = 'file:///device/internal/files/';

/**
 * Orders contents whose packages come at this speed; at 0 the server takes the request and says nothing. Each gets a version,
 * and so an address, that no other test has.
 */
async function order(app: App, speeds: Record<string, number>): Promise<void> {
  const device = await app.deviceId();
  for (const [id, bytesPerSecond] of Object.entries(speeds)) {
    const pkgVersion = 1000 + Math.floor(Math.random() * 1e6);
    // The version and the fault have to be in place before the import is asked for, since that is
    // what sends the app to the server. The fault is tied to the path of this one version and so
    // touches no other package.
    await app.page.request.post('/_test/versions', { data: { device, id, pkgVersion } });
    const path = `/packages/${id}/${pkgVersion}/`;
    const fault = bytesPerSecond ? { bytesPerSecond } : { delay: 600_000 };
    await app.page.request.post('/_test/faults', { data: { path, ...fault, times: 10 } });
    const contentImportArray = [{ contentId: id, isChildContent: false, destinationFolder: VOLUME }];
    await app.ask((sdk, request) => sdk.contentService.importContent(request), {
      contentImportArray,
      contentStatusArray: ['Live'],
    });
  }
}

/** Leaves the phone no free space at all. */
async function fillUp(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  const { usage } = await devTools.send('Storage.getUsageAndQuota', { origin });
  // A quota equal to the usage leaves a remainder of zero.
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage });
}

/** The volume of each stored content whose manifest can be read. */
const readableVolumes = (app: App) =>
  app.withSdk(async (sdk) => {
    const { serviceWorker } = navigator;
    // The service worker answers the paths below, so a page that it doesn't control yet has to
    // wait for it.
    if (!serviceWorker.controller) await new Promise((resolve) => (serviceWorker.oncontrollerchange = resolve));
    const rows = await sdk.dbService.execute<{ path: string }>('SELECT path FROM content WHERE content_state = 2');
    const folders = rows.map(({ path }) => path.replace(/^(file:\/\/)?/, '/_app_file_'));
    const replies = await Promise.all(folders.map((folder) => fetch(`${folder}manifest.json`)));
    return folders.filter((_, index) => replies[index].ok).map((folder) => folder.split('/')[3]);
  });

test('downloads are followed through a lost connection, and only the ticked ones are deleted', async ({ guest }) => {
  const { downloads, activeDownloads, page } = guest;
  // The first one holds up the others until it is cancelled, however long that takes.
  await order(guest, { drip: 200, 'water-cycle': 150_000, 'food-groups': 100_000 });
  await downloads.visit();
  await downloads.button('DOWNLOADING_2').click();
  await activeDownloads.shown();
  await expect(activeDownloads.rows.first().getByRole('progressbar')).toBeVisible();
  // The slow one goes, and the two behind it can come.
  await activeDownloads.cancel(0);
  await expect(activeDownloads.rows).toHaveCount(2);

  await guest.goOffline();
  await expect(page.getByText(guest.text('OFFLINE_DOWNLOAD_MESSAGE'))).toBeVisible();
  await guest.goOnline();
  await expect(page.getByRole('heading', { name: guest.text('NO_DOWNLOADS') })).toBeVisible({ timeout: 60_000 });
  await activeDownloads.button('BACK').click();

  await expect(downloads.cards).toHaveCount(2);
  for (const card of await downloads.cards.all()) await card.getByRole('checkbox').check();
  // Arrives after the ticks were set, so it must outlive the deletion.
  await order(guest, { compass: 100_000 });
  await expect(downloads.cards).toHaveCount(3);
  await downloads.selectionBar.getByRole('button', { name: guest.text('DELETE') }).click();
  await downloads.button('REMOVE').click();
  await expect(downloads.cards).toHaveText([/compass/i]);
});

test('of a long list the first cards are shown before the rest is read', async ({ app }) => {
  const { downloads, page } = await app.startAs({ downloaded: ['drip'] });
  await app.withSdk(async ({ dbService, contentService }) => {
    const [row] = await dbService.read({ table: 'content' });
    // Without its key the row can be inserted again; the copies differ only in their identifier.
    // Thirteen of them and the real one make 14.
    delete row['_id'];
    for (const identifier of 'abcdefghijklm') {
      await dbService.insert({ table: 'content', modelJson: { ...row, identifier } });
    }
    const shownAtReads: number[] = [];
    Object.assign(window, { shownAtReads });
    const read = contentService.getContents.bind(contentService);
    // Notes how many cards are on the screen whenever contents are read, then reads as before. The
    // bind above lets the original still run as a method of its service.
    contentService.getContents = (request) => {
      shownAtReads.push(document.querySelectorAll('app-download-card').length);
      return read(request);
    };
  });
  await downloads.visit();
  await expect(downloads.cards).toHaveCount(14);
  // The first read finds an empty screen, the second one 12 cards: the other two are read only
  // after these are drawn.
  expect(await page.evaluate('shownAtReads.slice(0, 2)')).toEqual([0, 12]);
});

test('a book and a lesson whose servers say nothing hold up no other download', async ({ guest }) => {
  await order(guest, { science6: 0, compass: 0 });
  await guest.library.open('Numbers and Shapes Mathematics Class 8');
  await guest.textbook.downloadAll();
  const mark = guest.textbook.lesson('squares').getByRole('img', { name: 'on this phone' });
  await expect(mark).toBeVisible({ timeout: 60_000 });
});

test("lessons that can't be had hold up no others, and the end of the download tells of them", async ({ guest }) => {
  const { library, textbook } = guest;
  await library.open('Tanks and Ponds');
  await textbook.downloadAll();
  // Of five items two are no longer offered; of the three left one fails, so two arrive, the ones
  // looked for below.
  await guest.expectToast('No longer offered: 2 of 5 items');
  await guest.expectToast("1 of 3 items couldn't be downloaded");
  for (const id of ['save-water', 'drip'])
    await expect(textbook.lesson(id).getByRole('img', { name: 'on this phone' })).toBeVisible();
});

test('a book moves to the SD card, and nothing is lost when the app ends on the way back', async ({
  withBook: app,
}) => {
  const { downloads, storageScreen, page } = app;
  const count = (await readableVolumes(app)).length;
  // With no contents at all the comparisons below would hold without proving anything.
  expect(count).toBeGreaterThan(0);
  await downloads.visit();
  await downloads.button('SETTINGS').click();
  await storageScreen.moveTo('SD_CARD');
  await storageScreen.button('OKAY').click();
  expect(await readableVolumes(app)).toEqual(Array(count).fill('sdcard'));

  await app.withSdk(async (sdk) => {
    // A storage event during the move reloads the page, which ends the app in the middle of it.
    sdk.eventsBusService.events('STORAGE' as EventNamespace).subscribe(() => location.reload());
  });
  // The wait for the load is set up before the move starts, as the reload may come at once.
  await Promise.all([page.waitForEvent('load'), storageScreen.moveTo('PHONE')]);
  await storageScreen.shown();
  await expect.poll(() => readableVolumes(app)).toHaveLength(count);
  // Either volume will do as the end of a broken move, as long as the ticked option names the
  // place where the contents lie.
  const [volume] = await readableVolumes(app);
  await expect(storageScreen.option(volume === 'sdcard' ? 'SD_CARD' : 'PHONE')).toBeChecked();
});

test('a book that is saved as a file is taken in by another phone', async ({ withBook: app, browser, baseURL }) => {
  await app.downloads.open(BOOK.name);
  const file = await app.textbook.saveAsFile();
  expect(file.name).toMatch(/\.vkar$/);
  const bytes = [...file.bytes];

  // A new browser context shares no storage with the first, and so stands for a second phone. The
  // test made it and has to close it itself.
  const other = await new App(await (await browser.newContext({ baseURL })).newPage()).startAs({});
  await other.page.evaluate(async (bytes) => {
    let folder = await navigator.storage.getDirectory();
    // These folders must exist already: without the create option, a missing one makes the call
    // fail.
    for (const name of ['device', 'internal']) folder = await folder.getDirectoryHandle(name);
    const file = await (await folder.getFileHandle('book.vkar', { create: true })).createWritable();
    await file.write(new Uint8Array(bytes));
    await file.close();
  }, bytes);
  const request = {
    sourceFilePath: 'file:///device/internal/book.vkar',
    destinationFolder: VOLUME,
    isChildContent: false,
  };
  await other.ask((sdk, order) => sdk.contentService.importVkar(order), request);
  await other.downloads.visit();
  await expect(other.downloads.card(BOOK.name)).toBeVisible();
  expect((await readableVolumes(other)).length).toBeGreaterThanOrEqual(BOOK.lessons.length);
  await other.page.context().close();
});

test('on a full storage the user is told so, deletes a download and gets the next', async ({ app }) => {
  const { downloads, activeDownloads, page } = await app.startAs({ downloaded: ['water-cycle'] });
  await untilKept(page);
  const devTools = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  const { usage } = await devTools.send('Storage.getUsageAndQuota', { origin });
  // Leaves room for 200,000 bytes. The usage is measured as late as this because anything stored
  // afterwards eats into that room.
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + 200_000 });
  const closeNotice = () =>
    page
      .getByRole('dialog', { name: app.text('INSUFFICIENT_STORAGE') })
      .getByRole('button', { name: app.text('CLOSE') })
      .click();

  // The browser still reports room: only a write that fails tells otherwise.
  await downloads.visit();
  // Its new version is larger than what is left.
  await order(app, { 'water-cycle': 200_000 });
  // The notice turns up three times, here, on the list of active downloads and on the way back,
  // and is closed each time before the next tap.
  await closeNotice();
  await downloads.button('DOWNLOADING_2').click();
  await closeNotice();
  await activeDownloads.cancel(0);
  await expect(activeDownloads.rows).toHaveCount(0);
  await activeDownloads.button('BACK').click();
  await closeNotice();
  // Removing the old version makes the room that the next download needs.
  await downloads.delete('Water Cycle');
  await expect(downloads.cards).toHaveCount(0);
  // Another film: for a lesson of another kind, the player's part would come along, and that could take the room first.
  await order(app, { drip: 1_000_000 });
  await expect(downloads.cards).toHaveCount(1);
});

test('a phone that was only used for streaming, and has no free space left, still starts the app', async ({
  guest,
}) => {
  const { page } = guest;
  await untilKept(page);
  // The storage is filled only after this: with the quota down at the usage, nothing more could be
  // put by.
  await expect.poll(() => page.evaluate(reserve)).toBeGreaterThan(4_000_000);
  await fillUp(page);
  await guest.start();
  await guest.library.shown();
});

test('a phone with downloads and no free space at all still starts the app', async ({ withBook: app }) => {
  await untilKept(app.page);
  await fillUp(app.page);
  await app.start();
  await app.downloads.open(BOOK.name);
  await app.textbook.shown();
});

test('in the largest letters, titles and sizes of downloads can be read', async ({ app, page }) => {
  await page.setViewportSize({ width: 320, height: 568 });
  await app.enlargeLetters();
  const { downloads, activeDownloads } = await app.startAs({ downloaded: ['letter'] });
  await downloads.visit();
  const card = downloads.cards.first();
  const size = (await card.locator('.info').boundingBox())!;
  const button = (await card.getByRole('button', { name: app.text('DELETE') }).boundingBox())!;
  // The text must end above the button, or at most touch it.
  expect(size.y + size.height).toBeLessThanOrEqual(button.y);

  // So slow that the row is still there when it is measured.
  await order(app, { drip: 200 });
  await app.start('/active-downloads');
  await activeDownloads.shown();
  const details = activeDownloads.rows.first().locator('.qv-card-details');
  // More than half of the screen's 320 pixels.
  expect((await details.boundingBox())!.width).toBeGreaterThan(160);
});
