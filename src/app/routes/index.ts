import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';
import { accountRoutes, guestProfileTab, profileTab } from './account.routes';
import { coursesRoutes, coursesTab } from './courses.routes';
import { developmentRoutes } from './development.routes';
import { downloadsRoutes, downloadsTab } from './downloads.routes';
import { firstStartRoutes } from './first-start.routes';
import { lessonRoutes } from './lesson.routes';
import { inTime } from './in-time';
import { libraryRoutes, libraryTab } from './library.routes';
import { reportsRoutes } from './reports.routes';
import { scanRoutes } from './scan.routes';
import { searchRoutes } from './search.routes';
import { settingsRoutes } from './settings.routes';
import { textbookRoutes } from './textbook.routes';
import { usersRoutes } from './users.routes';

/** The first one that fits an address is taken. */
export const routes: Routes = [
  ...inTime([
    { path: '', pathMatch: 'full', redirectTo: RouterLinks.LANGUAGE_SETTING },
    ...firstStartRoutes,
    {
      path: RouterLinks.TABS,
      loadComponent: () => import('../tabs/tabs.page').then((m) => m.TabsPage),
      children: [
        libraryTab,
        coursesTab,
        guestProfileTab,
        profileTab,
        downloadsTab,
        { path: '', pathMatch: 'full', redirectTo: RouterLinks.RESOURCES },
      ],
    },
    ...usersRoutes,
    ...libraryRoutes,
    ...settingsRoutes,
    ...reportsRoutes,
    ...downloadsRoutes,
    ...coursesRoutes,
    ...searchRoutes,
    ...accountRoutes,
    ...scanRoutes,
    ...textbookRoutes,
    ...lessonRoutes,
  ]),
  ...developmentRoutes,
];

/** The first parts of the screens' addresses; every other one is a link into the app, or a page of the server. */
export const screens = [...new Set(routes.map(({ path }) => path!.split('/')[0]!))].filter(Boolean);

/** The first parts of all addresses that are the app's: also links to lessons, courses and the codes of printed books. */
export const appAddresses = [...screens, 'play', 'explore-course', 'zorv'];
