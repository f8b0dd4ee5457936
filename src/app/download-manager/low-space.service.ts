import { inject, Injectable } from '@angular/core';
import { StorageDestination } from '@sdk';
import { QvInsufficientStoragePopupComponent } from '@src/app/components/popups/qv-insufficient-storage-popup/qv-insufficient-storage-popup.component';
import { STORAGE_SERVICE } from '@src/config/sdk-tokens';
import { PopoverService } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import { firstValueFrom } from 'rxjs';

const LOW_SPACE = 200 * 1024 * 1024;

/** Knows when the storage that takes the downloads is running out. */
@Injectable({ providedIn: 'root' })
export class LowSpaceService {
  private readonly storage = inject(STORAGE_SERVICE);
  private readonly texts = inject(TextService);
  private readonly popovers = inject(PopoverService);

  /** The texts of the notice; nothing while there is room, or when the storage can't be asked. */
  async checkAvailableSpace(): Promise<{ qvPopoverHeading: string; qvPopoverMessage: string } | undefined> {
    const volume = await firstValueFrom(this.storage.getStorageDestinationVolumeInfo()).catch(console.error);
    if (!volume || volume.info.availableSize >= LOW_SPACE) return undefined;
    return this.textsFor(volume.storageDestination);
  }

  async fullStorageTexts() {
    return this.textsFor(await firstValueFrom(this.storage.getStorageDestination()));
  }

  /** Shows the notice whatever the storage says of its free space. Settles when the user has closed it. */
  async tellOfFullStorage(): Promise<void> {
    const texts = await this.fullStorageTexts();
    const look = { cssClass: 'qv-popover no-network' };
    const { closed } = await this.popovers.openUnasked(() =>
      this.popovers.showPopover(QvInsufficientStoragePopupComponent, texts, look),
    );
    await closed;
  }

  private textsFor(destination: StorageDestination) {
    const isOnPhone = destination === StorageDestination.INTERNAL_STORAGE;
    const otherStorage = this.texts.translateMessage(isOnPhone ? 'SD_CARD' : 'INTERNAL_MEMORY');
    return {
      qvPopoverHeading: this.texts.translateMessage('INSUFFICIENT_STORAGE'),
      qvPopoverMessage: this.texts.translateMessage('MOVE_FILES_TO_OTHER_DESTINATION', otherStorage),
    };
  }
}
