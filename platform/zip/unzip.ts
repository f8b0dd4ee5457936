/*
 * Unpacks a zip file of the device, or reads a single entry of it. `withArchive` keeps the file
 * open while one callback runs and gives it an `Archive`, from which first the entries and then
 * their contents are read; nothing may read from it afterwards. `unpack` writes the entries in
 * lanes through one `Staging`, so that a failure in one of them fails the whole.
 */
import { inLanes } from '../files/in-lanes';
import { explained, fileAt, fileError, freeSpace, locate, openSync, writeAt } from '../files/opfs';
import { Staging } from '../files/staging';
import { readEntries, type Archive, type ZipEntry } from './central';
import { readContent } from './content';

/** Opens a zip file of the device while `work` reads from it. */
export async function withArchive<T>(path: string, work: (archive: Archive) => Promise<T>): Promise<T> {
  const file = await openSync(await fileAt(locate(path)), 'read-only');
  const size = file.getSize();
  const read: Archive['read'] = (at, length, room) => {
    if (at + length > size) throw cutOff();
    // With `room` the result is a view of it, good only until the next read into the same buffer.
    const bytes = room?.subarray(0, length) ?? new Uint8Array(length);
    file.read(bytes, { at });
    return bytes;
  };
  try {
    // Without `await` the file would be closed while `work` still reads from it.
    return await work({ size, read });
  } finally {
    file.close();
  }
}

/** A zip file that lies in an archive uncompressed, read in its place. */
export const within = (archive: Archive, { start, packedSize: size }: ZipEntry): Archive => ({
  size,
  read(at, length, room) {
    // The outer archive would hand out the bytes that follow: with 500 bytes here, a read of 30 at
    // 480 must fail.
    if (at + length > size) throw cutOff();
    return archive.read(start + at, length, room);
  },
});

const cutOff = () => new Error('The package is cut off.');

export type OnProgress = (bytes: number, total: number) => void;

export function unzip(path: string, target: string, onProgress?: OnProgress): Promise<void> {
  return withArchive(path, (archive) => unpack(archive, readEntries(archive), locate(target), onProgress));
}

/** Writes entries of an archive below a folder: all of them or none. */
export async function unpack(archive: Archive, entries: ZipEntry[], folder: string, onProgress?: OnProgress) {
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  // These are the sizes that the directory states; `readContent` stops an entry that turns out
  // larger.
  if (total > (await freeSpace())) throw fileError('QUOTA', folder);
  const count = counter(total, onProgress);
  await Staging.run(async (staging) => {
    staging.folder(folder);
    await inLanes(entries, async (entry) => {
      const place = `${folder}/${entry.path}`;
      if (entry.isDirectory) staging.folder(place);
      else await write(archive, entry, await staging.file(place), count);
    });
  });
}

/** Counts bytes and reports each new percent. */
function counter(total: number, onProgress: OnProgress = () => undefined): (bytes: number) => void {
  let done = 0;
  let reported = 0;
  return (bytes) => {
    done += bytes;
    // Of 1000 bytes in pieces of 4, the first report comes at 12. The last byte is reported in any
    // case.
    if (done < total && done - reported < total / 100) return;
    reported = done;
    onProgress(done, total);
  };
}

async function write(archive: Archive, entry: ZipEntry, file: FileSystemFileHandle, count: (bytes: number) => void) {
  const output = await openSync(file, 'readwrite');
  let at = 0;
  // Must stay synchronous: uncompressed pieces of all lanes share one buffer, which the next read
  // overwrites.
  const take = (piece: Uint8Array) => {
    at = writeAt(output, piece, at);
    count(piece.length);
  };
  try {
    await explained(entry.path, () => readContent(archive, entry, take));
  } finally {
    output.close();
  }
}

export function readZipEntry(path: string, name: string, maxSize = Infinity): Promise<Uint8Array | undefined> {
  return withArchive(path, async (archive) => {
    const entry = readEntries(archive).find((found) => found.path === name && !found.isDirectory);
    if (!entry) return undefined;
    // Checked before the buffer is made, so that a huge stated size takes no memory.
    if (entry.size > maxSize) throw new Error(`The package can't be opened: “${name}” is too large.`);
    const bytes = new Uint8Array(entry.size);
    let at = 0;
    await readContent(archive, entry, (piece) => {
      // Copies the piece, whose buffer may be used again. It can't run past the end, because
      // `readContent` holds the entry to its size.
      bytes.set(piece, at);
      at += piece.length;
    });
    return bytes;
  });
}
