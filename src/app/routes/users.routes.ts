import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

/** Also reached at top level: the screens of a group open each other there. */
const groupRoutes: Routes = [
  comingSoon(RouterLinks.GROUP_DETAILS, 'Group'),
  comingSoon(RouterLinks.ADD_OR_REMOVE_GROUP_USER, 'Group members'),
  comingSoon(RouterLinks.CREATE_GROUP, 'New group'),
  comingSoon(RouterLinks.GROUP_MEMBERS, 'Group members'),
  comingSoon(RouterLinks.SHARE_USER_AND_GROUPS, 'Share users and groups'),
];

export const usersRoutes: Routes = [
  { path: RouterLinks.USER_AND_GROUPS, children: [comingSoon('', 'USERS_AND_GROUPS'), ...groupRoutes] },
  ...groupRoutes,
];
