import type { CorrelationData, HierarchyInfo, Profile } from '@sdk';
import type { PlayedCourse } from '@src/services/content/content-info';
import type { ScanOrigin } from '@src/services/scan/scan-telemetry';

/** A lesson as its opener knows it: a `Content`, the bare metadata of a search hit, or no more than an identifier. */
export interface ContentCard {
  identifier?: string;
  /** Counts before `identifier`. */
  contentId?: string;
  contentType?: string;
  pkgVersion?: number | string;
  hierarchyInfo?: HierarchyInfo[];
  contentData?: { name?: string; status?: string; contentType?: string; pkgVersion?: number | string };
}

export interface ContentDetailsNavState extends ScanOrigin {
  content: ContentCard;
  /** Goes with every event, the download and the play. */
  corRelation?: CorrelationData[];
  /** The lesson belongs to a textbook, collection or course. */
  isChildContent?: boolean;
  /** Plays at once, after a download where one is needed. */
  downloadAndPlay?: boolean;
  /** With `downloadAndPlay`: a newer version is downloaded before, too. */
  updatesFirst?: boolean;
  /** Plays a lesson for signed-in users only at once, if the user is signed in. */
  autoPlayQuizContent?: boolean;
  /** The page has taken the player's place: it is left after the rating. */
  shouldNavigateBack?: boolean;

  /** Played as a part of a course, and so for the user who is enrolled. */
  isCourse?: boolean;
  course?: PlayedCourse;
  /** `content` is the lesson last read in the course `resumedCourseCardData`. */
  isResumedCourse?: boolean;
  resumedCourseCardData?: { contentId?: string; identifier?: string };

  /** A code has led to this lesson alone. Its opener gives way with `replace`: back is always one step. */
  isSingleContent?: boolean;
  /** How many lessons the code has led to. */
  resultsSize?: number;

  /** Openers hand these to every kind of details page; this one has no use for them. */
  depth?: string | number;
  contentState?: object;
  breadCrumb?: unknown;
  onboarding?: boolean;
  parentContent?: object;
}

/** Goes to the users' screen, which goes back and then publishes it as "playConfig" with the user that was picked. */
export interface PlayConfig {
  playContent: true;
  streaming: boolean;
  selectedUser?: Profile;
}
