/*
 * Draws a row of equally wide buttons, one for each option, and marks the one whose value is
 * current. A tap writes the new value straight into the component's model, which passes it on to
 * the host.
 */
import { ChangeDetectionStrategy, Component, input, model } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

export interface Segment<Value extends string> {
  /**
   * Also identifies the button when the list is redrawn, so the values within one switch must
   * differ.
   */
  value: Value;
  label: TextKey;
}

/** A switch between the parts of a page. `valueChange` tells of a tap on another part. */
@Component({
  selector: 'app-segments',
  imports: [TranslatePipe],
  template: `
    @for (option of options(); track option.value) {
      <button type="button" [attr.aria-pressed]="option.value === value()" (click)="value.set(option.value)">
        {{ option.label | translate }}
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
    }

    button {
      flex: 1;
      min-height: 48px;
      border-block-end: 2px solid transparent;
      border-radius: 0;
      outline-offset: -2px;
      color: #666;
      font-weight: 700;
      text-transform: var(--segment-case, uppercase);

      &[aria-pressed='true'] {
        border-color: currentcolor;
        color: var(--brand);
      }
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SegmentsComponent<Value extends string> {
  readonly options = input.required<readonly Segment<Value>[]>();
  /**
   * A model, so a host can bind it both ways. The pressed button changes at once, without waiting
   * for the host to hand the value back.
   */
  readonly value = model.required<Value>();
}
