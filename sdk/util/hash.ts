import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** The digest behind every id that is made from a text: 64 hexadecimal digits. Servers and stored rows know these ids. */
export function digest(text: string): string {
  return bytesToHex(sha256(utf8ToBytes(text)));
}
