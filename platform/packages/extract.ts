import { inLanes } from '../files/in-lanes';
import { operations as fileOperations } from '../files/operations';
import { explained, fileAt, fileError, freeSpace, hasCode, locate, locateInside, openSync } from '../files/opfs';
import { Staging } from '../files/staging';
import { type Archive, readEntries, type ZipEntry } from '../zip/central';
import { readContent } from '../zip/content';

export interface Extraction {
  /** Where the file lies in the package. */
  path: string;
  /** The folder in which it gets the same path. */
  folder: string;
  /** The file is a zip file: what it holds goes into the folder instead. */
  isZip?: boolean;
}

const cutOff = () => new Error('The package is cut off.');

async function withArchive<T>(place: string, work: (archive: Archive) => Promise<T>): Promise<T> {
  const file = await openSync(await fileAt(place), 'read-only');
  const size = file.getSize();
  const read = (at: number, length: number) => {
    if (at + length > size) throw cutOff();
    const bytes = new Uint8Array(length);
    file.read(bytes, { at });
    return bytes;
  };
  try {
    return await work({ size, read });
  } finally {
    file.close();
  }
}

/** A zip file that lies in the archive as it is, read in its place. */
const within = (archive: Archive, { start, packedSize: size }: ZipEntry): Archive => ({
  size,
  read(at, length) {
    if (at + length > size) throw cutOff();
    return archive.read(start + at, length);
  },
});

async function writeAll(archive: Archive, entries: ZipEntry[], placeOf: (path: string) => string): Promise<void> {
  const size = entries.reduce((sum, entry) => sum + entry.size, 0);
  if (size > (await freeSpace())) throw fileError('QUOTA', '');
  await Staging.run((staging) =>
    inLanes(entries, async (entry) => {
      if (entry.isDirectory) return staging.folder(placeOf(entry.path));
      const output = await openSync(await staging.file(placeOf(entry.path)), 'readwrite');
      let at = 0;
      try {
        await explained(entry.path, () =>
          readContent(archive, entry, (piece) => {
            output.write(piece, { at });
            at += piece.length;
          }),
        );
      } finally {
        output.close();
      }
    }),
  );
}

async function extractOne(archive: Archive, entries: ReadonlyMap<string, ZipEntry>, wanted: Extraction) {
  const folder = locate(wanted.folder);
  const place = locateInside(folder, wanted.path);
  const entry = entries.get(place.slice(folder.length + 1));
  if (!entry || entry.isDirectory) throw fileError('NOT_FOUND', wanted.path);
  const unpack = (inner: Archive) => writeAll(inner, readEntries(inner), (path) => `${folder}/${path}`);

  if (wanted.isZip && !entry.isDeflated) return unpack(within(archive, entry));
  await writeAll(archive, [entry], () => place);
  if (!wanted.isZip) return;
  try {
    await withArchive(place, unpack);
  } finally {
    await fileOperations.remove(place);
  }
}

export const operations = {
  extract: (sourceFile: string, wanted: Extraction[]): Promise<(string | undefined)[]> =>
    withArchive(locate(sourceFile), async (archive) => {
      const entries = new Map(readEntries(archive).map((entry) => [entry.path, entry]));
      const failures: (string | undefined)[] = wanted.map(() => undefined);
      await inLanes(wanted.entries(), async ([i, each]) => {
        try {
          await extractOne(archive, entries, each);
        } catch (error) {
          if (hasCode(error, 'QUOTA')) throw error;
          failures[i] = (error as Error).message;
        }
      });
      return failures;
    }),
};
