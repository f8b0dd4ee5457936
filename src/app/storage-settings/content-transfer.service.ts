import { computed, inject, Injectable, signal } from '@angular/core';
import {
  EventNamespace,
  StorageDestination,
  type StorageVolume,
  TransferCancelledError,
  TransferDuplicateError,
  TransferLowMemoryError,
} from '@sdk';
import { CONTENT_SERVICE, DEVICE_INFO, EVENTS_BUS_SERVICE, STORAGE_SERVICE } from '@src/config/sdk-tokens';
import { ToastService } from '@src/services/toast.service';
import { filter, firstValueFrom, map, startWith, timer } from 'rxjs';
import { usedSpace } from '../download-manager/used-space';
import { type TransferPopup, TransferPopupsService } from './transfer-popups.service';

/** A move that finds no room ends at once: its popup stays for this long, or it would only flicker. */
const LOW_MEMORY_PAUSE = 1000;

interface Transfer {
  destination: StorageDestination;
  size: number;
  /** Its progress, or the notice of its cancel. Absent when the user has closed that and no longer watches. */
  popup?: Promise<TransferPopup>;
  isCancelled?: boolean;
}

/** Follows a move between the storages from its request to its end. It outlives the page, as the move does. */
@Injectable({ providedIn: 'root' })
export class ContentTransferService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly deviceInfo = inject(DEVICE_INFO);
  private readonly eventsBus = inject(EVENTS_BUS_SERVICE);
  private readonly storage = inject(STORAGE_SERVICE);
  private readonly toasts = inject(ToastService);
  private readonly popups = inject(TransferPopupsService);

  private readonly transfer = signal<Transfer | undefined>(undefined);
  /** Where the contents are going at present. */
  readonly destination = computed(() => this.transfer()?.destination);

  /** Moves all contents, which take `size` bytes, and tells the user how it ends. Never rejects. */
  async moveTo({ storageDestination: destination, info }: StorageVolume, size: number): Promise<void> {
    const transfer: Transfer = { destination, size };
    this.transfer.set(transfer);
    this.showProgress();
    const failure = await this.run(transfer, info.contentStoragePath).catch((error: Error) => error);
    this.transfer.set(undefined);

    if (failure instanceof TransferLowMemoryError) {
      this.toasts.showToast('ERROR_LOW_MEMORY');
      await firstValueFrom(timer(LOW_MEMORY_PAUSE));
    } else if (failure && !(failure instanceof TransferCancelledError)) {
      this.toasts.showToast(failure instanceof TransferDuplicateError ? 'CONTENT_ALREADY_EXISTS' : 'TRANSFER_FAILED');
    }
    const popup = await transfer.popup;
    await popup?.dismiss();
    if (popup && !failure) await this.showSuccess(destination).catch(console.error);
  }

  /** Shows the running move, also again after the user has closed its popup. */
  showProgress(): void {
    const transfer = this.transfer();
    if (!transfer || transfer.popup) return;
    const progress = this.eventsBus.events(EventNamespace.STORAGE).pipe(
      startWith(undefined),
      map(() => this.storage.getRunningTransfer()),
      // Its last figures stand while the popup fades.
      filter(Boolean),
      map((running) => running.progress),
      startWith(undefined),
    );
    const cancel = () => {
      transfer.isCancelled = true;
      this.storage.cancelTransfer().subscribe({ error: console.error });
    };
    transfer.popup = transfer.isCancelled
      ? this.popups.showCancellingTransferPopup()
      : this.popups.showTransferringContentsPopup(transfer.destination, transfer.size, progress, cancel);
    void transfer.popup.then(async ({ closed }) => {
      const isCancel = (await closed)?.canDelete;
      if (this.transfer() !== transfer) return;
      transfer.popup = undefined;
      if (isCancel) this.showProgress();
    });
  }

  private async run(transfer: Transfer, destinationFolder: string): Promise<void> {
    try {
      await firstValueFrom(
        this.storage.transferContents({ contentIds: [], destinationFolder, deleteDestination: false }),
      );
    } catch (error) {
      if (!(error instanceof TransferDuplicateError) || !(await transfer.popup)) throw error;
      if (transfer.isCancelled || !(await this.popups.showDuplicateContentPopup())) throw new TransferCancelledError();
      await firstValueFrom(this.storage.retryCurrentTransfer());
    }
  }

  private async showSuccess(destination: StorageDestination): Promise<void> {
    const volumes = await firstValueFrom(this.deviceInfo.getStorageVolumes());
    const card = volumes.find(({ storageDestination }) => storageDestination === StorageDestination.EXTERNAL_STORAGE);
    const size = await usedSpace(this.contents, this.storage);
    void this.popups.showSuccessTransferPopup(destination, size, card?.info.availableSize ?? 0);
  }
}
