/*
 * Chooses where a user goes after the search page, from the page that opened it, whether the user
 * is a guest, and how far the first start has come. Outside the first start it simply goes back.
 * Otherwise it opens the next step that is still missing: profile settings, then the place, then
 * the tabs.
 */
import { inject, Injectable } from '@angular/core';
import { PageId, RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { DeclaredLocationService } from '@src/services/declared-location.service';
import { NavigationService } from '@src/services/navigation.service';

/**
 * Puts the next step in the place of the search page, so that going back from it does not lead to
 * the search again.
 */
const REPLACE = { replace: true };

/** Leaves the search page. A guest who has scanned a code during the first start goes on with the step that is due. */
@Injectable({ providedIn: 'root' })
export class SearchExit {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly declaredLocation = inject(DeclaredLocationService);
  private readonly navigation = inject(NavigationService);

  navigateToPreviousPage(source?: PageId): Promise<unknown> {
    const isFromSettings = source === PageId.ONBOARDING_PROFILE_PREFERENCES;
    const isFirstStart = this.appGlobal.isGuestUser() && (isFromSettings || source === PageId.PERMISSION);
    // A signed-in user leaves here whatever the source, and so does a guest who came from, say,
    // the library.
    if (!isFirstStart) return this.navigation.back();
    if (this.appGlobal.isOnBoardingCompleted()) return this.finishFirstStart();
    // From the permission page with onboarding still open, the page below is the right one to
    // return to.
    if (!isFromSettings) return this.navigation.back();
    return this.navigation.open(RouterLinks.PROFILE_SETTINGS, { showFrameworkCategoriesMenu: true }, REPLACE);
  }

  private async finishFirstStart(): Promise<unknown> {
    // Both must hold: settings that are incomplete are asked for just when the category page is to
    // be displayed at all.
    if (!this.appGlobal.isProfileSettingsCompleted() && this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE()) {
      const state = { hideBackButton: true, showFrameworkCategoriesMenu: true };
      return this.navigation.open(RouterLinks.PROFILE_SETTINGS, state, REPLACE);
    }
    return (await this.declaredLocation.isDeviceLocationAvailable())
      ? this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' }, REPLACE)
      : this.navigation.open(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false }, REPLACE);
  }
}
