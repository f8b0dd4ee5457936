/*
 * Lets the user enter either an e-mail address or a phone number, with a ContactInput for each,
 * and saves the chosen one in her server profile. Submitting runs from the offline check through
 * the save to the telemetry, and ends by closing the popover with isEdited. A save that fails
 * leaves the popover as it is, with the typed text, for another try.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal } from '@angular/core';
import { refusalOf } from '@sdk/api/refusal-of';
import { RadioListComponent } from '@src/app/components/radio-list/radio-list.component';
import { Environment, PageId } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { LoaderService } from '@src/services/loader.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { saveServerProfile } from '@src/util/save-server-profile';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { ContactFieldComponent } from '../contact-sheet/contact-field.component';
import { ContactInput, type ContactType, PHONE_NUMBER } from '../contact-sheet/contact-input';
import { ContactSheetComponent } from '../contact-sheet/contact-sheet.component';
import { ownPopover } from '../own-popover';

/**
 * The ending must be two to four small letters: .org passes, while .ORG and .museum don't.
 * Capitals are taken everywhere before it.
 */
const RECOVERY_ADDRESS = /^[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[a-z]{2,4}$/;

/** Saves the one e-mail address or mobile number by which a user gets back into her account. */
@Component({
  selector: 'app-account-recovery-id-popup',
  imports: [ContactFieldComponent, ContactSheetComponent, RadioListComponent, TranslatePipe],
  templateUrl: './account-recovery-id-popup.component.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccountRecoveryInfoComponent {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly telemetry = screenTelemetry(PageId.RECOVERY_ACCOUNT_ID_POPUP, Environment.USER);
  readonly overlay = ownPopover<{ isEdited: boolean }>();

  readonly recoveryEmail = input('');
  readonly recoveryPhone = input('');

  /** Each keeps what was typed while the other one is shown. */
  private readonly contacts = {
    email: new ContactInput('email', RECOVERY_ADDRESS),
    phone: new ContactInput('phone', PHONE_NUMBER),
  };
  protected readonly kinds = [
    { value: 'email', label: 'EMAIL_ID_PLACEHOLDER' },
    { value: 'phone', label: 'PHONE_PLACEHOLDER' },
  ] as const;
  /**
   * Starts with the phone if there is a recovery phone, even when there is an e-mail address too.
   * It is linked so that a choice can be written to it.
   */
  protected readonly recoveryIdType = linkedSignal<ContactType>(() => (this.recoveryPhone() ? 'phone' : 'email'));
  protected readonly contact = computed(() => this.contacts[this.recoveryIdType()]);

  constructor() {
    // Going back closes with no value, which the opener can tell from a save.
    this.overlay.onBack(() => this.overlay.dismiss());
    this.telemetry.viewed();
  }

  protected readonly submitRecoveryId = oneAtATime(async () => {
    if (this.network.refusesOffline('INTERNET_CONNECTIVITY_NEEDED')) return;
    // Read once, before the wait: if the user changes to the other kind meanwhile, a refusal and
    // the telemetry still belong to the contact that was sent.
    const contact = this.contact();
    try {
      await this.loaders.withLoader(saveServerProfile(this.profiles, this.getReqPayload(contact)));
    } catch (error) {
      // This refusal is about the value itself, so it goes to the field's error line, where the
      // next edit clears it. Other failures get a toast.
      if (refusalOf(error) === 'RECOVERY_PARAM_MATCH_EXCEPTION') return contact.refuseAsOwn();
      return this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
    // Reached only after a successful save, since both failures return above, and reported even if
    // the popover has been closed by then.
    this.telemetry.touched('', { values: { recoveryType: contact.type } });
    // The opener, who tells it otherwise, has gone on.
    if (this.overlay.isClosed()) return this.toasts.showToast('RECOVERY_ACCOUNT_UPDATE_SUCCESS');
    await this.overlay.dismiss({ isEdited: true });
  });

  /**
   * Fills in the chosen kind and leaves the other empty. An address is sent in small letters; a
   * phone number goes as it is, because ContactInput has already reduced it to its digits.
   */
  private getReqPayload({ type, value }: ContactInput) {
    return {
      userId: this.appGlobal.getCurrentUser()?.uid ?? '',
      recoveryEmail: type === 'email' ? value().toLowerCase() : '',
      recoveryPhone: type === 'phone' ? value() : '',
    };
  }
}
