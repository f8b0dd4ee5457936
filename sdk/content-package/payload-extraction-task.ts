import { files, isOutOfRoom } from '@platform/files';
import { extract, type Extraction, type ExtractionFailure } from '@platform/packages';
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
  ContentSource,
  FileName,
  MimeType,
} from '../content/types';
import type { DbService } from '../db/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { ArrayUtil } from '../util/array-util';
import type { ChildManifestWriterTask } from './child-manifest-writer-task';
import { countsMore, type ImportContentContext, preparedFolder } from './import-context';
import { ContentPackageError } from './types';

/** So many items are worked on at a time, and reported together. */
const BATCH = 20;

/** What the package holds for the new folder of a content. */
interface FilesOfItem {
  item: ContentData;
  pictures: Extraction[];
  /** Absent for what isn't played from a file. */
  payload?: Extraction;
}

/**
 * Prepares a folder for each content that isn't on the device as it is. A lesson without files doesn't need one yet: an
 * outline names a thousand of them, and the manifest of their book says all that there is to know.
 */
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

  /** Brings the prepared folders in step with what the device has in the meantime. */
  async complete(
    context: ImportContentContext,
    rows: ReadonlyMap<string, ContentRow>,
    manifests: ChildManifestWriterTask,
  ): Promise<void> {
    const { items, prepared, outlined, extracted } = context;
    const wanted = items.filter((item) => needsFolder(context, item, rows.get(item.identifier)));
    const identifiers = new Set(wanted.map(({ identifier }) => identifier));
    for (const identifier of [...prepared, ...outlined]) {
      if (identifiers.has(identifier)) continue;
      if (prepared.has(identifier)) await files.removeRecursively(preparedFolder(context, identifier));
      for (const set of [prepared, outlined, extracted]) set.delete(identifier);
    }
    const missing = wanted.filter(({ identifier }) => !prepared.has(identifier) && !outlined.has(identifier));
    await this.prepare(context, missing, rows, manifests);
  }

  private async prepare(
    context: ImportContentContext,
    batch: ContentData[],
    rows: ReadonlyMap<string, ContentRow>,
    manifests: ChildManifestWriterTask,
  ): Promise<void> {
    const wanted = batch
      .filter((item) => needsFolder(context, item, rows.get(item.identifier)))
      .map((item) => this.findFiles(context, item));
    const played = wanted.filter(({ payload }) => payload);
    const described = new Set<string>();
    const describe = ({ item: { identifier } }: FilesOfItem) => {
      if (!described.has(identifier)) manifests.add(identifier);
      described.add(identifier);
    };
    try {
      // Beside the payloads, since another worker writes the manifests.
      wanted.filter(({ item }) => item.mimeType === MimeType.COLLECTION).forEach(describe);
      const payloads = played.map(({ payload }) => payload!);
      const failures = await takeOut(context.sourceFilePath, payloads, (i) => describe(played[i]));
      for (const { item, payload } of wanted) {
        const failure = payload && failures.shift();
        if ((failure || !payload) && isEssential(context, item)) return abandon(context, item);

        // Somebody who shares a book need not have all of its lessons.
        if (failure && !failure.isMissing) context.damaged.add(item.identifier);
        settle(context, item, !!payload && !failure, this.isStreamed(item));
      }
      const prepared = wanted.filter(({ item }) => context.prepared.has(item.identifier));
      prepared.forEach(describe);
      // After the payloads, which may hold the same pictures. Lists can do without one that is missing.
      await takeOut(
        context.sourceFilePath,
        prepared.flatMap(({ pictures }) => pictures),
      );
    } finally {
      // Also when the import fails, and with it the workspace goes.
      await manifests.written();
    }
    for (const identifier of described) {
      if (!context.prepared.has(identifier)) await files.removeRecursively(preparedFolder(context, identifier));
    }
  }

  private findFiles(context: ImportContentContext, item: ContentData): FilesOfItem {
    const { identifier, artifactUrl, contentDisposition, contentEncoding } = item;
    const folder = preparedFolder(context, identifier);
    const pictures = picturesOf(item, folder);
    const isFile = SdkContentUtil.isInlineIdentity(contentDisposition, contentEncoding);
    const isZip =
      !contentDisposition ||
      !contentEncoding ||
      (contentDisposition === ContentDisposition.INLINE && contentEncoding === ContentEncoding.GZIP);
    const hasPayload = artifactUrl && (isFile || isZip) && this.isCompatible(item);
    return { item, pictures, payload: hasPayload ? { path: artifactUrl, folder, isZip } : undefined };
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

/** What the package holds for the lists, with the folder that is to have it. */
export const picturesOf = ({ appIcon, itemSetPreviewUrl }: ContentData, folder: string): Extraction[] =>
  ArrayUtil.deDupe([appIcon, itemSetPreviewUrl]).flatMap((path) =>
    path && !path.startsWith('https:') ? { path, folder } : [],
  );

/** Whether the item isn't on the device as it is. A chapter never has a folder. */
export const needsFolder = (context: ImportContentContext, item: ContentData, row: ContentRow | undefined) =>
  !SdkContentUtil.isUnit(item) && (!isPresent(item, row) || isReplaced(context, item, row));

/** The platform's own files come in place of others. Where it sends none, those stay unless it has never had their version. */
function isReplaced(context: ImportContentContext, item: ContentData, row: ContentRow | undefined): boolean {
  if (!row || !countsMore(context, row)) return false;
  return !SdkContentUtil.isOnlineContent(item) || isUnknownVersion(context, item, row);
}

/** Whether a file has brought a lesson in a version that is later than what the platform names. */
export const isUnknownVersion = (context: ImportContentContext, item: ContentData, row: ContentRow | undefined) =>
  row?.source === ContentSource.FILE &&
  countsMore(context, row) &&
  SdkContentUtil.getVersion(row.local_data) > SdkContentUtil.getVersion(item);

/** A book that came as a part of a course is on the device, but has no folder yet. */
const isPresent = ({ identifier, pkgVersion, status }: ContentData, row: ContentRow | undefined) =>
  !!row?.path &&
  !SdkContentUtil.isDraftContent(status) &&
  SdkContentUtil.doesContentExist(row, identifier, pkgVersion, false);

/** Tells at once which of them the package holds, and answers for each why it failed, if it did. */
export async function takeOut(
  sourceFilePath: string,
  wanted: Extraction[],
  onFound?: (index: number) => void,
): Promise<(ExtractionFailure | undefined)[]> {
  if (!wanted.length) return [];
  try {
    const failures = await extract(
      sourceFilePath,
      wanted.map((each) => ({ ...each, reserved: FileName.MANIFEST })),
      onFound,
    );
    for (const failure of failures) if (failure) console.error('Cannot Copy Asset', failure.message);
    return failures;
  } catch (error) {
    const { IMPORT_FAILED_DEVICE_MEMORY_FULL, IMPORT_FAILED_EXTRACT_VKAR } = ContentErrorCode;
    throw new ContentPackageError(
      isOutOfRoom(error) ? IMPORT_FAILED_DEVICE_MEMORY_FULL : IMPORT_FAILED_EXTRACT_VKAR,
      error,
    );
  }
}

/** Notes what the package has brought of a content. */
function settle(
  context: ImportContentContext,
  { identifier, mimeType }: ContentData,
  hasFiles: boolean,
  isStreamed: boolean,
): void {
  if (hasFiles || isStreamed || mimeType === MimeType.COLLECTION) context.extracted.add(identifier);
  const hasFolder = hasFiles || mimeType === MimeType.COLLECTION || identifier === context.rootIdentifier;
  (hasFolder ? context.prepared : context.outlined).add(identifier);
}

/** Without this payload the package is worth nothing. */
const isEssential = ({ rootIdentifier }: ImportContentContext, item: ContentData) =>
  item.identifier === rootIdentifier && item.mimeType !== MimeType.COLLECTION && !SdkContentUtil.isOnlineContent(item);

/** What is on the device stays as it is, and a new try can mend it. */
function abandon(context: ImportContentContext, { identifier }: ContentData): void {
  context.items = [];
  context.contentImportResponseList = [{ identifier, status: ContentImportStatus.IMPORT_FAILED }];
}
