// What Vite has to know of this project, for the tests and the benchmarks alike.
import { resolve } from 'node:path';
import { madeFiles } from './pages.mjs';

const folder = (name) => ({ find: new RegExp(`^@${name}/`), replacement: resolve(name) + '/' });

export const alias = [
  { find: /^@sdk$/, replacement: resolve('sdk/index') },
  ...['src', 'sdk', 'widgets', 'platform'].map(folder),
];

/** Pre-bundled, or Vite finds them in the middle of a run and reloads the page. */
export const packages = [
  '@noble/hashes/hmac.js',
  '@noble/hashes/sha2.js',
  '@noble/hashes/utils.js',
  'fflate',
  'idb-keyval',
  'mrmime',
  'rxjs',
];

/** It finds its own files beside it. */
export const unbundled = ['@sqlite.org/sqlite-wasm'];

/** The app's own files have the addresses that the build gives them. */
export const appFiles = {
  name: 'app-files',
  configureServer({ middlewares }) {
    for (const [name, make] of Object.entries(madeFiles)) {
      middlewares.use(`/${name}`, (_, response) => response.end(make()));
    }
    middlewares.use((request, _, next) => {
      if (/^\/(assets\/|build-config\.json)/.test(request.url)) request.url = `/src${request.url}`;
      next();
    });
  },
};
