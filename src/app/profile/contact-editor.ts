/*
 * Takes the user through a chain of popovers in which each step starts only if the one before
 * returned a result. A mobile number or e-mail address passes the details sheet, then the password
 * sheet, and is then written to the server from here. The recovery popup does its own saving and
 * just reports whether something was edited. Both ways end in the same message of success and a
 * refresh of the profile data that the next edit reads.
 */
import { inject, Injectable } from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { AccountRecoveryInfoComponent } from '@src/app/components/popups/account-recovery-id/account-recovery-id-popup.component';
import type { ContactType } from '@src/app/components/popups/contact-sheet/contact-input';
import { EditContactDetailsPopupComponent } from '@src/app/components/popups/edit-contact-details-popup/edit-contact-details-popup.component';
import { EditContactVerifyPopupComponent } from '@src/app/components/popups/edit-contact-verify-popup/edit-contact-verify-popup.component';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { LoaderService } from '@src/services/loader.service';
import { PopoverService } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { saveServerProfile } from '@src/util/save-server-profile';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { ProfileData } from './profile-data';

const SHEET = { cssClass: 'popover-alert input-focus' };

const TEXTS = {
  phone: {
    add: 'ENTER_PHONE_POPUP_TITLE',
    edit: 'EDIT_PHONE_POPUP_TITLE',
    verify: 'VERIFY_PHONE_OTP_TITLE',
    sent: 'VERIFY_PHONE_OTP_DESCRIPTION',
    saved: 'PHONE_UPDATE_SUCCESS',
  },
  email: {
    add: 'EMAIL_PLACEHOLDER',
    edit: 'EDIT_EMAIL_POPUP_TITLE',
    verify: 'VERIFY_EMAIL_OTP_TITLE',
    sent: 'VERIFY_EMAIL_OTP_DESCRIPTION',
    saved: 'EMAIL_UPDATE_SUCCESS',
  },
} as const;

/** Leads the user through the popups that change her mobile number, e-mail address and recovery id. */
@Injectable()
export class ContactEditor {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly data = inject(ProfileData);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly menu = inject(MenuController);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.PROFILE, Environment.USER);
  private readonly isShown = whileShown();

  /** The side menu is off meanwhile. */
  readonly edit = oneAtATime(async (what: ContactType | 'recovery') => {
    void this.menu.enable(false);
    try {
      await (what === 'recovery' ? this.editRecoveryId() : this.editContact(what));
    } finally {
      // In the finally block, so a cancelled or failed edit gives the menu back too. If the page
      // is no longer shown, the menu is left as the screen now in front has it.
      if (this.isShown()) void this.menu.enable(true);
    }
  });

  /** A new value is saved only when the user has proved that it is hers. */
  private async editContact(type: ContactType): Promise<void> {
    // The present value only decides whether the title speaks of adding or of editing.
    const { userId = '', [type]: present } = this.data.profile();
    const texts = TEXTS[type];
    const text = (key: TextKey) => this.texts.translateMessage(key);
    const title = text(present ? texts.edit : texts.add);
    const entered = await this.popovers.openPopover(EditContactDetailsPopupComponent, { userId, type, title }, SHEET);
    // A sheet that is closed without a value ends the edit before any password is asked for.
    if (!entered?.isEdited) return;

    const inputs = { userId, type, key: entered.value, title: text(texts.verify), description: text(texts.sent) };
    // The user goes to her messages and comes back: a stray tap mustn't cost her the password.
    const options = { ...SHEET, backdropDismiss: false };
    const proof = await this.popovers.openPopover(EditContactVerifyPopupComponent, inputs, options);
    if (!proof?.OTPSuccess) return;

    // Takes the value from the password sheet's result, so what is saved is what was proved. For a
    // phone this gives userId, phone and phoneVerified: true.
    const request = { userId, [type]: proof.value, [`${type}Verified`]: true };
    try {
      await this.loaders.withLoader(saveServerProfile(this.profiles, request));
    } catch (error) {
      console.error(`The user's ${type} was not saved`, error);
      // Returns before showSaved, so a failed save is never followed by the message of success.
      return this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
    await this.showSaved(texts.saved);
  }

  /** The popup saves it by itself. */
  private async editRecoveryId(): Promise<void> {
    // Absent recovery values become empty strings before they go to the popup.
    const { recoveryEmail, recoveryPhone } = this.data.profile();
    const inputs = { recoveryEmail: recoveryEmail ?? '', recoveryPhone: recoveryPhone ?? '' };
    this.telemetry.touched(InteractSubtype.RECOVERY_ACCOUNT_ID_CLICKED);
    const result = await this.popovers.openPopover(AccountRecoveryInfoComponent, inputs, SHEET);
    if (result?.isEdited) await this.showSaved('RECOVERY_ACCOUNT_UPDATE_SUCCESS');
  }

  /**
   * The message comes before the refresh, because the value is already saved by then: a slow or
   * failing refresh must not hold it back.
   */
  private async showSaved(message: TextKey): Promise<void> {
    this.toasts.showToast(message);
    await this.loaders.withLoader(this.data.doRefresh());
  }
}
