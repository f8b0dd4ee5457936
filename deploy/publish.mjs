// Puts the app where a web server finds it, for the first time and for each update: `node deploy/publish.mjs /srv/quorvel`.
import * as fs from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isServerAddress } from '../tools/platform-api.mjs';
import { ensurePackages } from '../tools/setup.mjs';

const { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } =
  fs;
const EXAMPLE = join(import.meta.dirname, 'settings.example.json');
const SETTINGS = 'build-config.json';
const SERVERS = ['BASE_URL', 'MERGE_ACCOUNT_BASE_URL'];
/** Browsers compare them letter by letter. */
const ORIGINS = ['APP_ORIGIN', 'CONTENT_ORIGIN'];
/** Written by the command that fetches the platform's data. */
const DATA_LIST = join('assets', 'data', 'files.json');
/** They name the other files, so they come after them. */
const LAST = ['index.html.br', 'index.html', 'sw.js.br', 'sw.js'];

const isOrigin = (text) => URL.canParse(text) && new URL(text).origin === text;
const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'));

/** A visitor gets the old file or the new one, never a part. */
function replace(file, write) {
  mkdirSync(dirname(file), { recursive: true });
  write(`${file}.new`);
  renameSync(`${file}.new`, file);
}

/** Copies the built folder over a live one. What the new version lacks stays: open pages and phones still ask for it. */
function copyOver(built, live) {
  const names = readdirSync(built, { recursive: true }).map(String);
  const isOwn = (name) => name === SETTINGS || (name === DATA_LIST && existsSync(join(live, name)));
  const files = names.filter((name) => !isOwn(name) && statSync(join(built, name)).isFile());
  for (const name of files.sort((a, b) => LAST.indexOf(a) - LAST.indexOf(b))) {
    const [from, to] = [join(built, name), join(live, name)];
    replace(to, (file) => copyFileSync(from, file));
    // The server would go on sending the former version's compressed copy.
    if (!existsSync(`${from}.br`)) rmSync(`${to}.br`, { force: true });
  }
}

/** Throws when what the operator has written would break the app that phones get. */
export function checkSettings(file) {
  let settings;
  try {
    settings = readJson(file);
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

/** Writes the app's address into the files of the second origin: they serve nobody else. */
function copyNaming(appOrigin, built, live) {
  for (const name of readdirSync(built)) {
    const text = readFileSync(join(built, name), 'utf8').replaceAll('${appOrigin}', appOrigin);
    replace(join(live, name), (file) => writeFileSync(file, text));
  }
}

/** `built` names the folders that the build has written. */
export function publish(built, target) {
  const values = { ...readJson(join(built.app, SETTINGS)), ...readJson(join(target, 'settings.json')) };
  replace(join(target, 'app', SETTINGS), (file) => writeFileSync(file, JSON.stringify(values, null, 2)));
  copyNaming(values.APP_ORIGIN, built.contentOrigin, join(target, 'content-origin'));
  copyOver(built.app, join(target, 'app'));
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
  try {
    checkSettings(file);
  } catch ({ message }) {
    fail(message);
  }

  ensurePackages();
  const { APP } = await import('../tools/app-parts.mjs');
  const { ensureBuilt } = await import('../tools/server.mjs');
  const { CONTENT_ORIGIN } = await import('../tools/content-origin.mjs');
  ensureBuilt();
  publish({ app: APP, contentOrigin: CONTENT_ORIGIN }, target);
  console.log(`The app is in ${target}.`);
  const { fetchData } = await import('../tools/platform-data.mjs');
  await fetchData(join(target, 'app')).catch(({ message }) =>
    fail(
      `Without the platform's data, a first start needs a connection:\n${message}.\nMend that, then run this again.`,
    ),
  );
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await run(process.argv[2]);
