// How soon a code that comes before the camera has its page opening: at full speed, and on a processor slowed four times.
import encodeQR from 'qr';
import { withBuiltApp } from '../tools/server.mjs';
import { openPhone } from './taps.mjs';

/** How much the processor is slowed in each scan. */
const ROUNDS = [1, 1, 1, 4, 4, 4];
const ALLOWED = 300;
/** Leads to a list, which changes nothing on the device. */
const CODE = 'BUNDLE';

/** Runs in the page: a camera that films a canvas, so that the moment of the first readable frame is known. */
function installCamera() {
  const { document, navigator } = globalThis;
  const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
  const context = canvas.getContext('2d');
  globalThis.film = (rows = []) => {
    const side = 400 / rows.length;
    context.fillStyle = '#ddd';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.fillStyle = '#222';
    context.beginPath();
    rows.forEach((row, y) =>
      row.forEach((isInk, x) => isInk && context.rect(440 + x * side, 160 + y * side, side, side)),
    );
    context.fill();
  };
  navigator.permissions.query = async () => ({ state: 'granted' });
  navigator.mediaDevices.enumerateDevices = async () => [{ kind: 'videoinput' }];
  navigator.mediaDevices.getUserMedia = async () => {
    const stream = canvas.captureStream();
    globalThis.film();
    return stream;
  };
}

/** Runs in the page: shows the code, and answers the time until the next page is in the document. */
async function timeScan(rows) {
  const start = performance.now();
  globalThis.film(rows);
  while (!globalThis.document.querySelector('app-search')) await new Promise((resolve) => setTimeout(resolve, 2));
  return performance.now() - start;
}

export async function measure(browser, url) {
  const { page, tap } = await openPhone(browser, url);
  await page.evaluate(installCamera);
  await tap('ion-radio');
  await tap('page-language-settings ion-footer button');
  await tap('page-user-type-selection .card');
  await tap('page-user-type-selection ion-footer button');
  await tap('app-permission .qv-btn-outline-info');

  const times = [];
  const devTools = await browser.newCDPSession(page);
  for (const rate of ROUNDS) {
    await devTools.send('Emulation.setCPUThrottlingRate', { rate });
    await tap('app-profile-settings:not(.ion-page-hidden) .scan .qv-btn');
    // The time that it takes to aim.
    await page.waitForTimeout(2000);
    times.push(await page.evaluate(timeScan, encodeQR(CODE, 'raw')));
    await page.locator('qv-library-card').first().waitFor();
    // To the selects of the board screen, and from there to its offer to scan.
    await tap('app-search .page-back');
    await tap('app-profile-settings:not(.ion-page-hidden) .page-back');
  }
  await page.close();
  const slowest = (rate) => Math.max(...times.filter((_, round) => ROUNDS[round] === rate)) / ALLOWED;
  return {
    [`first readable frame to the opening page : ${ALLOWED} ms (at most 1)`]: slowest(1),
    [`the same, slowed four times : ${ALLOWED} ms`]: slowest(4),
  };
}

export const bench = (browser) => withBuiltApp((url) => measure(browser, url));
