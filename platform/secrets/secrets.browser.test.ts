/*
 * Checks in a real browser, with its own IndexedDB and Web Crypto, that encrypted values outlive a
 * page and that a lost key is named. `reload` stands for the next page: it shares the stored key,
 * but not the variable that caches it.
 */
import { clear, createStore } from 'idb-keyval';
import { beforeEach, expect, test } from 'vitest';

const loseKey = () => clear(createStore('secrets', 'keys'));
beforeEach(loseKey);

/** This module as a page finds it that has just been loaded. */
async function reload(): Promise<typeof import('.')> {
  return import(/* @vite-ignore */ `${new URL('./index.ts', import.meta.url)}?${crypto.randomUUID()}`);
}

test('encrypts so that later pages can read it', async () => {
  const texts = ['a token', '', 'निजी'.repeat(10_000)];
  const { encrypt } = await reload();
  // No key is stored yet, so the four calls race to make one; all must end up using the same.
  const encrypted = await Promise.all([...texts, texts[0]].map(encrypt));
  expect(encrypted[0]).not.toContain('token');
  expect(encrypted[3]).not.toBe(encrypted[0]);
  const { decrypt } = await reload();
  expect(await Promise.all(encrypted.map(decrypt))).toEqual([...texts, texts[0]]);
  expect(await decrypt('eyJhbGciOi.plain')).toBe('eyJhbGciOi.plain');
});

test('says that the key is lost, also when there is a new one', async () => {
  const old = await (await reload()).encrypt('a token');
  await loseKey();
  const { encrypt, decrypt } = await reload();
  await expect(decrypt(old)).rejects.toThrow('is lost');
  expect(await decrypt(await encrypt('new'))).toBe('new');
  // The new key fails AES-GCM's integrity check on the old value.
  await expect(decrypt(old)).rejects.toThrow('is lost');
});
