/*
 * Gives the settings with their nested screens, and the notification, help and about pages beside
 * them at top level. The settings' parent route has no component: its child with the empty path
 * shows the page at the bare address.
 */
import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

export const settingsRoutes: Routes = [
  {
    path: RouterLinks.SETTINGS,
    children: [
      { path: '', loadComponent: () => import('../settings/settings.page').then((m) => m.SettingsPage) },
      {
        path: RouterLinks.DATA_SYNC,
        loadComponent: () => import('../settings/data-sync/data-sync.component').then((m) => m.DataSyncComponent),
      },
      {
        path: RouterLinks.PERMISSION,
        // Belongs under the settings by its address only; its folder stands beside theirs.
        loadComponent: () => import('../permission/permission.component').then((m) => m.PermissionComponent),
      },
      {
        path: RouterLinks.ABOUT_US,
        loadComponent: () => import('../settings/about-us/about-us.component').then((m) => m.AboutUsComponent),
      },
    ],
  },
  {
    path: RouterLinks.NOTIFICATION,
    // Not a child of the settings, so its address doesn't begin with theirs.
    loadComponent: () => import('../notification/notification.page').then((m) => m.NotificationPage),
  },
  { path: RouterLinks.FAQ_HELP, loadComponent: () => import('../faq-help/faq-help.page').then((m) => m.FaqHelpPage) },
  {
    path: RouterLinks.FAQ_REPORT_ISSUE,
    loadComponent: () => import('../faq-report-issue/faq-report-issue.page').then((m) => m.FaqReportIssuePage),
  },
  { path: 'rq-about', loadComponent: () => import('../rq-about/rq-about.page').then((m) => m.RqAboutPage) },
];
