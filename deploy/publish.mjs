// Puts the app where a web server finds it, for the first time and for each update: `node deploy/publish.mjs /srv/quorvel`.
import * as fs from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isServerAddress } from '../tools/platform-api.mjs';
import { readPlatform } from '../tools/platform-data.mjs';
import { ensurePackages } from '../tools/setup.mjs';

const { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } =
  fs;
const EXAMPLE = join(import.meta.dirname, 'settings.example.json');
const SITE = join(import.meta.dirname, 'quorvel.conf');
const SETTINGS = 'build-config.json';
const SERVERS = ['BASE_URL', 'MERGE_ACCOUNT_BASE_URL'];
/** Browsers compare them letter by letter. */
const ORIGINS = ['APP_ORIGIN', 'CONTENT_ORIGIN'];
/** The platform's data beside the app, and their list. */
const DATA = join('assets', 'data');
const DATA_LIST = join(DATA, 'files.json');
/** They name the other files, so they come after them. */
const LAST = [DATA_LIST, SETTINGS, 'index.html.br', 'index.html', 'sw.js.br', 'sw.js'];
/** Where nginx looks for sites. */
const SITES = ['/etc/nginx/sites-enabled', '/etc/nginx/conf.d'];

const isOrigin = (text) => URL.canParse(text) && new URL(text).origin === text;
const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'));
/** The app knows texts only, and `true` without quotes would switch off what it is to switch on. */
const readSettings = (file) =>
  Object.fromEntries(Object.entries(readJson(file)).map(([name, value]) => [name, String(value ?? '')]));

/** Of the files with which a phone begins. */
const isEntry = (file) => LAST.some((name) => file.endsWith(join('app', name)));
const isSame = (file, content) => existsSync(file) && statSync(file).isFile() && readFileSync(file).equals(content);

/**
 * Puts files where the web server finds them: pairs of a path and what reads the content. All are written before the first one
 * takes its place and the `outdated` ones go, so a full disk changes nothing.
 */
function replace(files, outdated) {
  const changed = [];
  let state = 'Phones get what they got before';
  try {
    for (const [file, read] of files) {
      const content = read();
      if (isSame(file, content)) continue;
      mkdirSync(dirname(file), { recursive: true });
      changed.push(file);
      writeFileSync(`${file}.new`, content);
    }
    for (const file of outdated) rmSync(file, { force: true });
    for (const file of changed) {
      if (isEntry(file)) state = 'Phones may get parts of two versions';
      renameSync(`${file}.new`, file);
    }
  } catch (cause) {
    for (const file of changed) rmSync(`${file}.new`, { recursive: true, force: true });
    throw new Error(`${cause.message}.\n${state}. Mend that, then run this again.`, { cause });
  }
}

/** Throws when what the operator has written would break the app that phones get. */
export function checkSettings(file) {
  let settings;
  try {
    settings = readSettings(file);
  } catch ({ message }) {
    throw new Error(`${file} isn't valid JSON: ${message}`);
  }
  const example = readJson(EXAMPLE);
  const open = Object.keys(example).filter((name) => !settings[name] || settings[name] === example[name]);
  if (open.length) throw new Error(`${file} still lacks your own ${open.join(', ')}.`);
  const wrong = SERVERS.filter((name) => !isServerAddress(settings[name]));
  if (wrong.length) throw new Error(`${file} needs web addresses without a closing "/" in ${wrong.join(', ')}.`);
  const unlike = ORIGINS.filter((name) => !isOrigin(settings[name])).join(', ');
  if (unlike) throw new Error(`${file} needs a name without a folder in ${unlike}, written as ${example.APP_ORIGIN}.`);
  if (settings.APP_ORIGIN === settings.CONTENT_ORIGIN) throw new Error(`${file} needs another name in CONTENT_ORIGIN.`);
}

/**
 * `built` names the folders that the build has written, and `documents` are the platform's data by their path: without any,
 * those that are there stay. So does what the new version lacks, since open pages and phones still ask for it.
 */
export function publish(built, target, documents) {
  const app = join(target, 'app');
  const values = { ...readJson(join(built.app, SETTINGS)), ...readSettings(join(target, 'settings.json')) };
  const json = (value, indent) => () => Buffer.from(JSON.stringify(value, null, indent));
  // They serve nobody but the app, so its address is written into them.
  const naming = (file) => () => Buffer.from(readFileSync(file, 'utf8').replaceAll('${appOrigin}', values.APP_ORIGIN));
  const isOwn = (name) => name === SETTINGS || (name === DATA_LIST && (documents || existsSync(join(app, name))));
  const names = readdirSync(built.app, { recursive: true }).map(String);
  const copied = names.filter((name) => !isOwn(name) && statSync(join(built.app, name)).isFile());
  const files = {
    ...Object.fromEntries(copied.map((name) => [name, () => readFileSync(join(built.app, name))])),
    ...Object.fromEntries(Object.entries(documents ?? {}).map(([path, data]) => [join(DATA, path), json(data)])),
    ...(documents && { [DATA_LIST]: json(Object.keys(documents).sort()) }),
    [SETTINGS]: json(values, 2),
  };
  const inOrder = Object.keys(files).sort((a, b) => LAST.indexOf(a) - LAST.indexOf(b));
  const loaders = readdirSync(built.contentOrigin).map((name) => [
    join(target, 'content-origin', name),
    naming(join(built.contentOrigin, name)),
  ]);
  // The server would go on sending the former version's compressed copies.
  const outdated = copied.filter((name) => !files[`${name}.br`]).map((name) => join(app, `${name}.br`));
  replace([...loaders, ...inOrder.map((name) => [join(app, name), files[name]])], outdated);
}

/**
 * The platform's data, and what is to be said of them. While it can't be read, those from before still hold on a site that has
 * these settings already: a version that does harm can be replaced all the same.
 */
export async function readData(settings, target) {
  try {
    return await readPlatform(settings);
  } catch ({ message }) {
    const file = join(target, 'app', SETTINGS);
    const live = existsSync(file) ? readJson(file) : {};
    if (Object.keys(settings).some((name) => settings[name] !== live[name]))
      throw new Error(`${message}.\nNothing was changed. Mend that, then run this again.`);
    return { files: undefined, notes: [`${message}. Boards, places and help stay as they are`] };
  }
}

/** What this version's site file says and the operator's doesn't, but for lines that hold names or places of his own. */
export function missingInSite(site) {
  // On another port than 443, that follows on each name.
  const linesOf = (text) => text.split('\n').map((line) => line.trim().replaceAll(/(https:\/\/\$?[\w.-]+):\d+/g, '$1'));
  const there = new Set(linesOf(site));
  const isGeneral = (line) => line && !/^#|^listen|^root|example\.|192\.0\.2/.test(line);
  return linesOf(readFileSync(SITE, 'utf8')).filter((line) => isGeneral(line) && !there.has(line));
}

/** The site file that serves the app in this folder, if it is on this machine. */
export function findSite(target, folders = SITES) {
  const files = folders.filter(existsSync).flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)));
  return files.find((file) => textOf(file).includes(`root ${resolve(target, 'app')};`));
}

/** Nothing for a folder, a link to nowhere, and what may not be read. */
function textOf(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

function fail(text) {
  console.error(text);
  process.exit(1);
}

async function run(target) {
  if (!target) fail('Name the folder on the web server: node deploy/publish.mjs /srv/quorvel');
  const file = join(target, 'settings.json');
  if (!existsSync(file)) {
    mkdirSync(target, { recursive: true });
    copyFileSync(EXAMPLE, file);
    fail(`Fill in ${file}, then run this again.`);
  }
  checkSettings(file);

  const settings = readSettings(file);
  // The build writes it into the app's pages.
  process.env.APP_NAME = settings.APP_NAME ?? '';
  ensurePackages();
  const { APP } = await import('../tools/app-parts.mjs');
  const { ensureBuilt } = await import('../tools/server.mjs');
  const { CONTENT_ORIGIN } = await import('../tools/content-origin.mjs');
  console.log(`Reading the channel ${settings.CHANNEL_ID} of ${settings.BASE_URL} …`);
  const { files, notes } = await readData(settings, target);
  const build = ensureBuilt();
  publish({ app: APP, contentOrigin: CONTENT_ORIGIN }, target, files);
  for (const note of notes) console.log(`Note: ${note}.`);
  const site = findSite(target);
  const missing = site ? missingInSite(readFileSync(site, 'utf8')) : [];
  if (missing.length)
    console.log(`Note: compare ${site} with deploy/quorvel.conf of this version. It lacks\n  ${missing.join('\n  ')}`);
  console.log(`Version ${readJson('package.json').version}, build ${build}, is in ${target}.`);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href)
  await run(process.argv[2]).catch(({ message }) => fail(message));
