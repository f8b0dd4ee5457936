/*
 * Runs `extract` on small packages that are zipped in memory and written to the app's storage,
 * then reads back what has arrived in the target folders. Between them the tests cover both ways
 * into an inner zip file, names in two Unicode forms, failures that stay with their own entry, and
 * failures of the whole package.
 */
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { FileError, files } from '../files';
import { extract } from './index';

/**
 * A new folder for each run, so that files left by an earlier one can't satisfy a test.
 */
const ROOT = `${files.externalCacheDirectory}packages-${crypto.randomUUID()}/`;
const inner = zipSync({ 'index.html': strToU8('page'), 'js/app.js': strToU8('script') });
/**
 * The directory of a zip file stands at its end, so the first 60 bytes alone can't be listed.
 */
const cutOff = inner.slice(0, 60);

async function offer(entries: Parameters<typeof zipSync>[0]): Promise<string> {
  const path = `${ROOT}${crypto.randomUUID()}.vkar`;
  await files.write(path, zipSync(entries));
  return path;
}
const read = (path: string) => files.readAsText(ROOT + path);

test('takes out files, and what zip files hold, whether these are packed again or not', async () => {
  // Level 0 stores the inner zip file as it is, and it is read in place. The deflated one must
  // first be written out as a file, unpacked from there and removed.
  const source = await offer({
    'a/film.mp4': strToU8('film'),
    'a/packed.zip': [inner, { level: 9 }],
    'a/stored.zip': [inner, { level: 0 }],
    'a/other.txt': strToU8('not wanted'),
  });
  const wanted = ['film.mp4', 'packed.zip', 'stored.zip'].map((name) => {
    return { path: `a/${name}`, folder: `${ROOT}${name}/`, isZip: name.endsWith('.zip') };
  });
  expect(await extract(source, wanted)).toEqual([undefined, undefined, undefined]);
  expect(await read('film.mp4/a/film.mp4')).toBe('film');
  for (const folder of ['packed.zip', 'stored.zip']) {
    expect([await read(`${folder}/index.html`), await read(`${folder}/js/app.js`)]).toEqual(['page', 'script']);
    // "page" and "script" make 4 + 6 = 10 bytes. More would mean that the inner zip file was left
    // behind.
    expect(await files.sizes([ROOT + folder])).toEqual([10]);
  }
});

test.each(['NFC', 'NFD'])('a file is found whose name the manifest writes in the form %s', async (form) => {
  const name = 'a/পোকা é.txt';
  // The package has the name in the other form than the one asked for. They meet because
  // `extractOne` and the map of entries both normalize.
  const source = await offer({ [name.normalize(form === 'NFC' ? 'NFD' : 'NFC')]: strToU8('insects') });
  const folder = `${ROOT}${form}/`;
  expect(await extract(source, [{ path: name.normalize(form), folder }])).toEqual([undefined]);
  expect(await files.readAsText(folder + name.normalize(form))).toBe('insects');
});

test('what fails is named, and hinders nothing else', async () => {
  const evil = zipSync({ '../evil.txt': strToU8('evil') });
  const source = await offer({
    'good.txt': strToU8('good'),
    'cut.zip': [cutOff, { level: 0 }],
    'evil.zip': [evil, { level: 0 }],
    'folder/file': strToU8(''),
  });
  const folder = `${ROOT}mixed/`;
  const zips = ['cut.zip', 'evil.zip'].map((path) => ({ path, folder, isZip: true }));
  // The answers keep the order of the requests. The last path is refused before it is looked up,
  // so it doesn't count as missing.
  const failures = await extract(source, [
    { path: 'good.txt', folder },
    ...[...zips, { path: 'missing', folder }, { path: 'folder', folder }, { path: '../good.txt', folder }],
  ]);
  const failure = (words: string, isMissing = false) => ({ message: expect.stringContaining(words), isMissing });
  expect(failures).toEqual([
    undefined,
    ...[failure('damaged'), failure('leaves its folder')],
    ...[failure("isn't on", true), failure("isn't on", true), failure('leaves the folder')],
  ]);
  expect((await files.readEntries(folder)).map(({ name }) => name)).toEqual(['good.txt']);
});

test('a package that can’t be read fails as a whole', async () => {
  const path = `${ROOT}cut.vkar`;
  await files.write(path, cutOff);
  // Even with nothing wanted the package's directory is read first, and that fails.
  await expect(extract(path, [])).rejects.toThrow();
  await expect(extract(`${ROOT}missing.vkar`, [])).rejects.toThrow(FileError);
});
