// The start of the built app, as users see it every day: its files are kept on the device.
import { ensureBuilt, startServer } from '../tools/pages.mjs';

const ROUNDS = 5;
const firstPaint = () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime;
const firstScreen = () => !document.querySelector('#splash') && performance.now();

/** The best time of some rounds, from the tap on the app's icon on. */
async function timeOf(browser, url, isReached) {
  let best = Infinity;
  for (let round = 0; round < ROUNDS; round++) {
    const page = await browser.newPage();
    await page.goto(url);
    best = Math.min(best, await (await page.waitForFunction(isReached)).jsonValue());
    await page.close();
  }
  return best;
}

export async function bench(browser) {
  ensureBuilt();
  const server = await startServer({ port: 0 });
  try {
    // The first start fetches the files.
    const page = await browser.newPage();
    await page.goto(server.url);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await page.waitForLoadState('networkidle');
    await page.close();
    const bare = await timeOf(browser, 'data:text/html,<title>empty</title>.', firstPaint);
    return {
      'first paint of the app : of an empty page': (await timeOf(browser, server.url, firstPaint)) / bare,
      'first screen of the app : first paint of an empty page': (await timeOf(browser, server.url, firstScreen)) / bare,
    };
  } finally {
    await server.close();
  }
}
