import { ErrorHandler, inject, Injectable } from '@angular/core';
import { appName } from '@platform/app-version';
import { type ReservedWindow, reserveWindow } from '@platform/browser';
import {
  InterruptError,
  type OAuthSession,
  WebviewManualMergeSessionProvider,
  type WebviewSessionProviderConfig,
} from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { LoaderService } from '@src/services/loader.service';
import { PopoverService } from '@src/services/popover.service';
import { QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { QvPopoverComponent } from '../components/popups/qv-popover/qv-popover.component';

const FAILURE_SHOWN_FOR = 2000;

/** Merges a second account into the one that is signed in. The second one's session is used once, and never stored. */
@Injectable({ providedIn: 'root' })
export class AccountMergeService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly loaders = inject(LoaderService);
  protected readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly errors = inject(ErrorHandler);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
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
    const { closed } = await this.questions.show({
      heading: 'ACCOUNT_MERGE_CONFIRMATION_HEADING',
      markup: ['ACCOUNT_MERGE_CONFIRMATION_CONTENT', await appName()],
      tone: 'primary',
      yes: 'ACCOUNT_MERGE_CONFIRMATION_BTN_MERGE',
      no: 'CANCEL',
      needsInternet: 'NEED_INTERNET_TO_CHANGE',
    });
    void closed.then((answer) => answer !== undefined && this.answer(answer));
  }

  /** Ends a merge that comes back from a window that this page doesn't hold, or holds no more. Never rejects, and may take as long as the user does. */
  async takeUp(): Promise<void> {
    try {
      const taken = await WebviewManualMergeSessionProvider.takeUp();
      const to = taken && (await firstValueFrom(this.auth.getSession()));
      // The user has agreed to a merge into her own account, and into no other.
      if (to && to.userToken === taken.note) await this.merge(taken.session, to);
    } catch (error) {
      this.explain(error);
    }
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
      const window = (this.window = reserveWindow(this.texts.translateMessage('LOADING')));
      const config = await this.readMergePage();
      if (config && !window.isClosed()) await this.signInAndMerge(config, window);
    } catch (error) {
      // The user has left the page, by its link or by closing it; or the page has cut its window off from the app.
      if (error instanceof InterruptError) void this.takeUp();
      else this.explain(error);
    } finally {
      this.window?.close();
      this.window = undefined;
    }
  }

  private async readMergePage(): Promise<WebviewSessionProviderConfig | undefined> {
    try {
      return await this.loaders.untilBack(this.forms.getWebviewSessionProviderConfig('merge'));
    } catch (error) {
      console.error('The platform did not name its page for merging', error);
      this.toasts.showToast('ERROR_WHILE_LOGIN');
      return undefined;
    }
  }

  private async signInAndMerge(config: WebviewSessionProviderConfig, window: ReservedWindow): Promise<void> {
    const to = await firstValueFrom(this.auth.getSession());
    if (!to) throw new Error('Nobody is signed in');
    const from = await new WebviewManualMergeSessionProvider(config).provide();
    window.close();
    await this.merge(from, to);
  }

  private async merge(from: OAuthSession, to: OAuthSession): Promise<void> {
    if (from.userToken === to.userToken) throw new Error("An account can't be merged into itself");

    const account = { userId: from.userToken, accessToken: from.access_token, idToken: from.id_token };
    const merging = this.profiles.mergeServerProfiles({ from: account, to: { userId: to.userToken } });
    await this.loaders.withLoader(firstValueFrom(merging));
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.MERGE_ACCOUNT_SUCCESS);
    void this.tellOfSuccess();
  }

  private async tellOfSuccess(): Promise<void> {
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage('ACCOUNT_MERGE_SUCCESS_POPOVER_HEADING'),
      qvPopoverContent: this.texts.translateMessage('ACCOUNT_MERGE_SUCCESS_POPOVER_CONTENT'),
      actionsButtons: [
        { btntext: this.texts.translateMessage('OKAY'), btnClass: 'qv-btn qv-btn-sm  qv-btn-outline-info' },
      ],
    };
    // The user may be on any page by now.
    await this.popovers.openUnasked(() => this.popovers.showPopover(QvPopoverComponent, inputs));
  }

  private explain(error: unknown): void {
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.MERGE_ACCOUNT_FAILED);
    this.toasts.showToast('ACCOUNT_MERGE_FAILED', { duration: FAILURE_SHOWN_FOR });
    this.errors.handleError(error);
  }
}
