import { md5 as digest } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** The form that the platform's ids have; it protects nothing. */
export const md5 = (text: string): string => bytesToHex(digest(utf8ToBytes(text)));

export const randomId = (): string => md5(String(Math.random()));
