import { inject, Injectable } from '@angular/core';
import { appName } from '@platform/app-version';
import { type ReservedWindow, reserveWindow } from '@platform/browser';
import { splashScreen } from '@platform/splash';
import {
  InterruptError,
  type OAuthSession,
  type Profile,
  ProfileSource,
  ProfileType,
  RepliesWithheldError,
  type ServerProfile,
  SignInError,
  WebviewLoginSessionProvider,
} from '@sdk';
import { FIRST_GUEST } from '@sdk/profile/guest-name';
import { logFailure } from '@sdk/util/log-failure';
import {
  Environment,
  EventTopics,
  InteractSubtype,
  InteractType,
  PageId,
  PreferenceKey,
  RouterLinks,
} from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { serverText } from '@src/texts';
import { activeProfile, serverProfile, signedInUserId } from '@src/util/active-profile';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from './app-global.service';
import { ContainerService, initTabs, LOGIN_TEACHER_TABS } from './container.service';
import { Events } from './events.service';
import { FirstStartService } from './first-start.service';
import { FormAndFrameworkUtilService } from './form-and-framework-util.service';
import { LoaderService, THIRTY_SECONDS, UNTIL_DONE } from './loader.service';
import { NavigationService } from './navigation.service';
import { NetworkService } from './network.service';
import { TextService } from './text.service';
import { ToastService } from './toast.service';
import type { TabAfterSignIn } from './topics';
import { PhoneUserService } from './user-groups/phone-user.service';
import { ScreensService } from './user-groups/screens.service';
import { WithheldRepliesService } from './withheld-replies.service';

/** It says what to do. */
const REASON_SHOWN_FOR = 6000;

export interface SignInOptions {
  /** What the caller has stored to be resumed afterwards. All else that waits is forgotten: it may be somebody else's. */
  keepPending?: 'enrolment' | 'quiz';
  /** The library when absent. */
  tab?: TabAfterSignIn;
  /** The caller itself says that there is no connection. */
  isQuietOffline?: boolean;
}

/** Of a failure the user has been told already. */
export type SignInOutcome = 'signed-in' | 'offline' | 'cancelled' | 'failed';

/** Signs a guest in on the platform's pages and makes that user the active one. Whatever fails, the guest stays a guest. */
@Injectable({ providedIn: 'root' })
export class LoginHandlerService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly navigation = inject(NavigationService);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly firstStart = inject(FirstStartService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly phoneUser = inject(PhoneUserService);
  private readonly screens = inject(ScreensService);
  private readonly withheldReplies = inject(WithheldRepliesService);
  private readonly telemetry = screenTelemetry(PageId.LOGIN, Environment.HOME);

  private running?: { window: ReservedWindow; outcome: Promise<SignInOutcome> };
  /** Of two taps, the newer says where to go afterwards. */
  private tab?: TabAfterSignIn;

  /**
   * Call it right after the user's tap, with no request in between: a browser opens the login window only then. Never
   * rejects, and nobody needs to wait for it: the shell takes over on `SIGN_IN_RELOAD`.
   */
  async signIn({ keepPending, tab, isQuietOffline }: SignInOptions = {}): Promise<SignInOutcome> {
    this.forgetPending(keepPending);
    this.tab = tab;
    if (!this.network.networkInfo().isNetworkAvailable) {
      if (!isQuietOffline) this.toasts.showToast('NEED_INTERNET_TO_CHANGE');
      return 'offline';
    }
    if (this.running) {
      const { window, outcome } = this.running;
      // That the user has closed a window is noticed a moment later: a tap in between asks for a new one.
      if (window.isClosed() && (await this.loaders.withLoader(outcome, UNTIL_DONE)) === 'cancelled')
        return this.signIn({ keepPending, tab, isQuietOffline });
      window.focus();
      return outcome;
    }
    this.generateLoginInteractTelemetry(InteractType.TOUCH, InteractSubtype.LOGIN_INITIATE, '');
    try {
      const window = reserveWindow(this.texts.translateMessage('LOADING'));
      this.running = { window, outcome: this.run(window).catch((error) => this.explain(error)) };
      return await this.running.outcome;
    } catch (error) {
      // Nothing but the window can fail here.
      console.error('The browser refused the login window', error);
      this.toasts.showToast('POP_UPS_BLOCKED', { duration: REASON_SHOWN_FOR });
      return 'failed';
    } finally {
      this.running = undefined;
    }
  }

  /** Ends a sign-in that comes back from a window that this page doesn't hold, or holds no more. Never rejects, and may take as long as the user does. */
  async takeUpSignIn(): Promise<void> {
    try {
      const session = await WebviewLoginSessionProvider.takeUp();
      if (session && !this.running) await this.enter(session);
    } catch (error) {
      // When the earlier page was closed in the moment of the sign-in, its code is used up. Nobody has tapped since: what the
      // server says of it would come out of the blue.
      const isUsedUp = error instanceof SignInError && error.message === 'Server Error';
      this.explain(isUsedUp ? new Error('The sign-in was cut short', { cause: error.cause }) : error);
    }
  }

  /** Makes a whole guest of the active profile, for whom the first start was cut short. Sign-out returns to this guest. */
  async setDefaultProfileDetails(): Promise<void> {
    const guest = withDefaults(await activeProfile(this.profiles));
    await firstValueFrom(this.profiles.updateProfile(guest));
    await firstValueFrom(this.profiles.setActiveSessionForProfile(guest.uid));
    await this.store(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN, guest.uid);
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
  }

  private forgetPending(kept: SignInOptions['keepPending']): void {
    if (kept !== 'quiz') this.appGlobal.resetSavedQuizContent();
    if (kept === 'enrolment') return;
    this.appGlobal.isJoinTraningOnboardingFlow.set(false);
    for (const key of [PreferenceKey.BATCH_DETAIL_KEY, PreferenceKey.COURSE_DATA_KEY]) {
      this.store(key, '').catch((error) => console.error('A waiting enrolment was not forgotten', error));
    }
  }

  private async run(window: ReservedWindow): Promise<SignInOutcome> {
    const session = await this.logIn(window).finally(() => window.close());
    if (!session) {
      // A login site can cut its window off from the app, which then takes it for closed.
      void this.takeUpSignIn();
      return 'cancelled';
    }
    await this.enter(session);
    return 'signed-in';
  }

  private async enter(session: OAuthSession): Promise<void> {
    await this.screens.playEnded();
    const hasLeft = this.navigation.watchPage();
    // For as long as it takes: under a screen that is free, a guest would go on with what is about to be replaced.
    const loader = await this.loaders.getLoader(UNTIL_DONE);
    await loader.present();
    try {
      await this.becomeUser(session);
      await this.leaveToChecks(loader);
    } catch (error) {
      await loader.dismiss();
      throw error;
    }
    initTabs(this.container, LOGIN_TEACHER_TABS);
    if (!loader.isConnected && hasLeft()) void this.reloadAtHome(session);
    else this.events.publish(EventTopics.SIGN_IN_RELOAD, this.tab);
  }

  /**
   * Who has gone back from under the loader, and on, may read or play by now: her new screens wait until she is back at the
   * tabs, and she stays on the one that she has chosen.
   */
  private async reloadAtHome({ userToken }: OAuthSession): Promise<void> {
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    await this.navigation.atHome();
    if ((await signedInUserId(this.auth)) !== userToken) return;
    const { url } = this.navigation;
    const { COURSE_TAB, DOWNLOAD_TAB, PROFILE_TAB, GUEST_PROFILE_TAB } = RouterLinks;
    const tab = url === GUEST_PROFILE_TAB ? PROFILE_TAB : [COURSE_TAB, DOWNLOAD_TAB].find((each) => each === url);
    this.events.publish(EventTopics.SIGN_IN_RELOAD, tab);
  }

  /** Nothing when the user goes back or closes the window. Nothing is stored yet. */
  private async logIn(window: ReservedWindow): Promise<OAuthSession | undefined> {
    const provider = await this.loaders.untilBack(this.readLoginPages());
    if (!provider || window.isClosed()) return undefined;
    return provider.provide().catch((error) => {
      if (error instanceof InterruptError) return undefined;
      throw error;
    });
  }

  private async readLoginPages(): Promise<WebviewLoginSessionProvider> {
    try {
      const login = await this.forms.getWebviewSessionProviderConfig('login');
      return new WebviewLoginSessionProvider(login, await this.forms.getWebviewSessionProviderConfig('migrate'));
    } catch (cause) {
      // No `SignInError`, whose message the user would be shown.
      throw new Error('The platform did not name its login pages', { cause });
    }
  }

  /** The checks that follow a sign-in close it. They have half a minute. */
  private async leaveToChecks(loader: HTMLIonLoadingElement): Promise<void> {
    await this.appGlobal.closeSigninOnboardingLoader();
    this.appGlobal.signinOnboardingLoader.set(loader);
    setTimeout(() => loader.dismiss(), THIRTY_SECONDS);
  }

  /** Before the session is stored, so that there is a guest to return to from then on. */
  private async rememberGuest(): Promise<void> {
    const isOnboarded = await this.firstStart.isCompleted();
    if (!isOnboarded) await this.skipFirstStart();
    if (!isOnboarded || !(await this.stored(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN))) {
      return this.setDefaultProfileDetails();
    }
    const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
    await this.store(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN, uid);
  }

  private async skipFirstStart(): Promise<void> {
    if (this.appGlobal.limitedShareQuizContent()) this.appGlobal.skipCoachScreenForDeeplink.set(true);
    if (!(await this.stored(PreferenceKey.SELECTED_LANGUAGE_CODE)))
      this.texts.changeAppLanguage(this.texts.languageWithoutAnswer().name);
    if (!(await this.stored(PreferenceKey.SELECTED_USER_TYPE))) {
      await this.store(PreferenceKey.SELECTED_USER_TYPE, ProfileType.TEACHER);
    }
  }

  private async becomeUser(session: OAuthSession): Promise<void> {
    const entering = this.phoneUser.inTurn(async () => {
      await this.rememberGuest();
      return this.refreshProfileData(session);
    });
    const user = await entering.catch(async (error) => {
      // The guest is still the active user, and the session goes.
      await this.phoneUser.settle();
      this.events.publish(AppGlobalService.USER_INFO_UPDATED);
      throw error;
    });
    const { slug = '', orgName = '' } = user.rootOrg ?? {};
    await this.refreshTenantData(slug, orgName).catch((error) => console.warn('The tenant was not read', error));
    await this.store(PreferenceKey.SHOW_WELCOME_TOAST, 'true').catch((error) =>
      console.warn('Nobody will be greeted', error),
    );
  }

  /** Makes the user's record on the platform the active profile. */
  private async refreshProfileData(session: OAuthSession): Promise<ServerProfile> {
    await firstValueFrom(this.auth.setSession({ provide: async () => session }));
    const uid = session.userToken;
    const user = await serverProfile(this.profiles, uid);
    this.generateLoginInteractTelemetry(InteractType.OTHER, InteractSubtype.LOGIN_SUCCESS, uid);
    const source = ProfileSource.SERVER;
    const request = { uid, handle: uid, profileType: ProfileType.TEACHER, source, serverProfile: user };
    const profile = await firstValueFrom(this.profiles.createProfile(request, source));
    await this.phoneUser.become(profile);
    await this.forms.updateLoggedInUser(user, profile).catch((error) => logFailure('The class was not read', error));
    return user;
  }

  private async refreshTenantData(slug: string, organisation: string): Promise<void> {
    const { logo = '', appLogo } = await firstValueFrom(this.profiles.getTenantInfo({ slug }));
    const isDefault = await firstValueFrom(this.profiles.isDefaultChannelProfile());
    const title = isDefault ? await appName() : organisation;
    await this.store(PreferenceKey.APP_LOGO, logo);
    await this.store(PreferenceKey.APP_NAME, title);
    await splashScreen.setContent(title, appLogo);
  }

  private explain(error: unknown): SignInOutcome {
    console.error('The user was not signed in', error);
    if (error instanceof Error && error.cause instanceof RepliesWithheldError) {
      void this.withheldReplies.tell(error.cause);
      return 'failed';
    }
    const reason = error instanceof SignInError && this.texts.translateMessage(serverText(error.message), error.detail);
    this.toasts.showToast(reason || 'ERROR_WHILE_LOGIN');
    return 'failed';
  }

  private generateLoginInteractTelemetry(type: InteractType, subtype: InteractSubtype, uid: string): void {
    this.telemetry.interact(type, subtype, { values: { UID: uid } });
  }

  private stored(key: string): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(key));
  }

  private async store(key: string, value: string): Promise<void> {
    await firstValueFrom(this.preferences.putString(key, value));
  }
}

function withDefaults(guest: Profile): Profile {
  const { board = [], medium = [], grade = [], subject = [], syllabus = [] } = guest;
  return { ...guest, handle: guest.handle || FIRST_GUEST, board, medium, grade, subject, syllabus };
}
