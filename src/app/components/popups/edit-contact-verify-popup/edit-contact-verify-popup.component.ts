/*
 * Has the platform check a typed one-time password, and can have a new one sent. An accepted
 * password closes the popup with the key it was checked for. `showFailure` sorts errors three
 * ways: a general message, another try with the attempts that are left, or `giveUp`, which closes.
 * What `verify` hears after the popup has closed is dropped. Giving up and the back button both
 * close without a result, not with `OTPSuccess: false`.
 */
import { ChangeDetectionStrategy, Component, inject, input, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { HttpClientError } from '@sdk';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { LoaderService } from '@src/services/loader.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { firstValueFrom } from 'rxjs';
import type { ContactType } from '../contact-sheet/contact-input';
import { ContactSheetComponent } from '../contact-sheet/contact-sheet.component';
import { plainDigits } from '../contact-sheet/plain-digits';
import { sendOtp } from '../contact-sheet/send-otp';
import { ownPopover } from '../own-popover';

const BAD_REQUEST = 400;

/** Asks for the one-time password that was sent to `key`, and closes with that key when the platform accepts it. */
@Component({
  selector: 'app-edit-contact-verify-popup',
  imports: [ContactSheetComponent, FormsModule, TranslatePipe],
  templateUrl: './edit-contact-verify-popup.component.html',
  styleUrl: '../contact-sheet/field.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EditContactVerifyPopupComponent {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  readonly overlay = ownPopover<{ OTPSuccess: true; value: string } | { OTPSuccess: false }>();

  readonly userId = input('');
  /** The mobile number or e-mail address. */
  readonly key = input('');
  readonly title = input('');
  readonly description = input('');
  readonly type = input<ContactType>('phone');

  protected readonly otp = signal('');
  /** Known once a password was wrong. */
  protected readonly remainingAttempts = signal(0);
  protected readonly enableResend = signal(true);

  constructor() {
    this.overlay.onBack(() => this.overlay.dismiss());
  }

  protected readonly verify = oneAtATime(async () => {
    if (this.network.refusesOffline('INTERNET_CONNECTIVITY_NEEDED')) return;
    try {
      // The popup later answers with the key from this request, so the opener gets the one that
      // was checked, whatever the input holds by then.
      const request = { key: this.key(), type: this.type(), otp: plainDigits(this.otp()) };
      const isAccepted = await firstValueFrom(this.profiles.verifyOTP(request));
      if (this.overlay.isClosed()) return;
      // A refusal that comes as a plain reply ends the popup at once; only an error can grant
      // another try.
      await (isAccepted ? this.overlay.dismiss({ OTPSuccess: true, value: request.key }) : this.giveUp());
    } catch (error) {
      if (!this.overlay.isClosed()) await this.showFailure(error);
    }
  });

  protected async resendOTP(): Promise<void> {
    if (this.network.refusesOffline('INTERNET_CONNECTIVITY_NEEDED')) return;
    // Off before the request starts, so that a second one isn't offered while it runs.
    this.enableResend.set(false);
    const request = { userId: this.userId(), key: this.key(), type: this.type() };
    const isSent = await this.loaders.withLoader(sendOtp(this.profiles, this.toasts, request));
    // A failed resend can be tried again. After one that worked this stays false for as long as
    // the popup lives.
    this.enableResend.set(!isSent);
    if (isSent) this.toasts.showToast('OTP_RESENT');
  }

  private async showFailure(error: unknown): Promise<void> {
    const reply = error instanceof HttpClientError ? error.response : undefined;
    // Only such a reply can tell of attempts. `typeof null` is 'object' too, so a null body passes
    // here; the `?.` below then finds nothing in it, and it ends in `giveUp`.
    if (reply?.responseCode !== BAD_REQUEST || typeof reply.body !== 'object') {
      return this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
    // A count that is missing becomes NaN, and `NaN > 0` is false. So '2' leaves two more tries,
    // while '0' or no count at all gives up.
    const remaining = Number(reply.body?.result?.['remainingAttempt']);
    if (reply.body?.params?.err !== 'OTP_VERIFICATION_FAILED' || !(remaining > 0)) return this.giveUp();
    this.remainingAttempts.set(remaining);
    // The wrong password is cleared, so the next try starts from an empty field.
    this.otp.set('');
  }

  private async giveUp(): Promise<void> {
    // Waits until the popup has closed before the message is shown.
    await this.overlay.dismiss();
    this.toasts.showToast('OTP_FAILED');
  }
}
