import type { Route, Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const downloadsTab: Route = comingSoon(RouterLinks.DOWNLOAD_MANAGER, 'DOWNLOAD_BNAV');

export const downloadsRoutes: Routes = [
  {
    path: RouterLinks.DOWNLOAD_MANAGER,
    children: [
      comingSoon('', 'DOWNLOAD_BNAV'),
      comingSoon(RouterLinks.NO_DOWNLOADS, 'DOWNLOAD_BNAV'),
      comingSoon(RouterLinks.DOWNLOADS_TAB, 'DOWNLOAD_BNAV'),
      comingSoon(RouterLinks.DOWNLOADS_HEADER, 'DOWNLOAD_BNAV'),
      comingSoon(RouterLinks.STORAGE_SETTINGS, 'Storage'),
    ],
  },
  comingSoon(RouterLinks.STORAGE_SETTINGS, 'Storage'),
  comingSoon(RouterLinks.ACTIVE_DOWNLOADS, 'DOWNLOAD_BNAV'),
];
