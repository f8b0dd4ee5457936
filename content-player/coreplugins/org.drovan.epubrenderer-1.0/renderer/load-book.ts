import type { Book } from '@likecoin/epub-ts';
import { chunksOf } from '@platform/http/chunks';
import { contentAddress } from '../../media/content-address';
import { fetchPart, hasParts, patientFetch, untilItComes } from '../../media/patient-fetch';
import { prepareChapters } from './chapters';
import { ForgivingBook } from './forgiving-book';
import type { PartedFile } from './packed-files';

/** Its chapters can only be read with a key of who has sold it. */
export class LockedBookError extends Error {}

/** Opens a book, and makes its chapters safe to show. Rejects when it isn't there or has nothing to read. */
export async function loadBook(url: string, signal: AbortSignal): Promise<Book> {
  const book = new ForgivingBook(await openFile(url, signal));
  // The library tells of one failure by ten promises. Those that nobody hears would pass for faults of the app.
  for (const told of [book.opened, book.ready, ...Object.values(book.loaded)]) told.catch(() => undefined);
  await book.open('', 'binary');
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

/**
 * A book on the phone is read in parts. A stream comes whole, so that its reader can turn back without a line. What has come
 * before the line failed isn't fetched again where the server has parts: books are large, and data plans small.
 */
function openFile(url: string, signal: AbortSignal): Promise<PartedFile> {
  // The browser puts what is large on the disk.
  let book = new Blob();
  let length = 0;
  return untilItComes(async () => {
    const headers = length ? { Range: `bytes=${book.size}-` } : undefined;
    const reply = await patientFetch(url, { signal, headers });
    const left = Number(reply.headers.get('Content-Length'));
    if (reply.status !== 206 || book.size + left !== length) {
      length = hasParts(reply) && reply.status !== 206 ? left : 0;
      if (reply.status === 206) throw new Error('The book has changed meanwhile.');
      book = new Blob();
      if (length && contentAddress().from === 'device') {
        await reply.body?.cancel();
        return partsOf(url, length, signal);
      }
    }
    for await (const piece of chunksOf(reply)) book = new Blob([book, piece as BlobPart]);
    return { size: book.size, read: async (...part) => new Uint8Array(await book.slice(...part).arrayBuffer()) };
  }, signal);
}

const partsOf = (url: string, size: number, signal: AbortSignal): PartedFile => ({
  size,
  read: (begin, end) => untilItComes(() => fetchPart(url, begin, end, { signal }), signal),
});
