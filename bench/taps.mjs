// How soon the built app answers a finger during the first start, on a processor slowed four times: the time from the touch
// to the next paint, in parts of the tenth of a second that still feels immediate.
import { ensureBuilt, startServer } from '../tools/server.mjs';

const ROUNDS = 3;
export const IMMEDIATE = 100;

/** Runs in the page: keeps the longest answer to a touch. */
function watchTaps() {
  globalThis.slowest = 0;
  const keep = (list) => {
    const taps = list.getEntries().filter(({ interactionId }) => interactionId);
    globalThis.slowest = Math.max(globalThis.slowest, ...taps.map(({ duration }) => duration));
  };
  new PerformanceObserver(keep).observe({ type: 'event', durationThreshold: 16 });
}

export async function openPhone(browser, url) {
  const page = await browser.newPage();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.addInitScript(watchTaps);
  const devTools = await browser.newCDPSession(page);
  await devTools.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  const slowDown = (rate) => devTools.send('Emulation.setCPUThrottlingRate', { rate });
  await slowDown(4);
  const touch = (type, ...touchPoints) => devTools.send('Input.dispatchTouchEvent', { type, touchPoints });
  await page.goto(url);

  /** How long a quiet page takes to answer this input. */
  const timed = async (input) => {
    // Nothing of the screen before is going on any more.
    await page.waitForLoadState('networkidle');
    await page.waitForTimeout(1000);
    await page.evaluate(() => (globalThis.slowest = 0));
    await input();
    await page.waitForTimeout(500);
    // A page that is still busy hasn't been told of the tap's length yet.
    await page.evaluate(() => new Promise((idle) => globalThis.requestIdleCallback(() => idle(), { timeout: 10_000 })));
    return page.evaluate(() => globalThis.slowest);
  };
  const tap = async (selector) => {
    const target = page.locator(selector).first();
    await target.waitFor();
    return timed(async () => {
      const { x, y, width, height } = await target.boundingBox();
      await touch('touchStart', { x: x + width / 2, y: y + height / 2 });
      await page.waitForTimeout(80);
      await touch('touchEnd');
    });
  };
  const type = (key) => timed(() => page.keyboard.press(key));
  return { page, tap, type, slowDown };
}

/** The first start, up to the books. */
async function tapThrough(browser, url) {
  const { page, tap } = await openPhone(browser, url);
  const submit = 'ion-alert .alert-button:last-child';
  const times = { 'a language': await tap('ion-radio') };
  times['CONTINUE to the next screen'] = await tap('page-language-settings ion-footer button');
  times['a role'] = await tap('page-user-type-selection .card');
  await tap('page-user-type-selection ion-footer button');
  await tap('app-permission .qv-btn-outline-info');
  times['the board that opens the first list'] = await tap('app-profile-settings .board');
  await tap('ion-alert [role=radio]');
  await tap(submit);
  times['a select'] = await tap('app-select-field:nth-of-type(2) ion-select');
  await tap('ion-alert [role=checkbox]');
  await tap(submit);
  await tap('app-select-field:nth-of-type(3) ion-select');
  await tap('ion-alert [role=checkbox]');
  await tap(submit);
  times['CONTINUE that saves'] = await tap('app-profile-settings ion-footer button');
  await tap('app-district-mapping ion-footer button:enabled');
  await page.locator('app-explore-books .hit').first().waitFor();
  times['a pill'] = await tap('app-explore-books .pill:nth-child(3)');
  await page.close();
  return times;
}

export async function bench(browser) {
  ensureBuilt();
  const best = {};
  for (let round = 0; round < ROUNDS; round++) {
    // Another port is another origin: a fresh install.
    const server = await startServer({ port: 0 });
    try {
      for (const [name, time] of Object.entries(await tapThrough(browser, server.url))) {
        best[name] = Math.min(best[name] ?? Infinity, time / IMMEDIATE);
      }
    } finally {
      await server.close();
    }
  }
  return Object.fromEntries(Object.entries(best).map(([name, time]) => [`tap on ${name} : ${IMMEDIATE} ms`, time]));
}
