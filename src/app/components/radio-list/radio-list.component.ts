/*
 * Draws the options as native radio buttons and emits the value of the one that is tapped. It
 * stores no choice itself: the host passes the current value in and has to update it after the
 * event.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

let count = 0;

/** A few choices below each other, of which one holds. What stands inside it is their heading. */
@Component({
  selector: 'app-radio-list',
  imports: [TranslatePipe],
  template: `
    <fieldset>
      <legend><ng-content /></legend>
      @for (option of options(); track option.value) {
        <label>
          <input type="radio" [name]="name" [checked]="option.value === value()" (change)="chosen.emit(option.value)" />
          {{ option.label | translate }}
        </label>
      }
    </fieldset>
  `,
  styleUrl: './radio-list.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RadioListComponent<Value> {
  readonly options = input.required<readonly { value: Value; label: TextKey }[]>();
  readonly value = input.required<Value>();

  readonly chosen = output<Value>();

  /**
   * Browsers group radio buttons by name, so each list takes its own: radio-list-0, then
   * radio-list-1. With a shared name, a choice in one list could clear the other's.
   */
  protected readonly name = `radio-list-${count++}`;
}
