// What a new user has to fetch before the first screen can be used: the page asks for all of it at once, it is compressed
// as well as can be, and it has a budget.
import { existsSync, statSync } from 'node:fs';
import { readFile, rm, writeFile } from 'node:fs/promises';
import esbuild from 'esbuild';
import { addressesIn } from './app-files.mjs';
import { shrink } from './shrink.mjs';
import { dictionary, LANGUAGES } from './texts.mjs';

/** Bytes on the line: 15 s at 400 kbit/s. */
export const BUDGET = 750_000;
/** What the head of an answer adds to each file. */
const HEADERS = 400;

const SCRIPTS = ['src/main.ts', 'language-settings.page.ts'];
const WORKERS = ['database.worker.ts', 'files.worker.ts'];
const DATA = ['/sqlite3.wasm', '/build-config.json', '/assets/data/files.json', '/assets/i18n/en.json'];
const FONTS = /\/(noto-sans-latin-400|names-).*\.woff2$/;
const LOGO = '/assets/imgs/logo.svg';
/** The page names these itself. */
const OF_THE_PAGE = /^\/(index\.html|styles.*\.css|assets\/imgs\/logo\.svg)$/;

/** Makes the page of the app in `folder` ask for the files of the first screen, and answers their addresses. */
export async function preloadFirstScreen(folder) {
  const { outputs } = JSON.parse(await readFile(`${folder}/stats.json`, 'utf8'));
  await rm(`${folder}/stats.json`);
  const scripts = scriptsOf(SCRIPTS, outputs);
  const fetched = [...scriptsOf(WORKERS, outputs), ...DATA];
  const all = addressesIn(folder);
  const fonts = all.filter((address) => FONTS.test(address));
  const early = [...scripts, ...fetched, ...fonts];
  const script = await inlineScript('first-files.ts', { __FIRST_FILES__: JSON.stringify(early) });
  await rewritePage(folder, (page) => page.replace('</head>', () => `${script}</head>`));
  return [...all.filter((address) => OF_THE_PAGE.test(address)), ...scripts, ...fetched, ...fonts];
}

/**
 * Has the splash in the first frame: its logo stands in the page itself, as any picture comes later, and so does the script that
 * loads the program.
 */
export async function drawSplash(folder) {
  const logo = await readFile(folder + LOGO, 'utf8');
  const drawn = logo.replace('<svg', '<svg width="96" height="96" aria-hidden="true"');
  await rewritePage(folder, async (page) => {
    const [tag, program] = /<script src="([^"]+)" type="module"><\/script>/.exec(page);
    const script = await bootScript(`/${program}`);
    return page.replace(/<img src="assets\/imgs\/logo\.svg"[^>]*>/, () => drawn).replace(tag, () => script);
  });
}

/** It speaks before any dictionary is there, and also in a web view that can't read the program. */
function bootScript(program) {
  const texts = LANGUAGES.map((language) => {
    const { APP_NOT_STARTED: failed, WEBVIEW_UPDATE_TEXT: tooOld, TRY_AGAIN: again } = dictionary(language);
    return [language, { failed, tooOld, again }];
  });
  const define = { __PROGRAM__: JSON.stringify(program), __TEXTS__: JSON.stringify(Object.fromEntries(texts)) };
  return inlineScript('boot.ts', define, [program]);
}

/** A script of `platform/splash` as it stands in the page. Also old web views can read it. */
async function inlineScript(source, define, external = []) {
  const { outputFiles } = await esbuild.build({
    entryPoints: [`platform/splash/${source}`],
    define,
    external,
    ...{ bundle: true, minify: true, write: false, format: 'esm', target: 'chrome63', charset: 'utf8' },
  });
  return `<script>(()=>{${outputFiles[0].text.trim()}})()</script>`;
}

async function rewritePage(folder, rewritten) {
  const path = `${folder}/index.html`;
  await writeFile(path, await rewritten(await readFile(path, 'utf8')));
}

/** The built scripts that hold these sources, and all that they import before they run. */
function scriptsOf(sources, outputs) {
  const names = new Set(
    sources.map((source) => {
      const holds = (name) => Object.keys(outputs[name].inputs).some((input) => input.endsWith(source));
      const found = Object.keys(outputs).find((name) => name.endsWith('.js') && holds(name));
      if (!found) throw new Error(`No script of the build holds ${source}.`);
      return found;
    }),
  );
  for (const name of names) {
    for (const { kind, path } of outputs[name].imports) if (kind === 'import-statement') names.add(path);
  }
  return [...names].map((name) => `/${name}`);
}

/** Rewrites the scripts among these files. The list of the app's files holds their hashes, so it is made afterwards. */
export async function shrinkFirstScreen(folder, addresses) {
  for (const address of addresses.filter((address) => address.endsWith('.js'))) {
    await writeFile(folder + address, await shrink(await readFile(folder + address, 'utf8')));
  }
}

/** Answers whether these files keep to the budget, as they are sent. */
export function weighFirstScreen(folder, addresses) {
  const sizes = addresses.map((address) => {
    const file = folder + address;
    return statSync(existsSync(`${file}.br`) ? `${file}.br` : file).size;
  });
  const total = sizes.reduce((sum, size) => sum + size + HEADERS, 0);
  const kB = (bytes) => `${Math.ceil(bytes / 1000)} kB`;
  console.log(`The first screen needs ${kB(total)} of ${kB(BUDGET)}, in ${addresses.length} files.`);
  if (total <= BUDGET) return true;
  const list = addresses.map((address, i) => `${kB(sizes[i]).padStart(8)}  ${address}`).join('\n');
  console.error(`That is over the budget. Load what it doesn't need with import().\n${list}`);
  return false;
}
