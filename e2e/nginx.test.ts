/*
 * Checks what a phone meets when nginx serves the built app: first visits, updates under open
 * pages, damaged files, compression, a partner that can't be reached, and the log. Each test gets
 * a `site` of its own, whose folder it may change at will, and the `phone` fixture opens a browser
 * context on it. Tests damage the served files or publish the version that `writeNextVersion`
 * makes, and `nextVersion` tells by a mark on the page which version runs. `recover` leads a
 * failed first start to a working one.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import { join } from 'node:path';
import type { Page, Request } from '@playwright/test';
import { BUDGET } from '../tools/first-screen.mjs';
import { findNginx } from '../tools/setup.mjs';
import { App } from './app';
import { expect, test as base } from './fixtures';
import { untilKept } from './kept';
import { askForUpgrade, writeNextVersion } from './next-version';
import { PARTNER, PARTNER_ADDRESS, Site, writeCertificate } from './site';
import { preparedForCode } from './stored-content';
import { until } from './until';

const test = base.extend<{ site: Site; phone: App }>({
  site: async ({}, use) => {
    const site = await Site.start();
    site.publish();
    await use(site);
    await site.close();
  },
  phone: async ({ site }, use) => {
    const context = await site.openPhone();
    const refusals: string[] = [];
    context.on('console', (message) => {
      if (message.text().includes('Content Security Policy')) refusals.push(message.text());
    });
    await use(new App(context.pages()[0]!));
    await context.close();
    // Checked after the test's own steps, so a page that works but breaks its policy still fails
    // the test.
    expect(refusals, 'what the policy of a page has refused').toEqual([]);
  },
});

test.skip(!findNginx(), 'There is no nginx: "npm test" says why.');

/**
 * The files are written beside the live ones first and stay in `next`, from where a test can
 * publish them again.
 */
const publishNext = async (site: Site) => {
  const next = join(site.folder, 'next');
  await writeNextVersion(next);
  site.publish(next);
};
/** The page of the version that `publishNext` has published. */
const nextVersion = (phone: App) => phone.page.locator('html[data-version=next]');

async function readPdf(app: App): Promise<void> {
  await app.lesson.play();
  await expect(app.player.frame.locator('.page canvas').first()).toBeVisible();
}

test('a stranger gets to the library, and reads a PDF and a web lesson, without a connection too', async ({
  phone,
}) => {
  await phone.start();
  await phone.languageScreen.choose();
  await phone.roleScreen.choose();
  await phone.permissionScreen.skip();
  await phone.classScreen.choose('Vasantpur State Board', 'English', 'Class 7');
  await phone.districtScreen.submit();
  await phone.library.shown();
  await expect(phone.library.hit('A Year of Water').first()).toBeVisible();
  await phone.lesson.open('water-reader');
  await readPdf(phone);

  await phone.start();
  await phone.library.shown();
  await phone.downloadPart('water7', ['water-reader', 'rain-gauge']);
  await phone.goOffline();
  await phone.restart();
  await phone.lesson.open('water-reader');
  await readPdf(phone);
  await phone.lesson.open('rain-gauge');
  await phone.lesson.play();
  await phone.player.webPage.getByRole('button', { name: '10 mm', exact: true }).click();
});

test('contents with addresses from before their server had a certificate can be played and downloaded', async ({
  phone,
}) => {
  await phone.startAs({});
  const details = () => phone.ask((sdk) => sdk.contentService.getContentDetails({ contentId: 'water-reader' }));
  const downloadUrl = (await details()).contentData.downloadUrl!.replace('https:', 'http:');
  // The request goes through the frame's own `fetch`, so it is made by the player's page under
  // that page's policy, not by the app's.
  const playerReads = phone.page.evaluate(async (address) => {
    const player = document.createElement('iframe');
    player.src = '/content-player/preview.html';
    document.body.append(player);
    await new Promise((loaded) => (player.onload = loaded));
    return (await player.contentWindow!.fetch(address)).status;
  }, downloadUrl);
  expect(await playerReads).toBe(200);
  const order = { identifier: 'water-reader', downloadUrl, filename: 'reader.vkar', isChildContent: false };
  await phone.ask(
    (sdk, orders) => sdk.downloadService.download(orders),
    [{ ...order, mimeType: 'application/vkar', destinationFolder: 'file:///device/internal/files/' }],
  );
  await expect.poll(async () => (await details()).isAvailableLocally).toBe(true);
});

test('an update under an open page leaves it all that it needs, and comes with the next start', async ({
  site,
  phone,
}) => {
  await phone.startAs({});
  await publishNext(site);
  // Nothing of the player is on the phone yet.
  await phone.downloadPart('water7', ['water-reader']);
  // Whatever the old page still lacked it had to fetch from a server that already had the next
  // version; from now on it gets nothing more.
  await phone.goOffline();
  await phone.library.hit('A Year of Water').first().click();
  await phone.page.getByRole('button', { name: /^Water, from the Sea/ }).press('Enter');
  await readPdf(phone);
  await expect(nextVersion(phone)).not.toBeAttached();

  await phone.goOnline();
  // The new version is fetched in the background, and a restart before it is complete still shows
  // the old one. So restarts are repeated until one brings the next version, each given five
  // seconds.
  await expect(async () => {
    await phone.restart();
    await expect(nextVersion(phone)).toBeAttached({ timeout: 5000 });
  }).toPass();
  await phone.library.shown();
});

test('an update starts at once, though the files of a lesson that was given up still come on a slow line', async ({
  site,
  phone,
}) => {
  await phone.startAs({});
  await phone.lesson.open('water-reader');
  await untilKept(phone.page);
  await publishNext(site);
  // `void` starts the check without waiting for its end. `waiting` is set once the new worker is
  // installed while the old one still serves the page.
  await phone.page.evaluate(async () => void (await navigator.serviceWorker.getRegistration())!.update());
  await until(phone.page, async () => !!(await navigator.serviceWorker.getRegistration())!.waiting);
  await site.slowDown(4000);
  // Small plugins of the player come with the big one that reads a PDF.
  const isPlugin = (request: Request) => request.url().includes('/content-player/plugin-');
  // The listener is set before the lesson starts, or a quick plugin could be missed. Once the
  // first one has come, the big one is still on its way, and the restart falls into that time.
  const firstPlugin = phone.page.waitForEvent('requestfinished', isPlugin);
  await phone.lesson.play();
  await firstPlugin;
  await phone.restart();
  await expect(nextVersion(phone)).toBeAttached({ timeout: 20_000 });
  await phone.library.shown();
});

test("where the app comes from its own site, the button of an upgrade brings the site's version, whatever else is open", async ({
  site,
  phone,
}) => {
  const context = phone.page.context();
  await askForUpgrade(context);
  await phone.startAs({});
  const second = new App(await context.newPage());
  await second.start();
  const notice = second.page.getByRole('alert');
  await expect(notice).toContainText(second.text('APP_OPEN_ELSEWHERE'));
  const update = phone.page.getByRole('dialog').getByRole('button', { name: 'Update' });
  // Both forms of the worker go, as the compressed one alone could still be served. The first
  // click must then end in a message and leave the button usable for the second.
  for (const name of ['sw.js', 'sw.js.br']) rmSync(join(site.folder, 'app', name));
  await update.click();
  await phone.expectToast(phone.text('UPDATE_NOT_FETCHED'));
  await publishNext(site);
  await update.click();
  // It is fetched whole first.
  await until(phone.page, () => document.documentElement.dataset['version'] === 'next');
  await phone.library.shown();
  // The second page still waits for its turn. It gets the app when the first page is closed, and
  // then in the new version.
  await expect(notice).toContainText(second.text('APP_OPEN_ELSEWHERE'));

  await phone.page.close();
  await second.library.shown();
  await expect(nextVersion(second)).toBeAttached();
});

test('lessons that bring code play on the version that the phone has, whatever the site has, and on the next from its first start', async ({
  site,
  phone,
}) => {
  // Triples the time limit, as both lessons are played five times: once on the half-updated site
  // and twice for each of two updates.
  test.slow();
  const play = async () => {
    for (const [unit, id, button] of [
      ['Measuring the Rain', 'rain-gauge', '10 mm'],
      ['Where Water Comes From', 'every-drop', 'Check'],
    ] as const) {
      const shown = phone.player.webPage.getByRole('button', { name: button, exact: true });
      await phone.textbook.use(unit, id, () => expect(shown).toBeVisible());
    }
  };
  /** The phone has fetched the site's version, and has no line when it starts the next time. */
  const playBeforeAndAfterUpdate = async () => {
    await phone.page.evaluate(async () => void (await navigator.serviceWorker.getRegistration())!.update());
    await until(phone.page, async () => !!(await navigator.serviceWorker.getRegistration())!.waiting);
    await play();
    await phone.goOffline();
    await phone.restart();
    await phone.downloads.open('A Year of Water');
    await play();
  };
  await phone.startAs({});
  await phone.downloadPart('water7', ['rain-gauge', 'every-drop']);
  await preparedForCode(phone.page);
  await phone.downloads.open('A Year of Water');

  const worker = join(site.folder, 'app', 'sw.js');
  // A folder where the worker belongs makes the publishing fail, with parts of two versions on the
  // site. The phone has to play from what it keeps.
  rmSync(worker);
  mkdirSync(worker);
  await expect(publishNext(site)).rejects.toThrow('parts of two versions');
  await play();

  rmSync(worker, { recursive: true });
  site.publish(join(site.folder, 'next'));
  await playBeforeAndAfterUpdate();
  await expect(nextVersion(phone)).toBeAttached();

  await phone.goOnline();
  // The plain build now serves as the update of the next version, which tries the change in the
  // other direction too.
  site.publish();
  await playBeforeAndAfterUpdate();
  await expect(nextVersion(phone)).not.toBeAttached();
});

test('a page out of an old cache, whose scripts are gone from the server, offers the new version', async ({
  site,
  phone,
}) => {
  const live = join(site.folder, 'app');
  // Listed before the update, as these are the names that the open page will ask for.
  const chunks = readdirSync(live).filter((name) => name.startsWith('chunk-'));
  // The phone gets no service worker before the update.
  rmSync(join(live, 'sw.js'));
  await phone.start();
  await phone.languageScreen.shown();
  await publishNext(site);
  for (const name of chunks) rmSync(join(live, name));
  // Stands in for a regained connection, on which the app looks for its service worker again. The
  // wait ends when a worker controls the page.
  await phone.page.evaluate(() => void dispatchEvent(new Event('online')));
  await until(phone.page, () => !!navigator.serviceWorker.controller);

  // The next screen needs a chunk that is gone, so the choice brings the offer. The choice isn't
  // lost: the new version goes on with the roles.
  await phone.languageScreen.choose();
  await phone.page.getByRole('alert').getByRole('button', { name: 'Update' }).click();
  await expect(nextVersion(phone)).toBeAttached();
  await phone.roleScreen.shown();
});

test('a half-copied update ends in a way out, in the language of the user', async ({ site }) => {
  const live = join(site.folder, 'app');
  const program = readdirSync(live).find((name) => /^main-.*\.js$/.test(name))!;
  renameSync(join(live, program), join(site.folder, program));
  const context = await site.openPhone({ locale: 'hi-IN' });
  const app = new App(context.pages()[0]!);
  app.language = 'hi';
  await app.start();
  await expect(app.page.getByRole('alert')).toHaveText(app.text('APP_NOT_STARTED'));
  renameSync(join(site.folder, program), join(live, program));
  await app.page.getByRole('button', { name: app.text('TRY_AGAIN') }).click();
  await app.languageScreen.shown();
  await context.close();
});

test('a phone fetches the app compressed, and what a PDF needs with the first one', async ({ site, phone }) => {
  await phone.start();
  await phone.languageScreen.shown();
  await untilKept(phone.page);
  // This is a running total, so the second limit is for the difference alone. `untilKept` comes
  // first each time, or files still on their way would be missing from the sum.
  const app = site.sentFiles();
  expect(app).toBeLessThan(BUDGET + 1_500_000);
  await phone.startAs({ downloaded: ['water-reader'] });
  await untilKept(phone.page);
  expect(site.sentFiles() - app).toBeLessThan(1_800_000);
});

test('each text comes compressed, also one that was written after the build', async ({ site }) => {
  // A thousand times "own" gives 6001 characters with quotes, commas and brackets. No compressed
  // copy lies beside the file, so gzip is expected even where the client takes Brotli.
  writeFileSync(join(site.folder, 'app', 'own.json'), JSON.stringify(Array(1000).fill('own')));
  const encodingOf = async (path: string, headers: Record<string, string>) =>
    (await site.ask(path, headers)).headers['content-encoding'];
  const both = { 'accept-encoding': 'gzip, br' };
  // `br` is expected where a compressed copy lies beside the file, and `/tabs/resources` is
  // answered with the app's page. The `via` header marks a request through a proxy, for which
  // nginx doesn't compress by default.
  const cases: [string, Record<string, string>, string | undefined][] = [
    ['/', both, 'br'],
    ['/tabs/resources', both, 'br'],
    ['/sw.js', both, 'br'],
    ['/sw.js', { 'accept-encoding': 'gzip' }, 'gzip'],
    ['/sw.js', {}, undefined],
    ['/own.json', both, 'gzip'],
    ['/own.json', { ...both, via: '1.1 proxy' }, 'gzip'],
    ['/build-config.json', both, 'gzip'],
  ];
  for (const [path, headers, encoding] of cases)
    expect(await encodingOf(path, headers), `${path} ${JSON.stringify(headers)}`).toBe(encoding);
});

test("the site runs without its partner, finds it later, and tells nothing to who only has the partner's name", async ({
  site,
}) => {
  const heard: unknown[] = [];
  const impostor = join(site.folder, 'impostor');
  mkdirSync(impostor);
  writeCertificate(impostor);
  // This certificate bears the partner's name, but it isn't one that the site knows.
  const [key, cert] = ['privkey.pem', 'fullchain.pem'].map((name) => readFileSync(join(impostor, name)));
  const server = createServer({ key, cert }, (request, response) => (heard.push(request.headers), response.end('{}')));
  let visits = 0;
  // Counts bare connections, before any TLS handshake, while `heard` fills only with whole
  // requests. A visit without a request shows that the site came, met the wrong certificate and
  // kept the token to itself.
  server.on('connection', () => visits++);
  // The same port on another loopback address, so a change of the address behind the partner's
  // name is enough to lead the site here.
  await new Promise<void>((listening) => server.listen(site.port, '127.0.0.2', listening));
  const ask = async () =>
    (await site.ask('/quorvel/api/v1/vesk/kelmira/userIsAllowed/1', { authorization: 'Bearer secret' })).status;

  site.hosts.delete(PARTNER);
  expect(await ask()).toBe(502);
  expect((await site.ask('/')).status).toBe(200);
  site.hosts.set(PARTNER, '127.0.0.2');
  expect(await ask()).toBe(502);
  expect(visits).toBeGreaterThan(0);
  expect(heard).toEqual([]);
  site.hosts.set(PARTNER, PARTNER_ADDRESS);
  // For the rest of this second, the site goes to the former place.
  await expect.poll(ask).toBe(200);
  server.close();
});

test('the platform lets in the app, and whomever it allows itself', async ({ site }) => {
  const whoMayRead = async (origin: string, method = 'GET') => {
    // Only the preflight, an OPTIONS request, is expected to name methods. Both origins ask for
    // PUT, yet the app's is granted no more than GET, POST and PATCH.
    const headers = { origin, 'access-control-request-method': 'PUT' };
    const reply = await site.ask('/api/framework/v1/read/x', headers, { host: 'platform.example.org', method });
    // Several headers of one name would be joined here.
    return [reply.headers['access-control-allow-origin'], reply.headers['access-control-allow-methods']];
  };
  expect(await whoMayRead('https://app.example.org')).toEqual(['https://app.example.org', undefined]);
  expect(await whoMayRead('https://app.example.org', 'OPTIONS')).toEqual([
    'https://app.example.org',
    'GET, POST, PATCH',
  ]);
  expect(await whoMayRead('https://portal.example.org')).toEqual(['*', undefined]);
  expect(await whoMayRead('https://portal.example.org', 'OPTIONS')).toEqual(['*', expect.stringContaining('PUT')]);
});

/** Ways to come back to an app that didn't start. */
const returns = {
  'Try again': (app: App) => app.page.getByRole('button', { name: 'Try again' }).click(),
  'a reload': (app: App) => app.page.reload(),
  'a restart': (app: App) => app.restart(),
};
type Return = keyof typeof returns;

/** On a phone that has never seen the site: the first start fails, and after `mend` the next one doesn't. */
async function recover(site: Site, mend: () => unknown, next: Return): Promise<void> {
  // A new context has no cache and no worker, so nothing kept from before can hide the damage.
  const context = await site.openPhone();
  const app = new App(context.pages()[0]!);
  await app.start();
  await expect(app.page.getByRole('alert')).toHaveText(app.text('APP_NOT_STARTED'));
  await mend();
  await returns[next](app);
  await app.languageScreen.choose();
  await app.roleScreen.shown();
  await context.close();
}

test('SQLite runs whatever type the server names; what needs its type is fetched anew once the server is mended', async ({
  site,
  phone,
}) => {
  // SQLite has to start even with this set, whereas a wrong type for `js` or `css` below does stop
  // the app.
  await site.serve('wasm');
  await phone.start();
  await phone.languageScreen.shown();
  for (const [ending, next] of [
    ['js', 'a restart'],
    ['css', 'Try again'],
  ] as const) {
    await test.step(`${ending}, then ${next}`, async () => {
      await site.serve(ending);
      await recover(site, () => site.serve(), next);
    });
  }
});

test('a damaged file of the first screen is told, and fetched anew once the server is mended', async ({ site }) => {
  const live = join(site.folder, 'app');
  const names = readdirSync(live, { recursive: true }).map(String);
  const page = '<!doctype html><title>An error</title>';
  // Cuts a file in the middle: of 1001 bytes the first 500 stay, as the fraction is dropped.
  const half = (content: Buffer) => content.subarray(0, content.length / 2);
  // Each row gives the file, the damage (`undefined` for a missing file) and the way back.
  // Patterns with `^` match at the top of the folder. The last one matches in subfolders too, and
  // its dot also stands for a slash, as in `i18n/en.json`.
  for (const [name, damage, next] of [
    [/^main-.*js$/, () => page, 'Try again'],
    [/^worker-.*js$/, half, 'a reload'],
    [/^sqlite3.wasm$/, half, 'a restart'],
    [/^styles-.*css$/, undefined, 'Try again'],
    [/i18n.en.json$/, half, 'a reload'],
  ] as [RegExp, ((content: Buffer) => string | Buffer) | undefined, Return][]) {
    const found = names.filter((file) => name.test(file)).map((file) => join(live, file));
    // Kept in memory before anything is damaged, as `mend` writes the files back from here. The
    // compressed copies don't return.
    const contents = found.map((file) => readFileSync(file));
    await test.step(`${name}: ${damage ?? 'missing'}, then ${next}`, async () => {
      for (const [i, file] of found.entries()) {
        rmSync(file);
        // The compressed copy is as good as the file.
        rmSync(`${file}.br`, { force: true });
        if (damage) writeFileSync(file, damage(contents[i]!));
      }
      const mend = () => found.forEach((file, i) => writeFileSync(file, contents[i]!));
      await recover(site, mend, next);
    });
  }
});

test('by a link or a printed code the app starts from the phone: of one version under an update, and on a line that hangs', async ({
  site,
  phone,
}) => {
  await phone.startAs({ downloaded: ['water-reader'] });
  await untilKept(phone.page);
  await publishNext(site);
  await phone.start('/play/quiz/quiz-week');
  await expect(nextVersion(phone)).not.toBeAttached();
  for (const address of ['/explore-course/course/storytelling', '/zorv/SC6E00', '/play/content/water-reader']) {
    await phone.start(address);
    // The log has no request for this address, so the page came from what the phone keeps.
    expect(readFileSync(join(site.folder, 'access.log'), 'utf8')).not.toContain(`GET ${address}`);
  }
  await phone.lesson.shown();

  // This is harder than having no connection, since no error tells the phone to give up: a start
  // that waited for an answer wouldn't get to the lesson.
  site.hang();
  await phone.start('/play/content/water-reader');
  await phone.lesson.shown();
});

/** Status and headers that matter to the app; of a missing file, whether the phone would remember that. */
const answerTo = (page: Page, address: string) =>
  page.evaluate(async (address) => {
    // `no-store` goes past the browser's cache, so each answer is the server's own.
    const { ok, status, headers } = await fetch(address, { cache: 'no-store' });
    if (!ok) return [status, /max-age/.test(headers.get('cache-control') ?? '')];
    const names = ['cache-control', 'content-security-policy', 'cross-origin-opener-policy', 'x-content-type-options'];
    return [status, ...names.map((name) => headers.get(name))];
  }, address);

test('the server of "npm start" answers as the site does', async ({ phone, page }) => {
  const script = readdirSync('dist/app').find((name) => /^main-.*\.js$/.test(name))!;
  const addresses = [
    '/',
    '/tabs/resources',
    '/build-config.json',
    `/${script}`,
    '/main-AAAAAAAA.js',
    '/assets/none.png',
  ];
  // A picture runs no scripts, so neither page starts the app or its worker, and the requests
  // below go to each server from its own origin.
  await phone.page.goto('/assets/imgs/logo.svg');
  await page.goto('/assets/imgs/logo.svg');
  for (const address of addresses)
    expect(await answerTo(page, address), address).toEqual(await answerTo(phone.page, address));
});

test("the site's log holds no code of a sign-in", async ({ site, phone }) => {
  await phone.page.goto('/oauth2callback?code=the-code');
  // The second visit marks the log: once its line is there, a line for the first would be there
  // too, so the absence of the code means something.
  await phone.page.goto('/assets/imgs/logo.svg');
  const log = () => readFileSync(join(site.folder, 'access.log'), 'utf8');
  await expect.poll(log).toContain('logo.svg');
  expect(log()).not.toContain('the-code');
});
