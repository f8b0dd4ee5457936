import { inject, Injectable } from '@angular/core';
import { RedirectCommand, type Resolve, Router } from '@angular/router';
import { GenericAppConfig, RouterLinks } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { UtilityService } from '@src/services/utility.service';
import { activeProfile, isProfileComplete } from '@src/util/active-profile';

/** Goes on to the tabs when the profile already has its board, medium and class, or the build doesn't ask for them. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedFrameworkGuard implements Resolve<true | RedirectCommand> {
  private readonly utility = inject(UtilityService);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  private wasActivated = false;

  static readonly isProfileComplete = isProfileComplete;

  /** The check has run: only the first entry of a run is checked. */
  get guardActivated(): boolean {
    return this.wasActivated;
  }

  async resolve(): Promise<true | RedirectCommand> {
    if (this.wasActivated) return true;
    this.wasActivated = true;
    if (await this.isWanted()) return true;
    this.appGlobal.isProfileSettingsCompleted.set(true);
    void this.splashScreen.handleQuorvelSplashScreenActions();
    return new RedirectCommand(this.router.parseUrl(`/${RouterLinks.TABS}`), { replaceUrl: true });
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
