/// <reference lib="webworker" />
import { fileAt, makeFolder, on, openFolder, openSync, readFile } from '@platform/files/opfs';
import { answerCalls } from '@platform/files/worker-calls';
import type { ZipEntry } from '@platform/zip/central';

export const operations = {
  /** The physical work of unpacking and no more: inflate each entry and write its bytes into a file. */
  async unpack(archive: string, entries: ZipEntry[]): Promise<void> {
    await makeFolder('plain');
    const file = await readFile(archive);
    for (const [i, { start, packedSize }] of entries.entries()) {
      const output = await openSync(await fileAt(`plain/${i}`, true), 'readwrite');
      const packed = file.slice(start, start + packedSize).stream();
      const reader = packed.pipeThrough(new DecompressionStream('deflate-raw')).getReader();
      let at = 0;
      for (let next = await reader.read(); !next.done; next = await reader.read())
        at += output.write(next.value, { at });
      output.close();
    }
    await on(await openFolder(''), (root) => root.removeEntry('plain', { recursive: true }));
  },
};

answerCalls(operations);
