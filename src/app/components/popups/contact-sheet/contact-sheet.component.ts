/*
 * Lays out a heading, the parent's fields and two buttons. It only emits the taps: checking,
 * saving and closing are left to the parent, which also decides through canSubmit whether the
 * second button can be pressed.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { asDialog } from '../as-dialog';

/** What the popups about a user's numbers and addresses share: a title band above their fields, and two buttons below. */
@Component({
  selector: 'app-contact-sheet',
  imports: [TranslatePipe],
  template: `
    <h2>{{ heading() }}</h2>
    <div class="fields"><ng-content /></div>
    <div class="buttons">
      <button type="button" class="qv-btn qv-btn-md qv-btn-outline-primary" (click)="cancelled.emit()">
        {{ 'CANCEL' | translate }}
      </button>
      <button
        type="button"
        class="qv-btn qv-btn-md qv-btn-primary"
        [disabled]="!canSubmit()"
        (click)="submitted.emit()"
      >
        {{ 'BTN_SUBMIT' | translate }}
      </button>
    </div>
  `,
  styleUrl: './contact-sheet.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactSheetComponent {
  readonly heading = input.required<string>();
  readonly canSubmit = input(true);

  readonly cancelled = output();
  readonly submitted = output();

  constructor() {
    // Must run in the constructor, because asDialog injects the host element. It gets the signal
    // and not its value: a required input can't be read this early, and asDialog reads it after
    // the render.
    asDialog(this.heading);
  }
}
