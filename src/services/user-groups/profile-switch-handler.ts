import { inject, Injectable } from '@angular/core';
import { splashScreen } from '@platform/splash';
import { type Profile, ProfileType } from '@sdk';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, GROUP_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, guestTabsOf, initTabs } from '../container.service';
import { Events } from '../events.service';
import { LogoutHandlerService } from '../handlers/logout-handler.service';
import { NavigationService } from '../navigation.service';

interface Activation {
  /** The group that the user acts in; without it no group is active afterwards. */
  gid?: string;
  /** Whoever is signed in stays so until `switchUser`. */
  keepSignIn?: boolean;
}

/** Gives the device to another of its users, in two steps: a play can lie between them. */
@Injectable({ providedIn: 'root' })
export class ProfileSwitchHandler {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly groups = inject(GROUP_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly logout = inject(LogoutHandlerService);
  private readonly navigation = inject(NavigationService);

  /** From now on what is played is recorded for this user. When it fails, the user and the group of before are active. */
  async setAsCurrentUser({ uid, profileType }: Profile, { gid, keepSignIn }: Activation = {}): Promise<void> {
    const before = await this.activeIds();
    try {
      // The group first: the event that starts the user's session names it.
      await this.activateGroup(gid);
      await firstValueFrom(this.profiles.setActiveSessionForProfile(uid));
      if (!keepSignIn) await this.signOut();
    } catch (error) {
      const now = await this.activeIds();
      if (now.gid !== before.gid) await this.activateGroup(before.gid);
      if (now.uid !== before.uid) await firstValueFrom(this.profiles.setActiveSessionForProfile(before.uid));
      throw error;
    }
    // The app may be closed before the second step.
    await this.storeUserType(profileType);
  }

  /** The profile must be the active one already. Whoever is signed in is signed out, and the tabs open. */
  async switchUser({ profileType }: Pick<Profile, 'profileType'>): Promise<void> {
    await this.signOut();
    initTabs(this.container, guestTabsOf(profileType));
    await this.storeUserType(profileType);
    this.events.publish('refresh:profile');
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    this.appGlobal.setSelectedUser(undefined);
    await this.navigation.open(RouterLinks.TABS);
  }

  private async storeUserType(profileType: ProfileType): Promise<void> {
    await firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_USER_TYPE, profileType));
  }

  private async activeIds(): Promise<{ uid: string; gid?: string }> {
    const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
    return { uid, gid: (await firstValueFrom(this.groups.getActiveGroupSession()))?.gid };
  }

  private async activateGroup(gid?: string): Promise<void> {
    if (gid) await firstValueFrom(this.groups.setActiveSessionForGroup(gid));
    else await firstValueFrom(this.groups.removeActiveGroupSession());
  }

  private async signOut(): Promise<void> {
    if (!(await firstValueFrom(this.auth.getSession()))) return;
    await splashScreen.clearPrefs();
    await this.logout.endSession();
    this.appGlobal.setEnrolledCourseList([]);
  }
}
