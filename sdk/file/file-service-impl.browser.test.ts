/*
 * Exercises the file service on the platform's file system, in a new folder with a random name for
 * each test. Failures are told apart by their `code`.
 */
import { files } from '@platform/files';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { FileServiceImpl } from './file-service-impl';

const service = new FileServiceImpl();
let folder = '';
beforeEach(async () => {
  // The URL ends in "/", so the tests append names to it directly.
  folder = (await service.createDir(files.externalCacheDirectory + crypto.randomUUID())).nativeURL;
});

test('writes new files only, unless it may replace or append', async () => {
  await service.writeFile(folder, 'a.json', 'a long text');
  await expect(service.writeFile(folder, 'a.json', 'x')).rejects.toMatchObject({ code: 'EXISTS' });
  await service.writeFile(folder, 'a.json', 'short', { replace: true });
  // Replacing leaves nothing of the longer text behind.
  expect(await service.readAsText(folder, 'a.json')).toBe('short');

  // Appending doesn't create a file that is missing.
  await expect(service.writeFile(folder, 'b', 'x', { append: true })).rejects.toMatchObject({ code: 'NOT_FOUND' });
  await service.writeFile(folder, 'a.json', new Uint8Array([0, 255]), { append: true });
  // Each byte comes back as one character: 0 as \x00 and 255 as \xff.
  expect(await service.readAsBinaryString(folder, 'a.json')).toBe('short\x00\xff');
});

// `truncate` tells how many bytes of "short" are spared. With 4, "shor" is left: replacing writes
// "new" over its beginning and gives "newr", appending gives "shornew". A 9 exceeds the length of
// 5 and pads nothing.
test.each([
  ['over the beginning of what is spared', { replace: true, truncate: 4 }, 'newr'],
  ['after what is spared', { append: true, truncate: 4 }, 'shornew'],
  ['at the end of a file that is shorter', { append: true, truncate: 9 }, 'shortnew'],
  ['into an emptied file', { append: true, truncate: 0 }, 'new'],
])('writes %s', async (_where, options, text) => {
  await service.writeFile(folder, 'a', 'short');
  await service.writeFile(folder, 'a', 'new', options);
  expect(await service.readAsText(folder, 'a')).toBe(text);
});

test.each([true, false])('asks for storage that stays; granted: %s', async (granted) => {
  const ask = vi.spyOn(navigator.storage, 'persist').mockResolvedValue(granted);
  onTestFinished(() => ask.mockRestore());
  // An instance of its own, so that the shared one isn't initialised with a mocked answer.
  const own = new FileServiceImpl();
  await own.init();
  expect(own.initialised).toBe(granted);
});

test('answers an existing folder as it is, never a file', async () => {
  await service.writeFile(folder, 'a', '12345');
  expect((await service.createDir(folder)).nativeURL).toBe(folder);
  expect(await service.readAsText(folder, 'a')).toBe('12345');
  // The path names a file. In the next case the parent `b` is missing, and it isn't created along
  // the way.
  await expect(service.createDir(`${folder}a`)).rejects.toMatchObject({ code: 'TYPE_MISMATCH' });
  await expect(service.createDir(`${folder}b/c`)).rejects.toMatchObject({ code: 'NOT_FOUND' });
});

test('copies, measures, lists and removes', async () => {
  const { nativeURL: inner } = await service.createDir(`${folder}inner`);
  await service.writeFile(inner, 'a', '12345');
  await service.copyDir(folder, 'inner', folder, 'copy');
  await service.copyFile(inner, 'a', `${folder}copy`, 'b');
  // Three files of 5 bytes: `a` in `inner`, and `a` and `b` in `copy`.
  expect(await service.getDirectorySize(folder)).toBe(15);
  expect((await service.listDir(folder)).map((entry) => entry.name).sort()).toEqual(['copy', 'inner']);

  // `removeDir` takes empty folders: `copy` still has two files, while `inner` can go once its one
  // file is removed.
  await expect(service.removeDir(folder, 'copy')).rejects.toMatchObject({ code: 'NOT_EMPTY' });
  expect(await service.removeFile(`${inner}a`)).toMatchObject({ success: true, fileRemoved: { name: 'a' } });
  await service.removeDir(folder, 'inner');
  await service.removeRecursively(folder);
  await expect(service.exists(folder)).rejects.toMatchObject({ code: 'NOT_FOUND' });
  // A missing folder measures 0, although `exists` rejects for it.
  expect(await service.getDirectorySize(folder)).toBe(0);
});

test('keeps one place for temporary files', async () => {
  const { nativeURL } = await service.getTempLocation(folder);
  expect(nativeURL).toBe(`${folder}tmp/`);
  // A second request answers the same folder instead of failing because it exists.
  expect((await service.getTempLocation(folder)).nativeURL).toBe(nativeURL);
});
