/*
 * Writes the two support files through `files` and reads them back. The first test needs a log
 * without earlier entries, as its pattern allows a single line.
 */
import { expect, test } from 'vitest';
import { makeEntryInQuorvelSupportFile } from '.';
import { files } from '../files';
import { removeFile, shareQuorvelConfigurations } from './configuration';

test('each start adds a line to one file, which begins anew before it grows large', async () => {
  const path = await makeEntryInQuorvelSupportFile();
  const first = await files.readAsText(path);
  expect(first).toMatch(/^\d{4}-\S+ version \d+\n$/);
  expect(await makeEntryInQuorvelSupportFile()).toBe(path);
  // Two entries, each with its line break, split into three parts, the last one empty.
  expect((await files.readAsText(path)).split('\n')).toHaveLength(3);
  // An entry has at least 35 characters, so 5000 make 175,000 bytes or more, past the limit of
  // 65,536.
  await files.write(path, first.repeat(5000));
  await makeEntryInQuorvelSupportFile();
  expect((await files.readAsText(path)).split('\n')).toHaveLength(2);
});

test('the configuration is written anew each time, and can be removed twice', async () => {
  await shareQuorvelConfigurations(100, 2000, 'a-long-id-of-a-device');
  const path = await shareQuorvelConfigurations(1, 0, 'abc');
  expect(path).toMatch(/^\//);
  const text = await files.readAsText(`file://${path}`);
  expect(text).toMatch(/Device: abc\n.*\nUsers: 1\nContents: 0\nFree space: \d+ MB\nTime: \S+Z\n$/);
  await removeFile();
  await removeFile();
  await expect(files.readAsText(`file://${path}`)).rejects.toMatchObject({ code: 'NOT_FOUND' });
});
