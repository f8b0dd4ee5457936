// The list of the built app's files, from which the service worker learns what to keep, and when.
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { basename } from 'node:path';

/** Set up beside the app and read from the server, or not needed by the app at all. */
const NOT_KEPT =
  /\.(map|br)$|^\/sw\.js$|^\/build-config\.json$|^\/assets\/data\/(files\.json$|\w+\/)|^\/quorvel-app\.zip$|^\/by-hash\/|3rdpartylicenses|prerendered/;
/** The build puts a hash into these names: a changed file has another one. */
const HASHED = /-[A-Z0-9]{8}\.\w+$|chunk-[\w-]{8}\.js$/;
/** These come last, in this order: when the line breaks, no language has its texts on the device without its letters. */
const LATE = [/\.woff2$/, /\/i18n\//];

const rank = (address) => LATE.findIndex((kind) => kind.test(address));

/** @param {string | Buffer} content */
export const hashOf = (content) => createHash('sha256').update(content).digest('base64').slice(0, 10);

/** The addresses of the files in `folder`. */
export const addressesIn = (folder) =>
  readdirSync(folder, { recursive: true })
    .map((file) => `/${String(file).replaceAll('\\', '/')}`)
    .filter((address) => statSync(folder + address).isFile() && !NOT_KEPT.test(address))
    .sort();

/**
 * @param {string} folder
 * @param {string[]} first what the first screen needs
 * @param {Record<string, string[]>} groups what is only fetched when the app asks for it by this name
 */
export function listAppFiles(folder, first = [], groups = {}) {
  const addresses = addressesIn(folder).sort((a, b) => rank(a) - rank(b));
  const kept = (list) => list.filter((address) => !NOT_KEPT.test(address));
  const unknown = kept([...first, ...Object.values(groups).flat()]).find((address) => !addresses.includes(address));
  if (unknown) throw new Error(`The app has no file ${unknown}.`);
  const encoded = (list) => kept(list).map(encodeURI);
  return {
    hashes: Object.fromEntries(
      addresses.map((address) => [encodeURI(address), hashOf(readFileSync(folder + address))]),
    ),
    first: encoded(first),
    groups: Object.fromEntries(Object.entries(groups).map(([name, list]) => [name, encoded(list)])),
  };
}

/**
 * Leaves a copy of each file that has the same name in every version, under its hash. The service worker of a former version
 * finds its files there, for as long as nobody deletes them from the server.
 */
export function copyByHash(folder, { hashes }) {
  for (const [address, hash] of Object.entries(hashes)) {
    if (HASHED.test(address)) continue;
    const home = `${folder}/by-hash/${hash.replaceAll('/', '_')}`;
    mkdirSync(home, { recursive: true });
    const file = folder + decodeURI(address);
    for (const copied of [file, `${file}.br`].filter(existsSync)) copyFileSync(copied, `${home}/${basename(copied)}`);
  }
}
