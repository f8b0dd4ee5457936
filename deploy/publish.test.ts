import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { checkSettings, publish } from './publish.mjs';

const example: Record<string, string> = JSON.parse(readFileSync('deploy/settings.example.json', 'utf8'));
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

test('phones get the new page and service worker once all that these name is there', async () => {
  write('settings.json', text);
  write('new/content-origin/index.html', '');
  write('new/app/build-config.json', '{}');
  const entries = ['index.html', 'sw.js'];
  for (const name of [...entries, 'view.js']) write(`new/app/${name}`, 'new');
  for (const name of entries) write(`app/${name}`, 'old');
  const update = async () =>
    publish({ app: join(folder, 'new/app'), contentOrigin: join(folder, 'new/content-origin') }, folder);
  const live = () => entries.map((name) => readFileSync(join(folder, 'app', name), 'utf8'));

  // The script can't take the place of a folder.
  mkdirSync(join(folder, 'app/view.js'));
  await expect(update()).rejects.toThrow('view.js');
  expect(live()).toEqual(['old', 'old']);
  rmSync(join(folder, 'app/view.js'), { recursive: true });
  await update();
  expect(live()).toEqual(['new', 'new']);
});

test('a changed file never stands beside the compressed copy of the former one', () => {
  write('settings.json', text);
  write('built/build-config.json', '{}');
  const update = (content: string, ...names: string[]) => {
    for (const name of names) write(`built/${name}`, content);
    publish({ app: join(folder, 'built'), contentOrigin: join(folder, 'built') }, folder);
  };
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
