import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

export const searchRoutes: Routes = [
  { path: RouterLinks.SEARCH, loadComponent: () => import('../search/search.page').then((m) => m.SearchPage) },
  {
    path: RouterLinks.FILTERS,
    loadComponent: () => import('../search/filters/filters.page').then((m) => m.FiltersPage),
  },
  // These two are sheets over the courses tab, and can't stand by themselves.
  { path: RouterLinks.PAGE_FILTER, redirectTo: RouterLinks.TABS },
  { path: RouterLinks.PAGE_FILTER_OPTIONS, redirectTo: RouterLinks.TABS },
];
