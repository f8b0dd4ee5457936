// The downloads tab of the built app with 1,000 downloads, on a processor slowed four times: how soon it shows, beside a tab
// with 10, and how soon a tick and "select all" are answered.
import { ensureBuilt, startServer } from '../tools/server.mjs';
import { IMMEDIATE, openPhone } from './taps.mjs';

const ROUNDS = 3;
const CARD = 'app-downloads-tab input';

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

/** Runs in the page: the time from a tap on the tab until a frame with cards has been drawn. */
async function timeToCards(card) {
  const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const start = performance.now();
  document.querySelector('ion-tab-button .downloads').click();
  while (!document.querySelector(card)?.checkVisibility({ opacityProperty: true })) await frame();
  await frame();
  return performance.now() - start;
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

export async function bench(browser) {
  ensureBuilt();
  const { runnerImport } = await import('vite');
  const { module: situations } = await runnerImport('./sdk/testing/situations.ts');
  const runs = { 10: [], 1000: [] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const [count, results] of Object.entries(runs)) {
      // Another port is another origin: a fresh install.
      const server = await startServer({ port: 0 });
      try {
        results.push(await measure(browser, server.url, Number(count), situations));
      } finally {
        await server.close();
      }
    }
  }
  const best = (count, name) => Math.min(...runs[count].map((times) => times[name]));
  return {
    'the tab with 1,000 downloads : with 10': best(1000, 'shown') / best(10, 'shown'),
    [`a tick among 1,000 : ${IMMEDIATE} ms`]: best(1000, 'tick') / IMMEDIATE,
    [`"select all" of 1,000 : ${IMMEDIATE} ms`]: best(1000, 'all') / IMMEDIATE,
  };
}
