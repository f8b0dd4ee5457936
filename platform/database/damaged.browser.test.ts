import { afterEach, beforeEach, expect, test } from 'vitest';

/** What a start of the app finds. */
interface Found {
  isNew: boolean;
  rows: number;
}

/** Where the database begins in its file, after the head that tells its name. */
const HEAD = 4096;
const PAGE = 4096;
let name = '';
let count = 0;

beforeEach(() => (name = `damaged-${Date.now()}-${++count}`));
afterEach(() => document.querySelectorAll('iframe').forEach((page) => page.remove()));

test('what was stored before a pause outlives a log that was damaged in a crash', async () => {
  await fill();
  expect(await start()).toEqual({ isNew: false, rows: 100 });
});

const damages: [what: string, damage: (file: FileSystemWritableFileStream, size: number) => Promise<void>][] = [
  ['no beginning', (file) => file.write({ type: 'write', position: HEAD, data: new Uint8Array(PAGE) })],
  ['cut short', (file, size) => file.truncate(HEAD + PAGE * Math.floor(size / PAGE / 2))],
  [
    'one bad page, which only a query finds',
    (file) => file.write({ type: 'write', position: HEAD + 10 * PAGE, data: new Uint8Array(PAGE).fill(7) }),
  ],
];

test('a damaged file is set aside for a new database, and only the last of them is kept', async () => {
  const parts = ['', '.1', '.2', '.3'].map((end) => `/${name}${end}`);
  for (const [i, [what, damage]] of damages.entries()) {
    expect((await fill(parts[i])).isNew, 'the database stays').toBe(i === 0);
    await change(parts[i], damage);
    expect(await start(), what).toEqual({ isNew: true, rows: 0 });
  }
  expect(await Promise.all(parts.map(async (part) => (await filesOf(part)).length))).toEqual([0, 0, 1, 1]);
});

/** Stores a hundred rows on as many pages, and ends when they lie in the file itself. */
async function fill(part = `/${name}`): Promise<Found> {
  const found = await start(`
    await database.executeMany('INSERT INTO t (a) VALUES (?)', Array.from({ length: 100 }, () => ['kept'.repeat(900)]));`);
  await expect.poll(async () => (await contentOf(part)).size, { timeout: 5000 }).toBeGreaterThan(100 * PAGE);
  await change(`${part}-wal`, (file) => file.truncate(HEAD));
  return found;
}

/** Starts a page of the app, reads all rows as a screen would, and closes it. */
async function start(script = ''): Promise<Found> {
  document.querySelector('iframe')?.remove();
  const page = document.createElement('iframe');
  page.srcdoc = `<script type="module">
    import { database } from '${new URL('./index.ts', import.meta.url)}';
    let isNew = false;
    await database.init('${name}', 1, async () => {
      isNew = true;
      await database.execute('CREATE TABLE t (id INTEGER PRIMARY KEY, a)');
    });
    ${script}
    const { length: rows } = await database.execute('SELECT a FROM t');
    parent.postMessage({ isNew, rows }, '*');
  </script>`;
  return new Promise((resolve) => {
    addEventListener('message', ({ data }: MessageEvent<Found>) => resolve(data), { once: true });
    document.body.append(page);
  });
}

/** The files in which a part of the database lies: the head tells the part's name. */
async function filesOf(part: string): Promise<FileSystemFileHandle[]> {
  const root = await navigator.storage.getDirectory();
  const folder = await (await root.getDirectoryHandle('databases')).getDirectoryHandle('.opaque');
  const found = [];
  for await (const file of folder.values() as AsyncIterable<FileSystemFileHandle>) {
    const head = await (await file.getFile()).slice(0, 512).text();
    if (head.startsWith(`${part}\0`)) found.push(file);
  }
  return found;
}

async function contentOf(part: string): Promise<File> {
  const [file] = await filesOf(part);
  return file.getFile();
}

/** Closes the app and changes a file of its database, as soon as the page that goes has let go of it. */
async function change(part: string, work: (file: FileSystemWritableFileStream, size: number) => Promise<void>) {
  document.querySelector('iframe')?.remove();
  const [file] = await filesOf(part);
  const { size } = await file.getFile();
  const open = () => file.createWritable({ keepExistingData: true }).catch(() => undefined);
  let writable = await open();
  while (!writable) writable = await open();
  await work(writable, size);
  await writable.close();
}
