import { inject, Injectable } from '@angular/core';
import { type RedirectCommand, type Resolve, Router } from '@angular/router';
import { RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { FirstStartService } from '@src/services/first-start.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { isProfileComplete } from '@src/util/active-profile';
import { FirstEntry, openInstead } from './first-start-step';

/** Goes on to the tabs when the profile already has its board, medium and class, or the build doesn't ask for them. */
@Injectable({ providedIn: 'root' })
export class HasNotSelectedFrameworkGuard implements Resolve<true | RedirectCommand> {
  private readonly firstStart = inject(FirstStartService);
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
    if (!this.firstEntry.begins() || (await this.firstStart.asksForClass())) return true;
    this.appGlobal.isProfileSettingsCompleted.set(true);
    void this.splashScreen.handleQuorvelSplashScreenActions();
    return openInstead(this.router.parseUrl(`/${RouterLinks.TABS}`));
  }
}
