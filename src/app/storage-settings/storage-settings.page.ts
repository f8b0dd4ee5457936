/*
 * Brings three sources together into the one place that is shown as selected: a move that is
 * running, a tap whose questions are still open, and the stored destination, in this order. A tap
 * goes through permission, the size of the contents and a confirmation, and only then is the move
 * handed to the transfer service. The page doesn't wait for the move: it watches the service's
 * destination signal and reads the stored place and the volumes again whenever that changes.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, untracked } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { StorageDestination, type StorageVolume } from '@sdk';
import { CONTENT_SERVICE, DEVICE_INFO, STORAGE_SERVICE } from '@src/config/sdk-tokens';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { ToastService } from '@src/services/toast.service';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import { usedSpace } from '../download-manager/used-space';
import { ContentTransferService } from './content-transfer.service';
import { StoragePermissionService } from './storage-permission.service';
import { TransferPopupsService } from './transfer-popups.service';

const PLACES = [
  { value: StorageDestination.INTERNAL_STORAGE, name: 'PHONE', picture: 'Phone.png', isRemovable: false },
  { value: StorageDestination.EXTERNAL_STORAGE, name: 'SD_CARD', picture: 'SD_card.png', isRemovable: true },
] as const;

/** Lets the user choose where downloads are kept: on the phone or on the SD card. A new choice moves them. */
@Component({
  selector: 'app-storage-settings',
  imports: [FileSizePipe, IonContent, TranslatePipe],
  templateUrl: './storage-settings.page.html',
  styleUrl: './storage-settings.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StorageSettingsPage {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly deviceInfo = inject(DEVICE_INFO);
  private readonly storage = inject(STORAGE_SERVICE);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly permission = inject(StoragePermissionService);
  private readonly popups = inject(TransferPopupsService);
  private readonly transfer = inject(ContentTransferService);

  private readonly isShown = whileShown(() => this.header.showHeaderWithBackButton());
  private readonly storageVolumes = signal<StorageVolume[]>([]);
  /**
   * Stays undefined until the first read answers. A later read that fails leaves the former value.
   */
  private readonly stored = signal<StorageDestination | undefined>(undefined);
  /** What the user has tapped, while the questions about it are open. */
  private readonly chosen = signal<StorageDestination | undefined>(undefined);

  /** However an attempt ends, this falls back to where the contents are. */
  protected readonly storageDestination = computed(() => this.transfer.destination() ?? this.chosen() ?? this.stored());
  /**
   * A place without a matching volume stays in the list with volume undefined, and attemptTransfer
   * does nothing for it.
   */
  protected readonly places = computed(() =>
    PLACES.map((place) => ({
      ...place,
      volume: this.storageVolumes().find(({ storageDestination }) => storageDestination === place.value),
    })),
  );

  constructor() {
    effect(() => {
      // A move changes both when it ends.
      this.transfer.destination();
      // The first run loads the page's data. Untracked, so that signals read inside the called
      // services don't become further triggers of this effect.
      untracked(() => this.fetchStorages());
    });
  }

  protected async attemptTransfer(volume?: StorageVolume): Promise<void> {
    // While a move runs, a tap on either place shows its progress and can't begin a second one.
    if (this.transfer.destination()) return this.transfer.showProgress();
    // An open question blocks further taps until the finally below clears chosen.
    if (!volume || this.chosen() || volume.storageDestination === this.stored()) return;
    this.chosen.set(volume.storageDestination);
    try {
      if (!(await this.permission.obtain())) return;
      const size = await usedSpace(this.contents, this.storage);
      // The user may have left the page while the permission and the size were awaited. Then the
      // question isn't put at all.
      if (this.isShown() && (await this.popups.showShouldTransferContentsPopup(volume.storageDestination, size))) {
        void this.transfer.moveTo(volume, size);
      }
    } catch (error) {
      console.error('The move was not begun', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    } finally {
      // Runs after a refused permission and a declined question too, so the selection falls back
      // and the next tap is accepted.
      this.chosen.set(undefined);
    }
  }

  /**
   * The two reads don't depend on each other: when one fails, it is logged and the other still
   * fills its signal.
   */
  private fetchStorages(): void {
    firstValueFrom(this.storage.getStorageDestination()).then((stored) => this.stored.set(stored), console.error);
    firstValueFrom(this.deviceInfo.getStorageVolumes()).then((all) => this.storageVolumes.set(all), console.error);
  }
}
