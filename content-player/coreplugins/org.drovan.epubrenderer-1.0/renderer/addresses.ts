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

/** The full address to which a link in a chapter leads, if that is outside the book. */
export function outsideAddress(link: string, { url = '' }: Section): string | undefined {
  if (!URL.canParse(link, BOOK + url)) return link;
  const { origin, href } = new URL(link, BOOK + url);
  return origin === BOOK ? undefined : href;
}

/**
 * Gives the pictures, sounds and style sheets of a chapter their addresses in memory. The library looks for their names in
 * the chapter's text, and finds none that is written in other letters there than in the book's list.
 */
export async function linkFiles(chapter: Element, section: Section, book: Book): Promise<void> {
  await book.replacementsReady;
  // The reader has left meanwhile.
  if (!book.resources) return;
  const { urls, replacementUrls } = book.resources;
  const files = new Map(urls.map((name, i) => [decodeURIComponent(book.resolve(name)), replacementUrls[i]]));
  for (const element of chapter.querySelectorAll('[src], [poster], link, image')) {
    for (const attribute of element.attributes) {
      const isAddress = /^(src|poster|(xlink:)?href)$/.test(attribute.name);
      if (!isAddress || outsideAddress(attribute.value, section)) continue;
      const file = files.get(pathInBook(attribute.value, section).path);
      if (file) attribute.value = file;
    }
  }
}

function pathInBook(link: string, { url = '' }: Section): { path: string; hash: string } {
  const { pathname, hash } = new URL(asAddress(link), BOOK + url);
  return { path: decodeURIComponent(pathname), hash };
}

/** Where in the book a link in a chapter leads, as the library's `display` takes it. Nothing if there is no such chapter. */
export function placeInBook(book: Book, link: string, from: Section): string | number | undefined {
  const { path, hash } = pathInBook(link, from);
  const chapter = book.spine.spineItems.find((each) => decodeURIComponent(each.url!) === path && isThere(book, each));
  return chapter && hash ? chapter.href + decodeURIComponent(hash) : chapter?.index;
}
