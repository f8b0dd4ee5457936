/*
 * Tries both kinds of preferences against the real storage of the platform. A new
 * `NativeSharedPreferences` stands for a restart of the app: it remembers no moved keys and has to
 * find everything in the file. The tests of the phone also look directly into the file and the web
 * view's storage, to see where a value lies.
 */
import { openPreferences, webStorage } from '@platform/preferences';
import { firstValueFrom } from 'rxjs';
import { beforeEach, describe, expect, it } from 'vitest';
import { NativeSharedPreferences } from './native-shared-preferences';
import { WebSharedPreferences } from './web-shared-preferences';

/**
 * The storage outlives a test and is not emptied, so each test works under a random key of its
 * own.
 */
let key = '';
beforeEach(() => {
  key = crypto.randomUUID();
});

describe('preferences of the phone', () => {
  // Has to be the name that `NativeSharedPreferences` opens, or the checks would look into another
  // file.
  const file = openPreferences('org.drovan.pelmaservices.preference_file');

  it('answer what was put, and empty values for unknown keys', async () => {
    const preferences = new NativeSharedPreferences();
    expect(await firstValueFrom(preferences.getString(key))).toBe('');
    expect(await firstValueFrom(preferences.getBoolean(key))).toBe(false);
    await firstValueFrom(preferences.putString(key, 'text'));
    expect(await firstValueFrom(preferences.putBoolean(`${key}-flag`, true))).toBe(true);
    expect(await firstValueFrom(new NativeSharedPreferences().getString(key))).toBe('text');
    expect(await firstValueFrom(new NativeSharedPreferences().getBoolean(`${key}-flag`))).toBe(true);
  });

  it('take over what an older version left in the web view’s storage', async () => {
    const preferences = new NativeSharedPreferences();
    // Put there after the object was made but before the key is used: the move happens at first
    // use, not at construction.
    await webStorage.setItem(key, 'abc');
    expect(await firstValueFrom(preferences.getString(key))).toBe('abc');
    expect(await webStorage.getItem(key)).toBeNull();
    expect(await file.getString(key, '')).toBe('abc');
  });

  // Only the exact text "true" becomes true.
  it.each([
    ['true', true],
    ['false', false],
    ['yes', false],
  ])('take over the old flag "%s" as %s', async (text, flag) => {
    await webStorage.setItem(key, text);
    expect(await firstValueFrom(new NativeSharedPreferences().getBoolean(key))).toBe(flag);
    // The default is the opposite of what is expected, so a flag missing from the file would fail
    // the test.
    expect([await webStorage.getItem(key), await file.getBoolean(key, !flag)]).toEqual([null, flag]);
  });

  it('never let an old value replace a new one', async () => {
    const preferences = new NativeSharedPreferences();
    await webStorage.setItem(key, 'old');
    // Starts the move without waiting for it. The write below joins the same move, so "old"
    // reaches the file before "new" and not after it.
    const read = firstValueFrom(preferences.getString(key));
    await firstValueFrom(preferences.putString(key, 'new'));
    await read;
    expect(await firstValueFrom(preferences.getString(key))).toBe('new');
    // A new object looks into the old storage again. Had "old" been left there, it would replace
    // "new" now.
    expect(await firstValueFrom(new NativeSharedPreferences().getString(key))).toBe('new');
  });
});

it('preferences of a web page know no empty text', async () => {
  const preferences = new WebSharedPreferences();
  await firstValueFrom(preferences.putString(key, ''));
  expect(await firstValueFrom(preferences.getString(key))).toBeUndefined();
  expect(await firstValueFrom(preferences.getBoolean(key))).toBe(false);
  expect(await firstValueFrom(preferences.putBoolean(key, true))).toBe(true);
  expect(await firstValueFrom(preferences.getBoolean(key))).toBe(true);
  // Flags are kept as plain texts under the same key, so a flag can be read as a string.
  expect(await firstValueFrom(preferences.getString(key))).toBe('true');
});
