import { inLanes } from '../files/in-lanes';
import { operations as fileOperations } from '../files/operations';
import { fileError, hasCode, locate, locateInside } from '../files/opfs';
import { type Archive, readEntries, type ZipEntry } from '../zip/central';
import { unpack, withArchive, within } from '../zip/unzip';

/** Why a file could not be taken out. */
export interface ExtractionFailure {
  message: string;
  /** The package doesn't hold it; else it is damaged, or refused. */
  isMissing: boolean;
}

export interface Extraction {
  /** Where the file lies in the package. */
  path: string;
  /** The folder in which it gets the same path. */
  folder: string;
  /** The file is a zip file: what it holds goes into the folder instead. */
  isZip?: boolean;
  /** A path in the folder that is not written, whatever the package holds. */
  reserved?: string;
}

async function extractOne(
  archive: Archive,
  entries: ReadonlyMap<string, ZipEntry>,
  wanted: Extraction,
  onFound: () => void,
) {
  const folder = locate(wanted.folder);
  const place = locateInside(folder, wanted.path);
  const entry = entries.get(place.slice(folder.length + 1).normalize());
  if (!entry || entry.isDirectory) throw fileError('NOT_FOUND', wanted.path);
  const isAllowed = ({ path }: ZipEntry) => path !== wanted.reserved;
  if (!isAllowed(entry)) throw fileError('EXISTS', wanted.path);
  onFound();
  const unpackAll = (inner: Archive) => unpack(inner, readEntries(inner).filter(isAllowed), folder);

  if (wanted.isZip && !entry.isDeflated) return unpackAll(within(archive, entry));
  await unpack(archive, [entry], folder);
  if (!wanted.isZip) return;
  try {
    await withArchive(place, unpackAll);
  } finally {
    await fileOperations.remove(place);
  }
}

export const operations = {
  extract: (
    sourceFile: string,
    wanted: Extraction[],
    onFound: (index: number) => void,
  ): Promise<(ExtractionFailure | undefined)[]> =>
    withArchive(sourceFile, async (archive) => {
      const entries = new Map(readEntries(archive).map((entry) => [entry.path.normalize(), entry]));
      const failures: (ExtractionFailure | undefined)[] = wanted.map(() => undefined);
      await inLanes(wanted.entries(), async ([i, each]) => {
        try {
          await extractOne(archive, entries, each, () => onFound(i));
        } catch (error) {
          if (hasCode(error, 'QUOTA')) throw error;
          failures[i] = { message: (error as Error).message, isMissing: hasCode(error, 'NOT_FOUND') };
        }
      });
      return failures;
    }),
};
