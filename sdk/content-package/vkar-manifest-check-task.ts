import { readZipEntry } from '@platform/zip';
import type { SdkConfig } from '../config';
import { type ContentRow, fetchByIdentifier } from '../content/content-rows';
import { SdkContentUtil } from '../content/content-util';
import { type ContentData, ContentErrorCode, ContentImportStatus, FileName, Visibility } from '../content/types';
import type { DbService } from '../db/types';
import type { ImportContentContext } from './import-context';
import { ContentPackageError, type VkarManifest } from './types';

/** Reads the manifest and decides which items are taken in, before anything is unpacked. */
export class VkarManifestCheckTask {
  constructor(
    private readonly db: DbService,
    private readonly appConfig: SdkConfig['appConfig'],
  ) {}

  async execute(context: ImportContentContext): Promise<void> {
    context.manifest = await readManifest(context.sourceFilePath);
    const { ver, archive }: VkarManifest = JSON.parse(context.manifest);
    if (ver === 1) throw new ContentPackageError(ContentErrorCode.IMPORT_FAILED_UNSUPPORTED_MANIFEST);
    if (!archive.items) throw new ContentPackageError(ContentErrorCode.IMPORT_FAILED_NO_CONTENT_METADATA);
    const identifiers = archive.items.map(({ identifier }) => identifier);
    if (!identifiers.every(SdkContentUtil.isPlainIdentifier))
      throw new ContentPackageError(ContentErrorCode.INVALID_FILE);

    context.manifestVersion = String(ver ?? '');
    const rows = await fetchByIdentifier(this.db, identifiers);
    chooseItems(context, archive.items, rows, this.appConfig);
  }
}

async function readManifest(path: string): Promise<string> {
  let bytes: Uint8Array | undefined;
  try {
    bytes = await readZipEntry(path, FileName.MANIFEST);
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
  let isRootHeld = false;
  for (const item of items) {
    const { identifier } = item;
    const isRoot = SdkContentUtil.readVisibility(item) === Visibility.DEFAULT;
    const refusal = refusalOf(item, isRoot, appConfig);
    if (refusal && isRoot) {
      // Without it nobody could find, or delete, what else is in the package.
      Object.assign(context, { items: [], contentImportResponseList: [{ identifier, status: refusal }] });
      return;
    }
    if (refusal) continue;
    if (isRoot) {
      const row = rows.get(identifier);
      context.rootIdentifier = identifier;
      isRootHeld = !!row?.path && row.ref_count > 0;
      if (row && isRootHeld) context.contentIdsToDelete = childrenOfOlder(row, item);
      context.isRootPresent = !!row && isPresent(row, item);
      if (context.isRootPresent) {
        const status = ContentImportStatus.ALREADY_EXIST;
        if (items.length === 1) context.contentImportResponseList.push({ identifier, status });
        continue;
      }
    }
    context.items.push(item);
    const isInBoth = isRootHeld && context.contentIdsToDelete.delete(identifier);
    if (isInBoth) context.existedContentIdentifiers.add(identifier);
  }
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
    item.pkgVersion,
  );
  return (
    !!row.path &&
    !isNewDraft &&
    SdkContentUtil.isImportFileExist(row, item) &&
    SdkContentUtil.isAvailableLocally(row.content_state)
  );
}

/** The children of the version on the device, when the item is newer. */
function childrenOfOlder(row: ContentRow, item: ContentData): Set<string> {
  const { childNodes, pkgVersion }: Partial<ContentData> = JSON.parse(row.local_data || '{}');
  const isNewer = Number(item.pkgVersion) > Number(pkgVersion);
  return new Set(isNewer ? childNodes : []);
}
