import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';

/** Stands in the place of an empty list of downloads. */
@Component({
  selector: 'app-no-downloads',
  imports: [TranslatePipe],
  template: `
    <div class="page-notice">
      <img src="assets/imgs/no_downloads.png" alt="" />
      <h2>{{ 'NO_DOWNLOADS' | translate }}</h2>
      <p>{{ 'NO_DOWNLOADS_INFO' | translate }}</p>
    </div>
  `,
  styles: `
    .page-notice img {
      width: 160px;
      height: 160px;
      margin-block: 48px 8px;
    }

    p {
      color: #666;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NoDownloadsComponent {}
