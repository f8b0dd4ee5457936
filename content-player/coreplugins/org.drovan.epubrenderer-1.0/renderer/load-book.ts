import type { Book } from '@likecoin/epub-ts';
import { patientFetch } from '../../media/patient-fetch';
import { prepareChapters } from './chapters';
import { ForgivingBook } from './forgiving-book';

/** Fetches a book, once, and makes its chapters safe to show. Rejects when it isn't there or has nothing to read. */
export async function loadBook(url: string, signal: AbortSignal): Promise<Book> {
  const book = new ForgivingBook();
  // The library tells of one failure by ten promises. Those that nobody hears would pass for faults of the app.
  for (const told of [book.opened, book.ready, ...Object.values(book.loaded)]) told.catch(() => undefined);
  await book.open(await fetchBook(url, signal), 'binary');
  await book.opened;
  prepareChapters(book);
  if (!book.spine.first()) throw new Error('The book has no chapters.');
  return book;
}

async function fetchBook(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const reply = await patientFetch(url, { signal });
  if (!reply.ok) throw new Error(`The book is answered with ${reply.status}.`);
  return reply.arrayBuffer();
}
