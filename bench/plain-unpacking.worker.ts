/// <reference lib="webworker" />
import type { ZipEntry } from '@platform/zip/central';

export interface PlainOrder {
  archive: string;
  entries: ZipEntry[];
}

/** The physical work of unpacking and no more: inflate each entry and write its bytes into a file. */
onmessage = async ({ data: { archive, entries } }: MessageEvent<PlainOrder>) => {
  const root = await navigator.storage.getDirectory();
  const target = await root.getDirectoryHandle('plain', { create: true });
  const folders = archive.split('/');
  const name = folders.pop()!;
  let folder = root;
  for (const part of folders) folder = await folder.getDirectoryHandle(part);
  const file = await (await folder.getFileHandle(name)).getFile();
  for (const [i, { start, packedSize }] of entries.entries()) {
    const output = await (await target.getFileHandle(String(i), { create: true })).createSyncAccessHandle();
    const packed = file.slice(start, start + packedSize).stream();
    const reader = packed.pipeThrough(new DecompressionStream('deflate-raw')).getReader();
    for (let next = await reader.read(); !next.done; next = await reader.read()) output.write(next.value);
    output.close();
  }
  await root.removeEntry('plain', { recursive: true });
  postMessage('done');
};
