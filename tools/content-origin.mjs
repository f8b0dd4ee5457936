// The two files of the second origin, on which foreign code runs: its loader page and its service worker.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import esbuild from 'esbuild';
import { TARGET } from './target.mjs';

export const CONTENT_ORIGIN = 'dist/content-origin';
const SOURCE = 'platform/content-origin';

async function script(name, define) {
  const options = { bundle: true, minify: true, write: false, format: 'iife', target: TARGET, define };
  const { outputFiles } = await esbuild.build({ ...options, entryPoints: [`${SOURCE}/${name}`] });
  return outputFiles[0].text;
}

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
  await mkdir(CONTENT_ORIGIN, { recursive: true });
  await writeFile(`${CONTENT_ORIGIN}/loader.html`, loader);
  await writeFile(`${CONTENT_ORIGIN}/sw.js`, await script('relay.worker.ts', { __FILES__: JSON.stringify(files) }));
}
