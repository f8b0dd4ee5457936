import { explained, openSync, type SyncFile, writeAt } from './opfs';

/** After so many milliseconds of copying, the worker's other callers get a turn. */
const TURN = 50;

/** One piece for all copies: none of them waits between reading and writing it. */
const piece = new Uint8Array(1024 * 1024);

/** Copies a file's bytes into an empty one. Several times as fast as handing the file to a writable stream. */
export async function copyFile(source: FileSystemFileHandle, target: FileSystemFileHandle): Promise<void> {
  const input = await openSync(source, 'read-only');
  let output: SyncFile | undefined;
  try {
    const opened = (output = await openSync(target, 'readwrite'));
    await explained(source.name, () => pour(input, opened));
  } finally {
    output?.close();
    input.close();
  }
}

async function pour(input: SyncFile, output: SyncFile): Promise<void> {
  let turnEnds = performance.now() + TURN;
  let at = 0;
  for (let length; (length = input.read(piece, { at }));) {
    at = writeAt(output, piece.subarray(0, length), at);
    if (performance.now() < turnEnds) continue;
    await new Promise((resolve) => setTimeout(resolve));
    turnEnds = performance.now() + TURN;
  }
}
