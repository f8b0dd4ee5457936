/*
 * Imports a package file and answers with the status of its items. One context object passes
 * through all steps, which read it and fill it in: manifest check, unpacking, planning of the
 * pictures, and the change that puts the contents in place. Everything up to that change happens
 * in a workspace folder, which is removed at the end in any case. An error in these steps does not
 * reach the caller as a rejection but becomes a NOT_FOUND response. Listeners learn of the end
 * through events, which are held back if an item failed.
 */
import { files, isOutOfRoom } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import type { ContentChanges } from '../content-upkeep/content-changes';
import type { SizeOnDeviceUpdateTask } from '../content-upkeep/size-on-device';
import type { Workspaces } from '../content-upkeep/workspaces';
import { SdkContentUtil } from '../content/content-util';
import type { ContentImporter } from '../content/collaborators';
import {
  ContentEventType,
  type ContentImportedEvent,
  type ContentImportResponse,
  ContentImportStatus,
  type VkarImportRequest,
} from '../content/types';
import type { DeviceInfo } from '../device/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { StorageDestination, type StorageService } from '../storage/types';
import { toFileUrl } from '../util/paths';
import { ChildManifestWriterTask } from './child-manifest-writer-task';
import { type ImportContentContext, startContext } from './import-context';
import { planImport } from './import-plan';
import type { OutlinePictures } from './outline-pictures';
import type { PackageTelemetry } from './package-telemetry';
import type { PayloadExtractionTask } from './payload-extraction-task';
import type { VkarManifestCheckTask } from './vkar-manifest-check-task';

/** Takes packages in: everything is prepared beside the contents of the device, and then put in place in one change. */
export class ContentImporterImpl implements ContentImporter {
  constructor(
    private readonly deviceInfo: DeviceInfo,
    private readonly eventsBus: EventsBusService,
    private readonly changes: ContentChanges,
    private readonly sizes: SizeOnDeviceUpdateTask,
    private readonly workspaces: Workspaces,
    private readonly telemetry: PackageTelemetry,
    private readonly manifestCheck: VkarManifestCheckTask,
    private readonly payloadExtraction: PayloadExtractionTask,
    private readonly pictures: OutlinePictures,
    private readonly storage: Pick<StorageService, 'getStorageDestinationVolumeInfo'>,
  ) {}

  async importVkar(request: VkarImportRequest, downloadId?: string): Promise<ContentImportResponse[]> {
    const destinationFolder = await this.findDestination(request);
    // The workspace is opened in the destination folder, so the new contents are prepared where
    // they are meant to go.
    const context = startContext({ ...request, destinationFolder }, this.workspaces.open(destinationFolder));
    try {
      await this.run(context, downloadId);
      return context.contentImportResponseList;
    } catch (error) {
      console.error('A package was not imported', error);
      // Only lack of room has an event of its own; other failures show in the log and in the
      // response.
      if (isOutOfRoom(error)) this.emit(ContentEventType.IMPORT_OUT_OF_SPACE, context);
      // Responses collected before the error are dropped, since they may speak of items that were
      // never put in place.
      return [{ identifier: '', status: ContentImportStatus.NOT_FOUND }];
    } finally {
      await this.workspaces.remove(context.tmpLocation);
    }
  }

  async finishOutlines(): Promise<void> {
    const volumes = await firstValueFrom(this.deviceInfo.getStorageVolumes());
    await this.pictures.finish(volumes.map(({ info }) => info.contentStoragePath));
  }

  private async run(context: ImportContentContext, downloadId?: string): Promise<void> {
    // A source file that can't be resolved ends the import here, before telemetry has recorded a
    // start.
    await files.resolve(context.sourceFilePath);
    await this.telemetry.recordImport('ContentImport-Initiated', context);
    // Looks for the receipt that putInPlace stores along with the contents. A download that is
    // handed over a second time is recognised by it.
    const isTakenIn = await this.changes.isDone('download', downloadId);
    await this.manifestCheck.execute(context);
    // Has to follow the manifest check, so that what the check has put on the list is dropped.
    // With an empty list putInPlace is skipped, yet the success events still go out, unless a
    // response says that an item failed.
    if (isTakenIn) context.items = [];
    const manifests = new ChildManifestWriterTask(context, this.deviceInfo.getDeviceID());
    await this.payloadExtraction.execute(context, manifests);
    // Planned before the change and carried out after it, so the pictures don't hold up the
    // contents themselves.
    const takePictures = await this.pictures.plan(context);
    if (context.items.length) await this.putInPlace(context, manifests, downloadId);
    await takePictures();
    // A failed item doesn't throw. The change above has been made by now, and the caller finds the
    // failure in the list of responses.
    const hasFailed = context.contentImportResponseList.some(
      ({ status }) => status === ContentImportStatus.IMPORT_FAILED,
    );
    // Who hears of an end takes it for a success.
    if (hasFailed) return;

    // IMPORT_COMPLETED comes last, so whoever waits for it finds the telemetry already recorded.
    this.emit(ContentEventType.CONTENT_EXTRACT_COMPLETED, context);
    await this.telemetry.recordReceived(context);
    await this.telemetry.recordImport('ContentImport-Success', context);
    this.emit(ContentEventType.IMPORT_COMPLETED, context);
  }

  private async putInPlace(
    context: ImportContentContext,
    manifests: ChildManifestWriterTask,
    downloadId?: string,
  ): Promise<void> {
    const deviceId = this.deviceInfo.getDeviceID();
    // The plan is made inside the change, from rows read there. Returning undefined means that
    // there is nothing to change.
    await this.changes.make(async () => {
      // Whatever has come or gone while the package was unpacked, the import comes after it.
      const rows = await this.manifestCheck.compare(context);
      await this.payloadExtraction.complete(context, rows, manifests);
      // The comparison with the current rows may have left nothing to take in, for example because
      // the same contents arrived another way.
      if (!context.items.length) return undefined;
      // As a part of a book that has gone meanwhile, no list would show it, and nobody could delete it.
      if (!rows.get(context.rootIdentifier!)?.ref_count) context.isChildContent = false;
      // Asked again, because the storage in use may have changed during the unpacking. planImport
      // builds the paths in the rows from this folder, while the prepared files still lie in
      // tmpLocation.
      context.destinationFolder = await this.findDestination(context);
      // The receipt goes with the rows in one change, so a download counts as done only together
      // with its contents.
      return { ...planImport(context, rows, deviceId), receipts: downloadId ? { download: downloadId } : {} };
    });
    // Not awaited: the import ends without waiting for the sizes to be measured.
    this.sizes.start();
  }

  /**
   * Contents may have moved since the package was ordered, or while it was unpacked. Without their card the phone takes it, as
   * it would after the next start.
   */
  private async findDestination({ destinationFolder }: VkarImportRequest): Promise<string> {
    // A failure here is no reason to stop; the volumes of the device are asked next.
    const inUse = await firstValueFrom(this.storage.getStorageDestinationVolumeInfo()).catch(() => undefined);
    const volumes = inUse ? [] : await firstValueFrom(this.deviceInfo.getStorageVolumes()).catch(() => []);
    const phone = volumes.find(({ storageDestination }) => storageDestination === StorageDestination.INTERNAL_STORAGE);
    // The order is the volume in use, then the internal storage, then the folder of the request.
    // The last one serves only if neither of the others is known.
    return toFileUrl((inUse ?? phone)?.info.contentStoragePath ?? destinationFolder);
  }

  private emit(type: ContentEventType, context: ImportContentContext): void {
    const { rootIdentifier, items, sourceFilePath, damaged, isOutdated, extracted } = context;
    // Before the root is known, the first item that isn't a unit stands for the package. Zero
    // damaged items become undefined rather than 0, and isOutdated is left undefined as soon as
    // anything was extracted, since the package then did bring something.
    const payload: ContentImportedEvent['payload'] = {
      contentId: rootIdentifier ?? items.find((item) => !SdkContentUtil.isUnit(item))?.identifier,
      sourceFilePath,
      damaged: damaged.size || undefined,
      isOutdated: (isOutdated && !extracted.size) || undefined,
    };
    this.eventsBus.emit({ namespace: EventNamespace.CONTENT, event: { type, payload } });
  }
}
