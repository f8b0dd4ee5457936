import type { Route } from '@angular/router';

/** A screen that doesn't exist yet. */
export const comingSoon = (path: string, title: string): Route => ({
  path,
  data: { title },
  loadComponent: () => import('./coming-soon.page').then((m) => m.ComingSoonPage),
});
