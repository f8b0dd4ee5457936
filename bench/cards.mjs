// A long list of cards under a finger, on a processor slowed four times: the length of its frames, beside that of plain rows.
import { execFileSync } from 'node:child_process';
import { startServer } from '../tools/server.mjs';

const PAGE = '.gen/bench-cards';
const ROUNDS = 3;
/** In pixels, and pixels a second: a quick swipe past more than a hundred cards. */
const SWIPE = { x: 195, y: 600, yDistance: -12_000, speed: 3000 };

/** Runs in the page: keeps the time of every frame. */
function watchFrames() {
  globalThis.frameTimes = [];
  requestAnimationFrame(function keep(time) {
    globalThis.frameTimes.push(time);
    requestAnimationFrame(keep);
  });
}

async function frameLength(browser, url) {
  const page = await browser.newPage();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto(url, { waitUntil: 'networkidle' });
  await page.getByText('part 999').waitFor();
  const devTools = await browser.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.evaluate(watchFrames);
  await devTools.send('Input.synthesizeScrollGesture', SWIPE);
  const { times, scrolled } = await page.evaluate(() => ({
    times: globalThis.frameTimes,
    scrolled: document.querySelector('app-root').scrollTop,
  }));
  await page.close();
  if (scrolled < -SWIPE.yDistance / 2) throw new Error(`The list moved by ${scrolled} pixels only.`);
  return (times.at(-1) - times[0]) / (times.length - 1);
}

export async function bench(browser) {
  const build = ['node_modules/@angular/cli/bin/ng.js', 'build', '--configuration', 'production,cards'];
  execFileSync(process.execPath, build, { stdio: ['ignore', 'ignore', 'inherit'] });
  const server = await startServer({ port: 0, appRoot: PAGE });
  const best = { rows: Infinity, books: Infinity, courses: Infinity };
  try {
    for (let round = 0; round < ROUNDS; round++) {
      for (const kind of Object.keys(best)) {
        best[kind] = Math.min(best[kind], await frameLength(browser, `${server.url}/?${kind}`));
      }
    }
  } finally {
    await server.close();
  }
  return {
    'a frame of 1,000 textbook cards : of 1,000 plain rows': best.books / best.rows,
    'a frame of 1,000 course cards : of 1,000 plain rows': best.courses / best.rows,
  };
}
