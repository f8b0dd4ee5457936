/*
 * Looks a newly typed phone number or e-mail address up among the platform's profiles before a
 * password goes out to it. Submitting runs `validate`, which builds one request and hands it to
 * `generateOTP`; that asks `isFree` first and sends only when nobody has the value. A value that
 * is taken, or a lookup that fails, leaves the popup open with a message. Once sending has been
 * tried the popup closes either way, and `isEdited` tells the opener which it was.
 */
import { TitleCasePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import type { OtpRequest } from '@sdk';
import { refusalOf } from '@sdk/api/refusal-of';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { LoaderService } from '@src/services/loader.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { firstValueFrom } from 'rxjs';
import { ContactFieldComponent } from '../contact-sheet/contact-field.component';
import { ContactInput, type ContactType, PHONE_NUMBER } from '../contact-sheet/contact-input';
import { ContactSheetComponent } from '../contact-sheet/contact-sheet.component';
import { sendOtp } from '../contact-sheet/send-otp';
import { ownPopover } from '../own-popover';

/**
 * The part after the last dot must be at least two lower-case letters: an ending of `.in` fits,
 * `.c` and `.IN` don't.
 */
const EMAIL_ADDRESS = /^[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[a-z]{2,}$/;

/** Asks for a new mobile number or e-mail address, and closes with it once a one-time password is on its way there. */
@Component({
  selector: 'app-edit-contact-details-popup',
  imports: [ContactFieldComponent, ContactSheetComponent, TitleCasePipe],
  template: `
    <app-contact-sheet
      [heading]="title() | titlecase"
      [canSubmit]="contact().isValid()"
      (cancelled)="overlay.dismiss({ isEdited: false })"
      (submitted)="validate()"
    >
      @if (description()) {
        <p class="font-weight-bold">{{ description() }}</p>
      }
      <app-contact-field [contact]="contact()" />
    </app-contact-sheet>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EditContactDetailsPopupComponent {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  readonly overlay = ownPopover<{ isEdited: true; value: string } | { isEdited: false }>();

  readonly userId = input('');
  readonly title = input('');
  readonly description = input('');
  readonly type = input<ContactType>('phone');

  /**
   * A change of `type` makes a new input object, so the value and the refusal held by the old one
   * are gone with it.
   */
  protected readonly contact = computed(
    () => new ContactInput(this.type(), this.type() === 'email' ? EMAIL_ADDRESS : PHONE_NUMBER),
  );

  constructor() {
    // Closes without a result, unlike the sheet's cancel event, which answers `{ isEdited: false
    // }`: an opener has to expect undefined too.
    this.overlay.onBack(() => this.overlay.dismiss());
  }

  protected readonly validate = oneAtATime(async () => {
    if (this.network.refusesOffline('INTERNET_CONNECTIVITY_NEEDED')) return;
    const request = { key: this.contact().value(), type: this.type() };
    // Closing the popup ends the wait and with it the loader, but not the lookup, which runs on.
    // That is why the methods below ask `isClosed` again.
    await this.loaders.withLoader(this.overlay.whileOpen(this.generateOTP(request)));
  });

  private async generateOTP(request: OtpRequest): Promise<void> {
    const isFree = await this.isFree(request);
    // No password may go out for a popup that the user left during the lookup.
    if (!isFree || this.overlay.isClosed()) return;
    const isSent = await sendOtp(this.profiles, this.toasts, request);
    await this.overlay.dismiss(isSent ? { isEdited: true, value: request.key } : { isEdited: false });
  }

  /** The platform says that nobody has the value by a refusal. Whatever else it says, the user is told. */
  private async isFree(request: OtpRequest): Promise<boolean> {
    // Taken before the wait, so that a refusal lands on the input that was looked up even if
    // `type` has changed since.
    const contact = this.contact();
    try {
      const { response: owner } = await firstValueFrom(this.profiles.isProfileAlreadyInUse(request));
      if (!owner) this.showFailure();
      else if (owner.id === this.userId()) contact.refuseAsOwn();
      else contact.refusal.set(request.type === 'phone' ? 'ERROR_PHONE_EXISTS' : 'ERROR_EMAIL_EXISTS');
    } catch (error) {
      if (refusalOf(error) === 'USER_NOT_FOUND') return true;
      if (refusalOf(error) === 'USER_ACCOUNT_BLOCKED') contact.refusal.set('ERROR_USER_ACCOUNT_BLOCKED');
      else this.showFailure();
    }
    // Every outcome but `USER_NOT_FOUND` ends here, also a reply that names no owner: silence
    // about the owner doesn't count as free.
    return false;
  }

  /**
   * Says nothing after closing, when a late error would appear over whatever the user has gone on
   * to.
   */
  private showFailure(): void {
    if (!this.overlay.isClosed()) this.toasts.showToast('SOMETHING_WENT_WRONG');
  }
}
