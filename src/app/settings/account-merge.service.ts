import { ErrorHandler, inject, Injectable } from '@angular/core';
import { type ReservedWindow, reserveWindow } from '@platform/browser';
import {
  InterruptError,
  type OAuthSession,
  WebviewManualMergeSessionProvider,
  type WebviewSessionProviderConfig,
} from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { CommonUtilService } from '@src/services/common-util.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { PopoverService } from '@src/services/popover.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { withLoader } from '@src/util/with-loader';
import { firstValueFrom } from 'rxjs';
import type { PopoverActionButton } from '../components/popups/popover-types';
import { QvPopoverComponent } from '../components/popups/qv-popover/qv-popover.component';

const FAILURE_SHOWN_FOR = 2000;

/** Merges a second account into the one that is signed in. The second one's session is used once, and never stored. */
@Injectable({ providedIn: 'root' })
export class AccountMergeService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly commonUtil = inject(CommonUtilService);
  private readonly errors = inject(ErrorHandler);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.SETTINGS, Environment.SETTINGS);

  /** Of the merge that is under way. */
  private window?: ReservedWindow;

  /** Only to the signed-in users of another channel than the default one; false when that can't be told. */
  async isOffered(): Promise<boolean> {
    try {
      if (!(await firstValueFrom(this.auth.getSession()))) return false;
      return !(await firstValueFrom(this.profiles.isDefaultChannelProfile()));
    } catch {
      return false;
    }
  }

  /** Asks the user, and merges on a yes. Settles when the question is shown. */
  async confirm(): Promise<void> {
    if (this.window) return this.window.focus();
    const { commonUtil } = this;
    const content = commonUtil.translateMessage('ACCOUNT_MERGE_CONFIRMATION_CONTENT', await commonUtil.getAppName());
    const cancel = { btntext: commonUtil.translateMessage('CANCEL'), btnClass: 'popover-color popover-button-cancel' };
    const merge: PopoverActionButton = {
      btntext: commonUtil.translateMessage('ACCOUNT_MERGE_CONFIRMATION_BTN_MERGE'),
      btnClass: 'popover-color popover-button-allow',
      isInternetNeededMessage: 'NEED_INTERNET_TO_CHANGE',
    };
    const inputs = {
      qvPopoverHeading: commonUtil.translateMessage('ACCOUNT_MERGE_CONFIRMATION_HEADING'),
      qvPopoverHtmlContent: `<div class="text-left font-weight-normal">${content}</div>`,
      actionsButtons: [cancel, merge],
      handler: (tapped: string) => this.answer(tapped === merge.btntext),
    };
    await this.popovers.showPopover(QvPopoverComponent, inputs, { cssClass: 'qv-popover primary' });
  }

  private answer(isAgreed: boolean): void {
    const subtype = isAgreed ? InteractSubtype.MERGE_CLICKED : InteractSubtype.CANCEL_CLICKED;
    this.telemetry.touched(subtype, { pageId: PageId.MERGE_ACCOUNT_POPUP });
    if (isAgreed && !this.window) void this.mergeAccount();
  }

  private async mergeAccount(): Promise<void> {
    this.telemetry.touched(InteractSubtype.MERGE_ACCOUNT_INITIATED);
    try {
      // Before any request: a browser opens a window only right after a tap.
      const window = (this.window = reserveWindow(this.commonUtil.translateMessage('LOADING')));
      const config = await this.readMergePage();
      if (config && !window.isClosed()) await this.signInAndMerge(config, window);
    } catch (error) {
      // The user has left the page, by its link or by closing it.
      if (!(error instanceof InterruptError)) this.explain(error);
    } finally {
      this.window?.close();
      this.window = undefined;
    }
  }

  private async readMergePage(): Promise<WebviewSessionProviderConfig | undefined> {
    try {
      return await withLoader(this.commonUtil, this.forms.getWebviewSessionProviderConfig('merge'));
    } catch (error) {
      console.error('The platform did not name its page for merging', error);
      this.commonUtil.showToast('ERROR_WHILE_LOGIN');
      return undefined;
    }
  }

  private async signInAndMerge(config: WebviewSessionProviderConfig, window: ReservedWindow): Promise<void> {
    const to = await firstValueFrom(this.auth.getSession());
    if (!to) throw new Error('Nobody is signed in');
    const from = await new WebviewManualMergeSessionProvider(config).provide();
    window.close();
    if (from.userToken === to.userToken) throw new Error("An account can't be merged into itself");

    const merging = this.profiles.mergeServerProfiles({ from: accountOf(from), to: accountOf(to) });
    await withLoader(this.commonUtil, firstValueFrom(merging));
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.MERGE_ACCOUNT_SUCCESS);
    void this.popovers.showPopover(QvPopoverComponent, {
      qvPopoverHeading: this.commonUtil.translateMessage('ACCOUNT_MERGE_SUCCESS_POPOVER_HEADING'),
      qvPopoverContent: this.commonUtil.translateMessage('ACCOUNT_MERGE_SUCCESS_POPOVER_CONTENT'),
      actionsButtons: [
        { btntext: this.commonUtil.translateMessage('OKAY'), btnClass: 'qv-btn qv-btn-sm  qv-btn-outline-info' },
      ],
    });
  }

  private explain(error: unknown): void {
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.MERGE_ACCOUNT_FAILED);
    this.commonUtil.showToast('ACCOUNT_MERGE_FAILED', false, undefined, FAILURE_SHOWN_FOR);
    this.errors.handleError(error);
  }
}

const accountOf = ({ userToken, access_token }: OAuthSession) => ({ userId: userToken, accessToken: access_token });
