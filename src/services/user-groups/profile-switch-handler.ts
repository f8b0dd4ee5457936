import { inject, Injectable } from '@angular/core';
import { splashScreen } from '@platform/splash';
import type { Profile } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, guestTabsOf, initTabs } from '../container.service';
import { Events } from '../events.service';
import { NavigationService } from '../navigation.service';
import { type Activation, PhoneUserService } from './phone-user.service';

/** Gives the device to another of its users, in two steps: a play can lie between them. */
@Injectable({ providedIn: 'root' })
export class ProfileSwitchHandler {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly phoneUser = inject(PhoneUserService);

  /** From now on what is played is recorded for this user. When it fails, the user and the group of before are active. */
  async setAsCurrentUser(user: Profile, activation: Activation = {}): Promise<void> {
    await this.phoneUser.become(user, activation);
    if (!activation.keepSignIn) await this.forgetSignedInUser();
  }

  /** The profile must be the active one already. Whoever is signed in is signed out, and the tabs open. */
  async switchUser({ profileType }: Pick<Profile, 'profileType'>): Promise<void> {
    await this.phoneUser.settle();
    await this.forgetSignedInUser();
    initTabs(this.container, guestTabsOf(profileType));
    this.events.publish('refresh:profile');
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    this.appGlobal.setSelectedUser(undefined);
    await this.navigation.open(RouterLinks.TABS);
  }

  private async forgetSignedInUser(): Promise<void> {
    if (!this.appGlobal.isUserLoggedIn()) return;
    await splashScreen.clearPrefs();
    this.appGlobal.setEnrolledCourseList([]);
  }
}
