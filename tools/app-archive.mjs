// One archive of the built app's files: what users pass on when they share the app as a file.
import { readFileSync, writeFileSync } from 'node:fs';
import { zipSync } from 'fflate';
import { addressesIn } from './app-files.mjs';
import { LICENCES } from './licences.mjs';

/** Compressed already: a second time would only cost time. */
const PACKED = /\.(png|jpg|gif|woff2|mp3|bcmap)$/;
/** They belong to the app, although it doesn't keep them by their hash. The build values don't: each platform has its own. */
const UNLISTED = ['/sw.js', '/assets/data/files.json', LICENCES];

/** @param {string} folder */
export function writeAppArchive(folder, { compress = true } = {}) {
  const entries = [...addressesIn(folder), ...UNLISTED].map((address) => [
    address.slice(1),
    [readFileSync(folder + address), { level: compress && !PACKED.test(address) ? 1 : 0 }],
  ]);
  writeFileSync(`${folder}/quorvel-app.zip`, zipSync(Object.fromEntries(entries)));
}
