/*
 * Frames whatever content the parent projects into it, under a head with the question's label and
 * a cross. The cross and the back button call dismiss on the same overlay handle, without an
 * argument, so both ways of closing are alike.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { CloseIconComponent } from '@src/app/components/popups/close-icon.component';
import { ownPopover } from '@src/app/components/popups/own-popover';

/** The frame of a popup about one question. Its cross and the back button close it. */
@Component({
  selector: 'app-question-sheet',
  imports: [CloseIconComponent],
  template: `
    <div class="head">
      <h2>{{ index() }}</h2>
      <app-close-icon (closed)="overlay.dismiss()" />
    </div>
    <ng-content />
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      flex-direction: column;
      min-height: 0;
    }

    .head {
      display: flex;
      align-items: center;
      justify-content: space-between;
      padding-block: 4px;
      padding-inline: 16px 4px;
      border-bottom: 1px solid var(--hairline);
    }

    h2 {
      color: var(--brand);
      font-size: var(--size-16);
      font-weight: 700;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QuestionSheetComponent {
  /**
   * Set as a field, so that it exists when the constructor body registers the back handler on it.
   */
  protected readonly overlay = ownPopover();

  /** The question's label. */
  readonly index = input.required<string>();

  constructor() {
    this.overlay.onBack(() => this.overlay.dismiss());
  }
}
