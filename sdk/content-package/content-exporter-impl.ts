/*
 * Packs contents of the device into one package file that another device can import. The packing
 * runs as one exclusive piece of work: rows are read from the database, turned into manifest
 * items, checked against the free memory, and then manifest, files and archive are written in a
 * workspace folder. The finished archive is moved to its target, and the workspace is removed
 * whether or not that worked. Rows and items run in parallel, so index i means the same content in
 * both. Telemetry is recorded after the packing, and only if that succeeded.
 */
import { FileError, files, isOutOfRoom } from '@platform/files';
import { qvutility } from '@platform/utility';
import { zip } from '@platform/zip';
import { firstValueFrom } from 'rxjs';
import type { ContentChanges } from '../content-upkeep/content-changes';
import { type ContentRow, findAllContents } from '../content-upkeep/content-rows';
import type { Workspaces } from '../content-upkeep/workspaces';
import type { ContentExporter } from '../content/collaborators';
import { SdkContentUtil } from '../content/content-util';
import {
  type ContentData,
  ContentErrorCode,
  type ContentExportRequest,
  type ContentExportResponse,
  FileName,
  Visibility,
} from '../content/types';
import type { DbService } from '../db/types';
import type { AppInfo, DeviceInfo } from '../device/types';
import { toLocalIso } from '../util/dates';
import type { PackageTelemetry } from './package-telemetry';
import { ContentPackageError, type VkarManifest } from './types';
import { generateManifestForArchive, populateItemList } from './vkar-manifest';

/**
 * Floor for the space asked for. It decides while the files take less than 512 KiB together, since
 * twice their size is then below 1,048,576 bytes.
 */
const LEAST_FREE_MEMORY = 1024 * 1024;

/** One content of a package: its row, and its metadata as it goes into the manifest. */
interface Part {
  row: ContentRow;
  item: ContentData;
}

/** Packs contents of the device so that others can take them in. */
export class ContentExporterImpl implements ContentExporter {
  constructor(
    private readonly db: DbService,
    private readonly deviceInfo: DeviceInfo,
    private readonly appInfo: AppInfo,
    private readonly changes: ContentChanges,
    private readonly workspaces: Workspaces,
    private readonly telemetry: PackageTelemetry,
  ) {}

  async exportContent(request: ContentExportRequest): Promise<ContentExportResponse> {
    // Rows and files must stay as they are from the first query to the finished archive, so a
    // deletion that is ordered meanwhile has to wait. Telemetry stays outside and holds up no
    // other change.
    const { items, exportedFilePath } = await this.changes.exclusively(() => this.pack(request));
    await this.telemetry.recordSent(items);
    return { exportedFilePath };
  }

  private async pack(request: ContentExportRequest) {
    const { contentIds, destinationFolder, saveLocally } = request;
    const rows = await this.getContentExportDBModelToExport(contentIds);
    // The result has to keep the order and length of the rows, because the loop below pairs
    // items[i] with rows[i].
    const items = populateItemList(
      rows.map(({ local_data }) => JSON.parse(local_data!)),
      this.deviceInfo.getDeviceID(),
    );
    // A lesson of a book is the package's own content here: as a mere part, the other device would never list it.
    if (items.length) items[0].visibility = Visibility.DEFAULT;
    // Without saveLocally the requested folder is ignored and the package goes to the cache. The
    // file name is simply appended, so the folder has to end in "/".
    const target = saveLocally ? destinationFolder : files.externalCacheDirectory;
    const fileName = SdkContentUtil.getExportedFileName(rows, this.appInfo.getAppName());
    const workspace = this.workspaces.open(files.externalCacheDirectory);
    try {
      // Comes before the first write, so a package that is too large is refused without using up
      // what room is left.
      await this.checkMemory(rows);
      await writeManifest(`${workspace}package/`, items);
      for (const [i, row] of rows.entries()) await addFiles(`${workspace}package/`, { row, item: items[i] });
      await bundle(workspace, fileName);
      // Moved only once the archive is complete; a failure in an earlier step leaves nothing at
      // the target.
      await files.move(workspace + fileName, target);
    } finally {
      await this.workspaces.remove(workspace);
    }
    return { items, exportedFilePath: target + fileName };
  }

  /** What came in the package of the first content, as far as it is still on the device, in the order of its manifest. */
  private async getContentExportDBModelToExport(contentIds: string[]): Promise<ContentRow[]> {
    // Only the first row found counts. Its manifest decides what goes into the package, and
    // further ids of the request add nothing.
    const [first] = await findAllContents(this.db, contentIds);
    if (!first) throw new ContentPackageError(ContentErrorCode.NO_DATA_FOUND);
    let manifest: VkarManifest;
    try {
      manifest = JSON.parse(await files.readAsText(SdkContentUtil.getBasePath(first.path) + FileName.MANIFEST));
    } catch (error) {
      // Without it the package would be empty.
      throw new ContentPackageError(ContentErrorCode.NO_DATA_FOUND, error);
    }
    // A manifest may name an item twice, and the package should hold it once.
    const identifiers = SdkContentUtil.deDupe(manifest.archive.items, 'identifier').map(({ identifier }) => identifier);
    // The map brings the rows back into manifest order, whatever order the query gives. With a, b,
    // c in the manifest and b gone from the device, the result is a, c.
    const rows = new Map((await findAllContents(this.db, identifiers)).map((row) => [row.identifier, row]));
    return identifiers.flatMap((identifier) => rows.get(identifier) ?? []);
  }

  /** The files are written twice: into the workspace and into the package. */
  private async checkMemory(rows: ContentRow[]): Promise<void> {
    // A device that fails to answer ends the export, unlike one that answers 0, which only
    // switches the check off.
    const free = await firstValueFrom(this.deviceInfo.getAvailableInternalMemorySize()).catch((error) => {
      throw new ContentPackageError(ContentErrorCode.EXPORT_FAILED_WRITING_MANIFEST, error);
    });
    // Rows without a path have no folder to measure and count as nothing.
    const sizes = await files.sizes(rows.flatMap(({ path }) => path || []));
    // Files of 3,000,000 bytes need 6,000,000; files of 100,000 bytes need the floor of 1,048,576.
    const needed = Math.max(LEAST_FREE_MEMORY, 2 * sizes.reduce((sum, size) => sum + size, 0));
    // 0: the device can't tell.
    if (free > 0 && free < needed) throw failure(new FileError('QUOTA', `The package needs ${needed} bytes.`));
  }
}

async function writeManifest(folder: string, items: ContentData[]): Promise<void> {
  const manifest = generateManifestForArchive(items, toLocalIso());
  try {
    await files.write(folder + FileName.MANIFEST, JSON.stringify(manifest));
  } catch (error) {
    throw failure(error, ContentErrorCode.EXPORT_FAILED_WRITING_MANIFEST);
  }
}

/**
 * Puts the pictures of one content into the package folder, and its payload if the device has it.
 * A payload that was unpacked on import is zipped again under the name its metadata gives, so that
 * the manifest still fits.
 */
async function addFiles(folder: string, { row, item }: Part): Promise<void> {
  const { path, content_state } = row;
  // A content without a folder is in the package through its manifest entry alone.
  if (!path) return;
  const { artifactUrl, contentDisposition, contentEncoding, appIcon, itemSetPreviewUrl } = item;
  await copyInto(folder, path, appIcon);
  await copyInto(folder, path, itemSetPreviewUrl);
  // A lesson known only by its outline still passes on its pictures, but there is no payload to
  // pack.
  const hasPayload = SdkContentUtil.isAvailableLocally(content_state) && !SdkContentUtil.isOnlineContent(item);
  // The name is joined to the package folder, and a ".." segment would lead out of it. Such an
  // item goes without its payload.
  if (!artifactUrl || !hasPayload || artifactUrl.split('/').includes('..')) return;
  if (SdkContentUtil.isInlineIdentity(contentDisposition, contentEncoding)) await copyInto(folder, path, artifactUrl);
  else await zip(path, { target: folder + artifactUrl }, [], [FileName.MANIFEST]);
}

/** A file that is missing here will be missing in the package. */
async function copyInto(folder: string, source: string, file: string | undefined): Promise<void> {
  // An https address is no file of this device; it stays in the metadata as it is.
  if (!file || file.startsWith('https:')) return;
  try {
    await qvutility.copyFile(source, folder, file);
  } catch (error) {
    // Lack of room would hit the following files too, so it ends the export. Other errors cost
    // just this one file.
    if (isOutOfRoom(error)) throw failure(error);
    console.error('Cannot Copy Asset', error);
  }
}

async function bundle(workspace: string, fileName: string): Promise<void> {
  try {
    // The archive is written beside the folder it packs, not into it, or it would become part of
    // its own input.
    await zip(`${workspace}package/`, { target: workspace + fileName });
  } catch (error) {
    throw failure(error, ContentErrorCode.EXPORT_FAILED_VKAR_BUNDLE);
  }
}

/** On a full phone each step fails for the same reason. */
function failure(cause: unknown, code = ContentErrorCode.EXPORT_FAILED_MEMORY_NOT_SUFFICIENT): ContentPackageError {
  // An error for lack of room overrides the code of the step, so the caller gets the same reason
  // wherever the room ran out.
  return new ContentPackageError(
    isOutOfRoom(cause) ? ContentErrorCode.EXPORT_FAILED_MEMORY_NOT_SUFFICIENT : code,
    cause,
  );
}
