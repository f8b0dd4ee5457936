import type { Route, Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const libraryTab: Route = {
  path: RouterLinks.RESOURCES,
  loadComponent: () => import('../resources/explore-books/explore-books.page').then((m) => m.ExploreBooksPage),
};

export const libraryRoutes: Routes = [
  comingSoon(RouterLinks.RESOURCES, 'LIBRARY_BNAV'),
  comingSoon(RouterLinks.VIEW_MORE_ACTIVITY, 'VIEW_ALL'),
  comingSoon(RouterLinks.TEXTBOOK_VIEW_MORE, 'VIEW_ALL'),
  {
    path: RouterLinks.EXPLORE_BOOK,
    loadComponent: () => import('../resources/explore-books/explore-books.page').then((m) => m.ExploreBooksPage),
  },
];
