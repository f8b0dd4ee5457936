import { Book } from '@likecoin/epub-ts';

/**
 * Stands before the first character of each chapter, where no markup of the book can displace it. The frame's sandbox
 * stops scripts, but not pictures from the network. A border around the text would shift the columns.
 */
const PREAMBLE = `<meta http-equiv="Content-Security-Policy" content="default-src blob: data: 'unsafe-inline'; script-src 'none'; form-action 'none'">
  <style>html { margin: 0 !important; padding: 0 !important } html, body { border: 0 !important }</style>`;

/** Fetches a book, once, and makes its chapters safe to show. Rejects when it isn't there or has nothing to read. */
export async function loadBook(url: string, signal: AbortSignal): Promise<Book> {
  const reply = await fetch(url, { signal });
  if (!reply.ok) throw new Error(`The book is answered with ${reply.status}.`);
  const book = new Book();
  await book.open(await reply.arrayBuffer(), 'binary');
  await book.opened;

  book.spine.each((section) => {
    // Real books list chapters that they don't hold.
    section.linear &&= !!book.archive?.zip?.file(decodeURIComponent(section.url?.slice(1) ?? ''));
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
