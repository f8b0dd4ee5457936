// Lessons on the device, from the making of the player's frame under a stand-in for the app.
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import esbuild from 'esbuild';
import { ensureBuilt, startServer } from '../tools/server.mjs';

const ROUNDS = 3;
const PAGES = 250;
const PHOTOS = 50;
/** Of the server that streams, in milliseconds. */
const ANSWER_TIME = 150;
const PLACE = 'device/internal/bench-player';
export const FOLDER = `/_app_file_/${PLACE}`;
/** A page of the app's origin on which nothing runs. */
const QUIET_PAGE = '/term-of-use.html';
const LIBRARIES = '/content-player/coreplugins/org.drovan.pdfrenderer-1.0/renderer/libs';

export const script = async (contents) => {
  const options = { stdin: { contents, resolveDir: '.' }, bundle: true, minify: true, format: 'esm', write: false };
  return (await esbuild.build(options)).outputFiles[0].text;
};

/** Each is a module whose `run` resolves when the lesson can be seen. */
const barePdf = (name) => `
  import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist/legacy/build/pdf.mjs';
  import { EventBus, PDFViewer } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs';
  export async function run() {
    document.body.innerHTML = '<div style="position: absolute; inset: 0; overflow: auto"><div style="--total-scale-factor: var(--scale-factor); --scale-round-x: 1px; --scale-round-y: 1px"></div></div>';
    const container = document.body.firstChild;
    GlobalWorkerOptions.workerSrc = '${LIBRARIES}/pdf.worker.min.js';
    const eventBus = new EventBus();
    const viewer = new PDFViewer({ container, eventBus, textLayerMode: 0, annotationMode: 1, annotationEditorMode: -1 });
    eventBus.on('pagesinit', () => (viewer.currentScaleValue = 'auto'));
    viewer.setDocument(await getDocument({ url: '${FOLDER}/${name}', disableAutoFetch: true, disableStream: true }).promise);
    await new Promise((done) => eventBus.on('pagerendered', done));
  }`;

const BARE_FILM = `
  export function run() {
    document.body.innerHTML = '<video src="${FOLDER}/film.mp4" controls autoplay style="width: 100%"></video>';
    return new Promise((done) => document.querySelector('video').addEventListener('loadeddata', done));
  }`;

const inPlayer = (record, isShown) => `
  import { contentRecord, StandInApp } from './content-player/testing/stand-in-app';
  export async function run() {
    const content = contentRecord(${JSON.stringify(record)});
    const app = (await new StandInApp({ content }).load()).start();
    const isShown = ${isShown};
    while (!isShown(app.document) || app.document.getElementById('loading').checkVisibility()) await new Promise(requestAnimationFrame);
  }`;
const stored = (mimeType, artifactUrl) => ({ mimeType, basePath: FOLDER, contentData: { artifactUrl } });
const hasPage = (page) => page.querySelector('.page[data-loaded]:not(.loadingIcon)');
const PLAYER_PDF = inPlayer(stored('application/pdf', 'book.pdf'), hasPage);
const PLAYER_ALBUM = inPlayer(stored('application/pdf', 'album.pdf'), hasPage);
const PLAYER_FILM = inPlayer(stored('video/mp4', 'film.mp4'), (page) => page.querySelector('video')?.readyState >= 2);
const streamedPdf = (streamingUrl) => {
  const place = { basePath: streamingUrl, isAvailableLocally: false, contentData: { streamingUrl } };
  return inPlayer({ mimeType: 'application/pdf', ...place }, hasPage);
};

/** `body` is the source of a stream. */
const storingBody = (name, body) => `
  import { fileAt, makeFolder, on } from './platform/files/opfs';
  import { album } from './content-player/testing/pdf';
  export async function run() {
    await makeFolder('${PLACE}');
    const file = await on(await fileAt('${PLACE}/${name}', true), (handle) => handle.createWritable());
    await (${body}).pipeTo(file);
  }`;
export const storing = (name, bytes) =>
  storingBody(name, `(await fetch('data:;base64,${bytes.toString('base64')}')).body`);

export async function quietPage(browser, url) {
  const page = await browser.newPage();
  await page.setViewportSize({ width: 844, height: 390 });
  await page.goto(url + QUIET_PAGE);
  return page;
}

/** The milliseconds from the loading of a module until it has done its work. */
export const run = (page, code) =>
  page.evaluate(async (code) => {
    const start = performance.now();
    await (await import(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })))).run();
    return performance.now() - start;
  }, code);

/** The best time of each source. They take turns, so that a busy moment meets all alike. */
async function timesOf(browser, url, sources) {
  const codes = await Promise.all(sources.map(script));
  const best = codes.map(() => Infinity);
  for (let round = 0; round < ROUNDS; round++) {
    for (const [i, code] of codes.entries()) {
      const page = await quietPage(browser, url);
      best[i] = Math.min(best[i], await run(page, code));
      await page.close();
    }
  }
  return best;
}

/**
 * The greatest memory of a page's process, in MB, while every page of a PDF is drawn in turn. The browser keeps pictures that it
 * has decoded until the phone wants the memory back, as it does here before each look. Linux only.
 */
async function memoryOfPaging(browser, url, player, pages) {
  const page = await quietPage(browser, url);
  // The service worker keeps the process of earlier pages alive, with all that they have left there.
  await (await browser.newCDPSession(page)).send('HeapProfiler.collectGarbage');
  await run(page, await script(player));
  const pressure = await browser.newCDPSession(page);
  const session = await browser.browser().newBrowserCDPSession();
  const readRenderers = async () =>
    (await session.send('SystemInfo.getProcessInfo')).processInfo.filter(({ type }) => type === 'renderer');
  const renderers = await readRenderers();
  const peaks = new Map();
  const frame = page.frames()[1];
  for (let number = 2; number <= pages; number++) {
    await frame.evaluate(async (number) => {
      document.getElementById('nav-next').click();
      const drawn = `[data-page-number="${number}"][data-loaded]:not(.loadingIcon)`;
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(drawn));
    }, number);
    await pressure.send('Memory.simulatePressureNotification', { level: 'critical' });
    for (const { id } of renderers) peaks.set(id, Math.max(peaks.get(id) ?? 0, memoryOf(id)));
  }
  // Pages of other measurements may still have theirs, but only this one has worked.
  const before = new Map(renderers.map(({ id, cpuTime }) => [id, cpuTime]));
  const workOf = ({ id, cpuTime }) => cpuTime - before.get(id);
  const [{ id }] = (await readRenderers()).filter(({ id }) => peaks.has(id)).sort((a, b) => workOf(b) - workOf(a));
  await page.close();
  return peaks.get(id);
}

/** Without the browser's own program, but with what is shared with its other processes: canvases lie there. */
function memoryOf(pid) {
  try {
    const parts = readFileSync(`/proc/${pid}/status`, 'utf8').matchAll(/Rss(?:Anon|Shmem):\s*(\d+)/g);
    return Array.from(parts, ([, kilobytes]) => Number(kilobytes)).reduce((sum, part) => sum + part) / 1024;
  } catch {
    // The process of a closed page has ended.
    return 0;
  }
}

/** The time to the first page of a streamed scan whose pages stand in one list, by that of one with a tree of pages. */
async function delayOfPageList(browser, url) {
  const module = await script("export { scan } from './content-player/testing/pdf'");
  const { scan } = await import(`data:text/javascript,${encodeURIComponent(module)}`);
  const books = { '/list.pdf': scan(200), '/tree.pdf': scan(200, 10) };
  const server = createServer(async ({ url, headers }, response) => {
    const book = books[url];
    const [part, begin = 0, end = book.length - 1] = /(\d+)-(\d+)/.exec(headers.range)?.map(Number) ?? [];
    await sleep(ANSWER_TIME);
    response.writeHead(part === undefined ? 200 : 206, {
      'Accept-Ranges': 'bytes',
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Expose-Headers': '*',
      'Cache-Control': 'no-store',
      'Content-Length': end + 1 - begin,
      'Content-Range': `bytes ${begin}-${end}/${book.length}`,
    });
    response.end(book.subarray(begin, end + 1));
  });
  await new Promise((listening) => server.listen(0, '127.0.0.1', listening));
  try {
    const address = `http://127.0.0.1:${server.address().port}`;
    const [list, tree] = await timesOf(
      browser,
      url,
      Object.keys(books).map((name) => streamedPdf(address + name)),
    );
    return list / tree;
  } finally {
    server.close();
  }
}

/** Puts a book and the sample film on the device, and lets the service worker serve them. */
async function prepare(browser, url) {
  const page = await browser.newPage();
  const text =
    '<p>Rain soaks into the ground, fills the wells and feeds the rivers in the dry months of the year.'.repeat(28);
  await page.setContent(
    Array.from({ length: PAGES }, (_, i) => `<h1 style="break-before: page">Page ${i + 1}</h1>${text}`).join(''),
  );
  const files = {
    'book.pdf': await page.pdf({ format: 'A4' }),
    'film.mp4': readFileSync('sample-platform/files/water-cycle.mp4'),
  };
  await page.goto(url);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  for (const [name, bytes] of Object.entries(files)) await run(page, await script(storing(name, bytes)));
  await run(page, await script(storingBody('album.pdf', `new Blob([await album(${PHOTOS})]).stream()`)));
  await page.close();
}

export async function bench(browser) {
  ensureBuilt();
  const server = await startServer({ port: 0 });
  try {
    await prepare(browser, server.url);
    const [bareBook, book, bareAlbum, album, bareFilm, film] = await timesOf(browser, server.url, [
      barePdf('book.pdf'),
      PLAYER_PDF,
      barePdf('album.pdf'),
      PLAYER_ALBUM,
      BARE_FILM,
      PLAYER_FILM,
    ]);
    return {
      [`first page of a PDF of ${PAGES} pages : in the bare renderer (at most 1.5)`]: book / bareBook,
      [`first page of a PDF of ${PHOTOS} large photos : in the bare renderer (at most 1.5)`]: album / bareAlbum,
      'ms by which the first frame of a film follows that of a bare video (at most 300)': film - bareFilm,
      'first page of a streamed list of 200 pages : of a tree (at most 2)': await delayOfPageList(browser, server.url),
      'MB of the page while paging through the PDF (at most 250)': await memoryOfPaging(
        browser,
        server.url,
        PLAYER_PDF,
        PAGES,
      ),
      'MB of the page while paging through the photos (at most 250)': await memoryOfPaging(
        browser,
        server.url,
        PLAYER_ALBUM,
        PHOTOS,
      ),
    };
  } finally {
    await server.close();
  }
}
