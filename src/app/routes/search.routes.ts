import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const searchRoutes: Routes = [
  comingSoon(RouterLinks.SEARCH, 'Search'),
  comingSoon(RouterLinks.PAGE_FILTER, 'Filter'),
  comingSoon(RouterLinks.PAGE_FILTER_OPTIONS, 'Filter'),
  comingSoon('filters', 'Filter'),
];
