/*
 * Runs the reserve on the browser's own file system and reads its folder directly, so the result
 * doesn't rest on what the calls report. The tests share that folder, so each first calls
 * `keepReserve`, which writes only the parts that are absent or empty.
 */
import { expect, test } from 'vitest';
import { afterReserve, FileError, files, withReserve } from '.';

async function reserveFolder(): Promise<FileSystemDirectoryHandle> {
  const device = await (await navigator.storage.getDirectory()).getDirectoryHandle('device');
  return device.getDirectoryHandle('reserve');
}

async function reserve(): Promise<string[]> {
  const names: string[] = [];
  for await (const name of (await reserveFolder()).keys()) names.push(name);
  return names.sort();
}

test('the user’s own gets the reserve on a full phone, and what he can do without waits until it is whole', async () => {
  await files.keepReserve();
  const whole = await reserve();
  const write = async () => {
    // Plays a full phone until some part is gone, so the work can succeed only on the second try
    // of `withReserve`.
    if ((await reserve()).length === whole.length) throw new FileError('QUOTA', 'full');
    return 'stored';
  };
  await expect(afterReserve(write)).rejects.toThrow('full');
  const other = async () => {
    throw new Error('constraint');
  };
  // Another error than a lack of room must not cost the reserve.
  await expect(withReserve(other)).rejects.toThrow('constraint');
  expect(await reserve()).toEqual(whole);

  expect(await withReserve(write)).toBe('stored');
  expect(await reserve(), 'the parts for the next start').toEqual(whole.slice(0, 2));
  expect(await afterReserve(reserve)).toEqual(whole);
});

test('a part of the reserve that a killed page has left empty is written again', async () => {
  await files.keepReserve();
  const part = await (await reserveFolder()).getFileHandle('4');
  const { size } = await part.getFile();
  // A writer made without `keepExistingData` starts from nothing, so closing it at once leaves
  // zero bytes.
  await (await part.createWritable()).close();
  await files.keepReserve();
  expect((await part.getFile()).size).toBe(size);
});
