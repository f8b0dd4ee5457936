import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const reportsRoutes: Routes = [
  {
    path: RouterLinks.REPORTS,
    children: [
      comingSoon('', 'REPORTS'),
      comingSoon(RouterLinks.REPORTS_LIST, 'REPORTS'),
      comingSoon(RouterLinks.USER_REPORT, 'REPORTS'),
      comingSoon(RouterLinks.GROUP_REPORT, 'REPORTS'),
    ],
  },
];
