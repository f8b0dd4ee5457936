/*
 * Runs zip, unzip and readZipEntry on files written through the files module, with fflate as the
 * other program that packs or unpacks. Before a test the folder ROOT is emptied; a test then
 * writes a package or a source folder into it and compares what tree reads back with plain objects
 * of paths and texts. Broken packages come from archive, which builds them with the project's own
 * records, or from changed bytes in fflate's output. The last two tests go lower, to readContent
 * and to the worker.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { readZipEntry, unzip, zip } from '.';
import { files } from '../files';
import { workerCalls } from '../files/worker-calls';
import { readContent } from './content';
import { crc32 } from './crc32';
import type { operations } from './operations';
import { directoryRecord, endRecords, localHeader, type NewEntry } from './records';

const ROOT = 'file:///device/internal/files/zip-test/';
const PACKAGE = `${ROOT}package.vkar`;
const TARGET = `${ROOT}target/`;

/**
 * One character per byte keeps bytes that aren't UTF-8 distinct, so equal texts mean equal bytes.
 */
const textOf = (bytes: Uint8Array) => strFromU8(bytes, true);
const texts = (content: Record<string, Uint8Array>) =>
  Object.fromEntries(Object.entries(content).map(([path, bytes]) => [path, textOf(bytes)]));

/** Paths below a folder with the content of each file, one character per byte; folders end in "/". */
async function tree(folder: string, above = ''): Promise<Record<string, string>> {
  const found: Record<string, string> = {};
  for (const { name, isDirectory, nativeURL } of await files.readEntries(folder)) {
    // The folder gets an entry of its own, so an empty one shows up in a comparison too.
    if (isDirectory) Object.assign(found, { [`${above}${name}/`]: '' }, await tree(nativeURL, `${above}${name}/`));
    else found[above + name] = textOf(await files.readAsBytes(nativeURL));
  }
  return found;
}

beforeEach(async () => {
  // Creates the folder so that there is one to remove, also on a first run. ROOT is written out
  // and must stay the same place as zip-test below externalDataDirectory.
  await files.getDirectory(files.externalDataDirectory, 'zip-test', { create: true });
  await files.removeRecursively(ROOT);
  await files.getDirectory(files.externalDataDirectory, 'zip-test', { create: true });
});

/**
 * The formula gives the same bytes in each run. The array keeps the low eight bits: i = 200 gives
 * 40000 >> 7 = 312, stored as 56.
 */
const noise = new Uint8Array(700_000).map((_, i) => (i * i) >> 7);
const pages = {
  'पाठ १/index.html': strToU8('<h1>Fractions</h1>'.repeat(50_000)),
  'पाठ १/media/photo.jpg': noise,
  'empty.txt': new Uint8Array(),
};
const lesson = { 'manifest.json': strToU8('{"name":"भिन्न"}'), ...pages };

test('unpacks what other programs have packed', async () => {
  const folder = new Uint8Array();
  // The later photo key replaces the one from lesson, so the package holds a stored entry beside
  // deflated ones. No entry names the lesson's own folders: unzip has to derive them from the
  // paths of the files.
  const packed = zipSync({
    './': folder,
    ...lesson,
    './none/': folder,
    'पाठ १/media/photo.jpg': [noise, { level: 0 }],
  });
  await files.write(PACKAGE, packed);
  // The old text has 35 bytes and the new one 26; without truncation, the last nine would remain
  // behind the new JSON.
  await files.write(`${TARGET}manifest.json`, 'a much longer text than the new one');
  await files.write(`${TARGET}notes.txt`, 'mine');
  const reports: number[][] = [];
  await unzip(PACKAGE, { target: TARGET, onProgress: (...report) => reports.push(report) });
  expect(await tree(TARGET)).toEqual({
    ...texts(lesson),
    'notes.txt': 'mine',
    'none/': '',
    'पाठ १/': '',
    'पाठ १/media/': '',
  });
  // Progress counts unpacked bytes: 26 + 900,000 + 700,000 + 0 = 1,600,026, which the last report
  // has to reach.
  const total = Object.values(lesson).reduce((sum, { length }) => sum + length, 0);
  expect(reports.at(-1)).toEqual([total, total]);
  expect(strFromU8((await readZipEntry(PACKAGE, 'manifest.json'))!)).toBe('{"name":"भिन्न"}');
  expect(await readZipEntry(PACKAGE, 'missing.json')).toBeUndefined();
});

test('packs a folder, without what is to be skipped', async () => {
  const source = `${ROOT}do_1/`;
  for (const [path, bytes] of Object.entries(lesson)) await files.write(source + path, bytes);
  await files.write(`${source}पाठ १/manifest.json`, 'stays');
  await files.write(`${source}drafts/a.txt`, 'skipped');
  // The target's folders don't exist yet. Skipping do_1, the source's own name, must not lose the
  // files in it, whereas drafts goes with its content. The skipped file is given by its path from
  // do_1 on, so the manifest in the subfolder stays.
  await zip(source, { target: `${ROOT}new/folder/a.zip` }, ['do_1', 'drafts'], ['do_1/manifest.json']);
  const packed = await files.readAsBytes(`${ROOT}new/folder/a.zip`);
  expect(texts(unzipSync(packed))).toEqual({
    ...texts(pages),
    'पाठ १/manifest.json': 'stays',
    'पाठ १/': '',
    'पाठ १/media/': '',
  });
  // The text shrinks, the photo is stored as it is.
  expect(packed.length).toBeGreaterThan(noise.length);
  // The 900,000 bytes of HTML and all the records together have to fit into these 20,000.
  expect(packed.length).toBeLessThan(noise.length + 20_000);
  await expect(zip(`${ROOT}missing`, { target: `${ROOT}b.zip` })).rejects.toMatchObject({ code: 'NOT_FOUND' });
});

test.each([
  ['पाठ.txt', 0o100644],
  ['سبق/', 0o40755],
])('%s is written as on Unix, so that unpackers keep the name and may read the file', (name, mode) => {
  const entry = { name, method: 0, modified: new Date(), isBig: false, crc: 0, packedSize: 0, size: 0, header: 0 };
  // In a ZIP directory record, byte 5 names the system, 3 being Unix, and the upper half of the
  // external attributes, at 40, holds the Unix mode.
  const record = new DataView(directoryRecord(entry).buffer);
  expect({ system: record.getUint8(5), mode: record.getUint16(40, true) }).toEqual({ system: 3, mode });
});

/**
 * What is given here replaces the true value in both the local header and the directory's record,
 * whereas patch changes the record alone.
 */
interface Entry extends Partial<NewEntry> {
  name: string;
  /** Bytes to overwrite in the directory's record. */
  patch?: [at: number, value: number];
}

/** An archive of stored entries that may lie. */
function archive(entries: Entry[]): Blob {
  const parts: Uint8Array<ArrayBuffer>[] = [];
  const directory: Uint8Array<ArrayBuffer>[] = [];
  const length = (list: Uint8Array[]) => list.reduce((sum, part) => sum + part.length, 0);
  for (const { patch, ...given } of entries) {
    const data = strToU8('hello');
    // The length is taken before this entry is pushed, so it is the offset at which its local
    // header will start: 0 for the first one.
    const sizes = { crc: crc32(data), packedSize: data.length, size: data.length, header: length(parts) };
    // The given fields come last, so a false size or checksum wins over the true one; the data
    // stays the five bytes of "hello".
    const entry = { method: 0, modified: new Date(), isBig: false, ...sizes, ...given };
    const record = directoryRecord(entry);
    if (patch) new DataView(record.buffer).setUint16(patch[0], patch[1], true);
    parts.push(localHeader(entry), data);
    directory.push(record);
  }
  return new Blob([...parts, ...directory, endRecords(entries.length, length(directory), length(parts))]);
}

describe('harmful and broken archives write nothing', () => {
  const good = { name: 'good.txt' };
  const packed = (size: number) => zipSync({ 'bad.txt': new Uint8Array(size) });
  /** Changes a field of the directory's record of an archive with one entry. */
  const lie = (zipped: Uint8Array, at: number, value: number) => {
    const view = new DataView(zipped.buffer);
    // Without a comment, the end record takes the last 22 bytes and has the directory's offset at
    // its byte 16, hence length - 6. From there, 16 leads to the record's checksum and 24 to its
    // unpacked size.
    view.setUint32(view.getUint32(zipped.length - 6, true) + at, value, true);
    return new Blob([zipped as Uint8Array<ArrayBuffer>]);
  };
  const miscounted = () => {
    const zipped = zipSync({ 'a.txt': strToU8('a'), 'b.txt': strToU8('b'), 'c.txt': strToU8('c') });
    // Byte 10 of the 22-byte end record is the low byte of the number of entries: 3 ^ 1 = 2, while
    // the directory still lists three.
    zipped[zipped.length - 12] ^= 1;
    return new Blob([zipped as Uint8Array<ArrayBuffer>]);
  };
  // Where good.txt comes first, an unzip that wrote entries as it met them would have changed it
  // before failing. The patches hit the mode (40), the flags (8), the method (10) and the start of
  // the name (46): 0x6163 in little-endian order is "ca", so the record says "cad" and the local
  // header "bad". The entry that is too long claims six bytes where five are stored, and so
  // reaches into the directory.
  test.each<[what: string, reason: string, Blob]>([
    ['an absolute path', '“/etc/bad” leaves its folder', archive([good, { name: '/etc/bad' }])],
    ['a path upwards', '“a/../../bad” leaves its folder', archive([good, { name: 'a/../../bad' }])],
    ['a path upwards by backslashes', '“..\\bad” leaves its folder', archive([good, { name: '..\\bad' }])],
    ['a leading backslash', '“\\bad” leaves its folder', archive([good, { name: '\\bad' }])],
    ['a drive', '“C:bad” leaves its folder', archive([good, { name: 'C:bad' }])],
    ['a link', '“bad” is a link', archive([good, { name: 'bad', patch: [40, 0o120777] }])],
    ['a password', '“bad” is locked', archive([good, { name: 'bad', patch: [8, 1] }])],
    ['an unknown method', '“bad” is packed in a way', archive([good, { name: 'bad', patch: [10, 12] }])],
    ['a name twice', '“bad” is there twice', archive([good, { name: 'bad' }, { name: 'bad' }])],
    ['a name in two forms', '“a\\.\\bad” is there twice', archive([{ name: 'a/bad' }, { name: 'a\\.\\bad' }])],
    ['a file that is a folder too', '“bad” is there twice', archive([{ name: 'bad' }, { name: 'bad/a' }])],
    ['two entries in one place', '“bad” overlaps', archive([good, { name: 'bad', header: 0 }])],
    ['an entry too long', '“bad” overlaps', archive([good, { name: 'bad', packedSize: 6, size: 6 }])],
    ['a name with a flipped bit', '“cad” is damaged', archive([good, { name: 'bad', patch: [46, 0x6163] }])],
    ['a wrong checksum', '“bad” is damaged', archive([good, { name: 'bad', crc: 1 }])],
    ['less than is stored', '“bad” is damaged', archive([good, { name: 'bad', size: 4 }])],
    ['less than is packed', '“bad.txt” is damaged', lie(packed(1_000_000), 24, 10)],
    ['more than is packed', '“bad.txt” is damaged', lie(packed(1000), 24, 1001)],
    ['a wrong checksum of packed data', '“bad.txt” is damaged', lie(packed(1000), 16, 1)],
    ['more entries than are counted', 'The package is damaged', miscounted()],
    ['a package that is cut off', 'The package is damaged', archive([good]).slice(0, -30)],
    ['something else', 'The package is damaged', new Blob(['<html>404</html>'])],
  ])('%s', async (_, reason, blob) => {
    await files.write(PACKAGE, blob);
    await files.write(`${TARGET}good.txt`, 'old');
    // Covers more than the target: temporary files left beside it would show up as well.
    const before = await tree(files.externalDataDirectory);
    await expect(unzip(PACKAGE, { target: TARGET })).rejects.toThrow(reason);
    expect(await tree(files.externalDataDirectory)).toEqual(before);
  });
});

test.each([true, false])('content is read piece by piece, as fast as it is written; packed: %s', async (isDeflated) => {
  // getRandomValues fills at most 65,536 bytes at once, so 60,000 are repeated 200 times to make
  // 12,000,000. Deflate looks back 32,768 bytes at most and can't find the repetition, so the
  // packed form is about as long, and positions in both can be compared.
  const content = crypto.getRandomValues(new Uint8Array(60_000));
  const whole = new Blob(Array(200).fill(content));
  const packing = whole.stream().pipeThrough(new CompressionStream('deflate-raw'));
  const packed = new Uint8Array(await (isDeflated ? new Response(packing) : whole).arrayBuffer());
  const crc = crc32(new Uint8Array(await whole.arrayBuffer()));
  const entry = {
    path: 'film.mp4',
    isDirectory: false,
    isDeflated,
    crc,
    packedSize: packed.length,
    size: whole.size,
    start: 0,
  };
  let written = 0;
  let ahead = 0;
  const read = (at: number, length: number) => {
    // The distance from the end of this read to what has been written so far. Reading everything
    // at once would make it about 12,000,000.
    ahead = Math.max(ahead, at + length - written);
    return packed.slice(at, at + length);
  };
  await readContent({ size: packed.length, read }, entry, (piece) => (written += piece.length));
  expect(written).toBe(whole.size);
  expect(ahead).toBeLessThan(1_000_000);
});

test('a killed unzip leaves the folder as it was', async () => {
  // The small file comes first, so an early replacement would show; the 30,000,000 bytes after it
  // keep the worker busy.
  await files.write(PACKAGE, zipSync({ 'a.txt': strToU8('new'), 'b.bin': [new Uint8Array(30_000_000), { level: 1 }] }));
  await files.write(`${TARGET}a.txt`, 'old');
  const worker = new Worker(new URL('./zip.worker', import.meta.url), { type: 'module' });
  const ask = workerCalls<typeof operations>(() => worker);
  // The first progress report tells that unpacking has begun. The call isn't awaited, since a
  // terminated worker gives no answer.
  await new Promise<void>((begun) => void ask('unzip', PACKAGE, TARGET, () => begun()));
  worker.terminate();
  // The worker has only ended when it has let go of the package.
  await vi.waitFor(() => files.remove(PACKAGE));
  expect(await tree(TARGET)).toEqual({ 'a.txt': 'old' });
});
