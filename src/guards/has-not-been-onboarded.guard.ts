import { inject, Injectable } from '@angular/core';
import {
  type ActivatedRouteSnapshot,
  type CanActivate,
  type RedirectCommand,
  type Route,
  Router,
} from '@angular/router';
import { RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { FirstStartService } from '@src/services/first-start.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { openInstead } from './first-start-step';

/** Leads users who are signed in, or have been through the first start, to the tabs. */
@Injectable({ providedIn: 'root' })
export class HasNotBeenOnboardedGuard implements CanActivate {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly firstStart = inject(FirstStartService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  /** Screens that were shown once stay open for the rest of the run: going back through them is no new start. */
  private readonly entered = new WeakSet<Route>();

  async canActivate({ routeConfig }: ActivatedRouteSnapshot): Promise<boolean | RedirectCommand> {
    if (routeConfig && this.entered.has(routeConfig)) return true;
    const isOnboarded = await this.firstStart.isOver();
    this.appGlobal.isProfileSettingsCompleted.set(isOnboarded);
    if (isOnboarded) {
      void this.splashScreen.handleQuorvelSplashScreenActions();
      return openInstead(this.router.parseUrl(`/${RouterLinks.TABS}`));
    }
    if (routeConfig) this.entered.add(routeConfig);
    return true;
  }
}
