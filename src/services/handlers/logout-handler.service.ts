import { inject, Injectable } from '@angular/core';
import { webStorage } from '@platform/preferences';
import { splashScreen } from '@platform/splash';
import { type Profile, ProfileSource, ProfileType } from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, guestTabsOf, initTabs } from '../container.service';
import { Events } from '../events.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { TelemetryGeneratorService } from '../telemetry-generator.service';
import { ToastService } from '../toast.service';

/** Signs the user out and gives the device back to its guest. */
@Injectable({ providedIn: 'root' })
export class LogoutHandlerService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = inject(TelemetryGeneratorService);

  /** Needs a connection, and says so without one. Answers whether the user is signed out now. */
  async onLogout(): Promise<boolean> {
    if (this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return false;
    this.generateLogoutInteractTelemetry(InteractType.TOUCH, InteractSubtype.LOGOUT_INITIATE, '');
    try {
      await this.signOut();
      return true;
    } catch (error) {
      console.error('The user was not signed out', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      return false;
    }
  }

  generateLogoutInteractTelemetry(interactType: InteractType, interactSubtype: InteractSubtype, uid: string): void {
    const { HOME } = Environment;
    this.telemetry.generateInteractTelemetry(interactType, interactSubtype, HOME, PageId.LOGOUT, undefined, {
      UID: uid,
    });
  }

  /** Takes back a sign-in that got no further than its session. Needs no connection, and leaves the screen where it is. */
  async abandonSignIn(): Promise<void> {
    await this.becomeGuest();
    await firstValueFrom(this.preferences.putString(PreferenceKey.IS_SIGN_IN_UNFINISHED, ''));
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
  }

  /** Ends the sign-in, here and at the login site. Another profile must be the active one already. */
  async endSession(): Promise<void> {
    // One that can't be read is ended all the same.
    const session = await firstValueFrom(this.auth.getSession()).catch(() => undefined);
    await firstValueFrom(this.auth.resignSession());
    // What the partner allowed this user to see isn't for the next one.
    await webStorage.removeItem('subOrgIds');
    import('./login-site')
      .then(({ leaveLoginSite }) => leaveLoginSite(session?.id_token))
      .catch((error) => console.warn('The login site was not told of the sign-out', error));
  }

  private async signOut(): Promise<void> {
    await splashScreen.clearPrefs();
    await this.becomeGuest();
    await this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' });
    this.generateLogoutInteractTelemetry(InteractType.OTHER, InteractSubtype.LOGOUT_SUCCESS, '');
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    this.appGlobal.setEnrolledCourseList([]);
  }

  private async becomeGuest(): Promise<void> {
    const guest = await this.guestBeforeLogin();
    await firstValueFrom(this.profiles.setActiveSessionForProfile(guest.uid));
    await this.endSession();
    initTabs(this.container, guestTabsOf(await this.appGlobal.getGuestUserInfo()));
    this.events.publish('UPDATE_TABS');
  }

  /** Any other guest, or a new one, when that one was deleted meanwhile or there was none: nobody must stay signed in for it. */
  private async guestBeforeLogin(): Promise<Profile> {
    const uid = await firstValueFrom(this.preferences.getString(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN));
    if (!uid) {
      await firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_USER_TYPE, ProfileType.TEACHER));
    }
    const guests = await firstValueFrom(this.profiles.getAllProfiles({ local: true }));
    const newGuest = { handle: 'Guest1', profileType: ProfileType.TEACHER, source: ProfileSource.LOCAL };
    return (
      guests.find((guest) => guest.uid === uid) ??
      guests[0] ??
      firstValueFrom(this.profiles.createProfile(newGuest, ProfileSource.LOCAL))
    );
  }
}
