import { inject, Injectable } from '@angular/core';
import { splashScreen } from '@platform/splash';
import type { Profile } from '@sdk';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, guestTabsOf, initTabs } from '../container.service';
import { type Activation, PhoneUserService } from './phone-user.service';
import { ScreensService } from './screens.service';

/** Gives the device to another of its users, in two steps: a play can lie between them. */
@Injectable({ providedIn: 'root' })
export class ProfileSwitchHandler {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly container = inject(ContainerService);
  private readonly phoneUser = inject(PhoneUserService);
  private readonly screens = inject(ScreensService);

  /** From now on what is played is recorded for this user. When it fails, the user and the group of before are active. */
  async setAsCurrentUser(user: Profile, activation: Activation = {}): Promise<void> {
    await this.phoneUser.inTurn(() => this.phoneUser.become(user, activation));
    if (!activation.keepSignIn && this.appGlobal.isUserLoggedIn()) await splashScreen.clearPrefs();
  }

  /** The profile must be the active one already. Whoever is signed in is signed out, and the tabs open. */
  async switchUser({ profileType }: Pick<Profile, 'profileType'>): Promise<void> {
    if (await this.phoneUser.settle()) await splashScreen.clearPrefs();
    initTabs(this.container, guestTabsOf(profileType));
    await this.screens.openForNewUser();
  }
}
