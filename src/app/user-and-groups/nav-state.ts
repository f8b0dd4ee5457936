import type { Group, NewGroup } from '@sdk';
import type { PlayConfig } from '../content-details/nav-state';

export interface UserAndGroupsNavState {
  /** The screen only asks who is to play a lesson. */
  playConfig?: PlayConfig;
  /** Counts as the current user, in place of the active one. */
  userId?: string;
  /** The menu hands it to this screen and to the reports; this one has no use for it. */
  profile?: object;
}

export interface GroupDetailsNavState {
  groupInfo: Group;
  currentUserId?: string;
  playConfig?: PlayConfig;
}

export interface CreateGroupNavState {
  /** The group to edit; without it a new one is made. */
  groupInfo?: Group;
}

export interface GroupMembersNavState {
  /** Not stored yet. */
  group: NewGroup;
}

export interface AddOrRemoveGroupUserNavState {
  isAddUsers: boolean;
  groupInfo: Group;
}
