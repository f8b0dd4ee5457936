import type { Book, Section } from '@likecoin/epub-ts';

/** Stands for the book's package, in which files have paths only. */
const BOOK = 'https://book.invalid';

/**
 * Books write the names of their files as addresses, as they should, or as the files are called. This escapes what isn't
 * escaped yet, and a "%" that is just that.
 */
export function asAddress(name: string): string {
  const parts = /((?:%[\da-f]{2})+)|%|[^%]+/gi;
  return name.replace(parts, (part, escaped?: string) => (escaped && isText(escaped) ? part : encodeURI(part)));
}

function isText(escaped: string): boolean {
  try {
    return !!decodeURIComponent(escaped);
  } catch {
    return false;
  }
}

export function isThere({ archive }: Book, { url = '' }: Section): boolean {
  return !!archive?.zip?.file(decodeURIComponent(url.slice(1)));
}

/** The full address to which a link leads, if that is outside the book. */
export function outsideAddress(link: string, from = ''): string | undefined {
  if (!URL.canParse(link, BOOK + from)) return link;
  const { origin, href } = new URL(link, BOOK + from);
  return origin === BOOK ? undefined : href;
}

/** `from` is the address of the file in which the link stands, as the library writes it. */
export function pathInBook(link: string, from = ''): { path: string; hash: string } {
  const { pathname, hash } = new URL(asAddress(link), BOOK + from);
  return { path: decodeURIComponent(pathname), hash };
}

/** Where in the book a link in a chapter leads, as the library's `display` takes it. Nothing if there is no such chapter. */
export function placeInBook(book: Book, link: string, from: Section): string | number | undefined {
  const { path, hash } = pathInBook(link, from.url);
  const chapter = book.spine.spineItems.find((each) => decodeURIComponent(each.url!) === path && isThere(book, each));
  return chapter && hash ? chapter.href + decodeURIComponent(hash) : chapter?.index;
}
