// Compressed copies of the built app's files, for the web server to send.
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';
import { addressesIn } from './app-files.mjs';
import { LICENCES } from './licences.mjs';

/** All other kinds are compressed already. */
const LOOSE = /\.(html|js|css|json|svg|txt|ttf|wasm|webmanifest)$/;
/** What is set up after the build is in neither list: its copy would grow old. */
const UNLISTED = ['/sw.js', LICENCES];
/** Copies by the hash of their file. Only large ones take long, and they hardly ever change. */
const CACHE = 'node_modules/.cache/brotli';
const LARGE = 200_000;

/** Writes a copy beside each file of the app in `folder` that gets smaller by it. */
export async function pack(folder) {
  await mkdir(CACHE, { recursive: true });
  const addresses = [...addressesIn(folder), ...UNLISTED].filter((address) => LOOSE.test(address));
  const files = addresses.map((address) => folder + address).filter(existsSync);
  await Promise.all(
    files.map(async (file) => {
      const bytes = await readFile(file);
      await writeFile(`${file}.br`, await (bytes.length < LARGE ? compress(bytes) : compressOnce(bytes)));
    }),
  );
}

const compress = promisify(brotliCompress);

async function compressOnce(bytes) {
  const cached = `${CACHE}/${createHash('sha256').update(bytes).digest('hex')}`;
  if (!existsSync(cached)) {
    // Another build may look for it at the same time.
    await writeFile(`${cached}.${process.pid}`, await compress(bytes));
    await rename(`${cached}.${process.pid}`, cached);
  }
  return readFile(cached);
}
