import type { Content, ContentSearchCriteria, Profile, ServerProfile, UpdateServerProfileInfoRequest } from '@sdk';
import type { EventTopics, PageId } from '@src/app/constants';
import type { PlayConfig } from '@src/app/content-details/nav-state';
import type { NextContent, PlayedCourse } from './content/content-info';
import type { UpgradeInfo } from './upgrade-info';

export type TabAfterSignIn = '/tabs/courses' | '/tabs/download-manager' | '/tabs/profile';

/** Every topic of the app's bus, with what is published on it. */
export interface Topics {
  // The shell
  [EventTopics.TAB_CHANGE]: string;
  [EventTopics.HAMBURGER_MENU_CLICKED]: void;
  [EventTopics.COACH_MARK_SEEN]: { showWalkthroughBackDrop: boolean; appName?: string };
  UPDATE_TABS: void;
  update_header: void;
  'header:decreasezIndex': void;
  'header:setzIndexToNormal': void;
  force_optional_upgrade: UpgradeInfo;
  'onAfterLanguageChange:update': { selectedLanguage: string };
  'notification:received': void;
  'notification-status:update': { isUnreadNotifications: boolean };

  // The user
  /** With the tab that the user wants to see afterwards. */
  [EventTopics.SIGN_IN_RELOAD]: TabAfterSignIn | void;
  'user-profile-changed': void;
  'app-global:profile-obj-changed': void;
  /** The partner has named the organisations whose content the user may see. */
  'subOrgIds:update': void;
  'refresh:profile': void;
  'refresh:loggedInProfile': void;
  /** What was saved on the platform: the user's categories, or the request for name and place. */
  'loggedInProfile:update': NonNullable<ServerProfile['framework']> | UpdateServerProfileInfoRequest;
  /** A file has brought users, groups or their results. */
  'users:imported': void;
  'refresh:onboardingcard': void;
  'onboarding-card:completed': { isOnBoardingCardCompleted: boolean };
  /** A scanned code hasn't told board, medium and class. */
  'first-start:class-due': void;

  // Textbooks and lessons
  [EventTopics.CONTENT_TO_PLAY]: { content: Content };
  'event:update_recently_viewed': void;
  playConfig: PlayConfig;
  endPelmaCanvas: { showConfirmBox: boolean };
  [EventTopics.NEXT_CONTENT]: { content: NextContent; course?: PlayedCourse };
  [EventTopics.PLAYER_CLOSED]: { selectedUser?: Profile };

  // Downloads
  'savedResources:update': { update: boolean };
  'selectedContents:changed': { selectedContents: { count: number; totalSize: number } };

  // Search
  'search.applyFilter': ContentSearchCriteria;

  // Codes and links
  'event:showScanner': { pageName: PageId };
  [EventTopics.DEEPLINK_CONTENT_PAGE_OPEN]: { content: Content; autoPlayQuizContent?: boolean };
  [EventTopics.DEEPLINK_COLLECTION_PAGE_OPEN]: { content: Content };

  // Courses
  [EventTopics.COURSE_PAGE_ASSEMBLE_CHANNEL_CHANGE]: void;
  [EventTopics.ENROL_COURSE_SUCCESS]: { batchId: string; courseId: string };
  [EventTopics.UNENROL_COURSE_SUCCESS]: Record<string, never>;
  [EventTopics.COURSE_STATUS_UPDATED_SUCCESSFULLY]: { update: boolean };
  [EventTopics.REFRESH_ENROLL_COURSE_LIST]: void;
  /** A lesson was tapped that the user may not open yet. */
  'courseToc:content-clicked': { isEnrolled: boolean; isBatchNotStarted: boolean };
  /** The user has left a course's page, and may have got further in it. */
  'event:update_course_data': void;
  return_course: void;
}

export type Topic = keyof Topics;
export type TopicHandler<T extends Topic> = (payload: Topics[T]) => unknown;
