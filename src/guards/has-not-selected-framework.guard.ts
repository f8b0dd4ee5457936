import { inject, Injectable } from '@angular/core';
import { RedirectCommand, type Resolve, Router } from '@angular/router';
import type { Profile } from '@sdk';
import { GenericAppConfig, ProfileConstants, RouterLinks } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { UtilityService } from '@src/services/utility.service';
import { firstValueFrom } from 'rxjs';

/** Goes on to the tabs when the profile already has its board, medium and class, or the build doesn't ask for them. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedFrameworkGuard implements Resolve<true | RedirectCommand> {
  private readonly utility = inject(UtilityService);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  private wasActivated = false;

  static isProfileComplete({ syllabus, board, grade, medium }: Partial<Profile> = {}): boolean {
    return !!(syllabus?.[0] && board?.length && grade?.length && medium?.length);
  }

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
      const request = { requiredFields: [...ProfileConstants.REQUIRED_FIELDS] };
      const profile = await firstValueFrom(this.profiles.getActiveSessionProfile(request));
      return !HasNotSelectedFrameworkGuard.isProfileComplete(profile);
    } catch (error) {
      console.error('Whether the profile is complete was not read', error);
      return true;
    }
  }
}
