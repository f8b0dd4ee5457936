import { inject, Injectable } from '@angular/core';
import { saveToDownloads, share, type Shared } from '@platform/sharing';
import { CommonUtilService } from './common-util.service';

/** Passes texts and files on, out of the app. Both operations reject on a failure: the caller has the words for it. */
@Injectable({ providedIn: 'root' })
export class SharingService {
  private readonly commonUtil = inject(CommonUtilService);

  /** Opens the share sheet. Resolves when it has closed, also by a cancel. */
  async share(shared: Shared): Promise<void> {
    const outcome = await share(shared, {
      title: this.commonUtil.translateMessage('SHARE'),
      close: this.commonUtil.translateMessage('CLOSE'),
      otherApps: this.commonUtil.translateMessage('SHARE_WITH_APP'),
      copy: this.commonUtil.translateMessage('COPY_TEXT'),
      save: this.commonUtil.translateMessage('SAVE_FILE_ON_DEVICE'),
    });
    if (outcome === 'copied') this.commonUtil.showToast('TEXT_COPIED');
    if (outcome === 'saved') this.saySaved();
  }

  /** Puts a file of the device into the user's downloads, and says so. */
  async save(path: string): Promise<void> {
    await saveToDownloads(path);
    this.saySaved();
  }

  private saySaved(): void {
    this.commonUtil.showToast('FILE_SAVED', false, 'green-toast');
  }
}
