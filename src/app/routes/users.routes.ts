/*
 * Builds the addresses for users and groups from one shared list, which is spread both under the
 * parent path and at top level. The parent has no component, and its child with the empty path
 * shows the overview of users and groups.
 */
import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

/** Also reached at top level: the screens of a group open each other there. */
const groupRoutes: Routes = [
  {
    path: RouterLinks.GROUP_DETAILS,
    loadComponent: () => import('../user-and-groups/group-details/group-details.page').then((m) => m.GroupDetailsPage),
  },
  {
    path: RouterLinks.ADD_OR_REMOVE_GROUP_USER,
    loadComponent: () =>
      import('../user-and-groups/add-or-remove-group-user/add-or-remove-group-user.page').then(
        (m) => m.AddOrRemoveGroupUserPage,
      ),
  },
  {
    path: RouterLinks.CREATE_GROUP,
    loadComponent: () => import('../user-and-groups/create-group/create-group.page').then((m) => m.CreateGroupPage),
  },
  {
    path: RouterLinks.GROUP_MEMBERS,
    loadComponent: () => import('../user-and-groups/group-members/group-members.page').then((m) => m.GroupMembersPage),
  },
  {
    path: RouterLinks.SHARE_USER_AND_GROUPS,
    loadComponent: () =>
      import('../user-and-groups/share-user-and-groups/share-user-and-groups.page').then(
        (m) => m.ShareUserAndGroupsPage,
      ),
  },
];

/**
 * Each group screen thus has two addresses, such as 'user-and-groups/group-details' and
 * 'group-details', and a route added to the shared list gets both. Both places hold the same route
 * objects until inTime copies them.
 */
export const usersRoutes: Routes = [
  {
    path: RouterLinks.USER_AND_GROUPS,
    children: [
      {
        path: '',
        loadComponent: () => import('../user-and-groups/user-and-groups.page').then((m) => m.UserAndGroupsPage),
      },
      ...groupRoutes,
    ],
  },
  ...groupRoutes,
];
