// The page to which a sign-in returns: one small file that runs without the app, also where the app was never opened.
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import esbuild from 'esbuild';
import { nameInMarkup } from './app-name.mjs';
import { TARGET } from './target.mjs';
import { dictionary, LANGUAGES } from './texts.mjs';

/**
 * The script gets these texts as a bare list without their keys, so it can tell them apart only by
 * position: LOADING is 0, SIGN_IN_UNHEARD is 1.
 */
const TEXTS = ['LOADING', 'SIGN_IN_UNHEARD'];

export function returnPage() {
  const texts = LANGUAGES.map((language) => {
    const all = dictionary(language);
    return [language, TEXTS.map((key) => all[key])];
  });
  // The bundle is built in memory, with __RETURN_TEXTS__ replaced by an object that maps each
  // language to its two texts, so the page has nothing to fetch.
  const [{ text }] = esbuild.buildSync({
    entryPoints: ['platform/browser/return-page.ts'],
    bundle: true,
    minify: true,
    write: false,
    format: 'iife',
    target: TARGET,
    charset: 'utf8',
    define: { __RETURN_TEXTS__: JSON.stringify(Object.fromEntries(texts)) },
  }).outputFiles;
  const script = text.trim();
  // The logo stands in the markup itself, since the page's policy lets images come only from data
  // addresses.
  const logo = readFileSync('src/assets/imgs/logo.svg', 'utf8').replace('<svg', '<svg width="64" aria-hidden="true"');
  // The browser runs the script only if this hash fits the exact characters between the script
  // tags. Trim before hashing, and add no space or line break around it in the template.
  const hash = createHash('sha256').update(script).digest('base64');
  return `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'; script-src 'sha256-${hash}'" />
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <meta name="referrer" content="no-referrer" />
  <link rel="icon" href="data:," />
  <title>${nameInMarkup}</title>
  <body style="max-width: 20rem; margin: 30vh auto 0; padding: 0 1rem; font: 1rem/1.5 system-ui; text-align: center">
  ${logo}
  <p></p>
  <script>${script}</script>
</html>
`;
}
