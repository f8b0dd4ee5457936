/*
 * Gives the library's tab and its top-level screens, each loaded when first opened. One path
 * serves twice: inside the tabs it shows the books, at top level another component.
 */
import type { Route, Routes } from '@angular/router';
import { RouterLinks } from '../constants';

/**
 * Its path is relative to the tabs' route that takes it as a child, so it doesn't clash with the
 * equal path below.
 */
export const libraryTab: Route = {
  path: RouterLinks.RESOURCES,
  loadComponent: () => import('../resources/explore-books/explore-books.page').then((m) => m.ExploreBooksPage),
};

export const libraryRoutes: Routes = [
  {
    path: RouterLinks.RESOURCES,
    loadComponent: () => import('../resources/resources.component').then((m) => m.ResourcesComponent),
  },
  {
    path: RouterLinks.VIEW_MORE_ACTIVITY,
    loadComponent: () =>
      import('../view-more-activity/view-more-activity.component').then((m) => m.ViewMoreActivityComponent),
  },
  {
    path: RouterLinks.TEXTBOOK_VIEW_MORE,
    loadComponent: () => import('../textbook-view-more/textbook-view-more.page').then((m) => m.TextbookViewMorePage),
  },
  {
    path: RouterLinks.EXPLORE_BOOK,
    loadComponent: () => import('../resources/explore-books/explore-books.page').then((m) => m.ExploreBooksPage),
  },
];
