/*
 * Tests the preference files against the browser's own IndexedDB. Each test opens a file with a
 * new random name, so no value passes from one test to the next. Reading through `file` shows what
 * the page has in memory, while reading through `afterReload` shows what has reached the database.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openPreferences, webStorage, type PreferenceFile } from '.';

let name = '';
let file: PreferenceFile;
beforeEach(() => {
  name = crypto.randomUUID();
  file = openPreferences(name);
});

/** The same file without what this page remembers of it. */
async function afterReload(): Promise<PreferenceFile> {
  // The new query makes the browser run the module once more, with an empty `files` map, so its
  // answers must come from the database.
  const module = `${new URL('./index.ts', import.meta.url)}?${crypto.randomUUID()}`;
  return ((await import(/* @vite-ignore */ module)) as typeof import('.')).openPreferences(name);
}

test('values stay, each of its own type', async () => {
  expect([await file.getString('a', 'none'), await file.getBoolean('b', true)]).toEqual(['none', true]);
  // The empty string and `false` are both falsy: a getter that tested for truth would wrongly
  // answer the default.
  await file.putString('a', '');
  await file.putBoolean('b', false);
  for (const reader of [file, openPreferences(name), await afterReload()]) {
    expect([await reader.getString('a', 'none'), await reader.getBoolean('b', true)]).toEqual(['', false]);
    expect([await reader.getString('b', 'none'), await reader.getBoolean('a', true)]).toEqual(['none', true]);
  }
});

test('of two quick writes the later one stays, and is read at once', async () => {
  // The second write starts before the first is done, so both wait for the same load and then
  // change the map in the order of the calls.
  const writes = [file.putString('a', 'first'), file.putString('a', 'second')];
  expect(await file.getString('a', '')).toBe('second');
  await Promise.all(writes);
  expect(await (await afterReload()).getString('a', '')).toBe('second');
});

test('the later one stays also when there was no room for the first at once', async () => {
  // Only the first `put` throws, so 'first' has to be tried again when 'second' may already be
  // stored. The retry takes the map's current value, and therefore writes 'second' too.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  await Promise.all([file.putString('a', 'first'), file.putString('a', 'second')]);
  expect(await (await afterReload()).getString('a', '')).toBe('second');
});

test('a write that fails says so and changes nothing', async () => {
  await file.putString('a', 'kept');
  // IndexedDB can't clone a function, so `put` throws. The map already holds the function by then,
  // and 'kept' is read again only because `fail` drops that map.
  const unstorable = (() => undefined) as unknown as string;
  await expect(file.putString('a', unstorable)).rejects.toThrow('could not be saved');
  expect(await file.getString('a', '')).toBe('kept');
});

test("the web view's storage is another one", async () => {
  await file.putString('a', 'preference');
  await webStorage.setItem('a', 'web');
  expect(await webStorage.getItem('a')).toBe('web');
  await webStorage.removeItem('a');
  expect(await webStorage.getItem('a')).toBe(null);
  expect(await file.getString('a', '')).toBe('preference');
});
