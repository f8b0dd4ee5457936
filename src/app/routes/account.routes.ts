import type { Route, Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const guestProfileTab: Route = comingSoon(RouterLinks.GUEST_PROFILE, 'PROFILE_BNAV');
export const profileTab: Route = comingSoon(RouterLinks.PROFILE, 'PROFILE_BNAV');

export const accountRoutes: Routes = [
  {
    path: RouterLinks.PROFILE,
    children: [
      comingSoon('', 'PROFILE_BNAV'),
      comingSoon(RouterLinks.GUEST_PROFILE, 'PROFILE_BNAV'),
      comingSoon(RouterLinks.GUEST_EDIT, 'PROFILE_BNAV'),
      comingSoon(RouterLinks.PERSONAL_DETAILS_EDIT, 'PROFILE_BNAV'),
      comingSoon(RouterLinks.CATEGORIES_EDIT, 'PROFILE_BNAV'),
    ],
  },
  comingSoon(RouterLinks.TERMS_AND_CONDITIONS, 'Terms of use'),
  comingSoon(RouterLinks.GUEST_EDIT, 'PROFILE_BNAV'),
];
