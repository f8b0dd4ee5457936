/*
 * Shows a picture, a translated heading and a second line, and below them whatever the parent puts
 * inside. It keeps no state and emits nothing.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

/** Stands in the place of an empty list of users or groups. */
@Component({
  selector: 'app-nobody-notice',
  imports: [TranslatePipe],
  template: `
    <div class="page-notice">
      <img src="assets/imgs/ic_businessman.png" alt="" />
      <h2>{{ heading() | translate }}</h2>
      <p>{{ text() | translate }}</p>
      <ng-content />
    </div>
  `,
  styles: `
    .page-notice img {
      width: 140px;
      height: 140px;
      margin-block: 24px 8px;
    }

    p {
      color: #666;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NobodyNoticeComponent {
  readonly heading = input.required<TextKey>();
  /**
   * May be left out: the paragraph is still rendered then, and the translate pipe is given
   * undefined.
   */
  readonly text = input<TextKey>();
}
