/*
 * Knows on which volume the contents are kept, phone or card, and moves them to the other one. The
 * start finishes what the last session left, loads volumes and destination into fields, then scans
 * the folders. Path lookup, scan and transfer work from those fields, so preInit has to run first.
 * A transfer leaves the copying to the handler, reloads the fields and reports through the
 * observable and, for outcomes that have one, an event on the bus.
 */
import {
  catchError,
  defer,
  EMPTY,
  firstValueFrom,
  ignoreElements,
  map,
  merge,
  type Observable,
  of,
  switchMap,
} from 'rxjs';
import type { ContentChanges } from '../content-upkeep/content-changes';
import type { DeviceInfo, StorageVolume } from '../device/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { StorageKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { toFileUrl } from '../util/paths';
import type { ContentFolderScan } from './content-folder-scan';
import type { ContentTransferHandler } from './content-transfer-handler';
import { noteLastPhone, readLastPhone } from './last-phone';
import {
  type RunningTransfer,
  StorageDestination,
  StorageEventType,
  type StorageService,
  TransferCancelledError,
  type TransferContentsRequest,
  TransferDuplicateError,
  TransferInProgressError,
  TransferLowMemoryError,
  type TransferProgress,
} from './types';

const { INTERNAL_STORAGE, EXTERNAL_STORAGE } = StorageDestination;

export class StorageServiceImpl implements StorageService {
  /**
   * Snapshot taken by preInit, not a live view: a card put in or pulled out later shows here after
   * the next preInit.
   */
  private availableStorageVolumes: StorageVolume[] = [];
  private currentStorageDestination = INTERNAL_STORAGE;
  /**
   * Kept after success and failure alike, so that a retry can repeat it.
   */
  private lastTransferContentsRequest?: TransferContentsRequest;
  private running?: RunningTransfer;
  private cancellation?: AbortController;

  constructor(
    private readonly preferences: SharedPreferences,
    private readonly deviceInfo: DeviceInfo,
    private readonly eventsBus: EventsBusService,
    private readonly changes: ContentChanges,
    private readonly scan: ContentFolderScan,
    private readonly handler: Pick<ContentTransferHandler, 'transfer'>,
  ) {}

  async preInit(): Promise<void> {
    [this.availableStorageVolumes, this.currentStorageDestination] = await Promise.all([
      firstValueFrom(this.deviceInfo.getStorageVolumes()),
      firstValueFrom(this.getStorageDestination()),
    ]);
  }

  onInit(): Observable<undefined> {
    // A failed scan is logged and dropped, so it can't fail the start. Since `scanned` emits
    // nothing itself, subscribers get a single undefined, which comes before the scan is through;
    // completion comes after it.
    const scanned = this.scanStorage().pipe(
      ignoreElements(),
      catchError((error) => {
        console.error('The storage could not be scanned', error);
        return EMPTY;
      }),
    );
    return defer(async () => {
      // A transfer that the last session left unfinished may still change the destination.
      await this.changes.finishLastSession();
      await this.preInit();
    }).pipe(switchMap(() => merge(scanned, of(undefined))));
  }

  getStorageDestinationDirectoryPath(): string | undefined {
    return volumeOf(this.availableStorageVolumes, this.currentStorageDestination)?.info.contentStoragePath;
  }

  getStorageDestination(): Observable<StorageDestination> {
    return this.preferences
      .getString(StorageKeys.KEY_STORAGE_DESTINATION)
      .pipe(map((stored) => (stored === EXTERNAL_STORAGE ? EXTERNAL_STORAGE : INTERNAL_STORAGE)));
  }

  getStorageDestinationVolumeInfo(): Observable<StorageVolume | undefined> {
    return defer(async () =>
      volumeOf(
        await firstValueFrom(this.deviceInfo.getStorageVolumes()),
        await firstValueFrom(this.getStorageDestination()),
      ),
    );
  }

  scanStorage(): Observable<boolean> {
    return defer(async () => {
      const path = this.getStorageDestinationDirectoryPath();
      // No path means that no volume fits the destination, as when the contents are on a card that
      // is out. The phone becomes the destination again.
      if (!path) await this.resetStorageDestination();
      const volumes = this.availableStorageVolumes.map(({ info }) => info.contentStoragePath);
      const lent = await this.findLentCard();
      const others = volumes.filter((volume) => volume !== lent);
      // Whatever the other phone has changed there is found as on a card that was out for a start.
      if (lent) await this.scan.execute(others, path);
      await this.scan.execute(volumes, path);
      // Comes last: if a scan throws, the card keeps the other phone's mark and the next scan
      // still treats it as lent.
      await this.noteCard();
      return true;
    });
  }

  async resetStorageDestination(): Promise<void> {
    this.currentStorageDestination = INTERNAL_STORAGE;
    await firstValueFrom(this.preferences.putString(StorageKeys.KEY_STORAGE_DESTINATION, INTERNAL_STORAGE));
  }

  /**
   * Nothing happens before subscription, and each subscription starts a transfer of its own. A
   * request refused because one is running isn't remembered, so it can't displace the one that a
   * retry would repeat.
   */
  transferContents(request: TransferContentsRequest): Observable<undefined> {
    return defer(async () => {
      if (this.running) throw new TransferInProgressError();
      this.lastTransferContentsRequest = request;
      try {
        await this.transfer(request);
      } catch (error) {
        console.error('Error', error);
        const type = eventOf(error);
        if (type) this.emit(type);
        throw error;
      }
      // By now transfer() has reloaded the fields, so a listener that asks for the directory gets
      // the new one.
      this.emit(StorageEventType.TRANSFER_COMPLETED);
      return undefined;
    });
  }

  /**
   * Merging is switched on, so a transfer refused over duplicates can go on under the action that
   * its request carries. Without an earlier request it just emits undefined.
   */
  retryCurrentTransfer(): Observable<undefined> {
    return defer(() => {
      const request = this.lastTransferContentsRequest;
      return request ? this.transferContents({ ...request, shouldMergeInDestination: true }) : of(undefined);
    });
  }

  /**
   * Raises the abort signal without waiting for the handler; how the transfer ends is learned from
   * transferContents. Before the first transfer there is no controller and nothing happens.
   */
  cancelTransfer(): Observable<undefined> {
    return defer(() => of(void this.cancellation?.abort()));
  }

  getRunningTransfer(): RunningTransfer | undefined {
    return this.running;
  }

  getToTransferContents(): Observable<never[]> {
    return of([]);
  }

  getTransferringContent(): Observable<undefined> {
    return of(undefined);
  }

  private async transfer(request: TransferContentsRequest): Promise<void> {
    const sourceFolder = this.getStorageDestinationDirectoryPath();
    // A URL ending in /sdcard/content/ is cut to /sdcard/, so that it can be compared with the
    // source folder; the lookbehind leaves a folder such as /mycontent/ alone.
    const destinationFolder = toFileUrl(request.destinationFolder).replace(/(?<=\/)content\/$/, '');
    if (destinationFolder === sourceFolder) throw new Error('The contents are on this storage already');
    const storageDestination =
      this.currentStorageDestination === EXTERNAL_STORAGE ? INTERNAL_STORAGE : EXTERNAL_STORAGE;
    const { signal } = (this.cancellation = new AbortController());
    const onProgress = (progress: TransferProgress['progress']) => {
      // Set before the event goes out, so a listener that calls getRunningTransfer sees the same
      // progress.
      this.running = { storageDestination, progress };
      this.emit(StorageEventType.TRANSFER_PROGRESS, { progress });
    };
    // No await lies between the check in transferContents and here, so two calls can't both get
    // past it. An await added in between would break that.
    this.running = { storageDestination };
    try {
      await this.handler.transfer({
        ...request,
        sourceFolder,
        destinationFolder,
        storageDestination,
        signal,
        onProgress,
      });
      // The card may have been put in after the start.
      await this.preInit();
      await this.noteCard();
    } finally {
      // Cleared after a failure as well, or later transfers would all be refused.
      this.running = undefined;
    }
  }

  private get card(): string | undefined {
    return volumeOf(this.availableStorageVolumes, EXTERNAL_STORAGE)?.info.contentStoragePath;
  }

  /** Answers the card if another phone has used it since this one did. */
  private async findLentCard(): Promise<string | undefined> {
    const lastPhone = this.card && (await readLastPhone(this.card));
    return lastPhone && lastPhone !== this.deviceInfo.getDeviceID() ? this.card : undefined;
  }

  private async noteCard(): Promise<void> {
    if (this.card) await noteLastPhone(this.card, this.deviceInfo.getDeviceID());
  }

  private emit(type: StorageEventType, payload?: TransferProgress): void {
    this.eventsBus.emit({ namespace: EventNamespace.STORAGE, event: { type, payload } });
  }
}

const volumeOf = (volumes: StorageVolume[], destination: StorageDestination) =>
  volumes.find(({ storageDestination }) => storageDestination === destination);

function eventOf(error: unknown): StorageEventType | undefined {
  if (error instanceof TransferLowMemoryError) return StorageEventType.TRANSFER_FAILED_LOW_MEMORY;
  if (error instanceof TransferDuplicateError) return StorageEventType.TRANSFER_FAILED_DUPLICATE_CONTENT;
  return error instanceof TransferCancelledError ? StorageEventType.TRANSFER_REVERT_COMPLETED : undefined;
}
