/*
 * Drives a real Chromium against a small local server to see how the service worker handles
 * starts, updates, build values and device files. Two versions of a tiny app are built once;
 * `deploy` chooses the one that `served` holds, and `isDown` cuts the connection. Each test gets a
 * new browser context, so that no worker or cache remains from the one before. The server has to
 * listen first, as its port becomes part of `origin`.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { readFileSync } from 'node:fs';
import { chromium, type Browser, type BrowserContext, type Page } from '@playwright/test';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { esbuild, serviceWorker } from '../tools/pages.mjs';
import { launchOptions } from '../tools/setup.mjs';

/** What the server has: a small app in one version, and pages of its own. */
let served: Map<string, string>;
let isDown = false;
let server: Server;
let browser: Browser;
let context: BrowserContext;
let origin = '';
/**
 * Counted from 0: `deploy(1, …)` brings version 2.
 */
const apps: Map<string, string>[] = [];

const SERVER_PAGES = [
  '/auth/realms',
  '/oauth2callback',
  '/google/auth',
  '/sso/sign-in',
  '/sign-in/help',
  '/api/x',
  '/v1/y',
];
const TYPES: Record<string, string> = { js: 'text/javascript', json: 'application/json' };

async function buildApp(version: number): Promise<Map<string, string>> {
  const register = await esbuild.build({ entryPoints: ['platform/sw/register.ts'], format: 'esm', write: false });
  // Script names carry the version, so the server no longer has those of version 1 once version 2
  // is deployed. The title changes from "starts" only after the registration has finished, which
  // the tests use as a signal.
  const files = {
    '/index.html': `<!doctype html><title>starts</title><script type="module" src="/main-AAAAAAA${version}.js"></script>`,
    '/register.js': register.outputFiles[0]!.text,
    [`/main-AAAAAAA${version}.js`]: `
      import { registerServiceWorker } from '/register.js';
      await registerServiceWorker(['tabs', 'search']);
      document.title = 'app ${version}';`,
    [`/late-AAAAAAA${version}.js`]: `export const version = ${version};`,
  };
  const outfile = `.out/sw-test/${version}.js`;
  await esbuild.build(serviceWorker(false, { version: `${version}`, files: Object.keys(files) }, outfile));
  const pages = SERVER_PAGES.map((path): [string, string] => [path, `<title>server</title>`]);
  // The server offers the start page as "/" and not under its file name.
  const { '/index.html': index, ...rest } = files;
  return new Map([...Object.entries({ ...rest, '/': index, '/sw.js': readFileSync(outfile, 'utf8') }), ...pages]);
}

beforeAll(async () => {
  apps.push(await buildApp(1), await buildApp(2));
  server = createServer((request, response) => {
    // A destroyed socket is a network error to the browser, as without a connection; an error
    // status would still be an answer.
    if (isDown) return void request.socket.destroy();
    const { pathname } = new URL(request.url!, 'http://localhost');
    // Addresses of screens get the start page. The word boundary lets "/search;n=2" through but
    // not "/searching".
    const isScreen = /^\/(tabs|search|play)\b/.test(pathname);
    const body = served.get(isScreen ? '/' : pathname);
    // The type follows from the extension: "/sw.js" gives "js", while "/" has none and counts as
    // HTML.
    response.writeHead(body === undefined ? 404 : 200, {
      'Content-Type': TYPES[pathname.split('.')[1]!] ?? 'text/html',
      'Cache-Control': 'no-cache',
    });
    response.end(body);
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  browser = await chromium.launch(launchOptions());
});
afterAll(async () => {
  await browser.close();
  server.close();
});
beforeEach(async () => {
  isDown = false;
  deploy(0, 'first');
  context = await browser.newContext({ baseURL: origin });
});
afterEach(() => context.close());

function deploy(app: number, buildValue: string): void {
  // Copies into a new map, so the built apps stay as they are when build values change.
  served = new Map([...apps[app]!, ['/build-config.json', JSON.stringify({ buildValue })]]);
}

/**
 * `isSo` runs inside the page and can't use variables of this file. Evaluating fails while the
 * page is being replaced, which counts as "not yet".
 */
const until = (page: Page, isSo: () => Promise<boolean>) =>
  expect.poll(() => page.evaluate(isSo).catch(() => false)).toBe(true);

/** Opens the app and waits until it could start without a connection. */
async function openApp(): Promise<Page> {
  const page = await context.newPage();
  await page.goto('/');
  await until(page, async () => !!navigator.serviceWorker.controller && !!(await caches.match('/screens.json')));
  return page;
}
const titleAt = async (page: Page, address: string) => {
  await page.goto(address);
  // "starts" is the title before the app's script has done its work. Pages of the server have
  // another one from the beginning and pass at once.
  await page.waitForFunction(() => document.title !== 'starts');
  return page.title();
};
const buildValue = (page: Page) =>
  page.evaluate(async () => (await (await fetch('/build-config.json')).json()).buildValue);

test('the app starts without a connection at each of its screens and by a shared link', async () => {
  const page = await openApp();
  isDown = true;
  for (const address of ['/', '/?utm_source=x', '/tabs/resources', '/search;n=2', '/play/content/do_1'])
    expect(await titleAt(page, address), address).toBe('app 1');
  // A sign-in that goes from page to page must not end in the app.
  const failed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/auth/realms'));
  // Navigates from within the page, because `goto` would throw when the connection fails, and here
  // the failure is what the test waits for.
  await page.evaluate(() => (location.href = '/auth/realms'));
  await failed;
});

test('the pages of the server are left to it', async () => {
  const page = await openApp();
  // The query resembles the return from a sign-in and must not change who answers.
  for (const address of SERVER_PAGES) expect(await titleAt(page, `${address}?code=1`), address).toBe('server');
});

test('build values come from the server, and without it they are the last known ones', async () => {
  const page = await openApp();
  expect(await buildValue(page)).toBe('first');
  // Only the build value changes. Fetching it while connected also replaces the remembered one, so
  // that "second" and not "first" is found when the server is down.
  deploy(0, 'second');
  expect(await buildValue(page)).toBe('second');
  isDown = true;
  expect(await buildValue(page)).toBe('second');
});

test('an update waits until no other page needs the old files', async () => {
  const page = await openApp();
  const other = await openApp();
  deploy(1, 'first');
  // The reload finds the new worker, which has to wait because `other` still runs under the old
  // one. That is why the second reload shows version 1 again.
  await page.reload();
  await until(page, async () => !!(await navigator.serviceWorker.getRegistration())?.waiting);
  await page.reload();
  await page.waitForFunction(() => document.title === 'app 1');
  // The server has dropped this script, so it can only come from the old worker's cache. The
  // import is passed as text because the test runner would rewrite it inside a function.
  expect(await other.evaluate('import("/late-AAAAAAA1.js").then(({ version }) => version)')).toBe(1);

  await other.close();
  // The browser may count a closed page for a moment.
  await expect.poll(() => titleAt(page, '/')).toBe('app 2');
  // The cache of version 1 is gone, while the common one outlives the update.
  expect(await page.evaluate(() => caches.keys())).toEqual(['common', 'shell-2']);
  isDown = true;
  expect(await titleAt(page, '/tabs/resources')).toBe('app 2');
});

test('files of the device are served whole and in parts, and foreign pages can not reach the app', async () => {
  const page = await openApp();
  await page.evaluate(async () => {
    const write = async (name: string, text: string) => {
      let folder = await navigator.storage.getDirectory();
      for (const part of ['device', 'internal', 'files'])
        folder = await folder.getDirectoryHandle(part, { create: true });
      const writer = await (await folder.getFileHandle(name, { create: true })).createWritable();
      await writer.write(text);
      await writer.close();
    };
    // The blank and the "#" make sure that names are decoded from the address. Each digit equals
    // its own position, so a range can be read off the reply.
    await write('film 1#.mp4', '0123456789');
    await write(
      'lesson.html',
      `<script>
        const tries = [() => parent.document.title, () => localStorage.length, () => document.cookie];
        const reached = tries.filter((attempt) => { try { attempt(); return true; } catch { return false; } });
        parent.postMessage({ reached: reached.length }, '*');
      </script>`,
    );
  });
  const film = (range?: string) =>
    page.evaluate(async (range) => {
      const reply = await fetch(
        '/_app_file_/device/internal/files/film%201%23.mp4',
        range ? { headers: { range } } : {},
      );
      return [reply.status, reply.headers.get('content-range'), await reply.text()];
    }, range);
  // Without a range the file comes whole with status 200. "2-4" includes both ends, "-3" means the
  // last three bytes, and "10-" begins just behind the end of the ten bytes, so the reply is 416
  // with the full size.
  expect(await film()).toEqual([200, null, '0123456789']);
  expect(await film('bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234']);
  expect(await film('bytes=-3')).toEqual([206, 'bytes 7-9/10', '789']);
  expect(await film('bytes=10-')).toEqual([416, 'bytes */10', '']);

  const statusOf = (path: string) =>
    page.evaluate(async (address) => (await fetch(address)).status, `/_app_file_${path}`);
  expect(await statusOf('/device/internal/files/missing')).toBe(404);
  // Encoded slashes keep the browser from resolving the ".." itself, so the path arrives as
  // written. Decoded, it would lead out of the device folder.
  expect(await statusOf('/device/internal/..%2f..%2fdatabase')).toBe(404);

  const answer = await page.evaluate(() => {
    const frame = document.createElement('iframe');
    frame.src = '/_app_file_/device/internal/files/lesson.html';
    // The listener is added before the frame, so the message can't be missed.
    const said = new Promise((resolve) =>
      addEventListener('message', ({ data, origin }) => resolve([origin, data.reached])),
    );
    document.body.append(frame);
    return said;
  });
  // An origin of "null" belongs to a document that is cut off from the site's own origin. The
  // lesson counts how many of its three attempts succeeded: none.
  expect(answer).toEqual(['null', 0]);
});
