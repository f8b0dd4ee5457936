import { inject, Injectable } from '@angular/core';
import { type ActivatedRouteSnapshot, type RedirectCommand, type Resolve, Router } from '@angular/router';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { firstValueFrom } from 'rxjs';
import { FirstEntry, openInstead } from './first-start-step';

/** Skips the language screen at a start of the app when a language was chosen before. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedLanguageGuard implements Resolve<true | RedirectCommand> {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly router = inject(Router);
  private readonly firstEntry = new FirstEntry();

  async resolve(route: ActivatedRouteSnapshot): Promise<true | RedirectCommand> {
    // Only a start skips it: who comes here from another screen, also after a reload there, wants to see it.
    if (!this.firstEntry.begins(route) || this.router.navigated) return true;
    if (await firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE))) {
      return openInstead(this.router.parseUrl(`/${RouterLinks.USER_TYPE_SELECTION}`), { forwardMigration: true });
    }
    void this.splashScreen.handleQuorvelSplashScreenActions();
    return true;
  }
}
