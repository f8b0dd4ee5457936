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
}

/** Asks before a lesson or a collection is downloaded, and tells how much that is. */
@Injectable({ providedIn: 'root' })
export class DownloadQuestionService {
  private readonly texts = inject(TextService);
  private readonly popovers = inject(PopoverService);

  /** Settles when the question is shown. It closes with true when the user agrees. */
  show({ name, count, size, isUpdate = false }: DownloadOffer): Promise<Shown<boolean | undefined>> {
    const items = this.texts.translateMessage(count === 1 ? 'ONE_ITEM' : 'ITEMS', count);
    const inputs = { qvPopoverMainTitle: name, metaInfo: `${items} (${fileSizeText(size)})`, isUpdateAvail: isUpdate };
    return this.popovers.showPopover(ConfirmAlertComponent, inputs, { cssClass: 'qv-popover info' });
  }
}
