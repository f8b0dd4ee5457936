import { inject, Injectable } from '@angular/core';
import {
  type ActivatedRouteSnapshot,
  type CanActivate,
  type RedirectCommand,
  type Route,
  Router,
} from '@angular/router';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { firstValueFrom } from 'rxjs';
import { openInstead } from './first-start-step';

/** Leads users who are signed in, or have been through the first start, to the tabs. */
@Injectable({ providedIn: 'root' })
export class HasNotBeenOnboardedGuard implements CanActivate {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly auth = inject(AUTH_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  /** Screens that were shown once stay open for the rest of the run: going back through them is no new start. */
  private readonly entered = new WeakSet<Route>();

  async canActivate({ routeConfig }: ActivatedRouteSnapshot): Promise<boolean | RedirectCommand> {
    if (routeConfig && this.entered.has(routeConfig)) return true;
    const isOnboarded = await this.isOnboarded();
    this.appGlobal.isProfileSettingsCompleted.set(isOnboarded);
    if (isOnboarded) {
      void this.splashScreen.handleQuorvelSplashScreenActions();
      return openInstead(this.router.parseUrl(`/${RouterLinks.TABS}`));
    }
    if (routeConfig) this.entered.add(routeConfig);
    return true;
  }

  private async isOnboarded(): Promise<boolean> {
    const completed = await firstValueFrom(this.preferences.getString(PreferenceKey.IS_ONBOARDING_COMPLETED));
    if (completed === 'true') return true;
    return firstValueFrom(this.auth.getSession()).then(
      (session) => !!session,
      (error) => {
        console.error('The signed-in session was not read', error);
        return false;
      },
    );
  }
}
