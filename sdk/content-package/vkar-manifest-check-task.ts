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
  const bringsLessons = items.some((item) => isPart(item) && !isCollection(item) && !hasExpired(item));
  for (const item of items) {
    const { identifier } = item;
    if (isPart(item)) {
      // The newer version on the device has dropped the others.
      const isWanted = !context.isOutdated || context.existedContentIdentifiers.has(identifier);
      if (isWanted && !hasExpired(item)) take(context, item);
      continue;
    }
    const row = rows.get(identifier);
    // The platform may empty a book. A file from elsewhere would only take its lessons off the phone.
    const isHollow = isHeld(row) && isCollection(item) && !bringsLessons && !context.identifier;
    const refusal = isHollow ? ContentImportStatus.ALREADY_EXIST : refusalOf(item, appConfig);
    if (refusal) {
      // Without it nobody could find, or delete, what else is in the package.
      Object.assign(context, { items: [], contentImportResponseList: [{ identifier, status: refusal }] });
      return;
    }
    compareWithDevice(context, item, row);
    if (!context.isRootPresent) take(context, item);
    else if (items.length === 1) {
      context.contentImportResponseList.push({ identifier, status: ContentImportStatus.ALREADY_EXIST });
    }
  }
  for (const identifier of context.contentIdsToDelete) context.existedContentIdentifiers.delete(identifier);
}

function take(context: ImportContentContext, item: ContentData): void {
  context.items.push(item);
  context.contentIdsToDelete.delete(item.identifier);
  if (context.isRootPresent) context.existedContentIdentifiers.add(item.identifier);
}

/** Notes what the device has of the package's own content. */
function compareWithDevice(context: ImportContentContext, root: ContentData, row?: ContentRow): void {
  context.rootIdentifier = root.identifier;
  context.isRootPresent = !!row && isPresent(row, root);
  if (!row) return;
  const [version, versionHere] = [root, row.local_data].map(SdkContentUtil.getVersion);
  if (isHeld(row)) {
    context.existedContentIdentifiers = new Set(SdkContentUtil.getChildNodes(row.local_data));
    if (version > versionHere) context.contentIdsToDelete = new Set(context.existedContentIdentifiers);
  }
  if (context.isRootPresent) context.isOutdated = version < versionHere;
}

/** Why a package is refused for its own content. */
function refusalOf(root: ContentData, appConfig: SdkConfig['appConfig']): ContentImportStatus | undefined {
  const level = SdkContentUtil.readCompatibilityLevel(root);
  if (!SdkContentUtil.isCompatible(appConfig, level)) return ContentImportStatus.NOT_COMPATIBLE;
  return hasExpired(root) ? ContentImportStatus.CONTENT_EXPIRED : undefined;
}

const hasExpired = ({ status, expires }: ContentData): boolean =>
  SdkContentUtil.isDraftContent(status) && SdkContentUtil.isExpired(expires);

const isHeld = (row?: ContentRow): boolean => !!row?.path && row.ref_count > 0;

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
