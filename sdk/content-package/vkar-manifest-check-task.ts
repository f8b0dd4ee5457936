import { readZipEntry } from '@platform/zip';
import type { SdkConfig } from '../config';
import { type ContentRow, fetchByIdentifier } from '../content-upkeep/content-rows';
import { SdkContentUtil } from '../content/content-util';
import {
  type ContentData,
  ContentErrorCode,
  ContentImportStatus,
  FileName,
  MimeType,
  Visibility,
} from '../content/types';
import type { DbService } from '../db/types';
import type { ImportContentContext } from './import-context';
import { isPart, MAX_MANIFEST_SIZE, understandManifest } from './read-manifest';
import { ContentPackageError } from './types';

/** Reads the manifest and decides which items are taken in, before anything is unpacked. */
export class VkarManifestCheckTask {
  constructor(
    private readonly db: DbService,
    private readonly appConfig: SdkConfig['appConfig'],
  ) {}

  async execute(context: ImportContentContext): Promise<void> {
    context.manifest = await readManifest(context.sourceFilePath);
    const { manifest, isAsWritten } = understandManifest(context.manifest);
    const { ver, archive } = manifest;
    // Other apps leave a lesson that they take out of a book marked as a part of it.
    const isLonePart = archive.items.length > 0 && archive.items.every(isPart);
    if (isLonePart) archive.items[0].visibility = Visibility.DEFAULT;
    // The folders get it as it was understood: whoever reads it there has to find the same.
    if (isLonePart || !isAsWritten) context.manifest = JSON.stringify(manifest);
    const identifiers = archive.items.map(({ identifier }) => identifier);
    context.manifestVersion = String(ver ?? '');
    const rows = await fetchByIdentifier(this.db, identifiers);
    chooseItems(context, archive.items, rows, this.appConfig);
  }
}

const isCollection = ({ mimeType }: ContentData) => mimeType === MimeType.COLLECTION;

async function readManifest(path: string): Promise<string> {
  let bytes: Uint8Array | undefined;
  try {
    bytes = await readZipEntry(path, FileName.MANIFEST, MAX_MANIFEST_SIZE);
  } catch (error) {
    throw new ContentPackageError(ContentErrorCode.IMPORT_FAILED_EXTRACT_VKAR, error);
  }
  if (!bytes?.length) throw new ContentPackageError(ContentErrorCode.IMPORT_FAILED_MANIFEST_FILE_NOT_FOUND);
  return new TextDecoder().decode(bytes);
}

/** Fills the context's `items`, and what it says of the package's own content and the children of its old version. */
export function chooseItems(
  context: ImportContentContext,
  items: ContentData[],
  rows: ReadonlyMap<string, ContentRow>,
  appConfig: SdkConfig['appConfig'],
): void {
  const bringsLessons = items.some((item) => isPart(item) && !isCollection(item) && !refusalOf(item, false, appConfig));
  for (const item of items) {
    const { identifier } = item;
    const isRoot = !isPart(item);
    // The newer version on the device has dropped it.
    if (context.isOutdated && !isRoot && !context.existedContentIdentifiers.has(identifier)) continue;
    const row = rows.get(identifier);
    const isHere = !!row?.path && row.ref_count > 0;
    // The platform may empty a book. A file from elsewhere would only take its lessons off the phone.
    const isHollow = isRoot && isHere && isCollection(item) && !bringsLessons && !context.identifier;
    const refusal = isHollow ? ContentImportStatus.ALREADY_EXIST : refusalOf(item, isRoot, appConfig);
    if (refusal && isRoot) {
      // Without it nobody could find, or delete, what else is in the package.
      Object.assign(context, { items: [], contentImportResponseList: [{ identifier, status: refusal }] });
      return;
    }
    if (refusal) continue;
    if (isRoot) {
      context.rootIdentifier = identifier;
      context.isRootPresent = !!row && isPresent(row, item);
      if (isHere) {
        context.existedContentIdentifiers = new Set(SdkContentUtil.getChildNodes(row.local_data));
        const isNewer = SdkContentUtil.getVersion(item) > SdkContentUtil.getVersion(row.local_data);
        if (isNewer) context.contentIdsToDelete = new Set(context.existedContentIdentifiers);
      }
      if (context.isRootPresent) {
        context.isOutdated = SdkContentUtil.getVersion(item) < SdkContentUtil.getVersion(row!.local_data);
        const status = ContentImportStatus.ALREADY_EXIST;
        if (items.length === 1) context.contentImportResponseList.push({ identifier, status });
        continue;
      }
    }
    context.items.push(item);
    context.contentIdsToDelete.delete(identifier);
    if (context.isRootPresent) context.existedContentIdentifiers.add(identifier);
  }
  for (const identifier of context.contentIdsToDelete) context.existedContentIdentifiers.delete(identifier);
}

function refusalOf(
  item: ContentData,
  isRoot: boolean,
  appConfig: SdkConfig['appConfig'],
): ContentImportStatus | undefined {
  const level = SdkContentUtil.readCompatibilityLevel(item);
  if (isRoot && !SdkContentUtil.isCompatible(appConfig, level)) return ContentImportStatus.NOT_COMPATIBLE;
  const hasExpired = SdkContentUtil.isDraftContent(item.status) && SdkContentUtil.isExpired(item.expires);
  return hasExpired ? ContentImportStatus.CONTENT_EXPIRED : undefined;
}

function isPresent(row: ContentRow, item: ContentData): boolean {
  const isNewDraft = SdkContentUtil.isDuplicateCheckRequired(
    SdkContentUtil.isDraftContent(item.status),
    SdkContentUtil.readPkgVersion(item),
  );
  return (
    !!row.path &&
    !isNewDraft &&
    SdkContentUtil.isImportFileExist(row, item) &&
    SdkContentUtil.isAvailableLocally(row.content_state)
  );
}
