import type { Book } from '@likecoin/epub-ts';
import { chunksOf } from '@platform/http/chunks';
import { patientFetch, untilItComes } from '../../media/patient-fetch';
import { prepareChapters } from './chapters';
import { ForgivingBook } from './forgiving-book';

/** Its chapters can only be read with a key of who has sold it. */
export class LockedBookError extends Error {}

/** Fetches a book, once, and makes its chapters safe to show. Rejects when it isn't there or has nothing to read. */
export async function loadBook(url: string, signal: AbortSignal): Promise<Book> {
  const book = new ForgivingBook();
  // The library tells of one failure by ten promises. Those that nobody hears would pass for faults of the app.
  for (const told of [book.opened, book.ready, ...Object.values(book.loaded)]) told.catch(() => undefined);
  await book.open(await fetchBook(url, signal), 'binary');
  await book.opened;
  if (await isLocked(book)) throw new LockedBookError();
  prepareChapters(book);
  if (!book.spine.first()) throw new Error('The book has no chapters.');
  return book;
}

/** Also books that can be read name locked files: fonts, which may be used in them alone. */
async function isLocked({ archive, spine }: Book): Promise<boolean> {
  const list = await archive?.getText('/META-INF/encryption.xml');
  if (!list) return false;
  const files = new DOMParser().parseFromString(list, 'text/xml').getElementsByTagNameNS('*', 'CipherReference');
  const locked = Array.from(files, (file) => decodeURI(`/${file.getAttribute('URI')}`));
  return spine.spineItems.some(({ url = '' }) => locked.includes(decodeURI(url)));
}

/** What has come before the line failed isn't fetched again where the server has parts: books are large, and data plans small. */
function fetchBook(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  let pieces: BlobPart[] = [];
  let [loaded, length] = [0, 0];
  return untilItComes(async () => {
    const headers = length ? { Range: `bytes=${loaded}-` } : undefined;
    const reply = await patientFetch(url, { signal, headers });
    const left = Number(reply.headers.get('Content-Length'));
    if (reply.status !== 206 || loaded + left !== length) {
      pieces = [];
      loaded = 0;
      const hasParts = reply.headers.get('Accept-Ranges') === 'bytes' && !reply.headers.get('Content-Encoding');
      length = hasParts && reply.status !== 206 ? left : 0;
      if (reply.status === 206) throw new Error('The book has changed meanwhile.');
    }
    for await (const piece of chunksOf(reply)) {
      pieces.push(piece as BlobPart);
      loaded += piece.length;
    }
    return new Blob(pieces).arrayBuffer();
  }, signal);
}
