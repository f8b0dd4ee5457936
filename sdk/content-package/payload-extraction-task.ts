import { FileError, files } from '@platform/files';
import { qvutility } from '@platform/utility';
import { unzip } from '@platform/zip';
import type { SdkConfig } from '../config';
import { type ContentRow, fetchFromDBForAll } from '../content/content-rows';
import { SdkContentUtil } from '../content/content-util';
import {
  type ContentData,
  ContentDisposition,
  ContentEncoding,
  ContentErrorCode,
  ContentEventType,
  ContentImportStatus,
  MimeType,
} from '../content/types';
import type { DbService } from '../db/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { FileUtil } from '../util/paths';
import { type ImportContentContext, packageFolder, preparedFolder } from './import-context';
import { ContentPackageError } from './types';

/** So many items are worked on at a time, and reported together. */
const BATCH = 20;

/** Unpacks the package and prepares a folder for each content that isn't on the device as it is. */
export class PayloadExtractionTask {
  constructor(
    private readonly db: DbService,
    private readonly appConfig: SdkConfig['appConfig'],
    private readonly eventsBus: EventsBusService,
  ) {}

  async execute(context: ImportContentContext): Promise<void> {
    const { items } = context;
    this.report(0, items.length);
    if (!items.length) return;
    await this.unpack(context);
    const identifiers = items.map(({ identifier }) => identifier);
    const rows = new Map((await fetchFromDBForAll(this.db, identifiers)).map((row) => [row.identifier, row]));
    for (let done = 0; done < items.length; done += BATCH) {
      const batch = items.slice(done, done + BATCH);
      await Promise.all(batch.map((item) => this.prepare(context, item, rows.get(item.identifier))));
      this.report(done + batch.length, items.length);
    }
  }

  private async unpack(context: ImportContentContext): Promise<void> {
    try {
      await unzip(context.sourceFilePath, { target: packageFolder(context) });
    } catch (error) {
      throw explain(error);
    }
  }

  private async prepare(context: ImportContentContext, item: ContentData, row: ContentRow | undefined): Promise<void> {
    const { identifier, mimeType, pkgVersion, status } = item;
    if (isUnit(item)) return;
    const isPresent = SdkContentUtil.doesContentExist(row, identifier, pkgVersion, false);
    if (isPresent && !SdkContentUtil.isDraftContent(status)) return;

    await copyPictures(context, item);
    const isCompatible = SdkContentUtil.isCompatible(this.appConfig, SdkContentUtil.readCompatibilityLevel(item));
    const isExtracted = isCompatible && (await extractPayload(context, item));
    if (isExtracted || mimeType === MimeType.COLLECTION) context.extracted.add(identifier);
    else if (row && SdkContentUtil.isAvailableLocally(row.content_state)) {
      // The version on the device stays as it is, pictures and all.
      await files.removeRecursively(preparedFolder(context, identifier)).catch(() => undefined);
      return;
    }
    context.prepared.add(identifier);
  }

  private report(currentCount: number, totalCount: number): void {
    const event = { type: ContentEventType.IMPORT_PROGRESS, payload: { currentCount, totalCount } };
    this.eventsBus.emit({ namespace: EventNamespace.CONTENT, event });
  }
}

export const isUnit = (item: ContentData) =>
  !SdkContentUtil.isNotUnit(item.mimeType, SdkContentUtil.readVisibility(item));

/** Contents may share a picture, so it is copied. One that is missing is passed over. */
async function copyPictures(context: ImportContentContext, { identifier, ...item }: ContentData): Promise<void> {
  for (const path of [item.appIcon, item.itemSetPreviewUrl]) {
    if (!path || path.startsWith('https:')) continue;
    try {
      await qvutility.copyFile(packageFolder(context), preparedFolder(context, identifier), path);
    } catch (error) {
      console.error('Cannot Copy Asset', error);
    }
  }
}

/** Answers whether the content can be played from now on. */
async function extractPayload(context: ImportContentContext, item: ContentData): Promise<boolean> {
  const { artifactUrl, contentDisposition, contentEncoding } = item;
  if (!artifactUrl) return false;
  const isPacked = contentDisposition === ContentDisposition.INLINE && contentEncoding === ContentEncoding.GZIP;
  try {
    if (!contentDisposition || !contentEncoding || isPacked) await unpackPayload(context, item, artifactUrl);
    else if (SdkContentUtil.isInlineIdentity(contentDisposition, contentEncoding))
      await movePayload(context, item, artifactUrl);
    else return SdkContentUtil.isOnlineContent(item);
    return true;
  } catch (error) {
    if (isFull(error)) throw explain(error);
    console.error('Cannot Copy Asset', error);
    if (item.identifier === context.rootIdentifier && !SdkContentUtil.isOnlineContent(item)) abandon(context, item);
    return false;
  }
}

async function unpackPayload(context: ImportContentContext, { identifier }: ContentData, path: string): Promise<void> {
  const { nativeURL } = await files.getFile(packageFolder(context), path);
  await unzip(nativeURL, { target: preparedFolder(context, identifier) });
  await files.remove(nativeURL);
}

async function movePayload(context: ImportContentContext, { identifier }: ContentData, path: string): Promise<void> {
  const { nativeURL } = await files.getFile(packageFolder(context), path);
  const directory = `${identifier}/${FileUtil.getDirecory(path)}`;
  await qvutility.createDirectories(`${context.tmpLocation}content`, [directory]);
  await files.move(nativeURL, `${context.tmpLocation}content/${directory}`);
}

/** Without its payload the package is worth nothing: what is on the device stays, and a new try can mend it. */
function abandon(context: ImportContentContext, { identifier, mimeType }: ContentData): void {
  if (mimeType === MimeType.COLLECTION) return;
  context.items = [];
  context.contentImportResponseList = [{ identifier, status: ContentImportStatus.IMPORT_FAILED }];
}

const isFull = (error: unknown) => error instanceof FileError && error.code === 'QUOTA';

const explain = (error: unknown, code = ContentErrorCode.IMPORT_FAILED_EXTRACT_VKAR) =>
  new ContentPackageError(isFull(error) ? ContentErrorCode.IMPORT_FAILED_DEVICE_MEMORY_FULL : code, error);
