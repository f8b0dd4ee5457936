// What the build adds to Angular's part of the app: the service worker, and files that are made from others or copied.
import { copyFile, mkdir, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { returnPage } from './return-page.mjs';
import { TARGET } from './target.mjs';
import { dictionaryFiles } from './texts.mjs';

/** The built app. */
export const APP = 'dist/app';
/** Tells from what it was built for use; a build for development leaves none. */
export const BUILT = 'dist/built';
/** Where Angular and the unit tests find the files. */
const PUBLIC = '.gen/public';
/** Reads QR codes. */
export const DECODER = '/zxing_reader.wasm';

/**
 * What esbuild makes the service worker of. `appFiles` is what `listAppFiles` answers.
 * @returns {import('esbuild').BuildOptions}
 */
export const serviceWorker = (minify, appFiles, outfile = `${APP}/sw.js`) => ({
  bundle: true,
  format: 'iife',
  target: TARGET,
  tsconfig: 'tsconfig.json',
  logLevel: 'warning',
  entryPoints: ['platform/sw/sw.ts'],
  outfile,
  minify,
  define: { __APP_FILES__: JSON.stringify(appFiles) },
});

/** Files of the app that are made from others, by their address. */
const madeFiles = { ...dictionaryFiles, 'oauth2callback.html': returnPage };

export async function makeFiles(folder = PUBLIC) {
  for (const [name, make] of Object.entries(madeFiles)) {
    await mkdir(dirname(`${folder}/${name}`), { recursive: true });
    await writeFile(`${folder}/${name}`, make());
  }
}

export async function staticFiles() {
  // What an earlier version has made would get into the app.
  await rm(PUBLIC, { recursive: true, force: true });
  await makeFiles();
  await copyFile('node_modules/@sqlite.org/sqlite-wasm/sqlite-wasm/jswasm/sqlite3.wasm', `${PUBLIC}/sqlite3.wasm`);
  await copyFile('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm', PUBLIC + DECODER);
}
