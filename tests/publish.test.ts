/*
 * Tests publishing with real files: the check that settings must pass, and the copying of built
 * files to the live folder. Valid settings are derived from the example, and each refused case
 * spoils one thing about them.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { checkSettings, publish } from '../deploy/publish.mjs';

const example: Record<string, string> = JSON.parse(readFileSync('deploy/settings.example.json', 'utf8'));
/**
 * Values left as in the example are refused, so the host is exchanged and empty values become
 * "own".
 */
const settings = Object.fromEntries(
  Object.entries(example).map(([name, text]) => [name, text.replace('example.org', 'school.test') || 'own']),
);
const text = JSON.stringify(settings);

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'settings-'))));
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Goes through a file because `checkSettings` takes a path.
 */
function check(text: string): void {
  const file = join(folder, 'settings.json');
  writeFileSync(file, text);
  checkSettings(file);
}

test('settings that are filled in can be published', () => check(text));

test.each([
  ['a comma too many', text.replace('}', ',}'), "settings.json isn't valid JSON"],
  ['a value of the example', JSON.stringify({ ...settings, BASE_URL: example['BASE_URL'] }), 'your own BASE_URL'],
  ['a closing "/"', JSON.stringify({ ...settings, CONTENT_ORIGIN: 'https://a.test/' }), '"/" in CONTENT_ORIGIN'],
  ['a bare name', JSON.stringify({ ...settings, BASE_URL: 'a.test' }), 'web addresses'],
])('nothing is published with %s', (_, text, reason) => expect(() => check(text)).toThrow(reason));

test('a changed file never stands beside the compressed copy of the former one', () => {
  const [built, live] = ['built', 'live'].map((name) => join(folder, name));
  const write = (name: string, text: string) => {
    mkdirSync(dirname(name), { recursive: true });
    writeFileSync(name, text);
  };
  write(`${live}/settings.json`, text);
  write(`${built}/build-config.json`, '{}');
  for (const name of ['packed.js', 'packed.js.br', 'loose.js', 'loose.js.br']) write(`${built}/${name}`, 'former');
  publish({ app: built, contentOrigin: built }, live);
  for (const name of ['packed.js', 'packed.js.br', 'loose.js']) write(`${built}/${name}`, 'next');
  // The second build has no compressed copy of `loose.js`. The one from the first round must
  // vanish from the live folder too, or a server that prefers compressed copies would go on
  // sending "former".
  rmSync(`${built}/loose.js.br`);
  publish({ app: built, contentOrigin: built }, live);
  // JSON files are left out, as the comparison is about the scripts.
  const scripts = readdirSync(`${live}/app`).filter((name) => !name.endsWith('.json'));
  const texts = scripts.map((name) => [name, readFileSync(`${live}/app/${name}`, 'utf8')]);
  // The whole object is compared, so a leftover `loose.js.br` would fail the test.
  expect(Object.fromEntries(texts)).toEqual({ 'packed.js': 'next', 'packed.js.br': 'next', 'loose.js': 'next' });
});
