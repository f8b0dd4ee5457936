// The very first start, on a line of 400 kbit/s and 400 ms.
import { BUDGET } from '../tools/first-screen.mjs';
import { ensureBuilt, startServer } from '../tools/server.mjs';
import { slowLine } from '../tools/slow-line.mjs';

const LINE = { bytesPerSecond: 50_000, roundTrip: 400 };
const MOST_TIME = 1.3;

/** The page takes the time itself: its answer may be slow to arrive, while the rest of the app is on the line already. */
const usableAt = () => !document.querySelector('#splash') && !!document.querySelector('ion-radio') && Date.now();

export async function bench(browser) {
  ensureBuilt();
  const server = await startServer({ port: 0 });
  // Its port makes it a site that the browser has never seen.
  const line = await slowLine(server.url, LINE);
  const page = await browser.newPage();
  try {
    await page.goto(line.url, { waitUntil: 'commit' });
    const end = await (await page.waitForFunction(usableAt, undefined, { timeout: 120_000 })).jsonValue();
    const seconds = (end - (await page.evaluate(() => performance.timeOrigin))) / 1000;
    const bytes = line.deliveredBy(end);
    const ratio = seconds / (bytes / LINE.bytesPerSecond);
    if (bytes > BUDGET || ratio > MOST_TIME) throw new Error(`${bytes} bytes in ${ratio.toFixed(2)} times their time`);
    return {
      [`kB before the first screen can be used (at most ${BUDGET / 1000})`]: bytes / 1000,
      [`time until then : time of these bytes on the line (at most ${MOST_TIME})`]: ratio,
      'seconds until then': seconds,
    };
  } finally {
    await page.close();
    line.close();
    await server.close();
  }
}
