/// <reference lib="webworker" />
import { fileAt, locate, makeFolder, on, openFolder, openSync, readFile } from '@platform/files/opfs';
import { answerCalls } from '@platform/files/worker-calls';
import { readEntries, type ZipEntry } from '@platform/zip/central';

const PACKAGE = 'file:///device/internal/plain.vkar';

export const operations = {
  /** The physical work of unpacking and no more: inflate each entry and write its bytes into a file. */
  async unpack(archive: string, entries: ZipEntry[]): Promise<void> {
    await makeFolder('plain');
    const file = await readFile(archive);
    for (const [i, { start, packedSize, isDeflated }] of entries.entries()) {
      // Files are named by their position in the list, so entries need no subfolders here and two
      // of the same name can't collide.
      const output = await openSync(await fileAt(`plain/${i}`, true), 'readwrite');
      const packed = file.slice(start, start + packedSize).stream();
      // A zip entry holds deflate data without the zlib header, hence 'deflate-raw'; a stored
      // entry passes through unchanged.
      const reader = (isDeflated ? packed.pipeThrough(new DecompressionStream('deflate-raw')) : packed).getReader();
      let at = 0;
      // Each write starts where the last one ended: chunks of 65,536 and 100 bytes go to 0 and
      // 65,536.
      for (let next = await reader.read(); !next.done; next = await reader.read())
        at += output.write(next.value, { at });
      output.close();
    }
    await on(await openFolder(''), (root) => root.removeEntry('plain', { recursive: true }));
  },

  /** Brings packages onto the device, one after the other, and unpacks each. */
  async fetchAndUnpack(addresses: string[]): Promise<void> {
    for (const address of addresses) {
      const bytes = new Uint8Array(await (await fetch(address, { cache: 'no-store' })).arrayBuffer());
      const file = await openSync(await fileAt(locate(PACKAGE), true), 'readwrite');
      // Opening keeps the old content, so a 3 MB package written over one of 5 MB would otherwise
      // keep 2 MB of the old tail.
      file.truncate(0);
      file.write(bytes, { at: 0 });
      file.close();
      // The entries are found in memory, whereas `unpack` reads their data back from the stored
      // file.
      const archive = { size: bytes.length, read: (at: number, length: number) => bytes.slice(at, at + length) };
      const entries = readEntries(archive).filter(({ isDirectory }) => !isDirectory);
      await operations.unpack(PACKAGE, entries);
    }
  },
};

answerCalls(operations);
