/*
 * Runs the file operations against the browser's real private file system and checks what is left
 * there after a success, a failure or a killed worker. Work goes through `files` and its worker,
 * and `tree` then reads all that lies below `ROOT` back into one object for comparison. The tests
 * share one storage, so the folder is emptied before each. The tests about leftovers start workers
 * of their own that can be killed, or run `Staging` in the page, and look into `device/unfinished`
 * directly.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { files, type FileErrorCode } from '.';
import type { operations } from './operations';
import { Staging } from './staging';
import { workerCalls } from './worker-calls';

const ROOT = 'file:///device/internal/files/test/';
const at = (path: string) => ROOT + path;
/**
 * Matches by properties and not by class. The message needs two words with a space between them,
 * so a bare code or an empty text doesn't pass.
 */
const fails = (code: FileErrorCode) => expect.objectContaining({ code, message: expect.stringMatching(/\w+ \w+/) });

/** Paths below a folder with the text of each file; folders end in "/". */
async function tree(folder = ROOT): Promise<Record<string, string>> {
  // Keys are cut at the length of `ROOT` at every depth, so a nested file is "a/b/2.txt" and not
  // "2.txt". A folder has a key of its own, which lets empty folders show in comparisons.
  const found: Record<string, string> = {};
  for (const { isDirectory, nativeURL } of await files.readEntries(folder)) {
    const path = nativeURL.slice(ROOT.length);
    if (isDirectory) Object.assign(found, { [path]: '' }, await tree(nativeURL));
    else found[path] = await files.readAsText(nativeURL);
  }
  return found;
}

beforeEach(async () => {
  // This takes `files/Download` away too, so the worker makes the standing folders again, and with
  // them the `files` folder in which `test` is made next: `getDirectory` doesn't make missing
  // parents.
  await files.removeRecursively(files.externalDataDirectory);
  await files.getDirectory(files.externalDataDirectory, 'test', { create: true });
});

test('files keep text, bytes and blobs', async () => {
  await files.write(at('a.txt'), 'पाठ 1, a long text');
  // Shorter than the first text: a leftover of that one would show in the result.
  await files.write(at('a.txt'), 'पाठ');
  await files.write(at('a.txt'), ' 2', { append: true });
  expect(await files.readAsText(at('a.txt'))).toBe('पाठ 2');
  // Holds every byte value once, so bytes that took a detour through text would come back changed.
  const bytes = Uint8Array.from({ length: 256 }, (_, i) => i);
  await files.write(at('new/folder/b.bin'), new Blob([bytes, bytes]));
  expect(await files.readAsBytes(at('new/folder/b.bin'))).toEqual(new Uint8Array([...bytes, ...bytes]));
  const { size, modificationTime } = await files.getMetadata(at('new/folder/b.bin'));
  expect(size).toBe(512);
  expect(Math.abs(Date.now() - modificationTime)).toBeLessThan(60_000);
  // The text has three characters of 3 bytes and " 2" has 2 bytes, which makes 11; with the 512 of
  // `b.bin` the folder has 523. What is missing or lies outside the volumes counts as 0 and
  // doesn't spoil the other answers.
  expect(await files.sizes([ROOT, at('a.txt'), at('missing'), '/etc'])).toEqual([523, 11, 0, 0]);
  expect(await files.resolve('/device/internal/files/test/new')).toEqual({
    name: 'new',
    isDirectory: true,
    nativeURL: at('new/'),
  });
});

describe('with files and folders', () => {
  beforeEach(async () => {
    await files.write(at('a/1.txt'), 'one');
    await files.write(at('a/b/2.txt'), 'two');
    await files.getDirectory(at('a'), 'empty', { create: true });
    // Shares its name with `a/1.txt` but not its text, so a merge shows which of the two wins.
    await files.write(at('c/1.txt'), 'old');
    await files.write(at('c/3.txt'), 'three');
  });

  test('whole folders are copied, moved and removed', async () => {
    const a = { '1.txt': 'one', 'b/': '', 'b/2.txt': 'two', 'empty/': '' };
    const below = (folder: string, content: object) =>
      Object.fromEntries([[folder, ''], ...Object.entries(content).map(([path, text]) => [folder + path, text])]);
    const c = { '1.txt': 'old', '3.txt': 'three' };

    expect((await files.copy(at('a/'), ROOT, 'copy')).nativeURL).toBe(at('copy/'));
    expect(await tree()).toEqual({ ...below('a/', a), ...below('copy/', a), ...below('c/', c) });
    // The target exists, so the folders are merged: `1.txt` now says "one", and `3.txt`, which `a`
    // doesn't have, stays.
    await files.move(at('a'), ROOT, 'c');
    expect(await tree()).toEqual({ ...below('copy/', a), ...below('c/', { ...c, ...a }) });
    await files.move(at('c/3.txt'), at('copy'), '1.txt');
    await files.removeRecursively(at('c'));
    expect(await tree()).toEqual(below('copy/', { ...a, '1.txt': 'three' }));
    // A folder that is made again is a new one.
    await files.getDirectory(ROOT, 'c', { create: true });
    await files.write(at('c/new.txt'), 'new');
    // Nothing of the removed folder comes back, neither its files nor `b` and `empty`.
    expect(await files.readEntries(at('c'))).toHaveLength(1);
  });

  // The calls are wrapped in functions because the table is built before the storage is filled.
  // Moving `a` into `a/b` would give `a/b/a`, inside the source; "/device/internal/.." comes down
  // to "device", which is above both volumes.
  test.each<[string, FileErrorCode, () => Promise<unknown>]>([
    ['read what is missing', 'NOT_FOUND', () => files.readAsText(at('a/x.txt'))],
    ['list what is missing', 'NOT_FOUND', () => files.readEntries(at('x'))],
    ['append to what is missing', 'NOT_FOUND', () => files.write(at('a/x.txt'), 'x', { append: true })],
    ['remove what is missing', 'NOT_FOUND', () => files.remove(at('x'))],
    ['a file in a missing folder', 'NOT_FOUND', () => files.getFile(at('x'), '1', { create: true })],
    ['copy into a missing folder', 'NOT_FOUND', () => files.copy(at('a'), at('x'))],
    ['create what exists', 'EXISTS', () => files.getFile(at('a'), '1.txt', { create: true, exclusive: true })],
    ['a folder as a file', 'TYPE_MISMATCH', () => files.getFile(at('a'), 'b')],
    ['a file as a folder', 'TYPE_MISMATCH', () => files.getDirectory(at('a'), '1.txt', { create: true })],
    ['a file over a folder', 'TYPE_MISMATCH', () => files.write(at('a/b'), 'x')],
    ['a file below a file', 'TYPE_MISMATCH', () => files.write(at('a/1.txt/x'), 'x')],
    ['remove a full folder', 'NOT_EMPTY', () => files.remove(at('a'))],
    ['move a folder into itself', 'OUTSIDE', () => files.move(at('a'), at('a/b'))],
    ['a name that leaves its folder', 'OUTSIDE', () => files.getFile(at('a'), '../c/1.txt')],
    ['a path that leaves the device', 'OUTSIDE', () => files.removeRecursively('/device/internal/..')],
  ])('%s fails with %s and changes nothing', async (_, code, work) => {
    const before = await tree();
    await expect(work()).rejects.toEqual(fails(code));
    expect(await tree()).toEqual(before);
  });
});

test('full storage leaves the old files', async () => {
  await files.write(at('a.bin'), 'old');
  const browser = cdp() as unknown as { send(method: string, params: object): Promise<void> };
  const quota = (quotaSize?: number) =>
    browser.send('Storage.overrideQuotaForOrigin', { origin: location.origin, quotaSize });
  const { usage = 0 } = await navigator.storage.estimate();
  // Leaves room for 1 MB more, while the blob needs 3 MB.
  await quota(usage + 1_000_000);
  try {
    const big = new Blob([new Uint8Array(3_000_000)]);
    await expect(files.write(at('a.bin'), big)).rejects.toEqual(fails('QUOTA'));
    // Appending works in the file itself and not beside it, yet the old text has to be all that is
    // left after the failure.
    await expect(files.write(at('a.bin'), big, { append: true })).rejects.toEqual(fails('QUOTA'));
    await expect(files.write(at('b.bin'), big)).rejects.toEqual(fails('QUOTA'));
    expect(await tree()).toEqual({ 'a.bin': 'old' });
  } finally {
    // Without a size the override ends. This has to happen after a failure too, as the tests that
    // follow need the room.
    await quota();
  }
});

async function unfinishedFolder(): Promise<FileSystemDirectoryHandle> {
  // Opened with the browser's own calls, since `files` refuses places outside the two volumes.
  const device = await (await navigator.storage.getDirectory()).getDirectoryHandle('device');
  return device.getDirectoryHandle('unfinished', { create: true });
}

test('a killed write leaves the old files, and no rubbish', async () => {
  await files.write(at('a.bin'), 'old');
  let worker!: Worker;
  // Keeps the newest worker in `worker`, so that the test can end it in the middle of its work.
  const start = () => (worker = new Worker(new URL('./files.worker', import.meta.url), { type: 'module' }));
  const ask = workerCalls<typeof operations>(start);
  // The answer shows that the worker is running before the big writes are sent.
  await ask('resolve', ROOT);
  // One array of 10 MB repeated twenty times, so each write has 200 MB to get through and can be
  // interrupted.
  const big = new Blob(Array<Uint8Array<ArrayBuffer>>(20).fill(new Uint8Array(10_000_000)));
  // Not awaited, because the worker is to die before the writes end.
  void ask('write', at('a.bin'), big);
  void ask('write', at('b.bin'), big);
  const unfinished = await unfinishedFolder();
  const rubbish = async () => {
    // Looks one level down, so an empty folder in `unfinished` isn't counted.
    const names: string[] = [];
    for await (const folder of unfinished.values())
      for await (const name of (folder as FileSystemDirectoryHandle).keys()) names.push(name);
    return names;
  };
  // Waits until a write has left something there; a kill before that would prove nothing.
  await expect.poll(rubbish).not.toEqual([]);
  worker.terminate();
  // `b.bin` doesn't appear at all, not even in part.
  expect(await tree()).toEqual({ 'a.bin': 'old' });
  // The rubbish has outlived its worker, so the steps below really test its removal.
  expect(await rubbish()).not.toEqual([]);

  const next = workerCalls<typeof operations>(start);
  // A write by the next worker sets off the cleaning. The check polls, so the cleaning needn't be
  // done when the write is answered.
  await next('write', at('c.txt'), 'c');
  await expect.poll(rubbish).toEqual([]);
  worker.terminate();
});

test('what killed workers have left is removed, also when another one is quicker', async () => {
  const unfinished = await unfinishedFolder();
  const names = ['left by one', 'left by another'];
  for (const name of names) await unfinished.getDirectoryHandle(name, { create: true });
  // Taken before the spy is set, which would otherwise call itself without end.
  const { removeEntry } = FileSystemDirectoryHandle.prototype;
  // Plays a quicker worker: the first call removes the entry, so the second, whose outcome the
  // caller sees, fails because nothing is there. Such a failure must not keep the other folder
  // from being removed.
  vi.spyOn(FileSystemDirectoryHandle.prototype, 'removeEntry').mockImplementation(async function (
    this: FileSystemDirectoryHandle,
    ...entry
  ) {
    await removeEntry.apply(this, entry);
    return removeEntry.apply(this, entry);
  });
  // Runs in the page, because the spy changes the page's prototype and not that of a worker. Work
  // that does nothing is enough to set off the cleaning.
  await Staging.run(async () => undefined);
  const left = async () => {
    const found: string[] = [];
    for await (const name of unfinished.keys()) if (names.includes(name)) found.push(name);
    return found;
  };
  await expect.poll(left).toEqual([]);
  vi.restoreAllMocks();
});
