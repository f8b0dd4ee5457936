/*
 * Ties the addresses that the app navigates to with the type of state that goes along, so that the
 * compiler can check both together. The state types stand beside their screens and are gathered
 * here into one map, whose keys then serve as the type of an address. All imports are type
 * imports, which vanish when compiled, so naming a screen's state here doesn't load that screen's
 * code. The keys are literal text and not taken from RouterLinks: a path that changes there must
 * be changed here by hand.
 */
import type { CollectionDetailNavState, TextbookTocNavState } from '../collection-detail-qrx/nav-state';
import type { ContentDetailsNavState } from '../content-details/nav-state';
import type { CourseBatchesNavState } from '../course-batches/nav-state';
import type { DistrictMappingNavState } from '../district-mapping/nav-state';
import type { EnrolledCourseDetailsNavState } from '../enrolled-course-details-page/nav-state';
import type { FaqReportIssueNavState } from '../faq-report-issue/nav-state';
import type { PermissionNavState } from '../permission/nav-state';
import type { PlayerNavState } from '../player/nav-state';
import type { GuestEditNavState } from '../profile/guest-edit/nav-state';
import type { PersonalDetailsEditNavState } from '../profile/personal-details-edit/nav-state';
import type { ProfileSettingsNavState } from '../profile-settings/nav-state';
import type { QrcoderesultNavState } from '../qrcoderesult/nav-state';
import type {
  GroupReportNavState,
  ReportListNavState,
  ReportsNavState,
  UserReportNavState,
} from '../reports/nav-state';
import type { ExploreBooksNavState } from '../resources/explore-books/nav-state';
import type { FiltersNavState } from '../search/filters/nav-state';
import type { SearchNavState } from '../search/nav-state';
import type { TextbookViewMoreNavState } from '../textbook-view-more/nav-state';
import type {
  AddOrRemoveGroupUserNavState,
  CreateGroupNavState,
  GroupDetailsNavState,
  GroupMembersNavState,
  UserAndGroupsNavState,
} from '../user-and-groups/nav-state';
import type { UserTypeSelectionNavState } from '../user-type-selection/nav-state';
import type { ViewMoreNavState } from '../view-more-activity/nav-state';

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
  resources: void;
  'textbook-view-more': TextbookViewMoreNavState;
  'view-more-activity': ViewMoreNavState;
  'explore-book': ExploreBooksNavState;
  'collection-detail-qrx': CollectionDetailNavState;
  'collection-details': CollectionDetailNavState;
  'collection-detail-qrx/textbook-toc': TextbookTocNavState;

  // Lessons
  'content-details': ContentDetailsNavState;
  /**
   * Without this state the player has nothing to show: loaded by its bare address, it leads to the
   * tabs.
   */
  player: PlayerNavState;

  // Downloads
  'active-downloads': void;
  'storage-settings': void;

  // Search
  search: SearchNavState;
  /**
   * Like the player, this one leads to the tabs when it is loaded without its state.
   */
  filters: FiltersNavState;

  // Codes
  qrcoderesult: QrcoderesultNavState;

  // Courses
  courses: void;
  'enrolled-course-details': EnrolledCourseDetailsNavState;
  'course-batches': CourseBatchesNavState;

  // The user's profile
  'guest-edit': GuestEditNavState;
  'profile/guest-edit': GuestEditNavState;
  'profile/categories-edit': void;
  'profile/personal-details-edit': PersonalDetailsEditNavState;
  'terms-and-conditions': void;

  // Users, groups and reports
  'user-and-groups': UserAndGroupsNavState;
  'user-and-groups/group-details': GroupDetailsNavState;
  'user-and-groups/create-group': CreateGroupNavState;
  'user-and-groups/group-members': GroupMembersNavState;
  'user-and-groups/share-user-and-groups': void;
  'create-group': CreateGroupNavState;
  'add-or-remove-group-user': AddOrRemoveGroupUserNavState;
  /**
   * Shows its own screen even when it is loaded without a state, whereas the three addresses below
   * it then lead back here.
   */
  reports: ReportsNavState;
  'reports/reports-list': ReportListNavState;
  'reports/user-report': UserReportNavState;
  'reports/group-report': GroupReportNavState;

  // Settings and help
  settings: void;
  'settings/data-sync': void;
  'settings/permission': PermissionNavState;
  'settings/about-us': void;
  /**
   * With `void` an address still counts as known, but has no state to hand over; leaving the key
   * out would take it from RoutePath.
   */
  notification: void;
  'faq-help': void;
  'faq-report-issue': FaqReportIssueNavState;
  'rq-about': void;
}

/**
 * Keys are compared as exact text, with the leading slash where there is one: '/tabs/courses' is a
 * RoutePath, 'tabs/courses' is not. A new address needs an entry above before it can be used where
 * this type is asked for.
 */
export type RoutePath = keyof RouteStates;
