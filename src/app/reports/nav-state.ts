import type { Group } from '@sdk';

export interface ReportsNavState {
  /** When it is the current user's, her entry shows this first name. */
  profile?: { id?: string; firstName?: string };
}

/** The local members of a group. */
export interface GroupMembers {
  group: Pick<Group, 'gid' | 'name'>;
  uids: string[];
  /** Their names by their ids. */
  users: Record<string, string>;
}

export type ReportListNavState =
  { isFromUsers: true; uids: string[]; handle: string } | ({ isFromGroups: true } & GroupMembers);

export interface AssessedContent {
  contentId: string;
  name: string;
  /** The score that the content declares, if any. */
  totalQuestionsScore?: number;
}

export interface UserReportNavState {
  report: AssessedContent & { uid: string };
  handle: string;
}

export interface GroupReportNavState extends GroupMembers {
  report: AssessedContent;
}
