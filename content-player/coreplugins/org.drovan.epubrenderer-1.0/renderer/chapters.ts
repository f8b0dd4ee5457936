import type { Book, Section } from '@likecoin/epub-ts';
import { isEndless } from '@platform/player/drawing';
import { tellError } from '../../../core/texts';
import { UNREADABLE } from '../../../player/base-launcher';
import { isThere } from './addresses';
import { ShownFiles } from './shown-files';

const FIXED = 'rendition:layout-pre-paginated';

/**
 * Stands before the first character of each chapter, where no markup of the book can displace it. The frame's sandbox
 * stops scripts, but not pictures from the network. A border around the text would shift the columns, and what is wider
 * than a page would go on under the text of the next. The library makes the frame as wide as all pages of the chapter: what
 * took its width from the frame would grow with it, without end. It leaves pages of a fixed size at one side.
 */
const PREAMBLE = `<meta http-equiv="Content-Security-Policy" content="default-src blob: data: 'unsafe-inline'; script-src 'none'; form-action 'none'">
  <style>
    html { margin: 0 !important; padding: 0 !important } html, body { border: 0 !important }
    body { overflow-wrap: break-word; translate: 0 } pre { white-space: pre-wrap }
    table, :where(body:not([style*="transform-origin"])) :is(div, section, figure) { max-width: 100% }
    body[style*="transform-origin"] {
      position: relative; left: 50%; translate: -50%; transform-origin: top !important; margin-left: 0 !important
    }
  </style>`;

/** Makes the chapters of a book safe to show, and those readable at which the library would stop. */
export function prepareChapters(book: Book): void {
  const { spineItems, hooks } = book.spine;
  // Real books list chapters that they don't hold, and some leave all of them out of the reading order.
  const there = spineItems.filter((section) => isThere(book, section));
  const inOrder = there.filter(({ linear }) => linear);
  for (const section of spineItems) {
    section.linear = (inOrder.length ? inOrder : there).includes(section);
    // The library has settled this by the book's own reading order.
    section.next = () => spineItems.find(({ linear, index }) => linear && index! > section.index!);
    section.prev = () => spineItems.findLast(({ linear, index }) => linear && index! < section.index!);
    const mayBeFixed = isFixed(section, book);
    const load = section.load.bind(section);
    section.load = async (request, signal) => {
      const root = await load((...file) => readChapter(section, () => request!(...file)), signal);
      // Without a size, the library would cut off what is bigger than the screen.
      const hasSize = root.querySelector('meta[name="viewport"][content*="height"]');
      section.properties = mayBeFixed && hasSize ? [FIXED] : [];
      dropEndlessDrawings(root);
      return root;
    };
    section.render = async (request, signal = new AbortController().signal) => {
      const page = (await section.load(request, signal)).cloneNode(true) as Element;
      const files = new ShownFiles(book.archive!, signal);
      await files.link(page, section.url!);
      if (isOnePage(section)) await files.fitPictures(page);
      return PREAMBLE + new XMLSerializer().serializeToString(page);
    };
  }
  hooks.content.register(tidyChapter);
}

/** Drawings without an end, in the text or as the chapter, would keep the whole app from answering. */
function dropEndlessDrawings(chapter: Element): void {
  const drawings = chapter.matches('svg') ? [chapter] : [...chapter.querySelectorAll('svg')];
  if (!isEndless(drawings.map(({ outerHTML }) => outerHTML).join(''))) return;
  console.error('A drawing of the chapter has no end.');
  for (const drawing of drawings) drawing.replaceChildren();
}

/** Whether a chapter that was loaded is one page of its own size. */
export const hasOwnSize = ({ properties }: Section): boolean => !!properties?.includes(FIXED);

/** Whether a chapter that was loaded is one page: also a picture without a text is. */
export function isOnePage(section: Section): boolean {
  const body = section.contents?.querySelector('body');
  return hasOwnSize(section) || (body?.querySelectorAll('img').length === 1 && !body.textContent.trim());
}

function isFixed({ properties = [] }: Section, { packaging: { metadata }, displayOptions }: Book): boolean {
  if (properties.includes('rendition:layout-reflowable')) return false;
  return properties.includes(FIXED) || metadata.layout === 'pre-paginated' || displayOptions?.fixedLayout === 'true';
}

/** Scans and comics have pictures for chapters, and a chapter can be damaged. */
async function readChapter({ mediaType = '', href = '' }: Section, read: () => Promise<unknown>): Promise<unknown> {
  const page = document.implementation.createHTMLDocument();
  page.body.style.textAlign = 'center';
  if (/^image\/(?!svg)/.test(mediaType)) {
    page.body.append(page.createElement('img'));
    page.images[0].setAttribute('src', href.split('/').at(-1)!);
    return page;
  }
  try {
    const file = await read();
    if (file instanceof Document) return file;
    throw new Error(`It is of type "${mediaType}".`);
  } catch (error) {
    console.error(`The chapter "${href}" can't be read`, error);
    page.body.append(tellError(UNREADABLE));
    return page;
  }
}

function tidyChapter(chapter: Document): void {
  // The policy doesn't stop hints such as "preconnect".
  for (const link of chapter.querySelectorAll('link:not([rel="stylesheet" i])')) link.remove();
  // Covers are made to fill a page, and would be drawn out to the width of a phone that lies on its side.
  for (const svg of chapter.querySelectorAll('svg[preserveAspectRatio="none"]:has(> image:only-child)')) {
    svg.removeAttribute('preserveAspectRatio');
  }
}
