import { readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { findNginx } from '../tools/setup.mjs';
import { App } from './app';
import { expect, test as base } from './fixtures';
import { writeNextVersion } from './next-version';
import { Site } from './site';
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
    expect(refusals, 'what the policy of a page has refused').toEqual([]);
  },
});

test.skip(!findNginx(), 'There is no nginx: "npm test" says why.');

const publishNext = async (site: Site) => {
  const next = join(site.folder, 'next');
  await writeNextVersion(next);
  site.publish(next);
};
const NEXT = 'The next Quorvel';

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

test('an update under an open page leaves it all that it needs, and comes with the next start', async ({
  site,
  phone,
}) => {
  await phone.startAs({});
  await publishNext(site);
  // Nothing of the player is on the phone yet.
  await phone.downloadPart('water7', ['water-reader']);
  await phone.goOffline();
  await phone.library.hit('A Year of Water').first().click();
  await phone.page.getByRole('button', { name: /^Water, from the Sea/ }).press('Enter');
  await readPdf(phone);
  await expect(phone.page).toHaveTitle('Quorvel');

  await phone.goOnline();
  await expect(async () => {
    await phone.restart();
    await expect(phone.page).toHaveTitle(NEXT, { timeout: 5000 });
  }).toPass();
  await phone.library.shown();
});

test('a page out of an old cache, whose scripts are gone from the server, offers the new version', async ({
  site,
  phone,
}) => {
  const live = join(site.folder, 'app');
  const chunks = readdirSync(live).filter((name) => name.startsWith('chunk-'));
  // The phone gets no service worker before the update.
  rmSync(join(live, 'sw.js'));
  await phone.start();
  await phone.languageScreen.shown();
  await publishNext(site);
  for (const name of chunks) rmSync(join(live, name));
  await phone.page.evaluate(() => void dispatchEvent(new Event('online')));
  await until(phone.page, () => !!navigator.serviceWorker.controller);

  await phone.languageScreen.choose();
  await phone.page.getByRole('alert').getByRole('button', { name: 'Update' }).click();
  await expect(phone.page).toHaveTitle(NEXT);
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

/** Status and headers that matter to the app. Each server has its own words for a missing file. */
const answerTo = (page: Page, address: string) =>
  page.evaluate(async (address) => {
    const { ok, status, headers } = await fetch(address, { cache: 'no-store' });
    const names = ['cache-control', 'content-security-policy', 'cross-origin-opener-policy', 'x-content-type-options'];
    return [status, ...(ok ? names.map((name) => headers.get(name)) : [])];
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
  await phone.page.goto('/assets/imgs/logo.svg');
  await page.goto('/assets/imgs/logo.svg');
  for (const address of addresses)
    expect(await answerTo(page, address), address).toEqual(await answerTo(phone.page, address));
});
