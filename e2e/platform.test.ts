/*
 * Tests what the app keeps in a real browser across a crash and across an update. The first test
 * has the page write rounds to three places, kills the browser in the middle and counts in a
 * second browser on the same profile folder. The second serves a copy of the built app from the
 * folder, swaps its files for another version and watches which version each page gets. Both share
 * one temporary folder, made new before each test and removed after it.
 */
import { cpSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from '@playwright/test';
import esbuild from 'esbuild';
import type { QuorvelSdk } from '../sdk/quorvel-sdk';
import { listAppFiles } from '../tools/app-files.mjs';
import { serviceWorker } from '../tools/app-parts.mjs';
import { startServer } from '../tools/server.mjs';
import { isInitialised } from './app';
import { expect, test } from './fixtures';
import { untilKept } from './kept';
import { until } from './until';

/** The app leaves its SDK in its window. */
declare const window: { quorvel: QuorvelSdk };

let folder: string;
test.beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-'));
});
test.afterEach(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

async function openApp(page: Page): Promise<void> {
  await page.goto('/');
  await until(page, isInitialised);
}

/** Writes without end, ten rows a round into the database, all of it into a file, and the round into the preferences. */
function write(): void {
  const { dbService, sharedPreferences } = window.quorvel;
  // The three writes run one after another and the title changes last, so a title of "round 12"
  // means that round 12 has reached the database, the copy and the preferences. The database may
  // already be a round ahead.
  const round = async (number: number): Promise<void> => {
    await dbService.transaction(async (db) => {
      for (let i = 0; i < 10; i++) await db.execute(`INSERT INTO rounds VALUES (${number}, randomblob(2000))`);
    });
    await dbService.copyDatabase('file:///device/internal/files/copy.db');
    await sharedPreferences.putString('round', String(number)).forEach(() => undefined);
    document.title = `round ${number}`;
    return round(number + 1);
  };
  // The promise is not returned, so the evaluate call that starts this comes back at once while
  // the rounds go on.
  void dbService.execute('CREATE TABLE rounds (number INTEGER, filling BLOB)').then(() => round(1));
}

/** The last round in each place. A round of which a part is missing makes it a fraction. */
async function lastRounds(): Promise<number[]> {
  const { dbService, sharedPreferences } = window.quorvel;
  const count = async (isFile: boolean) => {
    // Ten rows are one round: 120 rows give 12, while 125 give 12.5 and reveal a transaction that
    // was stored in part.
    const [{ rows }] = await dbService.execute<{ rows: number }>('SELECT count(filling) AS rows FROM rounds', isFile);
    return rows / 10;
  };
  let preference = 0;
  await sharedPreferences.getString('round').forEach((value) => (preference = Number(value)));
  const copied = await dbService.open('file:///device/internal/files/copy.db', () => count(true));
  return [await count(false), copied, preference];
}

test('what is stored survives a browser that is killed while it writes, and a reload', async ({
  baseURL,
  launchOptions,
}) => {
  const openPhone = async (): Promise<[BrowserContext, Page]> => {
    const phone = await chromium.launchPersistentContext(folder, { ...launchOptions, baseURL });
    const page = phone.pages()[0]!;
    await openApp(page);
    return [phone, page];
  };
  const [killed, writing] = await openPhone();
  await writing.evaluate(write);
  // Until the first round is done the title is no number, and the comparison with NaN is false, so
  // the wait goes on.
  await until(writing, () => Number(document.title.replace('round ', '')) > 10);
  const known = Number((await writing.title()).replace('round ', ''));
  const killer = await killed.browser()!.newBrowserCDPSession();
  // The wait for the close is set up before the crash is sent, so the event can't be missed. The
  // crash command may fail because the browser that should answer is gone, hence the catch.
  await Promise.all([killed.waitForEvent('close'), killer.send('Browser.crash').catch(() => undefined)]);

  const [phone, page] = await openPhone();
  const rounds = await page.evaluate(lastRounds);
  for (const round of rounds) {
    // Each place may hold more than the title told, since writing went on after it was read, but
    // never less.
    expect(round).toBeGreaterThanOrEqual(known);
    expect(round % 1, 'a part of a round was stored').toBe(0);
  }
  // A second load must find the same numbers, so nothing may be lost or written again by starting.
  await openApp(page);
  expect(await page.evaluate(lastRounds)).toEqual(rounds);
  await phone.close();
});

test('an update of the app waits until no page needs the files of the old one', async ({ app, page, context }) => {
  cpSync('dist/app', folder, { recursive: true });
  const server = await startServer({ port: 0, appRoot: folder });
  const open = (each: Page) => each.goto(server.url);
  await open(page);
  await untilKept(page);
  const other = await context.newPage();
  await open(other);
  await expect(other.getByRole('alert')).toContainText('already open');

  for (const file of readdirSync(folder)) rmSync(join(folder, file), { recursive: true });
  writeFileSync(join(folder, 'index.html'), '<title>The next version</title>');
  writeFileSync(join(folder, 'build-config.json'), '{}');
  // The worker is built after the new files are written, because it is given the list of what the
  // folder holds then.
  await esbuild.build(serviceWorker(true, listAppFiles(folder), join(folder, 'sw.js')));
  await other.reload();
  // The reload makes the browser look for a new worker. It has to stay waiting, as the first page
  // still runs the old version.
  await until(other, async () => !!(await navigator.serviceWorker.getRegistration())?.waiting);
  await other.reload();
  await expect(other.getByRole('alert')).toContainText('already open');
  // A screen whose program is only loaded now.
  await app.languageScreen.choose();
  // The old files are no longer on the server, so this screen can only come from what the browser
  // kept.
  await app.roleScreen.shown();

  await other.close();
  // The browser may count a closed page for a moment.
  await expect(async () => {
    await page.reload();
    await expect(page).toHaveTitle('The next version', { timeout: 5000 });
  }).toPass();
  await server.close();
});
