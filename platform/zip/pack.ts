/*
 * Packs a folder into a zip file. `zip` lists the tree, drops what is to be skipped and hands the
 * rest one by one to a `ZipWriter`, which streams each file into a staged output and then goes
 * back to fill in its header. The entries gathered on the way become the directory that `finish`
 * writes, so it has to come last. Each `add` must be awaited before the next, since they share one
 * write position.
 */
import { explained, isWithin, locate, on, openSync, split, type SyncFile, writeAt } from '../files/opfs';
import { Staging } from '../files/staging';
import { walk, type TreeEntry } from '../files/tree';
import { crc32 } from './crc32';
import { DEFLATED, directoryRecord, endRecords, localHeader, STORED, type NewEntry } from './records';

type Bytes = Uint8Array<ArrayBuffer>;

/** Kinds of files that are packed already. */
const PACKED_KINDS =
  'zip vkar h5p epub jpg jpeg png gif webp mp4 m4v webm mp3 m4a aac ogg woff woff2 docx pptx xlsx'.split(' ');
/** A file of this size might need more than 32 bits once it's packed. */
const BIG = 0xff000000;

export async function zip(
  sourceDirectory: string,
  target: string,
  stored = PACKED_KINDS,
  directoriesToSkip: string[] = [],
  filesToSkip: string[] = [],
): Promise<void> {
  const source = locate(sourceDirectory);
  const place = locate(target);
  const isSkipped = skipping(split(source)[1], directoriesToSkip, filesToSkip);
  // The target may lie in the packed folder itself; an earlier copy of it must not get into the
  // new one.
  const entries = (await walk(source)).filter(({ path }) => !isSkipped(path) && `${source}/${path}` !== place);
  await Staging.run(async (staging) => {
    const output = await openSync(await staging.file(place), 'readwrite');
    try {
      const writer = new ZipWriter(output);
      for (const entry of entries) await writer.add(entry, stored);
      writer.finish();
    } finally {
      // Has to happen before `Staging.run` goes on, after a failure too: an open sync handle keeps
      // the file locked.
      output.close();
    }
  });
}

/** Names to skip begin below the packed folder or with its own name; its name alone skips nothing that is in it. */
function skipping(folder: string, directories: string[], files: string[]): (path: string) => boolean {
  // For the folder `book`, `book/icons/` and `icons` both become `icons`, and `book` becomes an
  // empty name.
  const below = (names: string[]) =>
    names
      .map((name) => name.replace(/\/$/, ''))
      .map((name) => (isWithin(name, folder) ? name.slice(folder.length + 1) : name));
  const skippedFolders = below(directories).filter(Boolean);
  const skippedFiles = below(files);
  return (path) => skippedFiles.includes(path) || skippedFolders.some((skipped) => isWithin(path, skipped));
}

class ZipWriter {
  private readonly entries: NewEntry[] = [];
  /**
   * Where the next bytes go. Only `begin` and `write` move it.
   */
  private end = 0;

  constructor(private readonly output: SyncFile) {}

  async add({ path, handle }: TreeEntry, storedKinds: string[]): Promise<void> {
    if (handle.kind === 'directory') {
      const entry = this.begin(`${path}/`, STORED, new Date(), false);
      writeAt(this.output, localHeader(entry), entry.header);
      return;
    }
    const file = await explained(path, () => on(handle, (found) => found.getFile()));
    const isStored = storedKinds.includes(path.slice(path.lastIndexOf('.') + 1).toLowerCase());
    // Whether sizes get 64 bits is decided before packing, because it changes the header's length.
    // `BIG` lies 16 MiB below 4 GiB, which leaves room for data that grows when compressed.
    const entry = this.begin(path, isStored ? STORED : DEFLATED, new Date(file.lastModified), file.size >= BIG);
    // Counts ahead of the compression, since size and checksum are those of the unpacked content.
    const count = new TransformStream<Bytes, Bytes>({
      transform: (piece, controller) => {
        entry.size += piece.length;
        entry.crc = crc32(piece, entry.crc);
        controller.enqueue(piece);
      },
    });
    const content = file.stream().pipeThrough(count);
    const packed = isStored ? content : content.pipeThrough(new CompressionStream('deflate-raw'));
    const write = new WritableStream<Bytes>({ write: (piece) => this.write(piece) });
    await explained(path, () => packed.pipeTo(write));
    // With a header at 100 for `a.txt` (30 + 5 bytes) and the end at 175, the data has 40 bytes.
    entry.packedSize = this.end - entry.header - localHeader(entry).length;
    // Fits the room that `begin` left, as neither the name nor `isBig` has changed. It doesn't
    // move `end`.
    writeAt(this.output, localHeader(entry), entry.header);
  }

  finish(): void {
    // Taken before the records are written, as each of them moves `end`.
    const start = this.end;
    for (const entry of this.entries) this.write(directoryRecord(entry));
    this.write(endRecords(this.entries.length, this.end - start, start));
  }

  /** Leaves room for the entry's header, which is written when its sizes are known. */
  private begin(name: string, method: number, modified: Date, isBig: boolean): NewEntry {
    const entry = { name, method, modified, isBig, crc: 0, packedSize: 0, size: 0, header: this.end };
    this.entries.push(entry);
    this.end += localHeader(entry).length;
    return entry;
  }

  private write(bytes: Uint8Array): void {
    this.end = writeAt(this.output, bytes, this.end);
  }
}
