import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { JWTokenType } from './types';

export const JWTUtil = {
  /** Signs the payload with the secret: a compact token. */
  createJWToken(payload: object, secret: string, algorithm = JWTokenType.HS256): string {
    const text = [{ alg: algorithm, typ: 'JWT' }, payload]
      .map((part) => toBase64Url(utf8ToBytes(JSON.stringify(part))))
      .join('.');
    return `${text}.${toBase64Url(hmac(sha256, utf8ToBytes(secret), utf8ToBytes(text)))}`;
  },

  /** The payload of a compact token. Its signature is not verified: that is the server's work. */
  getJWTPayload<T = Record<string, unknown>>(token: string): T {
    const binary = atob(token.split('.')[1].replaceAll('-', '+').replaceAll('_', '/'));
    return JSON.parse(new TextDecoder().decode(Uint8Array.from(binary, (char) => char.charCodeAt(0))));
  },
};

export function toBase64Url(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');
}
