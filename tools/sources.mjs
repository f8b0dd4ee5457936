// What the app is built from.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { APP_NAME } from './app-name.mjs';

const SOURCES = [
  'src',
  'sdk',
  'widgets',
  'platform',
  'content-player',
  'tools',
  'angular.json',
  'package.json',
  'package-lock.json',
];

const filesIn = (path) =>
  statSync(path).isDirectory() ? readdirSync(path).flatMap((name) => filesIn(`${path}/${name}`)) : [path];

/** Another one for each state of the sources. Their times don't tell: an archive of a former version brings old ones. */
export function digestOfSources() {
  const hash = createHash('sha256').update(APP_NAME);
  for (const file of SOURCES.flatMap(filesIn).sort()) hash.update(file).update(readFileSync(file));
  return hash.digest('hex').slice(0, 8);
}
