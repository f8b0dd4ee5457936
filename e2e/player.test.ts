/*
 * Plays content of several kinds through the player, mostly after a download and with the
 * connection cut. The helpers go in a fixed order: download waits until the SDK reports each
 * content as local, then playStored asks the SDK for the launch data and opens the player in a
 * frame. The tests read the result from the screen and from the telemetry events. The last two
 * open the preview page directly, without the app around it.
 */
import type { Page } from '@playwright/test';
import type { App } from './app';
import { expect, test } from './fixtures';
import { contentRecord, playInFrame } from './stand-in-app';

const PDF_WORKER = '/content-player/coreplugins/org.drovan.pdfrenderer-1.0/renderer/libs/pdf.worker.min.js';

// The click on the lesson's canvas further down is given in pixels, so it depends on this size.
test.use({ viewport: { width: 844, height: 390 } });

const details = (app: App, id: string) =>
  app.ask((sdk, contentId) => sdk.contentService.getContentDetails({ contentId }), id);

async function download(app: App, ...ids: string[]): Promise<void> {
  const destinationFolder = 'file:///device/internal/files/';
  const contentImportArray = ids.map((contentId) => ({ contentId, isChildContent: false, destinationFolder }));
  // The import may still be running when this call returns, which is why each id is then polled
  // for up to a minute.
  await app.ask((sdk, request) => sdk.contentService.importContent(request), {
    contentImportArray,
    contentStatusArray: [],
  });
  for (const id of ids) {
    await expect.poll(async () => (await details(app, id)).isAvailableLocally, { timeout: 60_000 }).toBe(true);
  }
}

/** Hands a downloaded content to the player with the SDK's own configuration. */
async function playStored(app: App, id: string) {
  const stored = await details(app, id);
  const launch = await app.ask((sdk, content) => sdk.playerService.getPlayerConfig(content, {}), stored);
  // The player runs in a web page and can't open a device path, so the path is turned into an
  // address under the app's own origin. The streaming address gets the same value, so that both
  // lead to the stored copy.
  const basePath = `/_app_file_${launch.metadata.basePath}`;
  const content = {
    ...launch.metadata,
    basePath,
    contentData: { ...launch.metadata.contentData, streamingUrl: basePath },
  };
  return playInFrame(app.page, { content, config: { ...launch.config }, context: { ...launch.context } });
}

/**
 * A failed connection rejects the fetch, and an error status gives ok as false. Both come out as
 * false here.
 */
const canFetch = (page: Page, address: string) =>
  page.evaluate(
    (address) =>
      fetch(address).then(
        ({ ok }) => ok,
        () => false,
      ),
    address,
  );

test('kinds that were never played play without a connection', async ({ guest: app }) => {
  await download(app, 'water-reader', 'water-cycle', 'drop-story');
  await app.goOffline();
  // The restart while offline makes the app start from what is stored, with nothing left over in
  // the page's memory.
  await app.restart();
  await app.library.shown();

  const pdf = await playStored(app, 'water-reader');
  await expect(pdf.frame.locator('#pdf-total-pages')).toHaveText('12');
  await expect(pdf.frame.locator('.page canvas').first()).toBeVisible();
  await pdf.frame.getByRole('button', { name: 'Menu' }).click();
  await pdf.frame.getByRole('button', { name: 'Exit' }).click();
  // The reader is left on the first of twelve pages, and 1 / 12 is 8.3 percent, which fits the
  // progress of 8.
  expect(await pdf.events('END')).toMatchObject([
    { object: { id: 'water-reader' }, edata: { summary: [{ progress: 8 }] } },
  ]);

  const film = await playStored(app, 'water-cycle');
  const position = () => film.frame.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
  // A time above zero proves that the film really runs, where a visible video element would not.
  await expect.poll(position).toBeGreaterThan(0);

  const book = await playStored(app, 'drop-story');
  // The total has to begin with 1 to 9, so a book that opened without pages, "1 of 0", does not
  // pass.
  await expect(book.frame.getByText(/^1 of [1-9]/)).toBeVisible();
});

test('a downloaded lesson plays to its end without a connection', async ({ guest: app }) => {
  await download(app, 'magnets');
  await app.goOffline();
  await app.restart();
  await app.library.shown();

  const { frame, events } = await playStored(app, 'magnets');
  await frame.getByRole('button', { name: 'Next' }).click();
  // The check is true only if no font face needed for this text is still waiting to be loaded.
  expect(await frame.locator('body').evaluate(() => document.fonts.check('1em NotoSans', 'Magnets'))).toBe(true);
  await expect(frame.getByRole('button', { name: 'Submit' })).toBeDisabled();
  // The options are drawn on a canvas and have no elements to look for, so one is picked by its
  // position. Submit is disabled until then.
  await frame.locator('#gameCanvas').click({ position: { x: 346, y: 160 } });
  await frame.getByRole('button', { name: 'Submit' }).click();
  // The options are shuffled, and either verdict lets the learner go on.
  await frame.locator('.pc-backdrop').getByRole('button', { name: 'Next' }).click();
  await expect(frame.getByText('You just completed')).toBeVisible();
  expect(await events('END')).toMatchObject([{ edata: { summary: [{ progress: 100 }] } }]);
  expect(await events('ERROR')).toEqual([]);
});

test('only the kinds on the device are fetched, also those that came with an earlier version', async ({
  guest: app,
}) => {
  await download(app, 'water-cycle');
  await app.goOffline();
  // Only a film was downloaded, so the PDF reader's worker must not have been fetched along with
  // it.
  expect(await canFetch(app.page, PDF_WORKER)).toBe(false);

  // As an earlier version left it: the film is there, and nothing of the player.
  await app.page.evaluate(async () => {
    for (const name of await caches.keys()) {
      const cache = await caches.open(name);
      // Only entries with "player" in their address go, so the rest of the app can still start
      // offline.
      for (const key of await cache.keys()) if (key.url.includes('player')) await cache.delete(key);
    }
  });
  await app.restart();
  await app.library.shown();
  expect(await canFetch(app.page, '/content-player/preview.html')).toBe(false);
  await app.goOnline();
  // Coming online starts the fetching of the player in the background, and the test may not go
  // offline before it has arrived. The query is ignored, as the page may be kept under an address
  // with one.
  await expect
    .poll(() =>
      app.page.evaluate(async () => !!(await caches.match('/content-player/preview.html', { ignoreSearch: true }))),
    )
    .toBe(true);
  await app.goOffline();

  const { events } = await playStored(app, 'water-cycle');
  await expect.poll(async () => (await events('INTERACT'))[0]?.edata).toMatchObject({ subtype: 'PLAY' });

  // The film brought back the parts for its own kind only, so a PDF still finds no reader.
  const { frame } = await playInFrame(app.page, { content: contentRecord({ mimeType: 'application/pdf' }) });
  await expect(frame.getByText('The part of the app that opens this is not on your phone yet.')).toBeVisible();
});

test('a preview plays without the app, and its telemetry reaches the platform', async ({ page }) => {
  await page.goto('/content-player/preview.html?webview=true&id=water-reader');
  await expect(page.locator('#pdf-total-pages')).toHaveText('12');
  await page.getByRole('button', { name: 'Menu' }).click();
  await expect(page.getByRole('button', { name: 'Exit' })).toBeDisabled();
  // The wait begins before the click that sets off the sending, or a quick response could be
  // missed.
  const posted = page.waitForResponse('**/api/data/v3/telemetry');
  await page.getByRole('button', { name: 'Replay' }).click();
  const response = await posted;
  expect(response.ok()).toBe(true);
  expect(response.request().postDataJSON().events[0]).toMatchObject({ eid: 'START', object: { id: 'water-reader' } });
});

// The progress bar must go as well, or the message would stand beside a sign that something is
// still coming.
test('a preview of what the platform does not have says so', async ({ page }) => {
  await page.goto('/content-player/preview.html?webview=true&id=nothing');
  await expect(page.getByRole('alert')).toContainText('There is no content available.');
  await expect(page.getByRole('progressbar')).toBeHidden();
});
