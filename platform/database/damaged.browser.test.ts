import { expect, test } from 'vitest';
import { database } from '.';

const name = `damaged-${Date.now()}`;

test('what was stored before a pause outlives a log that was damaged in a crash', async () => {
  const page = document.createElement('iframe');
  page.srcdoc = `<script type="module">
    import { database } from '${new URL('./index.ts', import.meta.url)}';
    await database.init('${name}', 1, () => database.execute('CREATE TABLE t (a)'));
    await database.insert('t', { a: 'kept' });
    parent.postMessage('stored', '*');
  </script>`;
  await new Promise((resolve) => {
    addEventListener('message', resolve, { once: true });
    document.body.append(page);
  });
  await expect.poll(async () => (await (await fileOf(`/${name}`)).getFile()).text()).toContain('kept');
  page.remove();
  await expect.poll(emptyLog).toBe(true);

  await database.init(name, 1, async () => void (await database.execute('CREATE TABLE t (a)')));
  expect(await database.execute('SELECT a FROM t')).toEqual([{ a: 'kept' }]);
});

/** The file in which a part of the database lies: its head tells the part's name. */
async function fileOf(part: string): Promise<FileSystemFileHandle> {
  const root = await navigator.storage.getDirectory();
  const folder = await (await root.getDirectoryHandle('databases')).getDirectoryHandle('.opaque');
  for await (const file of folder.values() as AsyncIterable<FileSystemFileHandle>) {
    const head = await (await file.getFile()).slice(0, 512).text();
    if (head.startsWith(`${part}\0`)) return file;
  }
  throw new Error(`There is no ${part}.`);
}

/** Leaves only the head; answers whether it could, since a page that goes still has the file. */
async function emptyLog(): Promise<boolean> {
  const file = await fileOf(`/${name}-wal`);
  try {
    const writable = await file.createWritable({ keepExistingData: true });
    await writable.truncate(4096);
    await writable.close();
    return true;
  } catch {
    return false;
  }
}
