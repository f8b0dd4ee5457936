import { readZipEntry } from '@platform/zip';
import type { SdkConfig } from '../config';
import { type ContentRow, fetchByIdentifier } from '../content-upkeep/content-rows';
import { isDownload } from '../content-upkeep/holders';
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
import { countsMore, type ImportContentContext, isFromFile } from './import-context';
import { isCollection, isPart, MAX_MANIFEST_SIZE, ownContentOf, understandManifest } from './read-manifest';
import { ContentPackageError } from './types';

/** Reads the manifest and decides which items are taken in, before anything is unpacked. */
export class VkarManifestCheckTask {
  constructor(
    private readonly db: DbService,
    private readonly appConfig: SdkConfig['appConfig'],
  ) {}

  async execute(context: ImportContentContext): Promise<Map<string, ContentRow>> {
    context.manifest = await readManifest(context.sourceFilePath);
    const { manifest, isAsWritten } = understandManifest(context.manifest);
    const { ver, archive } = manifest;
    // Other apps leave a lesson that they take out of a book marked as a part of it.
    const own = ownContentOf(archive.items);
    const lone = own && isCollection(own) ? [own].filter(isPart) : archive.items.filter(isPart);
    for (const item of lone) item.visibility = Visibility.DEFAULT;
    // The folders get it as it was understood: whoever reads it there has to find the same.
    if (lone.length || !isAsWritten) context.manifest = JSON.stringify(manifest);
    context.manifestVersion = String(ver ?? '');
    context.offered = archive.items;
    return this.compare(context);
  }

  /** Decides by what the device has now, and answers the rows of all contents that the import may change. */
  async compare(context: ImportContentContext): Promise<Map<string, ContentRow>> {
    const { offered } = context;
    const rows = await fetchByIdentifier(
      this.db,
      offered.map(({ identifier }) => identifier),
    );
    chooseItems(context, offered, rows, this.appConfig);
    return new Map([...rows, ...(await fetchByIdentifier(this.db, [...context.contentIdsToDelete]))]);
  }
}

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

/** Fills the context's `items`, and what it says of the package's own content and the parts of its old version. */
export function chooseItems(
  context: ImportContentContext,
  items: ContentData[],
  rows: ReadonlyMap<string, ContentRow>,
  appConfig: SdkConfig['appConfig'],
): void {
  Object.assign(context, { items: [], contentImportResponseList: [], contentIdsToDelete: new Set() });
  const root = ownContentOf(items);
  if (!root) return;
  const { identifier } = root;
  const row = rows.get(identifier);
  const isHollow =
    isCollection(root) && !items.some((item) => isPart(item) && !isCollection(item) && !hasExpired(item));
  const status = takesAway(context, root, row, isHollow)
    ? ContentImportStatus.ALREADY_EXIST
    : refusalOf(root, appConfig);
  // Without it nobody could find, or delete, what else is in the package.
  if (status) return void context.contentImportResponseList.push({ identifier, status });

  context.rootIdentifier = identifier;
  context.isRootPresent = !!row && isPresent(context, row, root);
  const [version, versionHere] = [root, row?.local_data].map(SdkContentUtil.getVersion);
  context.isOutdated = context.isRootPresent && version < versionHere;
  context.formerParts = new Set(row?.path && isDownload(row) ? SdkContentUtil.getChildNodes(row.local_data) : []);
  context.items = items.filter((item) => {
    if (item === root) return !context.isRootPresent;
    const stored = rows.get(item.identifier);
    if (hasExpired(item) || takesAway(context, item, stored)) return false;
    if (!isPart(item)) return !refusalOf(item, appConfig) && !(stored && isPresent(context, stored, item));
    // What the version on the device doesn't name would be in no list.
    return !context.isRootPresent || context.formerParts.has(item.identifier);
  });
  if (!context.isRootPresent) {
    const named = new Set([identifier, ...SdkContentUtil.getChildNodes(root)]);
    context.contentIdsToDelete = new Set([...context.formerParts].filter((part) => !named.has(part)));
  } else if (items.length === 1) {
    context.contentImportResponseList.push({ identifier, status: ContentImportStatus.ALREADY_EXIST });
  }
}

/**
 * Whether a file from elsewhere calls something a version of a content here that would only take that off the phone: a book
 * without lessons or in place of a lesson, a lesson in place of a book, what no list shows, what plays from a server alone.
 */
function takesAway(context: ImportContentContext, item: ContentData, row?: ContentRow, isHollow = false): boolean {
  if (!row?.ref_count || !isFromFile(context)) return false;
  const isStored = SdkContentUtil.isAvailableLocally(row.content_state) && row.size_on_device > 0;
  return (
    isHollow ||
    isCollection(item) !== (row.mime_type === MimeType.COLLECTION) ||
    (item.objectType === 'Library' && row.visibility === Visibility.DEFAULT) ||
    (isStored && SdkContentUtil.isOnlineContent(item))
  );
}

/** Why a package is refused for its own content. */
function refusalOf(root: ContentData, appConfig: SdkConfig['appConfig']): ContentImportStatus | undefined {
  const level = SdkContentUtil.readCompatibilityLevel(root);
  if (!SdkContentUtil.isCompatible(appConfig, level)) return ContentImportStatus.NOT_COMPATIBLE;
  return hasExpired(root) ? ContentImportStatus.CONTENT_EXPIRED : undefined;
}

const hasExpired = ({ status, expires }: ContentData): boolean =>
  SdkContentUtil.isDraftContent(status) && SdkContentUtil.isExpired(expires);

function isPresent(context: ImportContentContext, row: ContentRow, item: ContentData): boolean {
  const isNewDraft = SdkContentUtil.isDuplicateCheckRequired(
    SdkContentUtil.isDraftContent(item.status),
    SdkContentUtil.readPkgVersion(item),
  );
  return (
    !!row.path &&
    !isNewDraft &&
    !countsMore(context, row) &&
    SdkContentUtil.isImportFileExist(row, item) &&
    SdkContentUtil.isAvailableLocally(row.content_state)
  );
}
