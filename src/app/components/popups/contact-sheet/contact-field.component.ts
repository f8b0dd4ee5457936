/*
 * Shows the value and error of a ContactInput and sends each change of the text through its edit
 * method. The answer is written straight back into the element: when an eleventh digit is turned
 * down, the signal keeps its value, so the binding alone wouldn't remove that digit. Enter hides
 * the keyboard and submits nothing.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { hideKeyboard } from '@platform/keyboard';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { ContactInput } from './contact-input';

/** The field for a mobile number or an e-mail address, with its error line. */
@Component({
  selector: 'app-contact-field',
  imports: [TranslatePipe],
  template: `
    @let isPhone = contact().type === 'phone';
    @let hint = (isPhone ? 'ENTER_PHONE_POPUP_TITLE' : 'EMAIL_PLACEHOLDER') | translate;
    <div class="box" dir="ltr">
      @if (isPhone) {
        <span>+91 -</span>
      }
      <input
        #field
        [type]="isPhone ? 'tel' : 'email'"
        [autocomplete]="isPhone ? 'tel-national' : 'email'"
        [attr.aria-label]="hint"
        [attr.aria-invalid]="!!contact().error()"
        [placeholder]="hint"
        [value]="contact().value()"
        (input)="field.value = contact().edit(field.value)"
        (keydown.enter)="hideKeyboard()"
      />
    </div>
    <p class="fault" role="alert">{{ contact().error() | translate }}</p>
  `,
  styleUrl: './field.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactFieldComponent {
  readonly contact = input.required<ContactInput>();

  /**
   * A template reaches only the members of its class, so the imported function is made one.
   */
  protected readonly hideKeyboard = hideKeyboard;
}
