/*
 * Tries an update of a site on real files in a temporary folder, which is made anew for each test
 * and removed after it. Valid settings are derived from the example, then spoilt one at a time to
 * see them refused. Other tests lay out a new build beside a live "app" folder, publish, and read
 * back what is live. The rest cover data while the platform is down, and the web server's site
 * file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { checkSettings, findSite, missingInSite, publish, readData } from './publish.mjs';

const example: Record<string, string> = JSON.parse(readFileSync('deploy/settings.example.json', 'utf8'));
/**
 * Values of the example are refused, so each becomes one's own: the first "example.org" or
 * "example.net" in it turns into "school.test", and an empty text into "own".
 */
const settings = Object.fromEntries(
  Object.entries(example).map(([name, text]) => [name, text.replace(/example.(org|net)/, 'school.test') || 'own']),
);
const text = JSON.stringify(settings);

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'settings-'))));
afterEach(() => rmSync(folder, { recursive: true }));

function write(name: string, text: string): void {
  mkdirSync(dirname(join(folder, name)), { recursive: true });
  writeFileSync(join(folder, name), text);
}

function check(text: string): void {
  write('settings.json', text);
  checkSettings(join(folder, 'settings.json'));
}

test('settings that are filled in can be published', () => check(text));

// Each row spoils one thing in settings that otherwise pass, so the message must come from that.
// The last value may stand anywhere in the message.
test.each([
  ['a comma too many', text.replace('}', ',}'), "settings.json isn't valid JSON"],
  ['a value of the example', JSON.stringify({ ...settings, BASE_URL: example['BASE_URL'] }), 'your own BASE_URL'],
  ['a closing "/"', JSON.stringify({ ...settings, BASE_URL: 'https://a.test/' }), '"/" in BASE_URL'],
  ['a folder', JSON.stringify({ ...settings, APP_ORIGIN: 'https://a.test/app' }), 'without a folder in APP_ORIGIN'],
  ['capitals', JSON.stringify({ ...settings, CONTENT_ORIGIN: 'https://A.test' }), 'in CONTENT_ORIGIN'],
  [
    'one name for both',
    JSON.stringify({ ...settings, CONTENT_ORIGIN: settings['APP_ORIGIN'] }),
    'another name in CONTENT_ORIGIN',
  ],
  ['a bare name', JSON.stringify({ ...settings, BASE_URL: 'a.test' }), 'web addresses'],
])('nothing is published with %s', (_, text, reason) => expect(() => check(text)).toThrow(reason));

// The obstacle is a folder where the update needs a file. The third value of a row is what must
// still be live after the failure, in the order of the names below.
test.each([
  // What is written beside the script finds no place, as on a full disk.
  ['a script that can not be written', 'view.js.new', ['old', 'old', 'old'], 'Phones get what they got before'],
  ['a script that can not be replaced', 'view.js', ['old', 'old'], 'Phones get what they got before'],
  ['a page that can not be replaced', 'index.html', ['old'], 'parts of two versions'],
])('%s stops the update before phones get what names it, and the next try ends it', (_, obstacle, before, state) => {
  write('settings.json', text);
  write('new/content-origin/loader.html', '');
  write('new/app/build-config.json', '{}');
  const names = ['sw.js', 'index.html', 'view.js'];
  for (const name of names) write(`new/app/${name}`, 'new');
  for (const name of names.filter((name) => name !== obstacle)) write(`app/${name}`, 'old');
  mkdirSync(join(folder, 'app', obstacle));
  const update = () =>
    publish({ app: join(folder, 'new/app'), contentOrigin: join(folder, 'new/content-origin') }, folder);
  // Stops short of an obstacle among the names, as a folder can't be read like a file: for
  // "view.js" it reads two files, for "index.html" only sw.js, for "view.js.new" all three.
  const live = () => names.slice(0, before.length).map((name) => readFileSync(join(folder, 'app', name), 'utf8'));

  expect(update).toThrow(state);
  expect(live()).toEqual(before);
  rmSync(join(folder, 'app', obstacle), { recursive: true, force: true });
  update();
  expect(live()).toEqual(before.map(() => 'new'));
});

// Publishes twice into one folder. Without a third argument the live list of files outlasts the
// empty one of the build. With it, the list becomes its keys, and each value is written under its
// key.
test("the operator's values and the platform's data are stronger than what the build brings", () => {
  write('settings.json', JSON.stringify({ ...settings, CONTENT_STREAMING_ENABLED: true }));
  write('built/build-config.json', JSON.stringify({ CHANNEL_ID: '', OTHER: 'built' }));
  write('built/assets/data/files.json', '[]');
  write('app/assets/data/files.json', '["channel/own.json"]');
  const read = (name: string) => JSON.parse(readFileSync(join(folder, 'app', name), 'utf8'));
  const built = { app: join(folder, 'built'), contentOrigin: join(folder, 'built/assets/data') };
  publish(built, folder);
  // The app takes only texts for switched on.
  expect(read('build-config.json')).toEqual({ ...settings, CONTENT_STREAMING_ENABLED: 'true', OTHER: 'built' });
  expect(read('assets/data/files.json')).toEqual(['channel/own.json']);
  publish(built, folder, { 'channel/new.json': { result: {} } });
  expect(read('assets/data/files.json')).toEqual(['channel/new.json']);
  expect(read('assets/data/channel/new.json')).toEqual({ result: {} });
});

// With no published build-config.json there is nothing to go on with, so the first call is
// refused. Once there is one that agrees with the settings, "files" stays undefined, with which
// "publish" keeps the live data. OTHER comes from the build and doesn't count as a change; another
// CHANNEL_ID does.
test('while the platform is down, a site goes on with the data that it has, unless its settings have changed', async () => {
  const down = { ...settings, BASE_URL: 'http://127.0.0.1:1' };
  await expect(readData(down, folder)).rejects.toThrow('Nothing was changed');
  write('app/build-config.json', JSON.stringify({ ...down, OTHER: 'built' }));
  const { files, notes } = await readData(down, folder);
  expect(files).toBeUndefined();
  expect(notes).toEqual([expect.stringContaining('gave no answer')]);
  await expect(readData({ ...down, CHANNEL_ID: 'another' }, folder)).rejects.toThrow('Nothing was changed');
});

test('a site file from before is noticed, and one with names and a port of its own is not', () => {
  const site = readFileSync('deploy/quorvel.conf', 'utf8').replaceAll(/example\.(org|net)/g, 'school.test');
  expect(missingInSite(site)).toEqual([]);
  // As the guide has it: wherever a name follows on "https://".
  const elsewhere = site.replaceAll('listen 443', 'listen 8443').replaceAll(/https:\/\/\$?[\w.]+/g, '$&:8443');
  // Proves that the replacement reached the redirect, too: its match ends before the second "$",
  // so the port lands between the host and the path.
  expect(elsewhere).toContain('https://$host:8443$request_uri');
  expect(missingInSite(elsewhere)).toEqual([]);
  expect(missingInSite(site.replace('proxy_ssl_verify on;', ''))).toEqual(['proxy_ssl_verify on;']);
});

test('the site file is found beside whatever else lies there', () => {
  mkdirSync(join(folder, 'conf.d/a-folder'), { recursive: true });
  // A link to nothing, which fails when it is read. It and the folder come before the sought file
  // by name, and "sites-enabled" doesn't exist: none of this may end the search.
  symlinkSync(join(folder, 'gone'), join(folder, 'conf.d/b-link'));
  write('conf.d/other.conf', 'root /srv/other;');
  write('conf.d/quorvel.conf', `root ${folder}/app;`);
  expect(findSite(folder, [join(folder, 'sites-enabled'), join(folder, 'conf.d')])).toBe(
    join(folder, 'conf.d/quorvel.conf'),
  );
});

test('a changed file never stands beside the compressed copy of the former one', () => {
  write('settings.json', text);
  write('built/build-config.json', '{}');
  const update = (content: string, ...names: string[]) => {
    for (const name of names) write(`built/${name}`, content);
    publish({ app: join(folder, 'built'), contentOrigin: join(folder, 'built') }, folder);
  };
  // In the second round packed.js brings a new compressed copy and loose.js brings none. The old
  // loose.js.br must then go, or a server that prefers compressed copies would still send
  // "former".
  update('former', 'packed.js', 'packed.js.br', 'loose.js', 'loose.js.br');
  rmSync(join(folder, 'built/loose.js.br'));
  update('next', 'packed.js', 'packed.js.br', 'loose.js');
  const live = readdirSync(join(folder, 'app')).filter((name) => !name.endsWith('.json'));
  expect(live.map((name) => [name, readFileSync(join(folder, 'app', name), 'utf8')])).toEqual([
    ['loose.js', 'next'],
    ['packed.js', 'next'],
    ['packed.js.br', 'next'],
  ]);
});
