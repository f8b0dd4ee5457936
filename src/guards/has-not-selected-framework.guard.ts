import { inject, Injectable } from '@angular/core';
import { type RedirectCommand, type Resolve, Router } from '@angular/router';
import { GenericAppConfig, RouterLinks } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { UtilityService } from '@src/services/utility.service';
import { activeProfile, isProfileComplete } from '@src/util/active-profile';
import { FirstEntry, openInstead } from './first-start-step';

/** Goes on to the tabs when the profile already has its board, medium and class, or the build doesn't ask for them. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedFrameworkGuard implements Resolve<true | RedirectCommand> {
  private readonly utility = inject(UtilityService);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  private readonly firstEntry = new FirstEntry();

  static readonly isProfileComplete = isProfileComplete;

  /** The check has run, or is running. */
  get guardActivated(): boolean {
    return this.firstEntry.isOver;
  }

  async resolve(): Promise<true | RedirectCommand> {
    if (!this.firstEntry.begins() || (await this.isWanted())) return true;
    this.appGlobal.isProfileSettingsCompleted.set(true);
    void this.splashScreen.handleQuorvelSplashScreenActions();
    return openInstead(this.router.parseUrl(`/${RouterLinks.TABS}`));
  }

  /** The screen asks for what it can't find out. */
  private async isWanted(): Promise<boolean> {
    try {
      const flag = await this.utility.getBuildConfigValue(GenericAppConfig.DISPLAY_ONBOARDING_CATEGORY_PAGE);
      if (flag !== 'true') return false;
      const profile = await activeProfile(this.profiles);
      return !isProfileComplete(profile);
    } catch (error) {
      console.error('Whether the profile is complete was not read', error);
      return true;
    }
  }
}
