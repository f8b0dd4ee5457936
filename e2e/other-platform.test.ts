/*
 * Sets the built app up for a platform other than the sample one and checks that nothing of the
 * sample shows through in files or requests. The fixtures build on each other: a platform is
 * started, a folder is set up with its address, that folder is served, and the served address
 * becomes the base URL of the tests. `fetchData` runs the command that puts the platform's data
 * into the folder; tests that leave it out see how the app does without them.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { download, signIn } from '../sdk/testing/situations';
import { expect, test as base } from './fixtures';
import type { Served } from './loopback';
import { allowedHeaders, type OtherPlatform, serveApp, setUpApp, startOtherPlatform } from './other-platform';

/**
 * Case doesn't matter, so names in texts and in addresses are both found. Without a `g` flag
 * `test` keeps no position, so the one expression can serve file after file.
 */
const SAMPLE = /vasantpur|suryagarh|neelkot|sample-channel/i;

const texts = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && /\.(html|js|mjs|css|json)$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name));

interface Sites {
  platform: OtherPlatform;
  /** The built app, set up for that platform, and where it is served. */
  folder: string;
  site: Served;
}

const test = base.extend<Sites>({
  platform: async ({}, use) => {
    const platform = await startOtherPlatform();
    await use(platform);
    await platform.close();
  },
  folder: async ({ platform }, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'quorvel-'));
    const sample = JSON.parse(readFileSync('sample-platform/app/build-config.json', 'utf8'));
    // The sample's values stay unless they are overridden here, so the app still gets a full set.
    setUpApp(folder, {
      ...sample,
      BASE_URL: platform.url,
      MERGE_ACCOUNT_BASE_URL: platform.url,
      CHANNEL_ID: 'hill-channel',
      APP_NAME: 'Valley Books',
      STATE_NAME: 'Valleyland',
    });
    await use(folder);
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  },
  site: async ({ platform, folder }, use) => {
    const site = await serveApp(folder, platform.url);
    // The address is known only once the site is up, and the platform needs it to let the app in.
    platform.app = site.url;
    await use(site);
    await site.close();
  },
  // The app's own addresses lead to this site.
  baseURL: async ({ site }, use) => use(site.url),
});

/**
 * Rejects when the command ends with an error, with its error output in the message.
 */
const fetchData = (folder: string) => promisify(execFile)(process.execPath, ['tools/platform-data.mjs', folder]);

test('a build holds nothing of the sample', () => {
  expect(texts('dist/app').filter((file) => SAMPLE.test(readFileSync(file, 'utf8')))).toEqual([]);
});

test('the app offers what the platform of its build values has, and each of its calls arrives', async ({
  app,
  folder,
  page,
  platform,
}) => {
  const requests: string[] = [];
  const blocked: string[] = [];
  // The browser gives the reason for a blocked call only in the console, so that is where it is
  // looked for.
  page.on('console', (message) => message.text().includes('CORS policy') && blocked.push(message.text()));
  // The body is kept with the address, since a forwarded call names its true target there.
  page.on('request', (request) => requests.push(`${request.url()} ${request.postData() ?? ''}`));
  const { stdout } = await fetchData(folder);
  expect(stdout).toContain('files lie in');
  expect(stdout).not.toContain('Note');

  await app.start();
  // Already without the platform, its boards are there.
  await app.goOffline();
  await app.languageScreen.choose();
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  await app.goOnline();
  await app.classScreen.choose('Valleyland State Board', 'Hindi', 'Class 5');
  await app.districtScreen.choose('Northmoor', 'Himsagar');
  await app.districtScreen.submit();
  await app.library.shown();
  await app.search.open();
  await app.search.search('water');
  await expect(app.search.hits.first()).toBeVisible();
  await page.goBack();
  await app.library.hit('A Year of Water').first().click();
  await app.textbook.shown();

  await app.withSdk(download, 'leaves');
  await app.withSdk(signIn, platform.url, 'meera.joshi');
  await app.ask((sdk) => sdk.telemetryService.sync({ ignoreSyncThreshold: true, ignoreAutoSyncMode: true }));
  const account = { userId: 'a', accessToken: 'b' };
  // The account is made up, so a refusal is ignored: what counts is that the call goes out with
  // its headers.
  await app
    .ask((sdk, each) => sdk.profileService.mergeServerProfiles({ from: each, to: each }), account)
    .catch(() => undefined);

  expect(blocked).toEqual([]);
  // Only a sign-in that merges accounts sends the one that is left out.
  const expected = allowedHeaders.filter((name) => name !== 'x-authenticated-user-data');
  // The lists have to be equal: a header that the app asks for but the list lacks fails the test,
  // and so does a listed one that was never asked for.
  expect([...platform.askedHeaders].sort()).toEqual(expected.sort());
  expect(requests.filter((request) => SAMPLE.test(request))).toEqual([]);
  const forwarded = requests.filter((request) => request.includes('/middleware'));
  // Guards the loop below, which would pass with nothing to check.
  expect(forwarded.length).toBeGreaterThan(1);
  for (const request of forwarded) expect(request).toContain(`"url":"${platform.url}/api/`);
});

test("an edition bears its own name, and its state's", async ({ app, page }) => {
  await app.startAs({});
  await expect(page).toHaveTitle(/Valley Books$/);
  await app.start('/rq-about');
  await expect(page.getByRole('heading', { name: 'Kelmira Valleyland Self Learning App' })).toBeVisible();
  await expect(page.getByText('Department of School Education, Valleyland')).toBeVisible();
});

test('who has not fetched the data gets the boards of the channel all the same', async ({ app }) => {
  await app.start();
  await app.languageScreen.choose();
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  await app.classScreen.choose('Valleyland State Board', 'Hindi', 'Class 5');
  await app.districtScreen.shown();
});

test('a platform that does not let the app in is named', async ({ app, page, platform, site }) => {
  // Changed before the first request, so the platform expects another origin from the start.
  platform.app = 'https://another.example';
  const errors: string[] = [];
  page.on('console', (message) => errors.push(message.text()));
  await app.start();
  await expect(page.getByText(app.text('SERVER_REFUSES_APP'))).toBeVisible();
  expect(errors.join()).toContain(`${platform.url}: it has to allow ${site.url}`);
});

test('the data stay as they were when the platform lacks a board, and the command says which', async ({ folder }) => {
  // Reads the contents anew at each call, so the last line compares two states of the same files.
  const data = () => texts(`${folder}/assets/data`).map((file) => readFileSync(file, 'utf8'));
  await fetchData(folder);
  const before = data();
  expect(before.join()).toContain('Valleyland');
  const settings = `${folder}/build-config.json`;
  // The unknown channel comes only after good data are in place, as these are what a failed run
  // must leave alone.
  writeFileSync(settings, readFileSync(settings, 'utf8').replace('hill-channel', 'plains'));
  await expect(fetchData(folder)).rejects.toThrow("The channel plains doesn't exist.\nNothing was changed.");
  expect(data()).toEqual(before);
});
