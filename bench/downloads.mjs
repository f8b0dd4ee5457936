// The downloads tab of the built app with 1,000 downloads, on a processor slowed four times: how soon it shows, beside a tab
// with 10, and how soon a tick and "select all" are answered. And how long a whole book takes from the tap on, on a processor as
// it is, beside fetching and unpacking its packages.
import esbuild from 'esbuild';
import { ensureBuilt, startServer } from '../tools/server.mjs';
import { IMMEDIATE, openPhone } from './taps.mjs';
import { DOWNLOAD, openBook, passFirstStart as openLibrary, REMOVE } from './textbook.mjs';

const ROUNDS = 3;
const CARD = 'app-downloads-tab input';
const BOOK = { identifier: 'tables5', lessons: 100 };
const CONFIRM = 'app-confirm-alert .popover-color';

/** Runs in the page: makes the list so long with copies of a lesson that was really downloaded. */
async function fillWith(count) {
  const { dbService } = globalThis.quorvel;
  const [lesson] = await dbService.read({ table: 'content' });
  const { _id, ...row } = lesson;
  const columns = Object.keys(row);
  const copies = Array.from({ length: count - 1 }, (_, index) =>
    Object.values({ ...row, identifier: `copy-${index}` }),
  );
  await dbService.executeMany(`INSERT INTO content (${columns}) VALUES (${columns.map(() => '?')})`, copies);
}

/**
 * Runs in the page: the time from a tap on the tab until the first frame with cards has been drawn. The frame after it may have
 * to wait until the rest of the list is read.
 */
function timeToCards(card) {
  const start = performance.now();
  document.querySelector('ion-tab-button .downloads').click();
  return new Promise((resolve) => {
    // Told of what it observes anew: once, and last of all before a frame is drawn.
    const observer = new ResizeObserver(() => {
      if (document.querySelector(card)?.checkVisibility({ opacityProperty: true })) {
        observer.disconnect();
        setTimeout(() => resolve(performance.now() - start));
      } else requestAnimationFrame(look);
    });
    const look = () => {
      observer.disconnect();
      observer.observe(document.body);
    };
    look();
  });
}

async function measure(browser, url, count, { passFirstStart, download }) {
  const { page, tap } = await openPhone(browser, url);
  await page.waitForFunction('window.quorvel?.isInitialised');
  await page.evaluate(`(${passFirstStart})(window.quorvel, 'teacher')`);
  await page.evaluate(`(${download})(window.quorvel, 'food-groups')`);
  await page.goto(url, { waitUntil: 'networkidle' });
  await page.locator('ion-tab-bar').waitFor();
  await page.evaluate(fillWith, count);
  await page.waitForTimeout(2000);
  const shown = await page.evaluate(timeToCards, CARD);
  const tick = await tap(CARD);
  const all = await tap('app-downloads-tab .strip button');
  await page.getByText(`${count} selected`).waitFor();
  await page.close();
  return { shown, tick, all };
}

/** Runs in the page: taps, and answers how long the queue needs from then on, and the addresses that it has fetched. */
async function timeOfDownload(button) {
  const addresses = new Set();
  const start = performance.now();
  document.querySelector(button).click();
  await new Promise((resolve) => {
    globalThis.quorvel.downloadService.getActiveDownloadRequests().subscribe((queue) => {
      for (const { downloadUrl } of queue) if (downloadUrl) addresses.add(downloadUrl);
      if (addresses.size && !queue.length) resolve();
    });
  });
  return { whole: performance.now() - start, addresses: [...addresses] };
}

/** Runs in the page: how long a worker that does nothing else needs for these packages. */
async function timeOfPackages({ code, addresses }) {
  const { Blob, URL, Worker } = globalThis;
  const worker = new Worker(URL.createObjectURL(new Blob([code])));
  const start = performance.now();
  worker.postMessage({ id: 1, name: 'fetchAndUnpack', args: [addresses], listener: -1 });
  const { error } = await new Promise((resolve) => (worker.onmessage = ({ data }) => resolve(data)));
  if (error) throw new Error(error.message);
  return performance.now() - start;
}

async function bringBook(browser, url, code) {
  const { identifier, lessons } = BOOK;
  const { page, slowDown } = await openPhone(browser, url);
  await slowDown(1);
  await openLibrary(page, url);
  await page.evaluate(openBook, { identifier, elements: [DOWNLOAD, REMOVE] });
  await page.locator(DOWNLOAD).click();
  await page.locator(CONFIRM).waitFor();
  await page.waitForLoadState('networkidle');
  await page.waitForTimeout(2000);
  const { whole, addresses } = await page.evaluate(timeOfDownload, CONFIRM);
  const stored = await page.evaluate(
    (book) =>
      globalThis.quorvel.dbService.execute(
        `SELECT identifier FROM content WHERE identifier LIKE '${book}-%x%' AND content_state = 2`,
      ),
    identifier,
  );
  if (stored.length !== lessons) throw new Error(`Of ${lessons} lessons, ${stored.length} have come.`);
  const bare = await page.evaluate(timeOfPackages, { code, addresses });
  await page.close();
  return { whole, bare };
}

export async function bench(browser) {
  ensureBuilt();
  const { runnerImport } = await import('vite');
  const { module: situations } = await runnerImport('./sdk/testing/situations.ts');
  const { outputFiles } = await esbuild.build({
    entryPoints: ['bench/plain-unpacking.worker.ts'],
    tsconfig: 'tsconfig.json',
    bundle: true,
    write: false,
  });
  const runs = { 10: [], 1000: [], book: [] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const [count, results] of Object.entries(runs)) {
      // Another port is another origin: a fresh install.
      const server = await startServer({ port: 0 });
      try {
        results.push(
          count === 'book'
            ? await bringBook(browser, server.url, outputFiles[0].text)
            : await measure(browser, server.url, Number(count), situations),
        );
      } finally {
        await server.close();
      }
    }
  }
  const best = (count, name) => Math.min(...runs[count].map((times) => times[name]));
  return {
    'a book of 100 small lessons : fetching and unpacking its packages': best('book', 'whole') / best('book', 'bare'),
    'the tab with 1,000 downloads : with 10': best(1000, 'shown') / best(10, 'shown'),
    [`a tick among 1,000 : ${IMMEDIATE} ms`]: best(1000, 'tick') / IMMEDIATE,
    [`"select all" of 1,000 : ${IMMEDIATE} ms`]: best(1000, 'all') / IMMEDIATE,
  };
}
