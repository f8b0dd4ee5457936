import { inject, Injectable } from '@angular/core';
import { splashScreen } from '@platform/splash';
import { type Profile, ProfileType } from '@sdk';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, GUEST_STUDENT_TABS, GUEST_TEACHER_TABS, initTabs } from '../container.service';
import { Events } from '../events.service';
import { NavigationService } from '../navigation.service';

/** Gives the app to the user who was picked for a play. */
@Injectable({ providedIn: 'root' })
export class ProfileSwitchHandler {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);

  /** The profile must be the active one already. Whoever is signed in is signed out, and the tabs open. */
  async switchUser({ profileType }: Pick<Profile, 'profileType'>): Promise<void> {
    if (this.appGlobal.isUserLoggedIn()) {
      await firstValueFrom(this.auth.resignSession());
      await splashScreen.clearPrefs();
    }
    initTabs(this.container, profileType === ProfileType.STUDENT ? GUEST_STUDENT_TABS : GUEST_TEACHER_TABS);
    await firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_USER_TYPE, profileType));
    this.events.publish('refresh:profile');
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    this.appGlobal.setSelectedUser(undefined);
    await this.navigation.open(RouterLinks.TABS);
  }
}
