/*
 * Plays one small lesson whose files have awkward names, and checks that its picture, HTML, film
 * and sound all work, whether the files were stored beforehand or come from a server. The lesson
 * function writes the document and filesOf puts it together with the files it names; store or
 * stream then makes them available, playInFrame opens the player and expectAll looks at the
 * result. The names in the document and the keys in filesOf have to agree, apart from a leading
 * slash.
 */
import { readFileSync } from 'node:fs';
import { expect, test, type FrameLocator, type Page } from '@playwright/test';
import { contentRecord, playInFrame } from './stand-in-app';
import { openAppOffline, store, storedAt } from './stored-content';

const LESSON = 'application/vnd.drovan.vkml-archive';
const BELL = 'content-plugins/bell-1.0';
/**
 * Unencoded in an address, the "#" would begin a fragment, and the request would ask for
 * "assets/no" alone.
 */
const LOTUS = 'assets/no#1 कमल.svg';
/**
 * It has a viewBox but no width or height, and is red in its right half only. Drawn over the left
 * 50 percent of the canvas, it should be red from 25 to 50 percent, which expectAll checks.
 */
const SIZELESS = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4000 2000"><path fill="#f00" d="M2000 0h2000v2000h-2000z"/></svg>`;

test.use({ viewport: { width: 844, height: 390 } });

/** An old tool has saved it, and its files have names with signs that mean something else in an address. */
const lesson = (more = '') => `<?xml version="1.0" encoding="UTF-16"?>
  <theme id="theme" startStage="s">${more}<manifest>
    <media id="lotus" src="/${LOTUS}" type="image"/>
    <media id="sound" src="assets/who?.mp3" type="audio"/>
    <media id="film" src="assets/100% rain.mp4" type="video"/></manifest>
  <stage id="s">
    <g><image asset="lotus" w="50" h="50"><event type="click"><action id="ring" command="play" asset="sound"/>
      <action after="ring" command="show" asset="heard"/></event></image></g>
    <div x="50" w="50" h="20">&lt;img src="${LOTUS}" alt="A lotus" height="20"&gt;</div>
    <div id="heard" x="50" y="20" w="50" h="20" visible="false"><![CDATA[Heard]]></div>
    <video asset="film" muted="true" x="50" y="50" w="50" h="50"/></stage></theme>`;

/**
 * The byte order mark and the utf16le bytes fit the UTF-16 declaration in the document. The
 * plugin's files are included even when the document names no plugin.
 */
const filesOf = (document: string) => ({
  'index.vkml': Buffer.from(`\ufeff${document}`, 'utf16le'),
  [LOTUS]: SIZELESS,
  'assets/who?.mp3': readFileSync('content-player/assets/sounds/goodjob.mp3'),
  'assets/100% rain.mp4': readFileSync('sample-platform/files/drip.mp4'),
  [`${BELL}/manifest.json`]: readFileSync('content-player/testing/plugins/bell-1.0/manifest.json'),
  [`${BELL}/plugin.js`]: readFileSync('content-player/testing/plugins/bell-1.0/plugin.js'),
});

/** Every kind of file shows or sounds. */
async function expectAll(page: FrameLocator): Promise<void> {
  // A picture that failed to load is still found by its alternative text, but decode() rejects for
  // it.
  await page.getByAltText('A lotus').evaluate((picture: HTMLImageElement) => picture.decode());
  await expect
    .poll(() => page.locator('video').evaluate((film: HTMLVideoElement) => film.currentTime))
    .toBeGreaterThan(0);
  const canvas = page.locator('#gameCanvas');
  // Takes x as a fraction of the canvas's width and returns the red part of one pixel, a quarter
  // of the way down. On a canvas 800 wide, 0.3 reads column 240. An empty place gives 0.
  const redAt = (x: number) =>
    canvas.evaluate((canvas: HTMLCanvasElement, x) => {
      const place = [canvas.width * x, canvas.height * 0.25, 1, 1] as const;
      return canvas.getContext('2d')!.getImageData(...place).data[0];
    }, x);
  // The left half of the drawing is empty.
  await expect.poll(() => Promise.all([0.05, 0.2, 0.3, 0.45].map(redAt))).toEqual([0, 0, 255, 255]);
  // The click lands on the picture and starts the sound. The hidden text is shown by an action
  // that follows the sound's, so it stands as the evidence for the audio file.
  await canvas.click({ position: { x: 200, y: 60 } });
  await expect(page.getByText('Heard')).toBeVisible();
}

async function stream(page: Page, files: Record<string, Buffer | string>) {
  const server = 'https://lessons.test/lotus';
  // Plays the server by looking up the decoded path among the files. If a name were sent
  // unencoded, "assets/who?.mp3" would arrive as the path "assets/who" with a query, match no key
  // and get a 404.
  await page.route(`${server}/**`, (route) => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname.replace('/lotus/', ''));
    // Without this header a page of another origin could not read the replies by script, nor the
    // pixels of a canvas on which such a picture was drawn.
    const headers = { 'Access-Control-Allow-Origin': '*' };
    // Browsers do not recognise an SVG picture by its content, so its type has to be stated.
    const contentType = name.endsWith('.svg') ? 'image/svg+xml' : undefined;
    return route.fulfill(name in files ? { body: files[name], headers, contentType } : { status: 404, headers });
  });
  const contentData = { streamingUrl: server };
  return playInFrame(page, {
    content: contentRecord({ mimeType: LESSON, basePath: '', isAvailableLocally: false, contentData }),
  });
}

test('files of any name show and sound in a downloaded lesson, with plugins or without', async ({ page }) => {
  await openAppOffline(page, LESSON);
  await store(page, 'plain', filesOf(lesson()));
  await store(page, 'guest', filesOf(lesson('<plugin-manifest><plugin id="bell" ver="1.0"/></plugin-manifest>')));
  for (const id of ['plain', 'guest']) {
    const content = contentRecord({ identifier: id, mimeType: LESSON, basePath: storedAt(id) });
    const { frame } = await playInFrame(page, { content });
    // With a plugin in the document, the stage is looked for in a further iframe inside the game
    // area.
    await expectAll(id === 'guest' ? frame.frameLocator('#gameArea iframe') : frame);
  }
});

test('files of any name show and sound in a streamed lesson', async ({ page }) => {
  const { frame } = await stream(page, filesOf(lesson()));
  await expectAll(frame);
});
