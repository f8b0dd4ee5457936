// The start of the built app, as users see it every day: its files are kept on the device.
import { createServer } from 'node:http';
import esbuild from 'esbuild';
import { withBuiltApp } from '../tools/server.mjs';
import { slowLine } from '../tools/slow-line.mjs';

const ROUNDS = 5;
const GOOD_LINE = { bytesPerSecond: 10_000_000, roundTrip: 1 };
const WEAK_LINE = { bytesPerSecond: 5000, roundTrip: 1000 };
/** An address as it is printed in textbooks. */
const CODE = '/zorv/SC6E00';
const MOST_BY_CODE = 1.2;
const firstPaint = () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime;
const firstScreen = () => !document.querySelector('#splash') && performance.now();

/** The best times of some rounds, from the tap on the app's icon or a link on. The addresses take turns. */
async function timesOf(browser, urls, isReached) {
  const best = urls.map(() => Infinity);
  for (let round = 0; round < ROUNDS; round++) {
    for (const [i, url] of urls.entries()) {
      const page = await browser.newPage();
      await page.goto(url);
      best[i] = Math.min(best[i], await (await page.waitForFunction(isReached)).jsonValue());
      await page.close();
    }
  }
  return best;
}
const timeOf = async (browser, url, isReached) => (await timesOf(browser, [url], isReached))[0];

/** A page with nothing but an empty application of Ionic and a word. */
async function emptyIonicPage() {
  const contents = `import '@ionic/core/css/core.css';
    import { defineCustomElement } from '@ionic/core/components/ion-app.js';
    defineCustomElement();`;
  const build = { bundle: true, minify: true, format: 'esm', write: false, outdir: '.' };
  const { outputFiles } = await esbuild.build({ ...build, stdin: { contents, resolveDir: '.' } });
  const [script, style] = ['.js', '.css'].map((end) => outputFiles.find(({ path }) => path.endsWith(end)).text);
  return `<!doctype html><style>${style}</style><script type="module">${script}</script><ion-app>empty</ion-app>`;
}

async function withPage(html, work) {
  const server = createServer((_, response) => response.setHeader('Content-Type', 'text/html').end(html));
  await new Promise((listening) => server.listen(0, '127.0.0.1', listening));
  try {
    return await work(`http://127.0.0.1:${server.address().port}`);
  } finally {
    server.close();
  }
}

/** The first start fetches the files. */
async function install(browser, url) {
  const page = await browser.newPage();
  await page.goto(url);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.waitForLoadState('networkidle');
  await page.close();
}

/** On a weak line, by how much a start by a printed code takes longer than one by the icon. */
async function startByCode(browser, serverUrl) {
  const speed = { ...GOOD_LINE };
  const line = await slowLine(serverUrl, speed);
  try {
    await install(browser, line.url);
    Object.assign(speed, WEAK_LINE);
    const [byIcon, byCode] = await timesOf(browser, [line.url, line.url + CODE], firstScreen);
    const ratio = byCode / byIcon;
    if (ratio > MOST_BY_CODE) throw new Error(`A start by a code takes ${ratio.toFixed(2)} times one by the icon`);
    return ratio;
  } finally {
    line.close();
  }
}

export const bench = (browser) =>
  withBuiltApp(async (url) => {
    await install(browser, url);
    const ionic = await withPage(await emptyIonicPage(), (address) => timeOf(browser, address, firstPaint));
    return {
      'first paint of the app : of an empty page of Ionic': (await timeOf(browser, url, firstPaint)) / ionic,
      'first screen of the app : first paint of that page': (await timeOf(browser, url, firstScreen)) / ionic,
      [`first screen by a code : by the icon, on a weak line (at most ${MOST_BY_CODE})`]: await startByCode(
        browser,
        url,
      ),
    };
  });
