/*
 * Tests the group service on a real database in the browser, with fakes only for preferences,
 * profile and telemetry. The database is opened once and its tables are emptied before each test,
 * while the service and its preferences are new each time, so neither rows nor an active session
 * carry over. Results are checked through the service's own reads, except for memberships, which
 * are read straight from their table.
 */
import { firstValueFrom, of } from 'rxjs';
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import { DbServiceImpl } from '../db/db-service-impl';
import { DB_VERSION, migrations } from '../db/migrations';
import type { DbService } from '../db/types';
import type { ProfileService } from '../profile/types';
import type { SdkTelemetryService } from '../telemetry/types';
import { GroupServiceImpl } from './group-service-impl';
import { type Group, NoActiveGroupSessionError, NoGroupFoundError } from './types';

let db: DbService;
let groups: GroupServiceImpl;
let audits: object[];

beforeAll(async () => {
  // The random name keeps a run from opening a database that an earlier one left in the browser.
  db = new DbServiceImpl({ dbName: `groups-${Math.random()}.db` }, DB_VERSION, migrations);
  await db.init();
});
beforeEach(async () => {
  for (const table of ['profiles', 'group_profile', 'groups']) await db.execute(`DELETE FROM ${table}`);
  // The telemetry fake holds on to this test's own list. Audits arrive late, and one from the test
  // before then lands in the old list instead of the new `audits`.
  const list: object[] = [];
  audits = list;
  const telemetry = { audit: (event: object) => of(list.push(event) > 0) } as unknown as SdkTelemetryService;
  const profiles = { getActiveProfileSession: () => of({ uid: 'teacher' }) } as unknown as ProfileService;
  groups = new GroupServiceImpl(db, profiles, new MemoryPreferences(), () => telemetry);
});

const create = (name: string) =>
  firstValueFrom(groups.createGroup({ name, grade: ['class1'], gradeValue: { class1: 'Class 1' } }));
const setMembers = (groupId: string, ...uidList: string[]) =>
  firstValueFrom(groups.addProfilesToGroup({ groupId, uidList }));
/**
 * Sorted by `uid`, so that the comparison doesn't depend on the order of rows.
 */
const membersOf = async (gid: string) =>
  (await db.read({ table: 'group_profile', selection: 'gid = ?', selectionArgs: [gid], orderBy: 'uid' })).map(
    ({ uid }) => uid,
  );

it('keeps groups and leaves a trail of their changes', async () => {
  const group = await create('Blue');
  // The group was created without a syllabus, which is stored as empty text and read back as [''].
  // The count of 0 comes from the query, as nobody has joined.
  const stored: Group = { ...group, syllabus: [''], profilesCount: 0 };
  expect(await firstValueFrom(groups.getAllGroups())).toEqual([stored]);

  await firstValueFrom(groups.updateGroup({ ...group, name: 'Red' }));
  const [updated] = await firstValueFrom(groups.getAllGroups());
  expect(updated).toEqual({ ...stored, name: 'Red', updatedAt: expect.any(Number) });
  await firstValueFrom(groups.deleteGroup(group.gid));
  expect(await firstValueFrom(groups.getAllGroups())).toEqual([]);

  // The service doesn't wait for its audits, so they may still be under way when the last change
  // has returned.
  await vi.waitFor(() => expect(audits).toHaveLength(3));
  const common = { env: 'sdk', actor: { id: 'teacher', type: 'System' }, objId: group.gid, objType: 'Group' };
  // First the fields that `create` passed, then the three that the service assigned to the same
  // object. `syllabus` is missing because it was never set.
  const created = ['name', 'grade', 'gradeValue', 'gid', 'createdAt', 'updatedAt'];
  expect(audits).toEqual([
    { ...common, currentState: 'Created', updatedProperties: created },
    { ...common, currentState: 'Updated', updatedProperties: ['name'] },
    { ...common, currentState: 'Deleted' },
  ]);
  await expect(firstValueFrom(groups.updateGroup(group))).rejects.toThrow(NoGroupFoundError);
});

it('replaces the members of a group, all or none', async () => {
  const { gid } = await create('Blue');
  // Three ids were passed and three are reported, though the repeated 'a' is stored once.
  expect(await setMembers(gid, 'a', 'b', 'a')).toBe(3);
  expect(await membersOf(gid)).toEqual(['a', 'b']);
  // An object can't be stored as a column's value, so the insert fails after the old members were
  // deleted. That they are still there afterwards, and 'c' isn't, shows the rollback.
  await expect(setMembers(gid, 'c', { not: 'a value' } as unknown as string)).rejects.toThrow();
  expect(await membersOf(gid)).toEqual(['a', 'b']);
  expect(await setMembers(gid)).toBe(0);
  expect(await membersOf(gid)).toEqual([]);
});

it('lists the groups of one profile, each with all its present members', async () => {
  for (const uid of ['a', 'b']) await db.insert({ table: 'profiles', modelJson: { uid } });
  const [blue, red] = [await create('Blue'), await create('Red')];
  // 'deleted' has a membership but no profile, so Blue counts 2 and not 3.
  await setMembers(blue.gid, 'a', 'b', 'deleted');
  await setMembers(red.gid, 'b');
  const counts = async (request?: { uid: string }) =>
    (await firstValueFrom(groups.getAllGroups(request))).map(({ name, profilesCount }) => `${name} ${profilesCount}`);
  expect(await counts()).toEqual(['Blue 2', 'Red 1']);
  // Asking for 'a' drops Red, but Blue's count still includes 'b'.
  expect(await counts({ uid: 'a' })).toEqual(['Blue 2']);
});

it('keeps one group active until that is taken back, even when the group is deleted', async () => {
  const active = () => firstValueFrom(groups.getActiveSessionGroup());
  expect(await firstValueFrom(groups.getActiveGroupSession())).toBeUndefined();
  await expect(active()).rejects.toThrow(NoActiveGroupSessionError);
  // The refusal leaves no session behind that could name a group that isn't there.
  await expect(firstValueFrom(groups.setActiveSessionForGroup('none'))).rejects.toThrow(NoGroupFoundError);

  const { gid } = await create('Blue');
  await firstValueFrom(groups.setActiveSessionForGroup(gid));
  // This is the row as stored, with text in place of lists and records.
  expect(await active()).toMatchObject({ gid, grade: 'class1', grade_value: '{"class1":"Class 1"}' });
  await firstValueFrom(groups.deleteGroup(gid));
  // The session is still there, so this is undefined and not the error seen at the start, before
  // any group was active.
  expect(await active()).toBeUndefined();
  await firstValueFrom(groups.removeActiveGroupSession());
  expect(await firstValueFrom(groups.getActiveGroupSession())).toBeUndefined();
});
