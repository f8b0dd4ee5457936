import { createStore, get, update } from 'idb-keyval';

/** Marks a text as encrypted by this module. */
const PREFIX = 'aes-gcm:';
const IV_LENGTH = 12;
const store = createStore('secrets', 'keys');
let key: CryptoKey | undefined;

async function storedKey(): Promise<CryptoKey | undefined> {
  key ??= await get<CryptoKey>('key', store);
  return key;
}

async function newKey(): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  // Of two first calls at once, one wins.
  await update<CryptoKey>('key', (other) => other ?? made, store);
  return (await storedKey())!;
}

/** Encrypts a text with a key of this device that can't be exported. */
export async function encrypt(text: string): Promise<string> {
  const usedKey = (await storedKey()) ?? (await newKey());
  const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH));
  const encrypted = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, usedKey, new TextEncoder().encode(text));
  return PREFIX + toBase64(iv) + toBase64(new Uint8Array(encrypted));
}

/**
 * Answers the text that `encrypt` was given; a text that it never made (an older plain value) comes back unchanged.
 * Rejects when the key is lost, since the browser has cleared it or the text comes from another device.
 */
export async function decrypt(text: string): Promise<string> {
  if (!text.startsWith(PREFIX)) return text;
  const usedKey = await storedKey();
  if (!usedKey) throw new Error(LOST);
  const bytes = Uint8Array.from(atob(text.slice(PREFIX.length)), (character) => character.charCodeAt(0));
  const [iv, encrypted] = [bytes.subarray(0, IV_LENGTH), bytes.subarray(IV_LENGTH)];
  const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, usedKey, encrypted).catch(() => {
    throw new Error(LOST);
  });
  return new TextDecoder().decode(plain);
}

const LOST = 'This value can no longer be read: the key with which it was encrypted is lost.';
const toBase64 = (bytes: Uint8Array) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
