// The content player's page, a bundle of its own: `node tools/player.mjs dist/app` builds it alone.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, posix, relative, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';
import esbuild from 'esbuild';
import { naming } from './content-origin.mjs';
import { TARGET } from './target.mjs';

/** The folder of its sources, and of its files in the app. */
export const PLAYER = 'content-player';
/** Compressed bytes of script that every play waits for. */
const FIRST_SCRIPT_BUDGET = 50_000;

const slashed = (path) => path.replaceAll('\\', '/');

async function bundleStyle(path, minify) {
  const loader = Object.fromEntries(['.svg', '.png', '.gif'].map((ending) => [ending, 'dataurl']));
  const built = await esbuild.build({
    entryPoints: [path],
    bundle: true,
    write: false,
    target: TARGET,
    loader,
    minify,
  });
  return built.outputFiles[0].text;
}

/** `import css from './x.css?inline'`: a plugin's style travels in its script. */
const inlineStyles = (minify) => ({
  name: 'inline-styles',
  setup(build) {
    build.onResolve({ filter: /\.css\?inline$/ }, ({ path, importer }) => ({
      path: createRequire(importer).resolve(path.replace('?inline', '')),
    }));
    build.onLoad({ filter: /\.css$/ }, async ({ path }) => ({
      contents: await bundleStyle(path, minify),
      loader: 'text',
    }));
  },
});

/** Pairs of a name in the build and the file that it is a copy of. `from` is a file or a folder. */
function copies(to, from) {
  if (!statSync(from).isDirectory()) return [[to, from]];
  return readdirSync(from).flatMap((name) => copies(posix.join(to, name), `${from}/${name}`));
}

/** The plugins, each with the files that it ships beside its code. */
function readPlugins() {
  return readdirSync(`${PLAYER}/coreplugins`)
    .map((name) => `coreplugins/${name}`)
    .filter((folder) => existsSync(`${PLAYER}/${folder}/manifest.json`))
    .map((folder) => {
      const manifest = JSON.parse(readFileSync(`${PLAYER}/${folder}/manifest.json`, 'utf8'));
      const own = ['assets', 'renderer/assets'].map((path) => [path, `${PLAYER}/${folder}/${path}`]);
      const borrowed = Object.entries(manifest.files ?? {}).map(([path, from]) => [path, `node_modules/${from}`]);
      const sources = [...own.filter(([, from]) => existsSync(from)), ...borrowed];
      return { ...manifest, folder, files: sources.flatMap(([path, from]) => copies(`${folder}/${path}`, from)) };
    });
}

/** A script with all that it imports: at once, or also later. */
function withImports(outputs, script, kinds, found = new Set()) {
  if (found.has(script)) return found;
  found.add(script);
  for (const { path, kind, external } of outputs[script].imports) {
    if (!external && kinds.includes(kind)) withImports(outputs, path, kinds, found);
  }
  return found;
}

/**
 * The player's files by their names in its folder, and its named groups: "player" for what every play needs, and
 * "player:" and a MIME type for a launcher. "player-on-demand" is all of it: that keeps the rest out of the first visit, and
 * only the installed app asks for it.
 */
export async function bundlePlayer({ minify, contentOrigin = '' }) {
  const { metafile, outputFiles } = await esbuild.build({
    entryPoints: [`${PLAYER}/main.tsx`, `${PLAYER}/guest.ts`],
    tsconfig: `${PLAYER}/tsconfig.json`,
    outdir: PLAYER,
    entryNames: '[name]-[hash]',
    bundle: true,
    splitting: true,
    format: 'esm',
    target: TARGET,
    define: naming(contentOrigin),
    minify,
    metafile: true,
    write: false,
    plugins: [inlineStyles(minify)],
    logLevel: 'warning',
  });
  const { outputs } = metafile;
  const nameOf = (path) => slashed(relative(PLAYER, path));
  const scriptOf = (source) =>
    Object.keys(outputs).find((path) => outputs[path].entryPoint?.startsWith(`${PLAYER}/${source}`));
  const scriptsOf = (source) => [...withImports(outputs, scriptOf(source), ['import-statement'])].map(nameOf);
  const first = scriptsOf('main.tsx');
  const guest = scriptsOf('guest.ts');

  const plugins = readPlugins();
  // The app's settings name this plugin only in development.
  const trial = minify ? [] : copies('content-plugins/order-1.0', `${PLAYER}/testing/plugins/order-1.0`);
  const pageFiles = [...copies('assets', `${PLAYER}/assets`), ...trial];
  const files = new Map([
    ...outputFiles.map(({ path, contents }) => [nameOf(path), contents]),
    ...[...pageFiles, ...plugins.flatMap((plugin) => plugin.files)].map(([name, from]) => [name, readFileSync(from)]),
    ['preview.html', await page(first, minify)],
    ['guest.html', forGuests(await page(guest, minify))],
  ]);

  const filesOf = ({ folder, files, onDemand = [] }) => {
    const script = scriptOf(`${folder}/renderer/plugin.`);
    const scripts = script ? [...withImports(outputs, script, ['import-statement', 'dynamic-import'])] : [];
    const isNeeded = (name) => !onDemand.some((path) => name.startsWith(`${folder}/${path}`));
    return [...scripts.map(nameOf), ...files.map(([name]) => name).filter(isNeeded)];
  };
  const always = [
    'preview.html',
    'guest.html',
    ...first,
    ...guest,
    ...pageFiles.map(([name]) => name),
    ...plugins.filter(({ mimeTypes }) => !mimeTypes).flatMap(filesOf),
  ];
  const addresses = (names) => [...new Set(names)].map((name) => `/${PLAYER}/${name}`);
  const groups = { player: addresses(always), 'player-on-demand': addresses(files.keys()) };
  for (const plugin of plugins) {
    for (const type of plugin.mimeTypes ?? []) groups[`player:${type}`] = addresses(filesOf(plugin));
  }
  const firstSize = first.reduce((sum, name) => sum + gzipSync(files.get(name)).length, 0);
  return { files, groups, firstSize };
}

async function page([main, ...imported], minify) {
  const head = [
    `<style>${await bundleStyle(`${PLAYER}/page.css`, minify)}</style>`,
    `<script type="module" src="${main}"></script>`,
    ...imported.map((name) => `<link rel="modulepreload" href="${name}" />`),
  ];
  return readFileSync(`${PLAYER}/preview.html`, 'utf8').replace(/<!--.*-->/, () => head.join('\n    '));
}

/** The page of lessons that bring plugins of their own. Its policy comes with its answer, and the app's fonts stay away. */
const forGuests = (html) =>
  html.replace(/ *<meta\s+http-equiv="Content-Security-Policy"[^>]*>\n| *<link[^>]*fonts\.css[^>]*>\n/g, '');

/** Writes the player into the built app, and answers its named groups. */
export async function buildPlayer(outDir, { minify, contentOrigin }) {
  const { files, groups, firstSize } = await bundlePlayer({ minify, contentOrigin });
  if (minify) {
    console.log(`The player's first script: ${(firstSize / 1000).toFixed(1)} kB compressed`);
    if (firstSize > FIRST_SCRIPT_BUDGET) throw new Error("The player's first script is over its budget.");
  }
  await rm(resolve(outDir, PLAYER), { recursive: true, force: true });
  for (const [name, contents] of files) {
    const path = resolve(outDir, PLAYER, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, contents);
  }
  return groups;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await buildPlayer(process.argv[2], { minify: true });
