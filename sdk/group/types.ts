import type { Observable } from 'rxjs';
import type { Row } from '../db/types';
import { SdkError } from '../errors';
import { generateUniqueId } from '../util/unique-id';

/** A named set of local profiles, with what it studies. */
export interface Group {
  gid: string;
  name: string;
  /** Codes; none contains a comma. A group stored without any reads back with one empty text. */
  syllabus?: string[];
  grade?: string[];
  /** Names of the grades by their codes. */
  gradeValue: Record<string, string>;
  createdAt: number;
  updatedAt: number;
  /** Only in the answers of `getAllGroups`. */
  profilesCount?: number;
}

/** What `createGroup` needs: it sets the rest. */
export type NewGroup = Omit<Group, 'gid' | 'createdAt' | 'updatedAt'> & Partial<Group>;

/** The stretch of time in which one group uses the device. It outlives restarts. */
export class GroupSession {
  readonly sid: string = generateUniqueId();
  readonly createdTime: number = Date.now();
  constructor(readonly gid: string) {}
}

export interface GetAllGroupRequest {
  uid: string;
}
export interface AddProfilesToGroupRequest {
  groupId: string;
  uidList: string[];
}

export interface GroupService {
  /** Emits the given object, with `gid`, `createdAt` and `updatedAt` set. */
  createGroup(group: NewGroup): Observable<Group>;
  /** Fails with `NoGroupFoundError` for an unknown `gid`. */
  updateGroup(group: Group): Observable<Group>;
  /** Removes the group and its memberships. A running session of the group stays. */
  deleteGroup(gid: string): Observable<undefined>;
  /** All groups, or those that hold one profile, with the number of their members. */
  getAllGroups(request?: GetAllGroupRequest): Observable<Group[]>;
  /** Replaces the group's members by these. */
  addProfilesToGroup(request: AddProfilesToGroupRequest): Observable<number>;
  setActiveSessionForGroup(gid: string): Observable<boolean>;
  /** Emits undefined when no group is active. */
  getActiveGroupSession(): Observable<GroupSession | undefined>;
  /** The active group's row as the table holds it. Fails with `NoActiveGroupSessionError`. */
  getActiveSessionGroup(): Observable<Row | undefined>;
  removeActiveGroupSession(): Observable<undefined>;
}

export class NoGroupFoundError extends SdkError {
  constructor(message: string) {
    super(message, 'NO_GROUP_FOUND');
  }
}
export class NoActiveGroupSessionError extends SdkError {
  constructor(message = 'No active session available') {
    super(message, 'NO_ACTIVE_SESSION');
  }
}
