import { files } from '@platform/files';
import { readZipEntry } from '@platform/zip';
import type { ContentChanges } from '../content-upkeep/content-changes';
import { type ContentRow, fetchByIdentifier } from '../content-upkeep/content-rows';
import { type ContentData, FileName } from '../content/types';
import type { DbService } from '../db/types';
import { serialQueue } from '../util/concurrency';
import { generateUniqueId } from '../util/unique-id';
import type { ImportContentContext } from './import-context';
import { picturesOf, takeOut } from './payload-extraction-task';
import { MAX_MANIFEST_SIZE, parseManifest } from './read-manifest';

const FOLDER = 'outlines';
/** A larger package than this holds more than an outline, and is not kept a second time. */
const MAX_OUTLINE_SIZE = MAX_MANIFEST_SIZE;
/** So many lessons at a time: another change of contents waits no longer than for these. */
const BATCH = 20;
/** The page of the book reads its contents first. */
const HEAD_START = 1000;

/**
 * Brings the pictures of the lessons that an outline names. They are a thousand small files for which nobody should wait, so
 * the package is kept until they have been taken out of it. The next start finishes what was interrupted.
 */
export class OutlinePictures {
  private readonly inTurn = serialQueue();

  constructor(
    private readonly db: DbService,
    private readonly changes: ContentChanges,
  ) {}

  /** Call it while the package is there, and what it answers when the lessons have their rows. */
  async plan({ items, outlined, sourceFilePath, destinationFolder }: ImportContentContext): Promise<() => unknown> {
    const isPictured = items.some((item) => outlined.has(item.identifier) && picturesOf(item, '').length);
    if (!isPictured) return () => undefined;
    if (!(await keep(sourceFilePath, destinationFolder))) return () => this.takeAll(sourceFilePath);
    return () => void setTimeout(() => this.finishLater(destinationFolder), HEAD_START);
  }

  /** Takes the pictures out of the packages that are kept on these volumes. */
  finish(volumes: string[]): Promise<void> {
    return this.inTurn(async () => {
      for (const volume of volumes) {
        for (const { nativeURL } of await files.readEntries(volume + FOLDER).catch(() => [])) {
          await this.takeAll(nativeURL);
          await files.remove(nativeURL);
        }
      }
    });
  }

  private finishLater(volume: string): void {
    this.finish([volume]).catch((error) => console.error('An outline is left to the next start', error));
  }

  /** Lists can do without pictures for which there is no room. */
  private takeAll(source: string): Promise<void> {
    return this.takeEach(source).catch((error) => console.error('Some lessons have no pictures', error));
  }

  private async takeEach(source: string): Promise<void> {
    const manifest = await readZipEntry(source, FileName.MANIFEST, MAX_MANIFEST_SIZE);
    const { items } = parseManifest(new TextDecoder().decode(manifest)).archive;
    const pictured = items.filter((item) => picturesOf(item, '').length);
    for (let done = 0; done < pictured.length; done += BATCH) {
      await this.changes.exclusively(() => this.take(source, pictured.slice(done, done + BATCH)));
    }
  }

  private async take(source: string, items: ContentData[]): Promise<void> {
    const rows = await fetchByIdentifier(
      this.db,
      items.map(({ identifier }) => identifier),
    );
    const wanted = items.flatMap((item) => {
      const row = rows.get(item.identifier);
      return row && isWithoutFiles(row) ? picturesOf(item, row.path!) : [];
    });
    await takeOut(source, wanted);
  }
}

/** Answers whether there is a copy of the package now. */
async function keep(source: string, volume: string): Promise<boolean> {
  const { size } = await files.getMetadata(source);
  if (size > MAX_OUTLINE_SIZE) return false;
  try {
    const { nativeURL } = await files.getDirectory(volume, FOLDER, { create: true });
    await files.copy(source, nativeURL, generateUniqueId());
    return true;
  } catch (error) {
    console.warn('An outline was not kept', error);
    return false;
  }
}

/** What was downloaded meanwhile has brought its own pictures, and what was given up needs none. */
const isWithoutFiles = ({ path, ref_count, size_on_device }: ContentRow) => !!path && ref_count > 0 && !size_on_device;
