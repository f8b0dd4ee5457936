import { plainText } from '@platform/sharing/plain-text';

/** Not the signs of "a<b and b>c". A description is cut at some length, so that the end of an element may be missing. */
const MARKUP = /^\s*<[a-z]|<\/[a-z]|<br\b|<[a-z]\w*\s+[\w-]+=/i;

/** A title or description as its author saw it: some editors save plain text, others markup. */
export function titleText(saved: string): string {
  // Most have neither, and a class's file has thousands.
  if (!/[<&]/.test(saved)) return saved;
  return plainText(MARKUP.test(saved) ? saved : saved.replaceAll('<', '&lt;')).trim();
}
