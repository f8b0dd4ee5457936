import type { Archive, ZipEntry } from './central';
import { crc32 } from './crc32';

type Bytes = Uint8Array<ArrayBuffer>;

const PIECE = 256 * 1024;
/** The browser unpacks a whole piece at once, into up to a thousand times its size. */
const DEFLATED_PIECE = 16 * 1024;
const GZIP_HEADER = new Uint8Array([0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 0, 0xff]);

/** Each piece that isn't compressed is read here: a gigabyte of new buffers would be in memory before the old ones are gone. */
const room = new Uint8Array(PIECE);

/**
 * Hands the content of an entry to `take`, piece by piece; a piece is only good until `take` returns. Fails when the content
 * isn't what the archive's directory says of it.
 */
export async function readContent(archive: Archive, entry: ZipEntry, take: (piece: Bytes) => void): Promise<void> {
  const damaged = new Error(`The package can't be opened: “${entry.path}” is damaged.`);
  let size = 0;
  const takeExpected = (piece: Bytes) => {
    size += piece.length;
    if (size > entry.size) throw damaged;
    take(piece);
  };
  if (entry.isDeflated) {
    await inflate(asGzip(archive, entry), takeExpected).catch((error) => {
      throw error instanceof TypeError ? damaged : error;
    });
  } else {
    let crc = 0;
    for (const piece of packedPieces(archive, entry, PIECE, room)) {
      crc = crc32(piece, crc);
      takeExpected(piece);
    }
    if (crc !== entry.crc) throw damaged;
  }
  if (size !== entry.size) throw damaged;
}

function* packedPieces(archive: Archive, entry: ZipEntry, length: number, room?: Bytes): Generator<Bytes> {
  const { start, packedSize } = entry;
  for (let at = 0; at < packedSize; at += length) {
    yield archive.read(start + at, Math.min(length, packedSize - at), room);
  }
}

/** The same data as a gzip file: the browser then checks the checksum, many times faster than a script can. */
function* asGzip(archive: Archive, entry: ZipEntry): Generator<Bytes> {
  yield GZIP_HEADER;
  yield* packedPieces(archive, entry, DEFLATED_PIECE);
  const trailer = new DataView(new ArrayBuffer(8));
  trailer.setUint32(0, entry.crc, true);
  trailer.setUint32(4, entry.size, true);
  yield new Uint8Array(trailer.buffer);
}

async function inflate(packed: Generator<Bytes>, take: (piece: Bytes) => void): Promise<void> {
  const source = new ReadableStream<Bytes>(
    {
      pull(controller) {
        const { done, value } = packed.next();
        if (done) controller.close();
        else controller.enqueue(value);
      },
    },
    { highWaterMark: 0 },
  );
  await source.pipeThrough(new DecompressionStream('gzip')).pipeTo(new WritableStream({ write: take }));
}
