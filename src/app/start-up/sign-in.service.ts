import { HttpClient } from '@angular/common/http';
import { inject, Injectable, Injector } from '@angular/core';
import { untilSilent } from '@platform/http/silence';
import { webStorage } from '@platform/preferences';
import { AuthEventType, ErrorEventType, EventNamespace } from '@sdk';
import { AuthKeys } from '@sdk/preference-keys';
import { logFailure } from '@sdk/util/log-failure';
import { EventTopics, PreferenceKey } from '@src/app/constants';
import { AppConfig } from '@src/config/app-config';
import { AUTH_SERVICE, EVENTS_BUS_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { LogoutHandlerService } from '@src/services/handlers/logout-handler.service';
import { NavigationService } from '@src/services/navigation.service';
import { LinksService } from '@src/services/quorvel-splashscreen/links.service';
import { ToastService } from '@src/services/toast.service';
import type { TabAfterSignIn } from '@src/services/topics';
import { PhoneUserService } from '@src/services/user-groups/phone-user.service';
import { ScreensService } from '@src/services/user-groups/screens.service';
import { signedInUserId } from '@src/util/active-profile';
import { oneAtATime } from '@src/util/one-at-a-time';
import { firstValueFrom } from 'rxjs';

/** It comes unasked, while the user looks at something else. */
const NEWS_SHOWN_FOR = 8000;

interface AccessAnswer {
  result?: { isAllowed?: boolean; organisationId?: string; validationMessage?: string };
}

/** Watches over the signed-in user's session, and asks the partner platform whether this user may use the app. */
@Injectable({ providedIn: 'root' })
export class SignInService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly http = inject(HttpClient);
  private readonly injector = inject(Injector);
  private readonly toasts = inject(ToastService);
  private readonly logoutHandler = inject(LogoutHandlerService);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly phoneUser = inject(PhoneUserService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly screens = inject(ScreensService);

  triggerSignInEvent(): void {
    this.events.subscribe(EventTopics.SIGN_IN_RELOAD, async (tab) => {
      await this.reloadScreens(tab || undefined);
      this.checkAccessAPI().catch((error) => logFailure('The partner was not asked', error, 'warn'));
      await this.reloadSigninEvents().catch((error) => logFailure('The user was not checked', error, 'warn'));
    });
  }

  /** Goes on where the app was loaded anew, or dropped by the phone, while the login window was open. */
  async takeUpSignIn(): Promise<void> {
    if (!(await firstValueFrom(this.preferences.getString(AuthKeys.KEY_SIGN_IN_UNDER_WAY)))) return;
    const { LoginHandlerService } = await import('@src/services/login-handler.service');
    await this.injector.get(LoginHandlerService).takeUpSignIn();
  }

  /** The same for the window in which the user signs in to an account that is to be merged into hers. */
  async takeUpMerge(): Promise<void> {
    if (!(await firstValueFrom(this.preferences.getString(AuthKeys.KEY_MERGE_UNDER_WAY)))) return;
    const { AccountMergeService } = await import('../settings/account-merge.service');
    await this.injector.get(AccountMergeService).takeUp();
  }

  /** Asks the signed-in user for what the platform still needs. */
  async reloadSigninEvents(): Promise<void> {
    try {
      this.appGlobal.isSignInOnboardingCompleted.set(false);
      // Guests never need it.
      const { TncUpdateHandlerService } = await untilSilent(
        import('@src/services/handlers/tnc-update-handler.service'),
      );
      await this.injector.get(TncUpdateHandlerService).checkForTncUpdate();
    } catch (error) {
      await this.appGlobal.closeSigninOnboardingLoader();
      throw error;
    }
  }

  /** Tells whether the accounts of the user were merged. */
  handleAuthAutoMigrateEvents(): void {
    this.sdkEvents.events(EventNamespace.AUTH).subscribe(({ type }) => {
      if (type === AuthEventType.AUTO_MIGRATE_SUCCESS) this.toasts.showToast('AUTO_MIGRATION_SUCCESS_MESSAGE');
      if (type === AuthEventType.AUTO_MIGRATE_FAIL) this.toasts.showToast('AUTO_MIGRATION_FAIL_MESSAGE');
    });
  }

  /** Signs out a user whose session can't be renewed. They are told, and also when it was lost since the last start. */
  handleAuthErrors(): void {
    if (this.phoneUser.hasLostSession()) this.tellSessionEnded();
    this.sdkEvents.events(EventNamespace.ERROR).subscribe(({ type }) => {
      if (type === ErrorEventType.AUTH_TOKEN_REFRESH_ERROR) void this.endExpiredSession();
    });
  }

  /** Changes nothing when the partner doesn't answer this question. */
  async checkAccessAPI(): Promise<void> {
    const userId = await signedInUserId(this.auth);
    if (!userId) return;
    const { apiBaseUrl, baseUrls, apiConstants } = AppConfig;
    const address = `${apiBaseUrl}${baseUrls.quorvel}${apiConstants.userPrmission}/${encodeURIComponent(userId)}`;
    const { result } = await firstValueFrom(this.http.get<AccessAnswer>(address));
    // On a slow line the user may have signed out meanwhile, and the answer isn't for the next one.
    if (typeof result?.isAllowed !== 'boolean' || (await signedInUserId(this.auth)) !== userId) return;
    if (!result.isAllowed) return this.unAutherizedAlert(result.validationMessage);
    const { organisationId } = result;
    await webStorage.setItem('subOrgIds', JSON.stringify(organisationId ? [organisationId] : []));
    this.events.publish('subOrgIds:update');
  }

  private readonly endExpiredSession = oneAtATime(async () => {
    await this.screens.playEnded();
    // While somebody else plays, the phone is theirs already, and the play goes on.
    await this.phoneUser.settle();
    if (!(await signedInUserId(this.auth))) return;
    if (await this.logoutHandler.onLogout({ forced: true })) this.tellSessionEnded();
  });

  private tellSessionEnded(): void {
    this.toasts.showToast('SESSION_ENDED', { duration: NEWS_SHOWN_FOR });
  }

  /** Who wants to join a course stays on its page, and finds the tabs new when she is back there. */
  private async reloadScreens(tab?: TabAfterSignIn): Promise<void> {
    if (await firstValueFrom(this.preferences.getString(PreferenceKey.BATCH_DETAIL_KEY))) {
      this.events.publish(AppGlobalService.USER_INFO_UPDATED);
      void this.navigation.atHome().then(() => this.screens.buildAnew());
      return;
    }
    const { link } = this.navigation;
    await this.screens.openForNewUser(tab);
    // It has come while the user was at the login pages. A quiz that waits is opened after the checks.
    if (link && !this.appGlobal.limitedShareQuizContent()) void this.injector.get(LinksService).openLink(link);
  }

  /** Stays until the user is signed out. */
  private async unAutherizedAlert(message?: string): Promise<void> {
    // Not among what the first screen has to wait for.
    const { AlertController } = await import('@ionic/angular/alert-controller');
    const alert = await this.injector.get(AlertController).create({
      header: 'Unauthorized',
      subHeader: message,
      backdropDismiss: false,
      buttons: [
        {
          text: 'Re-login',
          handler: () => {
            void this.signOutRefused(alert);
            return false;
          },
        },
      ],
    });
    await alert.present();
  }

  private async signOutRefused(alert: HTMLIonAlertElement): Promise<void> {
    if (await this.logoutHandler.onLogout({ forced: true })) await alert.dismiss();
  }
}
