import { inject, Injectable } from '@angular/core';
import { saveToDownloads, share, type Shared } from '@platform/sharing';
import { TextService } from './text.service';
import { ToastService } from './toast.service';

/** Passes texts and files on, out of the app. Both operations reject on a failure: the caller has the words for it. */
@Injectable({ providedIn: 'root' })
export class SharingService {
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);

  /** Opens the share sheet. Resolves when it has closed, also by a cancel. */
  async share(shared: Shared): Promise<void> {
    const outcome = await share(shared, {
      title: this.texts.translateMessage('SHARE'),
      close: this.texts.translateMessage('CLOSE'),
      otherApps: this.texts.translateMessage('SHARE_WITH_APP'),
      copy: this.texts.translateMessage('COPY_TEXT'),
      save: this.texts.translateMessage('SAVE_FILE_ON_DEVICE'),
    });
    if (outcome === 'copied') this.toasts.showToast('TEXT_COPIED');
    if (outcome === 'saved') this.saySaved();
  }

  /** Puts a file of the device into the user's downloads, and says so. */
  async save(path: string): Promise<void> {
    await saveToDownloads(path);
    this.saySaved();
  }

  private saySaved(): void {
    this.toasts.showToast('FILE_SAVED', { cssClass: 'green-toast' });
  }
}
