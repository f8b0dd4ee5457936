import { inject, Injectable } from '@angular/core';
import { type ActivatedRouteSnapshot, RedirectCommand, type Resolve, Router } from '@angular/router';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { firstValueFrom } from 'rxjs';

/** Skips the language screen at a start of the app when a language was chosen before. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedLanguageGuard implements Resolve<true | RedirectCommand> {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  /** Only the first entry of a run is a start of the app. */
  private guardActivated = false;

  async resolve({ queryParams }: ActivatedRouteSnapshot): Promise<true | RedirectCommand> {
    if (queryParams['onReload'] === 'true') this.guardActivated = true;
    if (this.guardActivated) return true;
    this.guardActivated = true;
    if (await firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE))) {
      const state = { forwardMigration: true };
      return new RedirectCommand(this.router.parseUrl(`/${RouterLinks.USER_TYPE_SELECTION}`), {
        replaceUrl: true,
        state,
      });
    }
    void this.splashScreen.handleQuorvelSplashScreenActions();
    return true;
  }
}
