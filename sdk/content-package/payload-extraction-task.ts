import { FileError, files } from '@platform/files';
import { extract, type Extraction } from '@platform/packages';
import type { SdkConfig } from '../config';
import { type ContentRow, fetchByIdentifier } from '../content-upkeep/content-rows';
import { SdkContentUtil } from '../content/content-util';
import {
  type ContentData,
  ContentDisposition,
  ContentEncoding,
  ContentErrorCode,
  ContentEventType,
  ContentImportStatus,
  FileName,
  MimeType,
} from '../content/types';
import type { DbService } from '../db/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { ArrayUtil } from '../util/array-util';
import type { ChildManifestWriterTask } from './child-manifest-writer-task';
import { type ImportContentContext, preparedFolder } from './import-context';
import { ContentPackageError } from './types';

/** So many items are worked on at a time, and reported together. */
const BATCH = 20;

/** What the package holds for the new folder of a content. */
interface FilesOfItem {
  item: ContentData;
  pictures: Extraction[];
  /** One, or none for what isn't played from a file. */
  payload: Extraction[];
}

/** Prepares a folder for each content that isn't on the device as it is. */
export class PayloadExtractionTask {
  constructor(
    private readonly db: DbService,
    private readonly appConfig: SdkConfig['appConfig'],
    private readonly eventsBus: EventsBusService,
  ) {}

  async execute(context: ImportContentContext, manifests: ChildManifestWriterTask): Promise<void> {
    const identifiers = context.items.map(({ identifier }) => identifier);
    const totalCount = identifiers.length;
    this.report(context, 0, totalCount);
    const rows = await fetchByIdentifier(this.db, identifiers);
    for (let done = 0; done < context.items.length; done += BATCH) {
      const batch = context.items.slice(done, done + BATCH);
      await this.prepare(context, batch, rows, manifests);
      this.report(context, done + batch.length, totalCount);
    }
  }

  private async prepare(
    context: ImportContentContext,
    batch: ContentData[],
    rows: ReadonlyMap<string, ContentRow>,
    manifests: ChildManifestWriterTask,
  ): Promise<void> {
    const wanted = batch
      .filter((item) => needsFolder(item, rows.get(item.identifier)))
      .map((item) => this.findFiles(context, item));
    // Two workers, side by side. Both have ended before a failure of either has the workspace removed.
    const written = manifests.execute(wanted.map(({ item }) => item.identifier));
    const taken = takeOut(
      context,
      wanted.flatMap(({ payload }) => payload),
    );
    await Promise.allSettled([written, taken]);
    const [failures] = await Promise.all([taken, written]);
    // Afterwards, since payloads may hold the same pictures. Lists can do without one that is missing.
    await takeOut(
      context,
      wanted.flatMap(({ pictures }) => pictures),
    );
    for (const { item, payload } of wanted) {
      const failure = payload.length ? failures.shift() : undefined;
      if (failure && isEssential(context, item)) return abandon(context, item);

      // Somebody who shares a book need not have all of its lessons.
      if (failure && !failure.isMissing) context.damaged.add(item.identifier);
      const isPlayable = payload.length ? !failure : this.isStreamed(item);
      await settle(context, item, isPlayable, rows.get(item.identifier));
    }
  }

  private findFiles(context: ImportContentContext, item: ContentData): FilesOfItem {
    const { identifier, artifactUrl, contentDisposition, contentEncoding, appIcon, itemSetPreviewUrl } = item;
    const folder = preparedFolder(context, identifier);
    const pictures = ArrayUtil.deDupe([appIcon, itemSetPreviewUrl]).flatMap((path) =>
      path && !path.startsWith('https:') ? { path, folder } : [],
    );
    const isFile = SdkContentUtil.isInlineIdentity(contentDisposition, contentEncoding);
    const isZip =
      !contentDisposition ||
      !contentEncoding ||
      (contentDisposition === ContentDisposition.INLINE && contentEncoding === ContentEncoding.GZIP);
    const hasPayload = artifactUrl && (isFile || isZip) && this.isCompatible(item);
    return { item, pictures, payload: hasPayload ? [{ path: artifactUrl, folder, isZip }] : [] };
  }

  /** Nothing of it has to be on the device. */
  private isStreamed(item: ContentData): boolean {
    return !!item.artifactUrl && SdkContentUtil.isOnlineContent(item) && this.isCompatible(item);
  }

  private isCompatible(item: ContentData): boolean {
    return SdkContentUtil.isCompatible(this.appConfig, SdkContentUtil.readCompatibilityLevel(item));
  }

  private report({ sourceFilePath }: ImportContentContext, currentCount: number, totalCount: number): void {
    const event = { type: ContentEventType.IMPORT_PROGRESS, payload: { currentCount, totalCount, sourceFilePath } };
    this.eventsBus.emit({ namespace: EventNamespace.CONTENT, event });
  }
}

/** Whether the item isn't on the device as it is. A chapter never has a folder. */
export const needsFolder = (item: ContentData, row: ContentRow | undefined) =>
  !SdkContentUtil.isUnit(item) && !isPresent(item, row);

/** A book that came as a part of a course is on the device, but has no folder yet. */
const isPresent = ({ identifier, pkgVersion, status }: ContentData, row: ContentRow | undefined) =>
  !!row?.path &&
  !SdkContentUtil.isDraftContent(status) &&
  SdkContentUtil.doesContentExist(row, identifier, pkgVersion, false);

/** Answers for each why it failed, if it did. */
async function takeOut({ sourceFilePath }: ImportContentContext, wanted: Extraction[]) {
  if (!wanted.length) return [];
  try {
    const failures = await extract(
      sourceFilePath,
      wanted.map((each) => ({ ...each, reserved: FileName.MANIFEST })),
    );
    for (const failure of failures) if (failure) console.error('Cannot Copy Asset', failure.message);
    return failures;
  } catch (error) {
    const isFull = error instanceof FileError && error.code === 'QUOTA';
    const { IMPORT_FAILED_DEVICE_MEMORY_FULL, IMPORT_FAILED_EXTRACT_VKAR } = ContentErrorCode;
    throw new ContentPackageError(isFull ? IMPORT_FAILED_DEVICE_MEMORY_FULL : IMPORT_FAILED_EXTRACT_VKAR, error);
  }
}

/** Notes what became of a content's new folder. */
async function settle(
  context: ImportContentContext,
  { identifier, mimeType }: ContentData,
  isPlayable: boolean,
  row: ContentRow | undefined,
): Promise<void> {
  if (isPlayable || mimeType === MimeType.COLLECTION) context.extracted.add(identifier);
  else if (row && SdkContentUtil.isAvailableLocally(row.content_state)) {
    // The version on the device stays as it is, pictures and all.
    await files.removeRecursively(preparedFolder(context, identifier)).catch(() => undefined);
    return;
  }
  context.prepared.add(identifier);
}

/** Without this payload the package is worth nothing. */
const isEssential = ({ rootIdentifier }: ImportContentContext, item: ContentData) =>
  item.identifier === rootIdentifier && item.mimeType !== MimeType.COLLECTION && !SdkContentUtil.isOnlineContent(item);

/** What is on the device stays as it is, and a new try can mend it. */
function abandon(context: ImportContentContext, { identifier }: ContentData): void {
  context.items = [];
  context.contentImportResponseList = [{ identifier, status: ContentImportStatus.IMPORT_FAILED }];
}
