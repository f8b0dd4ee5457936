import { Book } from '@likecoin/epub-ts';
import { patientFetch } from '../../media/patient-fetch';
import { asAddress, isThere } from './addresses';

/**
 * Stands before the first character of each chapter, where no markup of the book can displace it. The frame's sandbox
 * stops scripts, but not pictures from the network. A border around the text would shift the columns.
 */
const PREAMBLE = `<meta http-equiv="Content-Security-Policy" content="default-src blob: data: 'unsafe-inline'; script-src 'none'; form-action 'none'">
  <style>html { margin: 0 !important; padding: 0 !important } html, body { border: 0 !important }</style>`;

/** Reads books whose lists of files the library would stumble over. */
class ForgivingBook extends Book {
  override async load(...request: Parameters<Book['load']>): Promise<unknown> {
    const file = await super.load(...request);
    if (file instanceof Document) tidyLists(file);
    return file;
  }
}

function tidyLists(file: Document): void {
  for (const attribute of ['full-path', 'href']) {
    for (const entry of file.querySelectorAll(`rootfile[${attribute}], manifest > item[${attribute}]`)) {
      entry.setAttribute(attribute, asAddress(entry.getAttribute(attribute)!));
    }
  }
  // The library waits for the book's outline, which nobody needs here, and waits for ever if it is missing.
  file.querySelector('spine')?.removeAttribute('toc');
  file.querySelector('manifest > item[media-type="application/x-dtbncx+xml"]')?.remove();
  file.querySelector('manifest > item[properties~="nav"]')?.removeAttribute('properties');
}

/** Fetches a book, once, and makes its chapters safe to show. Rejects when it isn't there or has nothing to read. */
export async function loadBook(url: string, signal: AbortSignal): Promise<Book> {
  const book = new ForgivingBook();
  await book.open(await fetchBook(url, signal), 'binary');
  await book.opened;

  const { spineItems } = book.spine;
  book.spine.each((section) => {
    // Real books list chapters that they don't hold.
    section.linear &&= isThere(book, section);
    // The library knows no way on from a chapter outside the reading order, to which only a link leads.
    section.next = () => spineItems.find(({ linear, index }) => linear && index! > section.index!);
    section.prev = () => spineItems.findLast(({ linear, index }) => linear && index! < section.index!);
    const render = section.render.bind(section);
    section.render = async (...request) => PREAMBLE + (await render(...request));
  });
  // The policy doesn't stop hints such as "preconnect".
  book.spine.hooks.content.register((chapter: Document) => {
    for (const link of chapter.querySelectorAll('link:not([rel="stylesheet" i])')) link.remove();
  });
  if (!book.spine.first()) throw new Error('The book has no chapters.');
  return book;
}

async function fetchBook(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const reply = await patientFetch(url, { signal });
  if (!reply.ok) throw new Error(`The book is answered with ${reply.status}.`);
  return reply.arrayBuffer();
}
