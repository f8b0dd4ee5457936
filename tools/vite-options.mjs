// What Vite has to know of this project, for the tests and the benchmarks alike.
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { resolve } from 'node:path';
import { lookup } from 'mrmime';
import { bundlePlayer, PLAYER } from './player.mjs';
import { dictionaryFiles } from './texts.mjs';

const folder = (name) => ({ find: new RegExp(`^@${name}/`), replacement: resolve(name) + '/' });

export const alias = [
  { find: /^@sdk$/, replacement: resolve('sdk/index') },
  ...['src', 'sdk', 'widgets', 'platform'].map(folder),
];

/** The folders that a page may load files from. The packages may be a link to those of another working copy. */
export const allow = ['.', realpathSync('node_modules')];

/** Pre-bundled, or Vite finds them in the middle of a run and reloads the page. */
export const packages = [
  '@noble/hashes/hmac.js',
  '@noble/hashes/sha2.js',
  '@noble/hashes/utils.js',
  'fflate',
  'idb-keyval',
  'mrmime',
  'rxjs',
  '@noble/hashes/legacy.js',
  '@preact/signals',
  '@tweenjs/tween.js',
  ...['Canvas', 'Context', 'Group', 'Shape'].map((part) => `konva/lib/${part}`),
  'preact',
  'preact/jsx-dev-runtime',
  'qr',
  'zxing-wasm/reader',
];

/** It finds its own files beside it. */
export const unbundled = ['@sqlite.org/sqlite-wasm'];

/** What the sample platform puts beside the app. */
const SAMPLE = 'sample-platform/app';
const buildValues = () =>
  JSON.stringify(
    Object.assign({}, ...['src', SAMPLE].map((app) => JSON.parse(readFileSync(`${app}/build-config.json`)))),
  );

/** The app's own files have the addresses that the build gives them, and it is the sample's app. */
export const appFiles = {
  name: 'app-files',
  configureServer({ middlewares }) {
    for (const [name, make] of Object.entries({ ...dictionaryFiles, 'build-config.json': buildValues })) {
      middlewares.use(`/${name}`, (_, response) => response.end(make()));
    }
    middlewares.use((request, _, next) => {
      if (request.url.startsWith('/assets/')) {
        const isOfSample = existsSync(SAMPLE + decodeURI(request.url).split('?')[0]);
        request.url = `/${isOfSample ? SAMPLE : 'src'}${request.url}`;
      }
      next();
    });
  },
};

/** Tests play in the player's page as it is built. It is built when the first of them opens it. */
export const playerFiles = {
  name: 'player-files',
  configureServer({ middlewares }) {
    let built;
    middlewares.use(`/${PLAYER}`, (request, response, next) => {
      const { pathname, searchParams } = new URL(request.url, 'http://localhost');
      if (pathname === '/preview.html') built ??= bundlePlayer({ minify: false });
      if (!built || searchParams.has('import')) return next();
      built.then(({ files }) => {
        const file = files.get(decodeURI(pathname.slice(1)));
        if (!file) return next();
        response.setHeader('Content-Type', lookup(pathname) ?? 'application/octet-stream').end(file);
      }, next);
    });
  },
};
