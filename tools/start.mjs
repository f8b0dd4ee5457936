// `npm start`: installs what is missing, builds when something changed, serves the app and the sample platform.
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { ensurePackages } from './setup.mjs';

const SOURCES = ['src', 'sdk', 'widgets', 'platform', 'tools', 'angular.json', 'package-lock.json'];
const BUILT = 'dist/app/sw.js';

const changedAt = (path) => {
  const stat = statSync(path);
  if (!stat.isDirectory()) return stat.mtimeMs;
  return Math.max(0, ...readdirSync(path).map((name) => changedAt(`${path}/${name}`)));
};

ensurePackages();
if (!existsSync(BUILT) || SOURCES.some((path) => changedAt(path) > statSync(BUILT).mtimeMs)) {
  execFileSync(process.execPath, ['tools/build.mjs'], { stdio: 'inherit' });
}
await import('./serve.mjs');
