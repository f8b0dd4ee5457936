import { findDirectory, parseDirectory, type RawEntry } from '@platform/zip/central';
import { LOCAL } from '@platform/zip/records';

type Bytes = Uint8Array<ArrayBuffer>;

/** A file of which only parts are in memory. */
export interface PartedFile {
  size: number;
  /** Stops at the file's end. */
  read(begin: number, end: number): Promise<Bytes>;
}

/** In which the end of an archive lies that leads to its directory. */
const TAIL = 0x20000;
/** What may stand between the name of an entry and its data. */
const LONGEST_EXTRA = 0xffff;

/** The files of a zip archive, each unpacked when it is asked for. */
export class PackedFiles {
  private constructor(
    private readonly archive: PartedFile,
    private readonly entries: Map<string, RawEntry>,
  ) {}

  static async open(archive: PartedFile): Promise<PackedFiles> {
    const { size } = archive;
    const begin = Math.max(0, size - TAIL);
    const tail = await archive.read(begin, size);
    const read = (at: number, length: number) => tail.subarray(at - begin, at - begin + length);
    const { at, size: length, count } = findDirectory({ size, read });
    const entries = parseDirectory(await archive.read(at, at + length), count);
    return new PackedFiles(archive, new Map(entries.map((entry) => [entry.path, entry])));
  }

  /** As the library looks for a file and reads it. */
  file(name: string): { name: string; async: () => Promise<Bytes> } | null {
    const entry = this.entries.get(name);
    return entry && !entry.isDirectory ? { name, async: () => this.unpack(entry) } : null;
  }

  private async unpack({ header, nameLength, packedSize, isDeflated }: RawEntry): Promise<Bytes> {
    const end = header + LOCAL.length + nameLength + LONGEST_EXTRA + packedSize;
    const bytes = await this.archive.read(header, end);
    const view = new DataView(bytes.buffer);
    const start = LOCAL.length + view.getUint16(26, true) + view.getUint16(28, true);
    const packed = bytes.subarray(start, start + packedSize);
    if (!isDeflated) return packed;
    const stream = new Blob([packed]).stream().pipeThrough(new DecompressionStream('deflate-raw'));
    return new Uint8Array(await new Response(stream).arrayBuffer());
  }
}
