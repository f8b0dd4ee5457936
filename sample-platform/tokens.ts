import { createHash, createHmac, timingSafeEqual } from 'node:crypto';
import type { Json } from './http';

const part = (value: Json) => Buffer.from(JSON.stringify(value)).toString('base64url');
const signature = (text: string, secret: string) => createHmac('sha256', secret).update(text).digest('base64url');

export function signToken(payload: Json, secret: string): string {
  const text = `${part({ alg: 'HS256', typ: 'JWT' })}.${part(payload)}`;
  return `${text}.${signature(text, secret)}`;
}

/** What a sign-in shows beforehand of the text that it will be asked for (PKCE, method S256). */
export const challengeOf = (verifier: string): string => createHash('sha256').update(verifier).digest('base64url');

/** The payload of a compact token, unchecked; undefined when it is none. */
export function tokenPayload(token: string): Json | undefined {
  try {
    const payload: unknown = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8'));
    return payload && typeof payload === 'object' ? payload : undefined;
  } catch {
    return undefined;
  }
}

export function isSignedWith(token: string, secret: string): boolean {
  const end = token.lastIndexOf('.');
  const given = Buffer.from(token.slice(end + 1));
  const right = Buffer.from(signature(token.slice(0, Math.max(end, 0)), secret));
  return given.length === right.length && timingSafeEqual(given, right);
}
