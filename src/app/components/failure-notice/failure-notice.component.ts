import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

/** Stands in the place of what a page has failed to load. Other ways on go inside it. */
@Component({
  selector: 'app-failure-notice',
  imports: [TranslatePipe],
  template: `
    <div class="page-notice">
      <h2>{{ text() | translate }}</h2>
      <button type="button" class="qv-btn qv-btn-normal qv-btn-outline-info" (click)="tryAgain.emit()">
        {{ 'TRY_AGAIN' | translate }}
      </button>
      <ng-content />
    </div>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FailureNoticeComponent {
  readonly text = input<TextKey>('ERROR_FETCHING_DATA');
  readonly tryAgain = output();
}
