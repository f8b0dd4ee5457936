import { inject, Injectable } from '@angular/core';
import { type ActivatedRouteSnapshot, RedirectCommand, type Resolve, Router } from '@angular/router';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { firstValueFrom } from 'rxjs';

/** Goes on to the tabs at a start of the app when the user has said before who they are. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedUserTypeGuard implements Resolve<true | RedirectCommand> {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  /** Only the first entry of a run is a start of the app. */
  private guardActivated = false;

  async resolve({ queryParams }: ActivatedRouteSnapshot): Promise<true | RedirectCommand> {
    if (queryParams['onReload'] === 'true') this.guardActivated = true;
    if (this.guardActivated) return true;
    this.guardActivated = true;
    if (!(await firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_USER_TYPE)))) return true;
    void this.splashScreen.handleQuorvelSplashScreenActions();
    const state = { forwardMigration: true };
    return new RedirectCommand(this.router.parseUrl(`/${RouterLinks.TABS}`), { replaceUrl: true, state });
  }
}
