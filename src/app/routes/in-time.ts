import type { Routes } from '@angular/router';
import { untilSilent } from '@platform/http/silence';

/** The same routes. A screen whose program doesn't come fails, instead of keeping the user waiting for ever. */
export const inTime = (routes: Routes): Routes =>
  routes.map((route) => {
    const { loadComponent: load, children } = route;
    return {
      ...route,
      ...(load && { loadComponent: () => untilSilent(Promise.resolve(load() as Promise<never>)) }),
      ...(children && { children: inTime(children) }),
    };
  });
