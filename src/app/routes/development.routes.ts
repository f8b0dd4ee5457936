import type { Routes } from '@angular/router';

/** Pages for ourselves, opened by typing their address. The production build drops this branch, and the pages with it. */
export const developmentRoutes: Routes =
  typeof ngDevMode !== 'undefined' && ngDevMode
    ? [{ path: 'gallery', loadComponent: () => import('../gallery/gallery.page').then((m) => m.GalleryPage) }]
    : [];
