import { inject, Injectable } from '@angular/core';
import { ConfirmAlertComponent } from '@src/app/components/popups/confirm-alert/confirm-alert.component';
import { fileSizeText } from '@src/util/file-size';
import { PopoverService, type Shown } from '../popover.service';
import { TextService } from '../text.service';

export interface DownloadOffer {
  name: string;
  count: number;
  /** In bytes. */
  size?: number | string;
  isUpdate?: boolean;
  /** It plays only with a connection. */
  isOnlineOnly?: boolean;
}

/** Asks before a lesson or a collection is downloaded, and tells how much that is. */
@Injectable({ providedIn: 'root' })
export class DownloadQuestionService {
  private readonly texts = inject(TextService);
  private readonly popovers = inject(PopoverService);

  /** Settles when the question is shown. It closes with true when the user agrees. */
  show({
    name,
    count,
    size,
    isUpdate = false,
    isOnlineOnly = false,
  }: DownloadOffer): Promise<Shown<boolean | undefined>> {
    const items = this.texts.translateMessage(count === 1 ? 'ONE_ITEM' : 'ITEMS', count);
    const metaInfo = `${items} (${fileSizeText(size)})`;
    const inputs = { qvPopoverMainTitle: name, metaInfo, isUpdateAvail: isUpdate, isOnlineOnly };
    return this.popovers.showPopover(ConfirmAlertComponent, inputs, { cssClass: 'qv-popover info' });
  }
}
