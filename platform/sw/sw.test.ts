/*
 * Runs the built service worker in Chromium against a small server in this process. Two versions
 * of a tiny app are built once, and `deploy` chooses which of them the server has; `isDown`,
 * `delay`, `silent` and `slow` change how it answers, and `requested` records what it was asked
 * for. Before each test these are reset and a new browser context is opened, so that no cache or
 * worker is carried over. A test usually opens the app, changes the server under it, and then
 * reads the page's title, which the main script sets to "app 1" or "app 2".
 */
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { readFileSync } from 'node:fs';
import { chromium, type Browser, type BrowserContext, type Page } from '@playwright/test';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import esbuild from 'esbuild';
import { hashOf } from '../../tools/app-files.mjs';
import { serviceWorker } from '../../tools/app-parts.mjs';
import { launchOptions } from '../../tools/setup.mjs';

/** What the server has: a small app in one version, and pages of its own. */
let served: Map<string, string>;
/**
 * The connection is cut without a status, as when there is no network, and the request isn't
 * recorded in `requested`.
 */
let isDown = false;
/** How long the server takes for a page, in milliseconds. */
let delay = 0;
/** Addresses of which the server takes the requests, and says nothing. */
let silent: string[];
/** Addresses whose files come byte by byte, and end when they aren't named here any more. */
let slow: string[];
/**
 * Paths without their query, in the order of arrival.
 */
let requested: string[];
let server: Server;
let browser: Browser;
let context: BrowserContext;
let origin = '';
/**
 * Version 1 lies at index 0 and version 2 at index 1: `deploy(1, …)` brings "app 2".
 */
const apps: Map<string, string>[] = [];

/**
 * One more than the four shared lanes, so that the fifth has to wait until one of the others is
 * done or given up.
 */
const LETTERS = [1, 2, 3, 4, 5].map((number) => `/letters-${number}.woff2`);
/**
 * None begins with a name that the app gives as its own, and but for the first the worker can't
 * tell from the address alone whose they are.
 */
const SERVER_PAGES = ['/auth/realms', '/google/auth', '/sso/sign-in', '/sign-in/help', '/api/x', '/v1/y'];
/**
 * Anything else goes out as `text/html`, fonts and pictures too. The worker doesn't rely on that,
 * as it gives the files it keeps headers of its own.
 */
const TYPES: Record<string, string> = { js: 'text/javascript', json: 'application/json' };

/**
 * The line that sets the title is appended behind this code, so a changed title also says that
 * `joinServiceWorker` is done. `kept` is a promise that isn't awaited here: a test that evaluates
 * it waits for the rest of the files.
 */
const MAIN = `
  import { keepApp, keepAppFiles } from './platform/sw/app-files';
  import { joinServiceWorker, update } from './platform/sw/register';
  const addresses = ['tabs', 'search', 'play'];
  await joinServiceWorker(addresses);
  Object.assign(window, { keepAppFiles, update, kept: keepApp(addresses) });`;

/**
 * Builds in a fixed order: first the files, then their hashes, then the worker, which carries the
 * hashes in it. `/`, `/sw.js` and the server's pages are added last and have no hash, so the
 * worker doesn't count them among the app's files.
 */
async function buildApp(version: number): Promise<Map<string, string>> {
  const main = await esbuild.build({
    stdin: { contents: MAIN, resolveDir: '.' },
    bundle: true,
    format: 'esm',
    write: false,
  });
  // The seven letters and the version make the eight characters that `BUILT_SCRIPT` expects after
  // the hyphen. A version of two digits would no longer be taken for a script of the app.
  const script = `/main-AAAAAAA${version}.js`;
  // The font has the same content in both versions and so the same hash; the picture and the
  // scripts differ. Tests on what an update fetches or leaves out depend on this.
  const files = {
    '/index.html': `<!doctype html><title>starts</title><div id="splash"></div><app-root></app-root><script type="module" src="${script}"></script>`,
    [script]: `${main.outputFiles[0]!.text}; document.title = 'app ${version}';`,
    [`/late-AAAAAAA${version}.js`]: `export const version = ${version};`,
    '/font.woff2': 'the same in each version',
    '/picture.png': `picture ${version}`,
    ...Object.fromEntries(
      ['/pdf.js', '/video.js', '/scanner.js', ...LETTERS].map((name) => [name, `${name} ${version}`]),
    ),
  };
  // The font, the picture and the late script are neither in `first` nor in a group. They are
  // fetched after the first screen without being asked for, while the files of a group wait until
  // it is wanted.
  const appFiles = {
    hashes: Object.fromEntries(Object.entries(files).map(([address, content]) => [address, hashOf(content)])),
    first: ['/index.html', script],
    groups: { pdf: ['/pdf.js'], video: ['/video.js'], scanner: ['/scanner.js'], letters: LETTERS },
  };
  const outfile = `.out/sw-test/${version}.js`;
  await esbuild.build(serviceWorker(false, appFiles, outfile));
  const pages = SERVER_PAGES.map((path): [string, string] => [path, `<title>server</title>`]);
  const worker = readFileSync(outfile, 'utf8');
  return new Map([...Object.entries({ ...files, '/': files['/index.html'], '/sw.js': worker }), ...pages]);
}

/**
 * Looks at `slow` anew every 50 milliseconds, so a test ends the answer by changing the list. The
 * body is dots whatever the file holds: its hash can't match, and the worker won't keep it as a
 * file of the app.
 */
function trickle(pathname: string, response: ServerResponse): void {
  const timer = setInterval(() => (slow.includes(pathname) ? response.write('.') : response.end()), 50);
  response.on('close', () => clearInterval(timer));
}

beforeAll(async () => {
  apps.push(await buildApp(1), await buildApp(2));
  server = createServer((request, response) => {
    if (isDown) return void request.socket.destroy();
    const { pathname } = new URL(request.url!, 'http://localhost');
    // Recorded before the server falls silent, so that a test can wait until a request without an
    // answer has arrived.
    requested.push(pathname);
    if (silent.includes(pathname)) return;
    // Like many sites, the server answers the app's screens with the app's page. `/books` is one
    // of them here, though `MAIN` doesn't name it: it stands for a link that the worker doesn't
    // know.
    const isScreen = /^\/(tabs|search|play|books)\b/.test(pathname);
    const body = served.get(isScreen ? '/' : pathname);
    response.writeHead(body === undefined ? 404 : 200, {
      'Content-Type': TYPES[pathname.split('.')[1]!] ?? 'text/html',
      'Cache-Control': 'no-cache',
    });
    if (slow.includes(pathname)) return void trickle(pathname, response);
    // `delay` holds up navigations only. Scripts and build values come at once, so a test measures
    // the wait for the page itself.
    const isPage = request.headers['sec-fetch-mode'] === 'navigate';
    setTimeout(() => response.end(body), isPage ? delay : 0);
  });
  // With port 0 the system picks a free one, which can be read once the server listens.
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
  delay = 0;
  requested = [];
  silent = [];
  slow = [];
  deploy(0, 'first');
  context = await browser.newContext({ baseURL: origin });
});
afterEach(() => context.close());

/**
 * Makes a new map each time. What a test deletes from `served` or puts there leaves `apps` as it
 * was built, and another `deploy` undoes it.
 */
function deploy(app: number, buildValue: string): void {
  served = new Map([...apps[app]!, ['/build-config.json', JSON.stringify({ buildValue })]]);
}

/**
 * `isSo` runs in the page and can't see the test's variables. A call that fails because the page
 * is just being loaded again counts as "not yet".
 */
const until = (page: Page, isSo: () => Promise<boolean>) =>
  expect.poll(() => page.evaluate(isSo).catch(() => false)).toBe(true);

/** Opens the app and waits until it could start without a connection. */
async function openApp(): Promise<Page> {
  const page = await context.newPage();
  await titleAt(page, '/');
  await page.evaluate('kept');
  return page;
}
/**
 * The app's page is called "starts" until its script has run. A page of the server has its own
 * title from the beginning, so there the wait ends at once.
 */
const titleAt = async (page: Page, address: string) => {
  await page.goto(address);
  await page.waitForFunction(() => document.title !== 'starts');
  return page.title();
};
/** The content of a file, or "none". */
const read = (page: Page, address: string) =>
  page.evaluate(
    (file) =>
      fetch(file).then(
        (reply) => (reply.ok ? reply.text() : 'none'),
        () => 'none',
      ),
    address,
  );
/** As with the shift key: the browser asks neither its cache nor the service worker. */
async function forceReload(page: Page): Promise<void> {
  // Listens before the reload is sent, as the event could otherwise be over before anybody waits
  // for it.
  const loaded = page.waitForEvent('load');
  await (await context.newCDPSession(page)).send('Page.reload', { ignoreCache: true });
  await loaded;
}
/**
 * A string, because `keepAppFiles` exists only in the page. If it rejects there, this call rejects
 * with its message.
 */
const keepGroup = (page: Page, group: string) => page.evaluate(`keepAppFiles('${group}')`);
/**
 * Afterwards version 2 is installed and waits, while the open page still runs version 1 under the
 * worker of version 1. The server has only version 2 from here on.
 */
async function fetchUpdate(page: Page): Promise<void> {
  deploy(1, 'first');
  await page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()));
  await until(page, async () => !!(await navigator.serviceWorker.getRegistration())?.waiting);
}
const buildValue = (page: Page) =>
  page.evaluate(async () => (await (await fetch('/build-config.json')).json()).buildValue);

// The addresses go different ways through the worker: `/` is a file of the app, with or without a
// query, and the others are known by their first part. That part ends at a slash or a semicolon,
// so `/search;n=2` gives `search`.
test('the app starts without a connection at each of its screens and by a shared link', async () => {
  const page = await openApp();
  isDown = true;
  for (const address of ['/', '/?utm_source=x', '/tabs/resources', '/search;n=2', '/play/content/do_1'])
    expect(await titleAt(page, address), address).toBe('app 1');
  // A sign-in that goes from page to page must not end in the app.
  const failed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/auth/realms'));
  // Started from within the page, so that it has a referrer of this site. For such an address the
  // worker passes on the failure instead of falling back to the app's page.
  await page.evaluate(() => (location.href = '/auth/realms'));
  await failed;
});

// Without a delay the server answers well within the worker's patience, and since its pages lack
// the mark of the app, they are passed on unchanged.
test('the pages of the server are left to it', async () => {
  const page = await openApp();
  for (const address of SERVER_PAGES) expect(await titleAt(page, `${address}?code=1`), address).toBe('server');
});

// The delay of five seconds is longer than the three that the worker waits when it doesn't know
// whose a page is. `/books/ABC123` therefore becomes the app after three seconds, while the last
// two rows have to sit out all five. The last one belongs to the server only because of its
// referrer.
test.each<[whose: string, address: string, title: string, referer?: string]>([
  ['a link into the app', '/play/content/do_1', 'app 1'],
  ['what may be a link', '/books/ABC123', 'app 1'],
  ['the sign-in server', '/auth/realms', 'server'],
  ['a page that follows on another of the site', '/sso/sign-in', 'server', '/auth/realms'],
])('on a line that takes long, %s is answered by whom it belongs to', async (_, address, title, referer) => {
  // The app is opened before the delay is set, or its first load would take five seconds as well.
  const page = await openApp();
  delay = 5000;
  const start = Date.now();
  await page.goto(address, { referer: referer && origin + referer });
  await page.waitForFunction(() => document.title !== 'starts');
  expect(await page.title()).toBe(title);
  // Holds in both directions: the app has to come before the server could have answered, and the
  // server's page can't.
  expect(Date.now() - start < delay).toBe(title === 'app 1');
});

// The server answers both with the page of version 2, whose script isn't on the device. The worker
// has to recognise that page by its mark and put its own in its place.
test.each([
  ['a link of a kind that the phone does not know', (page: Page) => page.goto('/books/ABC123')],
  ['a forced reload', forceReload],
])("%s doesn't bring the page of the server's newer version before its files are here", async (_, open) => {
  const page = await openApp();
  deploy(1, 'first');
  // Without this script no update can be installed, so "app 2" could only come from the server's
  // page.
  served.delete('/sw.js');
  await open(page);
  await page.waitForFunction(() => document.title !== 'starts');
  expect(await page.title()).toBe('app 1');
  // A forced reload leaves the page without a worker at first; it must not stay that way.
  expect(await page.evaluate(() => !!navigator.serviceWorker.controller)).toBe(true);
});

// No reload is needed for the second value: each request asks the server first and keeps what it
// says, which is what the last step falls back on.
test('build values come from the server, and without it they are the last known ones', async () => {
  const page = await openApp();
  expect(await buildValue(page)).toBe('first');
  deploy(0, 'second');
  expect(await buildValue(page)).toBe('second');
  isDown = true;
  expect(await buildValue(page)).toBe('second');
});

// The order matters: the first reload lets the page find the new version, and the second shows
// that the waiting version doesn't take over while `other` is open.
test('an update waits until no other page needs the old files', async () => {
  const page = await openApp();
  const other = await openApp();
  deploy(1, 'first');
  await page.reload();
  await until(page, async () => !!(await navigator.serviceWorker.getRegistration())?.waiting);
  await page.reload();
  await page.waitForFunction(() => document.title === 'app 1');
  // The server no longer has this script, so it must come from the device. It would fail if the
  // update had already removed the files of version 1.
  expect(await other.evaluate('import("/late-AAAAAAA1.js").then(({ version }) => version)')).toBe(1);

  await other.close();
  // The browser may count a closed page for a moment.
  await expect.poll(() => titleAt(page, '/')).toBe('app 2');
  const kept = await page.evaluate(async () => (await (await caches.open('app-files')).keys()).map(({ url }) => url));
  // The keys look like `/main-AAAAAAA2.js?` and a hash, so the digit before `.js` is the version.
  // Two entries, both of version 2, mean that its main and late script are kept and those of
  // version 1 are gone.
  expect(kept.filter((url) => /main|late/.test(url)).map((url) => /(\d)\.js/.exec(url)![1])).toEqual(['2', '2']);
  isDown = true;
  expect(await titleAt(page, '/tabs/resources')).toBe('app 2');
});

// The browser doesn't start a new worker while the former one still has an event to finish. The
// slow file would keep such an event open without end, unless the former version drops what closed
// pages have asked for.
test('an update waits for nothing that a closed page was still fetching', async () => {
  const page = await openApp();
  await fetchUpdate(page);
  slow = ['/pdf.js'];
  await page.evaluate("void fetch('/pdf.js')");
  // The page may only close once the request is under way; otherwise there would be nothing to
  // hold up the update.
  await expect.poll(() => requested).toContain('/pdf.js');
  await page.close();
  expect(await titleAt(await context.newPage(), '/')).toBe('app 2');
});

// The splash tells the two cases apart: as long as it is there, nobody has begun to use the app,
// and the page may be replaced by that of the new version.
test.each([
  ['brings the new version under the splash', false, 'app 2'],
  ['leaves who has the app in front of her where she is', true, 'app 1'],
])('a start waits for no update that is held up, and a late one %s', async (_, hasOpened, title) => {
  const page = await openApp();
  await fetchUpdate(page);
  // The browser waits for each event of the former version, and not only for requests.
  const former = context.serviceWorkers()[0]!;
  // From now on each message to this worker opens an event that lasts until `end` is called. That
  // holds up the update for as long as the test wants.
  await former.evaluate(`{
    const end = new Promise((resolve) => (self.end = resolve));
    addEventListener('message', (event) => event.waitUntil(end));
  }`);
  // The build has no such group, so nothing is fetched. The call is here for the message that it
  // sends to the worker.
  await keepGroup(page, 'none');
  await page.close();
  const next = await context.newPage();
  expect(await titleAt(next, '/')).toBe('app 1');
  if (hasOpened) await next.evaluate(() => document.getElementById('splash')!.remove());
  // Not during this call: when a worker ends while the test speaks to it, the browser may forget the one that waits.
  await former.evaluate('void setTimeout(end, 200)');
  // No version waits any more, so version 2 has taken over. Only now does it make sense to ask
  // whether the page has changed.
  await until(next, async () => !(await navigator.serviceWorker.getRegistration())!.waiting);
  // A page that is being loaded again answers when it is there.
  await read(next, '/font.woff2').catch(() => undefined);
  await expect.poll(() => next.title().catch(() => '')).toBe(title);
});

// Two things have to hold together: what an open page asks for must not be cut off to make way for
// the update, and the update still has to come when the last page of the old version is left.
test('a page that has started while an update was held up keeps its scripts, and all that its frames and workers ask for', async () => {
  const page = await openApp();
  await fetchUpdate(page);
  // A window of the server's may belong to another site's sign-in: nobody ends it.
  slow = ['/auth/realms', '/pdf.js', '/video.js'];
  const window = await context.newPage();
  // This page never finishes loading, and closing it breaks the navigation off; the failure is
  // expected.
  window.goto('/auth/realms').catch(() => undefined);
  await expect.poll(() => requested).toContain('/auth/realms');
  await window.close();
  await page.reload();
  await page.waitForFunction(() => document.title === 'app 1');
  const answers = page.evaluate(async () => {
    // A frame and a worker without an address of their own are clients apart from the page. Their
    // requests must count as those of an open page, not of a closed one.
    const frame = Object.assign(document.createElement('iframe'), { srcdoc: '<p>' });
    await new Promise((loaded) => ((frame.onload = loaded), document.body.append(frame)));
    const script = `fetch('${location.origin}/video.js').then(({ ok }) => postMessage(ok), () => postMessage(false))`;
    const worker = new Worker(URL.createObjectURL(new Blob([script])));
    const ofWorker = new Promise((resolve) => (worker.onmessage = ({ data }) => resolve(data)));
    const ofFrame = frame.contentWindow!.fetch('/pdf.js').then(({ ok }) => ok);
    return Promise.all([ofFrame, ofWorker]);
  });
  // Both requests have to be on their way before another page starts, since that start is what
  // could end them.
  await expect.poll(() => requested).toEqual(expect.arrayContaining(['/pdf.js', '/video.js']));
  const other = await openApp();
  // Ends the trickling answers. Had they been cut off in the meantime, the two results would be
  // `false`.
  slow = [];
  expect(await answers).toEqual([true, true]);
  await other.close();
  isDown = true;
  expect(await page.evaluate('import("/late-AAAAAAA1.js").then(({ version }) => version)')).toBe(1);
  await expect.poll(() => titleAt(page, '/')).toBe('app 2');
});

// `update` is not awaited, as the page is loaded again under it and the call may never get an
// answer.
test('who asks for the update has it at once, and another open page keeps the files of its version', async () => {
  const page = await openApp();
  const other = await openApp();
  deploy(1, 'first');
  // Sites keep the scripts of former versions.
  served.set('/late-AAAAAAA1.js', apps[0]!.get('/late-AAAAAAA1.js')!);
  await page.evaluate('void update()');
  await until(page, async () => document.title === 'app 2');
  // The worker of version 2 now answers for this page too and doesn't know this script, so the
  // request goes on to the server.
  expect(await other.evaluate('import("/late-AAAAAAA1.js").then(({ version }) => version)')).toBe(1);
  expect(await other.title()).toBe('app 1');
});

// Both hindrances are there at once: a check for a newer worker would get no answer, and the
// former worker has a request that doesn't end. The version that already waits has to be enough.
test('an update that is on the phone needs no server, and waits for nothing that comes slowly', async () => {
  const page = await openApp();
  await fetchUpdate(page);
  slow = ['/pdf.js'];
  silent = ['/sw.js'];
  await page.evaluate("void fetch('/pdf.js').catch(() => undefined)");
  await expect.poll(() => requested).toContain('/pdf.js');
  await page.evaluate('void update()');
  await until(page, async () => document.title === 'app 2');
});

test('an update that can not be fetched says so', async () => {
  const page = await openApp();
  served.delete('/sw.js');
  await expect(page.evaluate('update()')).rejects.toThrow("can't be fetched");
});

test('a group is only fetched when it is asked for or used, and is then there without a connection', async () => {
  const page = await openApp();
  // By now all files outside the groups are on the device, so the list would show a group that was
  // fetched unasked.
  expect(requested.filter((address) => /pdf|video|scanner/.test(address))).toEqual([]);
  await keepGroup(page, 'pdf');
  // A page may ask for a group that its build doesn't have. The worker answers with an empty list
  // of files, and the call succeeds.
  await keepGroup(page, 'one that this build lacks');
  // Nobody has asked for the group `video`; using its file is enough to have it kept.
  await read(page, '/video.js');
  isDown = true;
  // Nothing of the group is missing any more, so the call succeeds without the server.
  await keepGroup(page, 'pdf');
  expect(await read(page, '/pdf.js')).toBe('/pdf.js 1');
  expect(await read(page, '/video.js')).toBe('/video.js 1');
  expect(await read(page, '/scanner.js')).toBe('none');
});

// The wish is noted before anything is fetched, and so outlasts the failure. The next start finds
// the file among those that are missing.
test('a group that could not be fetched says so, and comes with the next start', async () => {
  const page = await openApp();
  served.delete('/pdf.js');
  await expect(keepGroup(page, 'pdf')).rejects.toThrow('/pdf.js');
  // Brings back the file that was deleted above.
  deploy(0, 'first');
  const next = await openApp();
  isDown = true;
  expect(await read(next, '/pdf.js')).toBe('/pdf.js 1');
});

test('files of which the server says nothing hold up no other, and come when it speaks again', async () => {
  const page = await openApp();
  // Four silent files fill all four lanes. The fifth gets its turn only when the worker gives one
  // of them up.
  silent = LETTERS.slice(0, 4);
  await expect(keepGroup(page, 'letters')).rejects.toThrow();
  isDown = true;
  expect(await read(page, LETTERS[4]!)).toBe(`${LETTERS[4]} 1`);
  isDown = false;
  silent = [];
  await keepGroup(page, 'letters');
  isDown = true;
  expect(await read(page, LETTERS[0]!)).toBe(`${LETTERS[0]} 1`);
});

// The silent files are more than the lanes can hold, so `pdf` is still waiting in line when its
// file is read directly. That read must not wait in line as well.
test('what is kept for later leaves connections free, also for a file of its own that is wanted now', async () => {
  const page = await openApp();
  silent = [...LETTERS, '/video.js', '/scanner.js'];
  const groups = ['letters', 'video', 'scanner', 'pdf'].map((group) => keepGroup(page, group).catch(() => 'too late'));
  // More than three means that all four lanes are taken; before that the race would prove nothing.
  await expect.poll(() => requested.filter((address) => silent.includes(address)).length).toBeGreaterThan(3);
  // The first to finish decides. A group that gives up answers "too late" and fails the test. The
  // promise of `pdf` itself is left out, since it may rightly be done before the read.
  expect(await Promise.race([read(page, '/pdf.js'), ...groups.slice(0, 3)])).toBe('/pdf.js 1');
});

test('an update brings the groups that were asked for, and leaves out what has not changed', async () => {
  const page = await openApp();
  await keepGroup(page, 'pdf');
  // Emptied here so that the list holds only what the update asks for.
  requested = [];
  await fetchUpdate(page);
  // The key of a kept file is its address and its hash. The font has the same of both in version
  // 2, so it isn't missing there.
  expect(requested).not.toContain('/font.woff2');
  isDown = true;
  await expect.poll(() => titleAt(page, '/')).toBe('app 2');
  expect(await read(page, '/late-AAAAAAA2.js')).toContain('2');
  // The list of wanted groups is shared by the versions: version 1 was asked for `pdf`, and
  // version 2 brought its own file for it.
  expect(await read(page, '/pdf.js')).toBe('/pdf.js 2');
  expect(await read(page, '/font.woff2')).toBe('the same in each version');
});

test("a file of the server's newer version is never kept for the older one, and the waiting update catches up", async () => {
  const page = await openApp();
  await fetchUpdate(page);
  // The server has only the file of version 2. Its hash doesn't match, there is no copy by hash,
  // and fetching it past the browser's cache gives the same file again, so version 1 keeps
  // nothing.
  await expect(keepGroup(page, 'pdf')).rejects.toThrow('/pdf.js');
  // The entry is that of version 2: the waiting worker was told to fetch the group too. Both
  // versions use this cache, but under different keys, so version 1 still reads "none" below.
  await until(page, async () => (await (await caches.open('app-files')).keys()).some(({ url }) => url.includes('pdf')));
  isDown = true;
  expect(await read(page, '/pdf.js')).toBe('none');
  await expect.poll(() => titleAt(page, '/')).toBe('app 2');
  expect(await read(page, '/pdf.js')).toBe('/pdf.js 2');
});

test('a group of a former version is found by its hash', async () => {
  const page = await openApp();
  await fetchUpdate(page);
  // The hash may contain slashes, which would make folders of it in an address. The replacement
  // has to be the same as in `copyOf`.
  const hash = hashOf('/pdf.js 1').replaceAll('/', '_');
  served.set(`/by-hash/${hash}/pdf.js`, '/pdf.js 1');
  await keepGroup(page, 'pdf');
  isDown = true;
  expect(await read(page, '/pdf.js')).toBe('/pdf.js 1');
});

// Both files fail the comparison with their hash and aren't kept. Only the lack of a file with one
// of the endings in `PROGRAM` makes the installation fail, and `.png` isn't among them.
test.each([
  ['a picture', 'installed', '/picture.png'],
  ['a script', 'redundant', '/late-AAAAAAA2.js'],
])('an update with %s that was changed on the server is %s', async (_, outcome, address) => {
  const page = await openApp();
  deploy(1, 'first');
  served.set(address, 'changed by hand');
  const state = page.evaluate(async () => {
    const registration = await (await navigator.serviceWorker.ready).update();
    const next = (registration as unknown as ServiceWorkerRegistration).installing!;
    // A worker that is being installed next becomes either "installed" or "redundant", so the
    // first change already tells the outcome.
    await new Promise((resolve) => (next.onstatechange = resolve));
    return next.state;
  });
  expect(await state).toBe(outcome);
});

test('wrong headers that an earlier version has kept are mended, also without a connection', async () => {
  const page = await openApp();
  // Writes each kept file back with its content unchanged, but with a wrong type and without the
  // other headers.
  await page.evaluate(async () => {
    const cache = await caches.open('app-files');
    for (const key of await cache.keys()) {
      const headers = { 'Content-Type': 'application/octet-stream' };
      await cache.put(key, new Response(await (await cache.match(key))!.blob(), { headers }));
    }
  });
  // Without a server the files can only be mended from the content that is already on the device.
  isDown = true;
  expect(await titleAt(page, '/')).toBe('app 1');
  const framing = page.evaluate(async () => (await fetch('/')).headers.get('Content-Security-Policy'));
  expect(await framing).toBe("frame-ancestors 'self'");
});

test('when the line breaks after the first screen, the app starts, and fetches the rest once it is back', async () => {
  // The first screen doesn't need the font, so the app starts, but the files are not complete and
  // the page logs a warning.
  served.delete('/font.woff2');
  const page = await context.newPage();
  const gaveUp = page.waitForEvent('console', (message) => message.type() === 'warning');
  await page.goto('/');
  await gaveUp;
  isDown = true;
  // The second start tries again without a connection and has to give up in the same way, without
  // keeping the app from opening.
  const gaveUpAgain = page.waitForEvent('console', (message) => message.type() === 'warning');
  expect(await titleAt(page, '/tabs')).toBe('app 1');
  await gaveUpAgain;

  deploy(0, 'first');
  isDown = false;
  // The event stands for the connection coming back. The value after the comma is the promise that
  // is waited for, so the font must be there when this line is done.
  await page.evaluate("dispatchEvent(new Event('online')), kept");
  isDown = true;
  expect(await read(page, '/font.woff2')).toBe('the same in each version');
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
    // The blank and the `#` in the name have to be escaped in the address, and turned back by the
    // worker before it looks for the file.
    await write('film 1#.mp4', '0123456789');
    // Each attempt throws when the page has an origin of its own, so the number sent to the parent
    // says how much of the app is within reach.
    const script = `<script>
      const tries = [() => parent.document.title, () => localStorage.length, () => document.cookie];
      const reached = tries.filter((attempt) => { try { attempt(); return true; } catch { return false; } });
      parent.postMessage({ reached: reached.length }, '*');
    </script>`;
    // The same script in three types that can run it. A type that the worker didn't put in the
    // sandbox would report more than zero.
    await write('lesson.html', script);
    await write('lesson.xhtml', `<html xmlns="http://www.w3.org/1999/xhtml">${script}</html>`);
    await write('lesson.svg', `<svg xmlns="http://www.w3.org/2000/svg">${script}</svg>`);
  });
  const film = (range?: string) =>
    page.evaluate(async (range) => {
      const reply = await fetch(
        '/_app_file_/device/internal/files/film%201%23.mp4',
        range ? { headers: { range } } : {},
      );
      return [reply.status, reply.headers.get('content-range'), await reply.text()];
    }, range);
  expect(await film()).toEqual([200, null, '0123456789']);
  // Both ends of a range are included: 2-4 are three bytes, cut from the file as `slice(2, 5)`.
  expect(await film('bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234']);
  // Without a start it means the last three bytes: 10 - 3 gives 7, and the end is the last byte,
  // 9.
  expect(await film('bytes=-3')).toEqual([206, 'bytes 7-9/10', '789']);
  // The last byte is number 9, so a range from 10 on lies behind the end. The answer has no
  // content, but names the size.
  expect(await film('bytes=10-')).toEqual([416, 'bytes */10', '']);

  const statusOf = (path: string) =>
    page.evaluate(async (address) => (await fetch(address)).status, `/_app_file_${path}`);
  expect(await statusOf('/device/internal/files/missing')).toBe(404);
  // The slashes are escaped because the browser resolves a plain `../` itself, and the worker
  // would never see it.
  expect(await statusOf('/device/internal/..%2f..%2fdatabase')).toBe(404);

  const answerOf = (name: string) =>
    page.evaluate((name) => {
      const frame = document.createElement('iframe');
      frame.src = `/_app_file_/device/internal/files/${name}`;
      // Listens before the frame is added, so that its message can't be missed. A page in the
      // sandbox has the origin "null", as a word.
      const said = new Promise((resolve) =>
        addEventListener('message', ({ data, origin }) => resolve([origin, data.reached]), { once: true }),
      );
      document.body.append(frame);
      return said;
    }, name);
  for (const name of ['lesson.html', 'lesson.xhtml', 'lesson.svg'])
    expect(await answerOf(name), name).toEqual(['null', 0]);
});

test('a picture that would take up the phone’s memory is not shown', async () => {
  const page = await openApp();
  const isShown = (side: number) =>
    page.evaluate(async (side) => {
      const dot = 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
      const picture = Uint8Array.from(atob(dot), (letter) => letter.charCodeAt(0));
      // A GIF has its width at byte 6 and its height at byte 8, the lower byte first. Changing
      // these makes the picture claim any size while the file stays tiny.
      new DataView(picture.buffer).setUint16(6, side, true);
      new DataView(picture.buffer).setUint16(8, side, true);
      let folder = await navigator.storage.getDirectory();
      for (const part of ['device', 'internal']) folder = await folder.getDirectoryHandle(part, { create: true });
      const writer = await (await folder.getFileHandle(`${side}.gif`, { create: true })).createWritable();
      await writer.write(picture);
      await writer.close();
      const image = Object.assign(new Image(), { src: `/_app_file_/device/internal/${side}.gif` });
      return new Promise((resolve) => {
        image.onload = () => resolve(true);
        image.onerror = () => resolve(false);
      });
    }, side);
  // 5,000 by 5,000 are 25 million pixels, half of what is allowed; 10,000 by 10,000 are 100
  // million, and the worker answers with 413, which the image reports as an error.
  expect(await isShown(5000)).toBe(true);
  expect(await isShown(10_000)).toBe(false);
});
