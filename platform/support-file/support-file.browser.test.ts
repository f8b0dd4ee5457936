import { expect, test } from 'vitest';
import { makeEntryInQuorvelSupportFile } from '.';
import { files } from '../files';

test('each start adds a line to one file, which begins anew before it grows large', async () => {
  const path = await makeEntryInQuorvelSupportFile();
  const first = await files.readAsText(path);
  expect(first).toMatch(/^\d{4}-\S+ version \d+\n$/);
  expect(await makeEntryInQuorvelSupportFile()).toBe(path);
  expect((await files.readAsText(path)).split('\n')).toHaveLength(3);
  await files.write(path, first.repeat(5000));
  await makeEntryInQuorvelSupportFile();
  expect((await files.readAsText(path)).split('\n')).toHaveLength(2);
});
