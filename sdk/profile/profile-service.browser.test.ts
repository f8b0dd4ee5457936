/*
 * Runs the profile service against a real database and preferences held in memory, with the
 * platform, the channels and the telemetry played by small fakes. Before each test the device is
 * emptied and the app started once, so a test begins with one guest teacher and an active session.
 * A further startApp builds a new service on the same database and preferences, which is how a
 * restart is played. The fakes read the shared variables at the time of the call, so a test can go
 * offline or change the served user midway. Events are recorded in the background and have to be
 * waited for.
 */
import { openPreferences } from '@platform/preferences';
import { defer, firstValueFrom, of } from 'rxjs';
import { afterEach, beforeAll, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import type { SdkConfig } from '../config';
import { DbServiceImpl } from '../db/db-service-impl';
import { DB_VERSION, migrations } from '../db/migrations';
import type { DbService, Row } from '../db/types';
import type { FrameworkService } from '../framework/types';
import type { SdkTelemetryService } from '../telemetry/types';
import { ProfileServiceImpl } from './profile-service-impl';
import {
  ContentAccessStatus,
  NoActiveSessionError,
  NoProfileFoundError,
  type Profile,
  ProfileSource,
  ProfileType,
  type ServerProfile,
} from './types';
import type { UserRequests } from './user-requests';

const NOW = 1_700_000_000_000;
/**
 * Holds only the one value that the service reads from the configuration.
 */
const config = { apiConfig: { api_authentication: { channelId: 'configured' } } } as SdkConfig;
/**
 * The hashTagId is the channel that the app should enter once this user is active.
 */
const asha: ServerProfile = { id: 'asha', firstName: 'Asha', lastName: 'Rao', rootOrg: { hashTagId: 'state' } };
/**
 * The handle differs from the full name 'Asha Rao', so a test can tell whether a name came from
 * the row or from the platform.
 */
const signedIn = {
  uid: 'asha',
  handle: 'asha',
  profileType: ProfileType.TEACHER,
  source: ProfileSource.SERVER,
  serverProfile: asha,
};
/**
 * Has no uid, as a local profile is given one by the service.
 */
const guest = { handle: 'Ravi', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };

/**
 * Opened once for all tests; the variables below are set afresh before each of them.
 */
let db: DbService;
let preferences: MemoryPreferences;
let channel: string;
/** What the platform knows of the signed-in user. */
let served: ServerProfile;
let isOnline: boolean;
let events: string[];
let service: ProfileServiceImpl;

/** What an event says, with the user of the session under which it is stored. */
function recordIn(list: string[], kind: string) {
  // The session is looked up when the event is recorded, not when it is made. Without an active
  // session the lookup fails and the event never reaches the list.
  return (event: object) =>
    defer(async () => {
      const { uid } = await firstValueFrom(service.getActiveProfileSession());
      const { currentState = '', duration = '', updatedProperties } = event as Record<string, unknown>;
      // Joins the parts that are there: an end after 61 seconds reads 'END 61 by' and the uid.
      // Empty parts drop out, and so does a duration of 0.
      list.push([kind, currentState, duration, updatedProperties, 'by', uid].flat().filter(Boolean).join(' '));
      return true;
    });
}

/** A start of the app on the device that `beforeEach` has set up. */
function startApp() {
  const frameworks = {
    // The channel changes only on subscription, so a service that forgot to subscribe would fail
    // the tests.
    setActiveChannelId: (id: string) => defer(async () => void (channel = id)),
    getActiveChannelId: () => of(channel),
    getDefaultChannelId: () => of('configured'),
  } as Partial<FrameworkService> as FrameworkService;
  // Only the one request that the tests need; calling another would be a TypeError.
  const users = {
    getServerProfilesDetails: async () => {
      if (!isOnline) throw new Error('offline');
      return served;
    },
  } as Partial<UserRequests> as UserRequests;
  // The fakes hold on to this list and not to the variable `events`. An event that an earlier
  // service records late thus lands in its old list and can't disturb the counts after a restart.
  const list: string[] = [];
  events = list;
  const telemetry = { start: recordIn(list, 'START'), end: recordIn(list, 'END'), audit: recordIn(list, 'AUDIT') };
  service = new ProfileServiceImpl(
    config,
    db,
    preferences,
    frameworks,
    users,
    () => telemetry as unknown as SdkTelemetryService,
    // Archives have tests of their own.
    undefined as never,
    undefined as never,
  );
  // Handed back so that callers can wait until a session is active.
  return service.preInit();
}
const activeSession = () => firstValueFrom(service.getActiveProfileSession());
const allProfiles = () => firstValueFrom(service.getAllProfiles());

beforeAll(async () => {
  // The random name keeps rows from an earlier run out of this one.
  db = new DbServiceImpl({ dbName: `profiles-${Math.random()}.db` }, DB_VERSION, migrations);
  await db.init();
});
beforeEach(async () => {
  // Only Date is faked, for exact times of creation and durations. Timeouts stay real, so that
  // code waiting on them goes on.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
  // The database outlives a test, so its tables are emptied by hand; together with new preferences
  // this makes the device look new to startApp.
  for (const table of ['profiles', 'group_profile', 'content_access']) await db.execute(`DELETE FROM ${table}`);
  preferences = new MemoryPreferences();
  channel = '';
  served = asha;
  isOnline = true;
  // Comes last, as it uses all that is set above. Its guest is the one profile that many counts
  // below include.
  await startApp();
});
afterEach(() => vi.useRealTimers());

describe('a start', () => {
  it('makes a guest teacher on a new device, and goes on with the same one later', async () => {
    const [teacher, ...others] = await allProfiles();
    expect(teacher).toMatchObject({ handle: '', profileType: 'teacher', source: 'local', createdAt: NOW });
    expect(others).toEqual([]);
    expect(channel).toBe('configured');
    const first = await activeSession();
    expect(first).toMatchObject({ uid: teacher.uid, createdTime: NOW });
    // preInit does not wait for these two events, so they may arrive after it has resolved.
    await vi.waitFor(() => expect(events).toHaveLength(2));
    expect(events[0]).toBe(`START by ${teacher.uid}`);
    // The handle is missing from the list because the guest's is empty.
    expect(events[1]).toMatch(/^AUDIT Created uid profileType source createdAt by /);

    // One millisecond short of 62 seconds, to show that the duration is rounded down to 61.
    vi.setSystemTime(NOW + 61_999);
    await startApp();
    // The same single teacher: a restart with a valid session makes no second guest.
    expect(await allProfiles()).toEqual([teacher]);
    const second = await activeSession();
    expect(second.uid).toBe(teacher.uid);
    // The user stays but the session does not: a restart opens a new one with its own id.
    expect(second.sid).not.toBe(first.sid);
    // Only the events of the second start are here, as startApp began a new list. The end comes
    // first, still under the old session.
    await vi.waitFor(() => expect(events).toEqual([`END 61 by ${teacher.uid}`, `START by ${teacher.uid}`]));
  });

  // In the first case the session still names a profile that is gone; in the second the profile is
  // still there but the session is broken JSON.
  test.each([
    ['the active profile was deleted', async () => firstValueFrom(service.deleteProfile((await activeSession()).uid))],
    ['the session cannot be read', async () => preferences.values.set('session', '{')],
  ])('makes a new guest when %s', async (_, damage) => {
    const { uid } = await activeSession();
    await damage();
    await startApp();
    const session = await activeSession();
    expect(session.uid).not.toBe(uid);
    // Contains, not equals: in the second case the old guest's row is still in the table beside
    // the new one.
    expect((await allProfiles()).map((profile) => profile.uid)).toContain(session.uid);
  });
});

describe('profiles', () => {
  it('are stored with their lists, under an id of their own', async () => {
    // Covers a uid that must be replaced, a list with items, an empty list and a record stored as
    // JSON.
    const given = { ...guest, uid: 'mine', board: ['a', 'b'], medium: [], gradeValue: { class1: 'Class 1' } };
    const created = await firstValueFrom(service.createProfile(given));
    expect(created.uid).not.toBe('mine');
    const stored = (await allProfiles()).find(({ uid }) => uid === created.uid);
    // Lists that were never given come back as [], because a missing list is stored as empty text.
    expect(stored).toEqual({ ...created, grade: [], subject: [], syllabus: [] });
  });

  // The third column is the source passed beside the profile; undefined takes the default, local.
  // The first row thus fails on the mismatch and not on the missing serverProfile.
  test.each([
    ["'source': server", { ...guest, source: ProfileSource.SERVER }, undefined],
    ["'serverProfile': ", { ...guest, serverProfile: asha }, ProfileSource.LOCAL],
    ["'source': local", { ...signedIn, source: ProfileSource.LOCAL }, ProfileSource.SERVER],
    ["'serverProfile': undefined", { ...signedIn, serverProfile: undefined }, ProfileSource.SERVER],
    ["'uid': ", { ...signedIn, uid: '' }, ProfileSource.SERVER],
  ])('are refused for a wrong %s', async (message, profile, source) => {
    await expect(firstValueFrom(service.createProfile(profile, source))).rejects.toMatchObject({
      code: 'INVALID_PROFILE_ERROR',
      message: expect.stringContaining(`Invalid value supplied for field ${message}`),
    });
    // Only the guest from the start is left, so the refused profile was not stored.
    expect(await allProfiles()).toHaveLength(1);
  });

  it('of a user who signs in again keep what was chosen on this device', async () => {
    const first = await firstValueFrom(service.createProfile(signedIn, ProfileSource.SERVER));
    await firstValueFrom(service.updateProfile({ ...first, board: ['state'] }));
    vi.setSystemTime(NOW + 1000);
    // This second sign-in brings a new handle but no board, so the handle must change and the
    // board stay. The clock has moved by a second, which would show in createdAt if a new row were
    // made.
    const again = await firstValueFrom(service.createProfile({ ...signedIn, handle: 'Asha' }, ProfileSource.SERVER));
    expect(again).toMatchObject({ uid: 'asha', handle: 'Asha', board: ['state'], createdAt: NOW, serverProfile: asha });
    // Asking for server profiles leaves the guest out, so an empty rest proves that the second
    // sign-in added no row.
    const [stored, ...others] = await firstValueFrom(service.getAllProfiles({ server: true }));
    // serverProfile is not checked here as it was above: it is part of the returned object but not
    // of the row.
    expect(stored).toMatchObject({ handle: 'Asha', board: ['state'], createdAt: NOW });
    expect(others).toEqual([]);
  });

  it('leave a trail of what changed', async () => {
    const [teacher] = await allProfiles();
    // The events of the start must be in before the update, or the places in the list would not be
    // certain.
    await vi.waitFor(() => expect(events).toHaveLength(2));
    await firstValueFrom(service.updateProfile({ ...teacher, handle: 'Guest1', createdAt: teacher.createdAt }));
    await vi.waitFor(() => expect(events).toHaveLength(3));
    await firstValueFrom(service.deleteProfile(teacher.uid));
    await vi.waitFor(() => expect(events).toHaveLength(4));
    // Only the handle is named, since nothing else differs. The deletion is still booked to the
    // teacher, because the session outlives the deleted profile.
    expect(events.slice(2)).toEqual([`AUDIT Updated handle by ${teacher.uid}`, `AUDIT Deleted by ${teacher.uid}`]);
  });

  it('take along what web lessons have stored for them', async () => {
    const { uid } = await firstValueFrom(service.createProfile(guest));
    const kept = openPreferences('web-lessons');
    // Two keys bear the uid of the deleted profile, with and without a further word after it. The
    // third belongs to another user and has to survive.
    const keys = [`rain ${uid}`, `rain ${uid} platform`, 'rain bela platform'];
    for (const key of keys) await kept.putString(key, 'notes');
    await firstValueFrom(service.deleteProfile(uid));
    // '' is the default handed to getString, so it stands for a key that is gone.
    expect(await Promise.all(keys.map((key) => kept.getString(key, '')))).toEqual(['', '', 'notes']);
  });

  it('take along what only they would find again, and leave their results', async () => {
    const { uid } = await firstValueFrom(service.createProfile(guest));
    // The first three tables must lose the rows of the deleted user. The last holds results and
    // must keep them.
    const owned: [table: string, row: Row][] = [
      ['content_marker', { identifier: 'rain' }],
      ['feedback', { identifier: 'rain', rating: '1', comments: 'too hard for me' }],
      ['search_history', { query: 'how to read' }],
      ['learner_assessments', { content_id: 'rain' }],
    ];
    for (const [table, row] of owned) {
      // A row of another user beside each one shows that the deletion goes by uid and does not
      // empty the table.
      for (const each of [uid, 'bela']) await db.insert({ table, modelJson: { ...row, uid: each } });
    }
    await firstValueFrom(service.deleteProfile(uid));
    // Ordered by rowid, so that the rows come back as they were inserted and the lists can be
    // compared directly.
    const rows = await Promise.all(owned.map(([table]) => db.read({ table, columns: ['uid'], orderBy: 'rowid' })));
    expect(rows.map((left) => left.map((row) => row['uid']))).toEqual([['bela'], ['bela'], ['bela'], [uid, 'bela']]);
  });

  it('that do not exist cannot be changed, deleted or made active', async () => {
    const session = await activeSession();
    const nobody: Profile = { ...guest, uid: 'nobody' };
    const message = 'No Profile found with ID nobody';
    await expect(firstValueFrom(service.updateProfile(nobody))).rejects.toThrow(message);
    await expect(firstValueFrom(service.deleteProfile('nobody'))).rejects.toThrow(message);
    // Compared by class, because activating a profile fails with a message that does not name the
    // uid.
    await expect(firstValueFrom(service.setActiveSessionForProfile('nobody'))).rejects.toThrow(NoProfileFoundError);
    // The failed activation must not have replaced the stored session.
    expect(await activeSession()).toEqual(session);
  });

  it('are listed by where they come from and by group', async () => {
    const ravi = await firstValueFrom(service.createProfile(guest));
    await firstValueFrom(service.createProfile(signedIn, ProfileSource.SERVER));
    // 'deleted' is a member without a profile, so no list below may show it.
    for (const uid of [ravi.uid, 'asha', 'deleted']) {
      await db.insert({ table: 'group_profile', modelJson: { gid: 'class', uid } });
    }
    // Sorted by character code, which puts '' first and capitals before small letters: '', 'Ravi',
    // 'asha'.
    const handles = async (request?: object) =>
      (await firstValueFrom(service.getAllProfiles(request))).map(({ handle }) => handle).sort();
    expect(await handles()).toEqual(['', 'Ravi', 'asha']);
    // With both flags set, local wins.
    expect(await handles({ local: true, server: true })).toEqual(['', 'Ravi']);
    // An empty request is not the same as none: it lists server profiles only.
    expect(await handles({})).toEqual(['asha']);
    // In a group, by contrast, leaving out both flags lists members of either source.
    expect(await handles({ groupId: 'class' })).toEqual(['Ravi', 'asha']);
    expect(await handles({ groupId: 'class', local: true })).toEqual(['Ravi']);
    expect(await handles({ groupId: 'class', server: true })).toEqual(['asha']);
  });

  it('stand in a group in the order in which they came to it', async () => {
    // Not in alphabetical order, so that a list sorted by uid would fail.
    const uids = ['zoya', 'bilal', 'meera'];
    for (const uid of uids) {
      // Written straight to the table, since createProfile would replace these uids with generated
      // ones.
      await db.insert({ table: 'profiles', modelJson: { uid, source: 'local' } });
      await db.insert({ table: 'group_profile', modelJson: { gid: 'class', uid } });
    }
    const members = await firstValueFrom(service.getAllProfiles({ groupId: 'class', local: true }));
    expect(members.map(({ uid }) => uid)).toEqual(uids);
  });
});

describe('the active session', () => {
  it("moves to the signed-in user's channel, and stays usable when the server can't be reached", async () => {
    await firstValueFrom(service.createProfile(signedIn, ProfileSource.SERVER));
    await firstValueFrom(service.setActiveSessionForProfile('asha'));
    expect(channel).toBe('state');
    expect(await firstValueFrom(service.isDefaultChannelProfile())).toBe(false);
    const active = firstValueFrom(service.getActiveSessionProfile({ requiredFields: [] }));
    // 'Asha Rao' is put together from the platform's two names; the stored handle is still 'asha'.
    expect(await active).toMatchObject({ uid: 'asha', handle: 'Asha Rao', serverProfile: asha });

    isOnline = false;
    await startApp();
    // startApp does not reset the channel, so this is the one entered before: a failed request
    // leaves it alone.
    expect(channel).toBe('state');
    expect((await activeSession()).uid).toBe('asha');
    // The start copes without the platform, but the details of a server profile can't be had
    // without it.
    await expect(firstValueFrom(service.getActiveSessionProfile({ requiredFields: [] }))).rejects.toThrow('offline');
  });

  // A last name of only a space counts as missing, and neither case may leave a stray space or the
  // word undefined in the handle.
  it.each([
    ['Asha', { lastName: ' ' }],
    ['Rao', { firstName: undefined }],
  ])('bears the name that the platform knows: %s', async (handle, names) => {
    served = { ...asha, ...names };
    await firstValueFrom(service.createProfile(signedIn, ProfileSource.SERVER));
    await firstValueFrom(service.setActiveSessionForProfile('asha'));
    expect(await firstValueFrom(service.getActiveSessionProfile({ requiredFields: [] }))).toMatchObject({ handle });
  });

  it('is needed by what belongs to a user', async () => {
    // Takes the session away from a running service, which notices because it reads the
    // preferences on each call.
    preferences.values.clear();
    const access = { status: ContentAccessStatus.PLAYED, contentId: 'book', contentType: 'TextBook' };
    await expect(activeSession()).rejects.toThrow(NoActiveSessionError);
    await expect(firstValueFrom(service.addContentAccess(access))).rejects.toThrow(NoActiveSessionError);
  });
});

test('what a profile opened is kept once for each content, with the time of the last access', async () => {
  const { uid } = await activeSession();
  const open = (contentId: string, learnerState?: unknown) =>
    firstValueFrom(
      service.addContentAccess({
        status: ContentAccessStatus.NOT_PLAYED,
        contentId,
        contentType: 'TextBook',
        ...(learnerState ? { contentLearnerState: { learnerState } } : {}),
      }),
    );
  // Only this first access brings a learner state; the later one for the same book does not.
  expect(await open('book', { page: 3 })).toBe(true);
  vi.setSystemTime(NOW + 5);
  expect(await open('book')).toBe(true);
  // Both are started before either has finished, and still only one row for this content may
  // result.
  await Promise.all([open('other'), open('other')]);

  // One row for two accesses: the time is that of the second, and the content type is stored in
  // small letters.
  expect(
    await db.read({ table: 'content_access', selection: 'identifier = ?', selectionArgs: ['book'] }),
  ).toMatchObject([{ uid, epoch_timestamp: NOW + 5, status: 1, content_type: 'textbook' }]);
  const read = (criteria: object) => firstValueFrom(service.getAllContentAccess(criteria));
  // The page from the first access is still there, so an access without a learner state does not
  // erase it.
  expect(await read({ uid, contentId: 'book' })).toEqual([
    { status: 1, contentId: 'book', contentType: 'textbook', contentLearnerState: { learnerState: { page: 3 } } },
  ]);
  // One for 'book' and one for 'other', although each was opened twice.
  expect(await read({ uid })).toHaveLength(2);
  expect(await read({ uid: 'other' })).toEqual([]);
});
