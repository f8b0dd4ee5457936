/*
 * Ties the profile, its edit pages and the terms and conditions to pages whose code is fetched
 * when they are first opened. The two tabs are exported singly as well as being part of the list.
 */
import type { Route, Routes } from '@angular/router';
import { RouterLinks } from '../constants';

export const guestProfileTab: Route = {
  path: RouterLinks.GUEST_PROFILE,
  loadComponent: () => import('../profile/guest-profile/guest-profile.page').then((m) => m.GuestProfilePage),
};

export const profileTab: Route = {
  path: RouterLinks.PROFILE,
  loadComponent: () => import('../profile/profile.page').then((m) => m.ProfilePage),
};

/**
 * Listed twice below, so the page opens both under the profile's path and at the top level.
 */
const guestEdit: Route = {
  path: RouterLinks.GUEST_EDIT,
  loadComponent: () => import('../profile/guest-edit/guest-edit.page').then((m) => m.GuestEditPage),
};

/**
 * The profile page fills the parent's own path. Spreading it into a copy leaves the path of the
 * exported profileTab unchanged.
 */
export const accountRoutes: Routes = [
  {
    path: RouterLinks.PROFILE,
    children: [
      { ...profileTab, path: '' },
      guestProfileTab,
      guestEdit,
      {
        path: RouterLinks.PERSONAL_DETAILS_EDIT,
        loadComponent: () =>
          import('../profile/personal-details-edit/personal-details-edit.page').then((m) => m.PersonalDetailsEditPage),
      },
      {
        path: RouterLinks.CATEGORIES_EDIT,
        loadComponent: () =>
          import('../profile/categories-edit/categories-edit.page').then((m) => m.CategoriesEditPage),
      },
    ],
  },
  {
    path: RouterLinks.TERMS_AND_CONDITIONS,
    loadComponent: () =>
      import('../terms-and-conditions/terms-and-conditions.page').then((m) => m.TermsAndConditionsPage),
  },
  guestEdit,
];
