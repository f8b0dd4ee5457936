// The start of the built app, as users see it every day: its files are kept on the device.
import { createServer } from 'node:http';
import { esbuild, withBuiltApp } from '../tools/pages.mjs';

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

export const bench = (browser) =>
  withBuiltApp(async (url) => {
    // The first start fetches the files.
    const page = await browser.newPage();
    await page.goto(url);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await page.waitForLoadState('networkidle');
    await page.close();
    const ionic = await withPage(await emptyIonicPage(), (address) => timeOf(browser, address, firstPaint));
    return {
      'first paint of the app : of an empty page of Ionic': (await timeOf(browser, url, firstPaint)) / ionic,
      'first screen of the app : first paint of that page': (await timeOf(browser, url, firstScreen)) / ionic,
    };
  });
