import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const settingsRoutes: Routes = [
  {
    path: RouterLinks.SETTINGS,
    children: [
      comingSoon('', 'SETTINGS'),
      comingSoon(RouterLinks.DATA_SYNC, 'Data sync'),
      {
        path: RouterLinks.PERMISSION,
        loadComponent: () => import('../permission/permission.component').then((m) => m.PermissionComponent),
      },
      comingSoon(RouterLinks.ABOUT_US, 'ABOUT_US'),
    ],
  },
  comingSoon(RouterLinks.NOTIFICATION, 'Notifications'),
  comingSoon(RouterLinks.FAQ_HELP, 'HELP'),
  comingSoon(RouterLinks.FAQ_REPORT_ISSUE, 'Report an issue'),
  comingSoon('rq-about', 'ABOUT_US'),
];
