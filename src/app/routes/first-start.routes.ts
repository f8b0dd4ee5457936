/*
 * Leads a new user through the choice of language, user type and profile settings, with guards on
 * these steps, and adds the district mapping page, which has none.
 */
import type { Routes } from '@angular/router';
import {
  HasNotBeenOnboardedGuard,
  HasNotSelectedFrameworkGuard,
  HasNotSelectedLanguageGuard,
  HasNotSelectedUserTypeGuard,
} from '@src/guards';
import { RouterLinks } from '../constants';
// Not lazy: every start fetches it anyway, and as a part of the first script it takes fewer bytes and requests.
import { LanguageSettingsPage } from '../language-settings/language-settings.page';

/**
 * The language page has two entries. The one with a parameter is unguarded, so it still opens
 * after onboarding; the one without goes through HasNotBeenOnboardedGuard. In the guarded routes
 * canActivate is settled before resolve, so the second guard, used as a resolver, runs only if the
 * first lets the user in.
 */
export const firstStartRoutes: Routes = [
  {
    path: `${RouterLinks.LANGUAGE_SETTING}/:isFromSettings`,
    component: LanguageSettingsPage,
  },
  {
    path: RouterLinks.LANGUAGE_SETTING,
    component: LanguageSettingsPage,
    canActivate: [HasNotBeenOnboardedGuard],
    resolve: { message: HasNotSelectedLanguageGuard },
  },
  {
    path: RouterLinks.USER_TYPE_SELECTION,
    loadComponent: () => import('../user-type-selection/user-type-selection.page').then((m) => m.UserTypeSelectionPage),
    canActivate: [HasNotBeenOnboardedGuard],
    resolve: { message: HasNotSelectedUserTypeGuard },
  },
  {
    path: RouterLinks.PROFILE_SETTINGS,
    loadComponent: () => import('../profile-settings/profile-settings.page').then((m) => m.ProfileSettingsPage),
    canActivate: [HasNotBeenOnboardedGuard],
    resolve: { message: HasNotSelectedFrameworkGuard },
  },
  {
    path: RouterLinks.DISTRICT_MAPPING,
    loadComponent: () => import('../district-mapping/district-mapping.page').then((m) => m.DistrictMappingPage),
  },
];
