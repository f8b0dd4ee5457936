import type { CorrelationData } from '@sdk';
import type { DistrictMappingNavState } from '../district-mapping/district-mapping.page';
import type { PermissionNavState } from '../permission/permission.component';
import type { ProfileSettingsNavState } from '../profile-settings/profile-settings.page';
import type { ExploreBooksNavState } from '../resources/explore-books/explore-books.page';
import type { UserTypeSelectionNavState } from '../user-type-selection/user-type-selection.page';

/** Every address that the app opens, with the state that its screen takes; `void` when it takes none. */
export interface RouteStates {
  // The first start
  'language-setting': void;
  'language-setting/true': void;
  'user-type-selection': UserTypeSelectionNavState;
  'profile-settings': ProfileSettingsNavState;
  'district-mapping': DistrictMappingNavState;

  // The tabs
  tabs: { loginMode?: 'guest' };
  '/tabs/resources': void;
  '/tabs/courses': void;
  '/tabs/download-manager': void;
  '/tabs/profile': void;
  '/tabs/guest-profile': void;

  // Library and textbooks
  'explore-book': ExploreBooksNavState;
  'collection-detail-qrx': { content: object; corRelation?: CorrelationData[] };

  // Lessons
  'content-details': { content: object; corRelation?: CorrelationData[] };

  // Downloads
  'active-downloads': void;
  'storage-settings': void;

  // Search
  search: { contentType: readonly string[]; source: string };

  // Codes

  // Courses

  // The user's profile

  // Users, groups and reports
  'user-and-groups': { profile?: object };
  reports: { profile?: object };

  // Settings and help
  settings: void;
  'settings/permission': PermissionNavState;
  'faq-help': void;
  'rq-about': void;
}

export type RoutePath = keyof RouteStates;
