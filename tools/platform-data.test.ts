/*
 * Checks how platform data are read and stored, against a running sample platform whose address
 * vitest injects. The tests look at the files, notes or error that come from readPlatform, or
 * compare what replaceData leaves in a throwaway folder. A test that needs an unusual answer
 * orders it with fake and awaits that before it reads, or the request could come first.
 */
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, inject, test } from 'vitest';
import { readPlatform, replaceData } from './platform-data.mjs';

const SAMPLE = 'sample-platform/app';
const values = {
  ...JSON.parse(readFileSync(`${SAMPLE}/build-config.json`, 'utf8')),
  BASE_URL: inject('platformUrl'),
};
/**
 * Keys are paths relative to the folder, such as data/own.json. Contents are compared parsed, so
 * spacing and the order of keys don't count.
 */
const documentsIn = (folder: string) =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('.json'))
      .map((name) => [name, JSON.parse(readFileSync(join(folder, name), 'utf8'))]),
  );

/** How the platform answers the next request of this command for a path. */
const fake = (path: string, answer: object) => {
  // The device equals the X-Device-Id that openPlatform sends, which ties the answer to this
  // command's requests.
  const fault = { path, device: 'platform-data', ...answer };
  return fetch(`${values.BASE_URL}/_test/faults`, { method: 'POST', body: JSON.stringify(fault) });
};

let app: string;
beforeEach(() => {
  app = mkdtempSync(join(tmpdir(), 'app-'));
});
afterEach(() => rmSync(app, { recursive: true, force: true }));

test("the sample's app has beside it what its platform answers now", async () => {
  const { files, notes } = await readPlatform(values);
  expect(notes).toEqual([]);
  await replaceData(app, files);
  expect(documentsIn(`${app}/assets/data`)).toEqual(documentsIn(`${SAMPLE}/assets/data`));
});

test('a board without media or classes is named, since nobody could go on with it', async () => {
  // One empty term is enough to count as filled. The board's term keeps the framework from being a
  // fault, so gradeLevel, which has no terms, yields just a note.
  const categories = [{ code: 'board', terms: [{}] }, { code: 'medium', terms: [{}] }, { code: 'gradeLevel' }];
  await fake('/api/framework/v1/read/open-school', { status: 200, body: { result: { framework: { categories } } } });
  const { notes } = await readPlatform(values);
  expect(notes).toEqual([expect.stringContaining('open-school has no terms in gradeLevel')]);
});

test("boards and places come also while the help, which may lie on another server, can't be had", async () => {
  const body = { result: { response: { value: 'http://127.0.0.1:1' } } };
  await fake('/api/data/v1/system/settings/get/faqURL', { status: 200, body });
  const { files, notes } = await readPlatform(values);
  expect(Object.keys(files)).toContain('location/state.json');
  // Two notes in this order: the failed request leaves its message and no answer, then take
  // reports the help as missing.
  expect(notes.join()).toMatch(/^http:\/\/127.0.0.1:1\/faq-en.json gave no answer.*The English help/);
});

test('an address that leads on to another server is named, as it swallows what phones send', async () => {
  const moved = `${values.BASE_URL}/moved`;
  // Registration is the first request and a POST. The redirect is refused before the status is
  // looked at, so it doesn't matter what the new address answers.
  await fake('/api/api-manager', { status: 301, headers: { Location: moved } });
  await expect(readPlatform(values)).rejects.toThrow(`leads on to ${moved}. Name that server`);
});

test("new data take the place of another platform's, and leave the app's own", async () => {
  cpSync(`${SAMPLE}/assets/data`, `${app}/assets/data`, { recursive: true });
  writeFileSync(`${app}/assets/data/own.json`, '1');
  // What a run that was cut off has left.
  mkdirSync(`${app}/assets/data.next/channel`, { recursive: true });
  // Paths start at assets, not at data, so documents left in data.next or data.last would show up
  // as extra keys.
  const replaced = {
    'data/own.json': 1,
    'data/files.json': ['channel/channel-hills.json'],
    'data/channel/channel-hills.json': { result: {} },
  };
  await replaceData(app, { 'channel/channel-hills.json': { result: {} } });
  expect(documentsIn(`${app}/assets`)).toEqual(replaced);
  // Cut off just before the new data took their place.
  renameSync(`${app}/assets/data`, `${app}/assets/data.last`);
  // Only data.last exists now. It has to be moved back before leftovers are deleted, or own.json
  // would be lost with it.
  await replaceData(app, { 'channel/channel-hills.json': { result: {} } });
  expect(documentsIn(`${app}/assets`)).toEqual(replaced);
});

// Each case spoils one value, and the message needs to contain just the given part. '${origin}' is
// literal text in single quotes, not a template.
test.each([
  ['a channel that the platform does not have', { CHANNEL_ID: 'hills' }, "The channel hills doesn't exist"],
  ['a wrong key', { MOBILE_APP_KEY: 'wrong' }, 'credential/register answered with the status 401'],
  ['no web address', { BASE_URL: '${origin}' }, 'not ${origin}'],
  ['a closing "/"', { BASE_URL: `${values.BASE_URL}/` }, 'without a closing "/"'],
  ['an address where nothing answers', { BASE_URL: 'http://127.0.0.1:1' }, 'gave no answer'],
])('%s is named', async (_name, wrong, message) => {
  await expect(readPlatform({ ...values, ...wrong })).rejects.toThrow(message);
});
