/*
 * Keeps groups of profiles in the database and remembers one of them as active in the preferences.
 * `GroupMapper` translates between a group and its row, and memberships live in a table of their
 * own, linked by `gid`. Creating, updating and deleting a group write first and then send an audit
 * event that the caller doesn't wait for. The active session is stored apart from the groups, so
 * it can outlive the group it names.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import type { DbService, Row } from '../db/types';
import { GroupKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ObjectUtil } from '../profile/object-util';
import type { ProfileService } from '../profile/types';
import { recordEvent } from '../telemetry/record-event';
import { Actor, AuditState, ObjectType, type SdkTelemetryService } from '../telemetry/types';
import { parseRecord } from '../util/parse-record';
import { generateUniqueId } from '../util/unique-id';
import {
  type AddProfilesToGroupRequest,
  type GetAllGroupRequest,
  type Group,
  type GroupService,
  GroupSession,
  type NewGroup,
  NoActiveGroupSessionError,
  NoGroupFoundError,
} from './types';

// Memberships outlive their profiles, so only those whose profile exists count.
const GROUPS_WITH_COUNT = `SELECT groups.*,
  (SELECT count(*) FROM group_profile JOIN profiles USING (uid) WHERE group_profile.gid = groups.gid) AS profiles_count
  FROM groups`;
/**
 * Picks whole groups and leaves the count alone: a group of two found through one of its members
 * still counts 2.
 */
const HOLDING_PROFILE = 'WHERE gid IN (SELECT gid FROM group_profile WHERE uid = ?)';

/**
 * Lists are stored as text joined by commas, so a code must not contain one. ['class1', 'class2']
 * becomes 'class1,class2'. An absent or empty list is written as empty text and comes back as
 * [''], because splitting empty text gives one empty entry.
 */
const GroupMapper = {
  /** What an update may change. */
  toRow: (group: Group): Row => ({
    name: group.name,
    syllabus: (group.syllabus ?? []).join(','),
    grade: (group.grade ?? []).join(','),
    grade_value: JSON.stringify(group.gradeValue ?? {}),
  }),

  fromRow: (row: Row): Group => ({
    gid: row['gid'] as string,
    name: row['name'] as string,
    syllabus: String(row['syllabus'] ?? '').split(','),
    grade: String(row['grade'] ?? '').split(','),
    gradeValue: parseRecord<Record<string, string>>(row['grade_value']) ?? {},
    createdAt: row['created_at'] as number,
    updatedAt: row['updated_at'] as number,
  }),
};

export class GroupServiceImpl implements GroupService {
  constructor(
    private readonly db: DbService,
    private readonly profiles: ProfileService,
    private readonly preferences: SharedPreferences,
    private readonly telemetry: () => SdkTelemetryService,
  ) {}

  createGroup(group: NewGroup): Observable<Group> {
    return defer(async () => {
      const now = Date.now();
      // Writes into the object that was passed in: the caller's own `group` gets the id and times,
      // and it is the same object that is returned. A second subscription would insert another
      // group and overwrite that id.
      const created = Object.assign(group, { gid: generateUniqueId(), createdAt: now, updatedAt: now });
      // `toRow` leaves out the id and the times because updates use it too; a new row needs them
      // added.
      const modelJson = { ...GroupMapper.toRow(created), gid: created.gid, created_at: now, updated_at: now };
      await this.db.insert({ table: 'groups', modelJson });
      this.audit(AuditState.AUDIT_CREATED, created.gid, ObjectUtil.getTruthyProps(created));
      return created;
    });
  }

  updateGroup(group: Group): Observable<Group> {
    return defer(async () => {
      // Must come before the write: it stops an update of an unknown group, and it holds the old
      // values that the audit compares with.
      const stored = await this.requireRow(group.gid);
      // The whole set of changeable columns is written. A group passed without `grade` has its
      // stored grades emptied, so pass it complete.
      const modelJson = { ...GroupMapper.toRow(group), updated_at: Date.now() };
      await this.db.update({ table: 'groups', selection: 'gid = ?', selectionArgs: [group.gid], modelJson });
      this.audit(AuditState.AUDIT_UPDATED, group.gid, ObjectUtil.getPropDiff(group, GroupMapper.fromRow(stored)));
      return group;
    });
  }

  deleteGroup(gid: string): Observable<undefined> {
    return defer(async () => {
      // Both deletes succeed or neither does, so no memberships are left behind for a group that
      // is gone. The active session isn't touched.
      await this.db.transaction(async (tx) => {
        await tx.delete({ table: 'groups', selection: 'gid = ?', selectionArgs: [gid] });
        await tx.delete({ table: 'group_profile', selection: 'gid = ?', selectionArgs: [gid] });
      });
      this.audit(AuditState.AUDIT_DELETED, gid);
      return undefined;
    });
  }

  getAllGroups(request?: GetAllGroupRequest): Observable<Group[]> {
    return defer(async () => {
      const rows = request
        ? await this.db.execute(`${GROUPS_WITH_COUNT} ${HOLDING_PROFILE}`, false, [request.uid])
        : await this.db.execute(GROUPS_WITH_COUNT);
      return rows.map((row) => ({ ...GroupMapper.fromRow(row), profilesCount: row['profiles_count'] as number }));
    });
  }

  addProfilesToGroup({ groupId, uidList }: AddProfilesToGroupRequest): Observable<number> {
    return defer(async () => {
      await this.db.transaction(async (tx) => {
        // The given list replaces the members and isn't added to them, so an empty list clears the
        // group. If an insert fails, the transaction brings the former members back.
        await tx.delete({ table: 'group_profile', selection: 'gid = ?', selectionArgs: [groupId] });
        const members = uidList.map((uid) => [groupId, uid]);
        await tx.executeMany('INSERT INTO group_profile (gid, uid) VALUES (?, ?)', members);
      });
      // Counts the ids passed in, not the rows stored: 'a', 'b', 'a' gives 3.
      return uidList.length;
    });
  }

  setActiveSessionForGroup(gid: string): Observable<boolean> {
    return defer(async () => {
      // Checked first, so a session is never begun for a group that doesn't exist and a failed
      // call leaves the former session in place.
      await this.requireRow(gid);
      const session = JSON.stringify(new GroupSession(gid));
      await firstValueFrom(this.preferences.putString(GroupKeys.KEY_GROUP_SESSION, session));
      return true;
    });
  }

  getActiveGroupSession(): Observable<GroupSession | undefined> {
    return defer(() => this.readSession());
  }

  /**
   * Tells two cases apart: without a session it fails, while a session whose group was deleted
   * gives undefined. The result is the raw row, with `grade` as joined text and `grade_value` as
   * JSON.
   */
  getActiveSessionGroup(): Observable<Row | undefined> {
    return defer(async () => {
      const session = await this.readSession();
      if (!session) throw new NoActiveGroupSessionError();
      return this.readRow(session.gid);
    });
  }

  removeActiveGroupSession(): Observable<undefined> {
    return defer(async () => {
      // Overwrites the entry only where a session can be read, so a call without one writes
      // nothing.
      if (await this.readSession()) await firstValueFrom(this.preferences.putString(GroupKeys.KEY_GROUP_SESSION, ''));
      return undefined;
    });
  }

  private async readSession(): Promise<GroupSession | undefined> {
    return parseRecord<GroupSession>(await firstValueFrom(this.preferences.getString(GroupKeys.KEY_GROUP_SESSION)));
  }

  private async readRow(gid: string): Promise<Row | undefined> {
    const [row] = await this.db.read({ table: 'groups', selection: 'gid = ?', selectionArgs: [gid], limit: '1' });
    return row;
  }

  private async requireRow(gid: string): Promise<Row> {
    const row = await this.readRow(gid);
    if (!row) throw new NoGroupFoundError(`No Group found with ID ${gid}`);
    return row;
  }

  /**
   * Returns before the event is recorded: the actor is looked up afterwards, and a caller has its
   * result without waiting for telemetry. `telemetry` is a function, called anew for each event
   * and not when the service is built.
   */
  private audit(currentState: AuditState, gid: string, updatedProperties?: string[]): void {
    void recordEvent('A change of a group', async () => {
      const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
      return this.telemetry().audit({
        env: 'sdk',
        actor: { id: uid, type: Actor.TYPE_SYSTEM },
        currentState,
        updatedProperties,
        objId: gid,
        objType: ObjectType.GROUP,
      });
    });
  }
}
