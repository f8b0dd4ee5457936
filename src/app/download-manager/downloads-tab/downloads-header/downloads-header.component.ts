/*
 * Draws the page heading with the used and the free space below it. Both figures come in as one
 * object, and until it arrives the labels stand without numbers.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';

/** In bytes. */
export interface DownloadsStorageInfo {
  usedSpace: number;
  /** Of the phone's own storage, wherever the contents are. */
  availableSpace: number;
}

/** The band above the downloads: what they take, and what is left. */
@Component({
  selector: 'app-downloads-header',
  imports: [FileSizePipe, TranslatePipe],
  template: `
    <h1 class="page-heading">{{ 'DOWNLOAD_BNAV' | translate }}</h1>
    <p class="page-info">
      <!-- Before it's measured, "0 KB" would tell of a full phone. -->
      <span>
        {{ 'SPACE_TAKEN' | translate: { '%s': appName() } }}:
        @if (storageInfo(); as info) {
          <b dir="ltr">{{ info.usedSpace | fileSize }}</b>
        }
      </span>
      <span>
        {{ 'AVAILABLE' | translate }}:
        @if (storageInfo(); as info) {
          <span dir="ltr">{{ info.availableSpace | fileSize }}</span>
        }
      </span>
    </p>
  `,
  styles: `
    :host {
      flex-direction: column;
      align-items: stretch;
      justify-content: center;
      padding: 8px 16px;
    }

    p {
      display: flex;
      flex-wrap: wrap;
      column-gap: 16px;
      justify-content: space-between;
    }
  `,
  host: { class: 'qv-view-all-items' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DownloadsHeaderComponent {
  /**
   * Pass a new object for new figures: changing the old one in place notifies nobody. The template
   * tests the object and not the numbers, so a used space of 0 is still shown once it is known.
   */
  readonly storageInfo = input<DownloadsStorageInfo>();
  readonly appName = input('');
}
