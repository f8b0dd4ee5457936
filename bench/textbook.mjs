// The page of a book of 1,200 lessons, in Urdu, on a processor slowed four times: how soon it answers a finger, and how soon
// its download is offered and it shows its contents from the device, beside a book of ten lessons.
import { readFileSync } from 'node:fs';
import esbuild from 'esbuild';
import { ensureBuilt, startServer } from '../tools/server.mjs';
import { IMMEDIATE, openPhone } from './taps.mjs';

const ROUNDS = 5;
const [LONG, SHORT] = ['tables60', 'tables2'];
/** Opened first, so that neither of them pays for what is loaded only once. */
const OTHER = 'science6';
const PAGE = 'app-collection-detail-qrx';
const PATIENCE = { timeout: 120_000 };

/** Of the page that is in front. */
const SHOWN = '.ion-page:not(.ion-page-invisible) > ion-content';
const LESSON = `${SHOWN} app-collection-child`;
export const DOWNLOAD = `${SHOWN} [name=cloud-download-outline]`;
/** There is something to remove as soon as the outline is stored. */
export const REMOVE = `${SHOWN} [name=trash-outline]`;

/** Runs in the page: opens a book, and answers the times until each of the elements is painted. */
export async function openBook({ identifier, elements }) {
  const { document, history, PopStateEvent } = globalThis;
  const start = performance.now();
  const state = { content: { identifier }, trail: [{ url: '/tabs/resources' }] };
  history.pushState(state, '', `/collection-detail-qrx;n=${Date.now()}`);
  globalThis.dispatchEvent(new PopStateEvent('popstate', { state }));
  const times = [];
  for (const element of elements) {
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector(element));
    await new Promise((painted) => setTimeout(painted));
    times.push(performance.now() - start);
  }
  return times;
}

/** Runs in the page: how many files the device's storage holds. */
async function countFiles() {
  const { navigator } = globalThis;
  const count = async (folder) => {
    let files = 0;
    for await (const entry of folder.values()) files += entry.kind === 'file' ? 1 : await count(entry);
    return files;
  };
  const device = await (await navigator.storage.getDirectory()).getDirectoryHandle('device');
  return count(await device.getDirectoryHandle('internal'));
}

async function closeBook(page) {
  await page.waitForTimeout(1000);
  await page.keyboard.press('Escape');
  await page.locator(PAGE).waitFor({ state: 'detached' });
  await page.waitForTimeout(1000);
}

export async function passFirstStart(page, url) {
  const { code } = await esbuild.transform(readFileSync('sdk/testing/situations.ts', 'utf8'), {
    loader: 'ts',
    format: 'iife',
    globalName: 'situations',
  });
  await page.waitForFunction('window.quorvel?.isInitialised', null, PATIENCE);
  await page.evaluate(`(async () => {
    ${code}
    await situations.passFirstStart(quorvel, 'teacher');
    await situations.prefer(quorvel, { quorvelselected_language_code: 'ur' });
  })()`);
  await page.goto(url);
  await page.locator('app-explore-books .hit').first().waitFor(PATIENCE);
}

export async function measure(browser, url) {
  const { page, tap } = await openPhone(browser, url);
  await passFirstStart(page, url);
  const outlines = {};
  for (const book of [OTHER, SHORT, LONG]) {
    const before = await page.evaluate(countFiles);
    const [offered, stored] = await page.evaluate(openBook, { identifier: book, elements: [DOWNLOAD, REMOVE] });
    outlines[book] = { offered, stored, files: (await page.evaluate(countFiles)) - before };
    await closeBook(page);
  }
  // The pictures of its lessons come behind the scenes.
  while ((await page.evaluate(countFiles)) < 1200) await page.waitForTimeout(1000);

  const times = { [SHORT]: [], [LONG]: [], unit: [], pill: [] };
  const openStored = async (identifier) => (await page.evaluate(openBook, { identifier, elements: [LESSON] }))[0];
  const keep = (name, time) => times[name].push(time);
  const median = (name) => times[name].toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)];
  for (let round = 0; round < ROUNDS; round++) {
    keep(SHORT, await openStored(SHORT));
    await closeBook(page);
    keep(LONG, await openStored(LONG));
    await page.locator(`#${LONG}-60`).waitFor();
    keep('pill', Math.max(await tap(`${PAGE} .pill:nth-child(2)`), await tap(`${PAGE} .pill:nth-child(1)`)));
    // With the first unit closed, the second one is within reach.
    await tap(`#${LONG}-1 .unit`);
    keep('unit', await tap(`#${LONG}-2 .unit`));
    await page.locator(`#${LONG}-2x20`).waitFor();
    await closeBook(page);
  }
  await page.close();
  return {
    'tap until the download of 1,200 lessons is offered : of 10 (at most 2)':
      outlines[LONG].offered / outlines[SHORT].offered,
    'seconds until the outline of 1,200 lessons is stored': outlines[LONG].stored / 1000,
    'files written until then (at most 100)': outlines[LONG].files,
    [`opening a unit : ${IMMEDIATE} ms`]: median('unit') / IMMEDIATE,
    [`changing the pill : ${IMMEDIATE} ms`]: median('pill') / IMMEDIATE,
    'first screen of contents from the device, 1,200 lessons : 10 (at most 1.5)': median(LONG) / median(SHORT),
  };
}

export async function bench(browser) {
  ensureBuilt();
  // For tests, packages come as over a good line.
  const server = await startServer({ port: 0, testControls: true });
  try {
    return await measure(browser, server.url);
  } finally {
    await server.close();
  }
}
