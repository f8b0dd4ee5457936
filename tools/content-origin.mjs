// The files of the second origin, on which foreign code runs: its loader page and its service worker.
import { createHash } from 'node:crypto';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import esbuild from 'esbuild';
import { TARGET } from './target.mjs';

export const CONTENT_ORIGIN = 'dist/content-origin';
const SOURCE = 'platform/content-origin';

async function script(name, define) {
  const options = { bundle: true, minify: true, write: false, format: 'iife', target: TARGET, define };
  const { outputFiles } = await esbuild.build({ ...options, entryPoints: [`${SOURCE}/${name}`] });
  return outputFiles[0].text;
}

/**
 * Answers the name with which both files begin. Another one follows on each change, so that they can lie beside those of other
 * versions, and the app looks for this one.
 */
export async function buildContentOrigin() {
  const code = await script('loader.ts');
  const template = await readFile(`${SOURCE}/loader.html`, 'utf8');
  const loader = template.replace('<!-- script -->', () => `<script>${code}</script>`);
  /** By their addresses. */
  const files = {
    '/loader.html': loader,
    '/page.js': await script('lesson-page.ts'),
    '/worker.js': await script('made.worker.ts'),
  };
  const worker = await script('relay.worker.ts', { __FILES__: JSON.stringify(files) });
  const version = createHash('sha256').update(worker).digest('hex').slice(0, 8);
  await rm(CONTENT_ORIGIN, { recursive: true, force: true });
  await mkdir(CONTENT_ORIGIN, { recursive: true });
  await writeFile(`${CONTENT_ORIGIN}/${version}-loader.html`, loader);
  await writeFile(`${CONTENT_ORIGIN}/${version}-sw.js`, worker);
  return version;
}

/** By this the app's scripts know it: esbuild's `define`, and the same on the command line of Angular's build. */
export const naming = (version) => ({ __CONTENT_ORIGIN__: JSON.stringify(version) });
export const namingOption = (version) => `--define=__CONTENT_ORIGIN__=${JSON.stringify(version)}`;
