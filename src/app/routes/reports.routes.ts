/*
 * Nests the report screens under a parent without a component of its own, which only adds the
 * first part to their addresses.
 */
import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

/**
 * The empty child matches longer addresses too, but has no children to take the rest, so the
 * router goes on to its siblings.
 */
export const reportsRoutes: Routes = [
  {
    path: RouterLinks.REPORTS,
    children: [
      { path: '', loadComponent: () => import('../reports/reports.page').then((m) => m.ReportsPage) },
      {
        path: RouterLinks.REPORTS_LIST,
        loadComponent: () => import('../reports/report-list/report-list.component').then((m) => m.ReportListComponent),
      },
      {
        path: RouterLinks.USER_REPORT,
        loadComponent: () => import('../reports/user-report/user-report.component').then((m) => m.UserReportComponent),
      },
      {
        path: RouterLinks.GROUP_REPORT,
        loadComponent: () =>
          import('../reports/group-report-list/group-report-list.component').then((m) => m.GroupReportListComponent),
      },
    ],
  },
];
