/*
 * Runs the utility functions in a browser: build values, shipped files, launch campaigns, folder
 * operations and storage volumes. Before each test a tree of three small files is written anew
 * below `ROOT`, so that the folder tests may delete and move things without regard to their order.
 * Sizes read back through `getMetaData` show what a folder holds, and failures are told apart by
 * the `code` or the text of the error.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { qvutility } from '.';
import { files } from '../files';

test('build values name the server that the app comes from', async () => {
  const values = JSON.parse(await qvutility.getBuildConfigValues('org.quorvel.app'));
  expect(values['OAUTH_REDIRECT_URL']).toBe(`${location.origin}/oauth2callback`);
  expect(await qvutility.getBuildConfigValue('org.quorvel.app', 'VERSION_CODE')).toMatch(/^\d+$/);
  // Every plain object inherits a `toString`, so a bare lookup would find a function here instead
  // of failing.
  await expect(qvutility.getBuildConfigValue('org.quorvel.app', 'toString')).rejects.toThrow('toString');
});

test('a former version of the app, which gets the newer build values, finds its number among them', async () => {
  const values = await (await fetch('/build-config.json')).json();
  expect(values).toMatchObject({ REAL_VERSION_NAME: '1.0.0', VERSION_CODE: '10' });
});

test('files shipped with the app are read by both forms of their path, and no others', async () => {
  const faq = await qvutility.readFromAssets('www/assets/data/faq/faq-en.json');
  expect(JSON.parse(faq).faqs).not.toEqual([]);
  expect(await qvutility.readFromAssets('file:///android_asset/www/assets/data/faq/faq-en.json')).toBe(faq);
  // The second path begins like a shipped one and climbs out with "..". Each error has to contain
  // the path as it was asked for.
  for (const path of ['www/assets/data/missing.json', 'www/assets/../build-config.json', 'file:///etc/passwd'])
    await expect(qvutility.readFromAssets(path), path).rejects.toThrow(path);
});

test('the campaign of a launch is told until it is cleared, and then never again', async () => {
  // The address of a page load can't be changed without loading again, so its performance entry is
  // faked. Each call replaces the address of the one before.
  const launch = (address: string) =>
    vi
      .spyOn(performance, 'getEntriesByType')
      .mockReturnValue([{ name: location.origin + address } as PerformanceEntry]);
  // A campaign in the address of a content page doesn't count as one of the launch.
  launch('/play/content/do_1?utm_source=link');
  expect(await qvutility.getUtmInfo()).toBeUndefined();
  launch('/?utm_source=poster&utm_medium=qr');
  expect(await qvutility.getUtmInfo()).toEqual({ val: 'utm_source=poster&utm_medium=qr' });
  // A later launch without a campaign must not wipe out one that wasn't cleared.
  launch('/');
  expect(await qvutility.getUtmInfo()).toEqual({ val: 'utm_source=poster&utm_medium=qr' });
  await qvutility.clearUtmInfo();
  // The same address again, as after a reload, must not bring the cleared campaign back; the
  // different one below is told.
  launch('/?utm_source=poster&utm_medium=qr');
  expect(await qvutility.getUtmInfo()).toBeUndefined();
  // Here the campaign is the percent-encoded value of `referrer` and has to come out decoded.
  launch('/?referrer=utm_source%3Dfriend%26utm_campaign%3Dshare_app');
  expect(await qvutility.getUtmInfo()).toEqual({ val: 'utm_source=friend&utm_campaign=share_app' });
  await qvutility.clearUtmInfo();
  vi.restoreAllMocks();
});

const ROOT = '/device/internal/files/utility/';

beforeEach(async () => {
  await qvutility.rm(ROOT);
  // The sizes are 2 + 5 + 2 = 9 bytes, which the tests below count on.
  await qvutility.writeFile([
    { path: `${ROOT}book`, fileName: 'manifest.json', data: '{}' },
    { path: `${ROOT}book/icons`, fileName: 'a.png', data: '12345' },
    { path: `${ROOT}book/icons`, fileName: 'manifest.json', data: '{}' },
  ]);
});
const sizeOf = async (path: string) => (await qvutility.getMetaData([{ path, identifier: 'x' }]))['x'].size;

test('removing a folder can spare files by name at any depth', async () => {
  // A colon parts the names. Both manifests stay, 2 + 2 = 4 bytes, and only `a.png` goes; the
  // answer is `true` although the folder is still there.
  expect(await qvutility.rm(`${ROOT}book/`, 'manifest.json:other.txt')).toBe(true);
  expect(await qvutility.getMetaData([{ path: `file://${ROOT}book`, identifier: 'book' }])).toEqual({
    book: { size: 4 },
  });
  // An empty list spares nothing, so the folder itself goes too.
  expect(await qvutility.rm(`${ROOT}book`, '')).toBe(true);
  await expect(files.resolve(`${ROOT}book`)).rejects.toMatchObject({ code: 'NOT_FOUND' });
  expect(await qvutility.rm(`${ROOT}book`)).toBe(false);
});

test('folders are made, copied and moved aside', async () => {
  // `book` exists already and is answered just like a new folder.
  const made = await qvutility.createDirectories(ROOT, ['book', 'new/icons']);
  expect(made).toEqual({ book: { path: `file://${ROOT}book/` }, 'new/icons': { path: `file://${ROOT}new/icons/` } });
  await qvutility.copyDirectory(`${ROOT}book`, `file://${ROOT}copy/`);
  expect(await sizeOf(`${ROOT}copy`)).toBe(9);
  await qvutility.renameDirectory(ROOT, 'copy');
  expect([await sizeOf(`${ROOT}copy`), await sizeOf(`${ROOT}copy_temp`)]).toEqual([0, 9]);
});

test('a file keeps its place when it is copied to another folder, and can not leave either', async () => {
  await qvutility.copyFile(`${ROOT}book`, `${ROOT}other/`, 'icons/a.png');
  expect(await files.readAsText(`${ROOT}other/icons/a.png`)).toBe('12345');
  // Seen from `book`, both paths lead back to its own manifest, which exists; seen from `other`,
  // they would land in `book`. The code must therefore be `OUTSIDE`, not that of a missing file.
  for (const path of ['../book/manifest.json', 'icons/../../book/manifest.json'])
    await expect(qvutility.copyFile(`${ROOT}book`, `${ROOT}other`, path)).rejects.toMatchObject({ code: 'OUTSIDE' });
  await expect(qvutility.copyFile(`${ROOT}book`, `${ROOT}other`, 'icons')).rejects.toMatchObject({
    code: 'TYPE_MISMATCH',
  });
});

test('the card can be taken out', async () => {
  const [, { contentStoragePath, totalSize }] = await qvutility.getStorageVolumes();
  expect(totalSize).toMatch(/^\d+\.\d\d GB$/);
  localStorage.setItem('sdCard', 'out');
  // Runs even when an expectation fails; otherwise the next test would find only one volume.
  onTestFinished(() => localStorage.removeItem('sdCard'));
  expect(await qvutility.getStorageVolumes()).toMatchObject([{ isRemovable: false }]);
  await expect(qvutility.canWrite(contentStoragePath)).rejects.toThrow('no SD card');
});

test('both volumes can be written to', async () => {
  const volumes = await qvutility.getStorageVolumes();
  expect(volumes.map(({ isRemovable }) => isRemovable)).toEqual([false, true]);
  expect(volumes[0].contentStoragePath).toBe(files.externalDataDirectory);
  for (const { contentStoragePath, availableSize } of volumes) {
    // There is no result to compare: a rejection fails the test.
    await qvutility.canWrite(contentStoragePath);
    expect(availableSize).toBeGreaterThan(0);
  }
  // The card is in, so the error has to be about the folder.
  await expect(qvutility.canWrite('/device/sdcard/missing')).rejects.toThrow('missing');
});
