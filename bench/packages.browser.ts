/*
 * Measures the app's unzipping in two ways: its speed beside a worker that only inflates and
 * writes the same entries, and the memory it takes for a large archive. Both pack files of their
 * own first, under one folder that is emptied at the start.
 */
import { files } from '@platform/files';
import { readFile } from '@platform/files/opfs';
import { workerCalls } from '@platform/files/worker-calls';
import { unzip, zip } from '@platform/zip';
import { readEntries, type ZipEntry } from '@platform/zip/central';
import type { operations } from './plain-unpacking.worker';
import { memoryInUse, peakOf, timesOf } from './measuring';

const MB = 1024 * 1024;
const ROOT = `${files.externalCacheDirectory}packages/`;
const ARCHIVE = `${ROOT}package.zip`;

/** Half of it can be compressed, as in a lesson of texts and pictures. */
function content(size: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(size);
  // Of every 64 KB the first half is random and the rest stays zero.
  for (let at = 0; at < size; at += 2 * 32_768) crypto.getRandomValues(bytes.subarray(at, Math.min(at + 32_768, size)));
  return bytes;
}

async function pack(count: number, size: number): Promise<void> {
  // An earlier run may have left files; if there are none, the failure doesn't matter.
  await files.removeRecursively(ROOT).catch(() => undefined);
  // Spread over 20 folders: file 23 goes to source/3.
  for (let i = 0; i < count; i++) await files.write(`${ROOT}source/${i % 20}/${i}.txt`, content(size));
  await zip(`${ROOT}source`, { target: ARCHIVE });
  await files.removeRecursively(`${ROOT}source`);
}

async function entriesOf(path: string): Promise<ZipEntry[]> {
  const bytes = new Uint8Array(await (await readFile(path)).arrayBuffer());
  // Reads from a copy of the whole archive in memory, which suits the smaller one only.
  const archive = { size: bytes.length, read: (at: number, length: number) => bytes.slice(at, at + length) };
  return readEntries(archive).filter(({ isDirectory }) => !isDirectory);
}

const askPlain = workerCalls<typeof operations>(
  () => new Worker(new URL('./plain-unpacking.worker', import.meta.url), { type: 'module' }),
);

async function unpack(): Promise<void> {
  await unzip(ARCHIVE, { target: `${ROOT}target` });
}
const clear = () => files.removeRecursively(`${ROOT}target`);

export async function benchUnpacking(): Promise<Record<string, number>> {
  await pack(500, MB / 5);
  // Listed beforehand, so the plain worker is spared the reading of the directory, while ours does
  // it within its time.
  const entries = await entriesOf(ARCHIVE);
  // The target is removed after each run, so neither work writes over old files.
  const [ours, plain] = await timesOf([unpack, () => askPlain('unpack', ARCHIVE, entries)], clear);
  return { 'unpacking 100 MB in 500 files : inflating and writing them': ours / plain };
}

export async function benchMemory(): Promise<Record<string, number>> {
  await pack(100, 10 * MB);
  const idle = await memoryInUse();
  const most = await peakOf(unpack);
  await files.removeRecursively(ROOT);
  return { 'MB of memory more than at rest, while 1 GB is unpacked': (most - idle) / MB };
}
