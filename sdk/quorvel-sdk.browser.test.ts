/*
 * Starts the whole SDK against the test platform and checks what outlasts a start. Profiles and
 * telemetry lie in the database that `dbName` picks, while the session and the note about lost
 * profiles lie in the preferences, which stay when the name changes. The tests play on that
 * difference: the same name continues an earlier start, a new name looks like a lost database.
 */
import { firstValueFrom } from 'rxjs';
import { expect, inject, test, vi } from 'vitest';
import type { SdkConfig } from './config';
import { ApiKeys, ProfileKeys } from './preference-keys';
import { NativeSharedPreferences } from './preferences/native-shared-preferences';
import { QuorvelSdk } from './quorvel-sdk';
import { startSdk } from './testing/start-sdk';

/** What goes on behind the scenes takes its time on a busy machine. */
const soon = { timeout: 5_000 };

/** What a user would find after a start. */
async function start(dbName: string) {
  const sdk = await startSdk(inject('platformUrl'), dbName);
  const { dbService, frameworkService, profileService, sharedPreferences } = sdk;
  const token = () => firstValueFrom(sharedPreferences.getString(ApiKeys.KEY_API_TOKEN));
  // The token may come after the start has resolved, and later starts are compared with this one.
  await vi.waitFor(async () => expect(await token()).not.toBe(''), soon);
  return {
    sdk,
    token: await token(),
    channel: await firstValueFrom(frameworkService.getActiveChannelId()),
    profile: await firstValueFrom(profileService.getActiveSessionProfile({ requiredFields: [] })),
    events: async () => (await dbService.read({ table: 'telemetry', orderBy: '_id' })).map((row) => row['event_type']),
  };
}

test('a first start makes a guest, the next one goes on with all, and a deleted guest is replaced', async () => {
  const dbName = `start-${Math.random()}.db`;
  const first = await start(dbName);
  expect(first.sdk.isInitialised).toBe(true);
  expect(first.profile).toMatchObject({ handle: '', profileType: 'teacher', source: 'local' });
  expect(first.channel).toBe('sample-channel');
  await vi.waitFor(async () => expect(await first.events()).toEqual(['START', 'AUDIT']), soon);
  const { dbService } = first.sdk;
  expect(await dbService.execute('PRAGMA user_version')).toEqual([{ user_version: 27 }]);
  // The number of tables belongs to the schema version above: a migration that adds a table has to
  // change both expectations.
  expect(await dbService.read({ table: 'sqlite_master', selection: "type = 'table'" })).toHaveLength(21);

  const second = await start(dbName);
  expect(second).toMatchObject({ profile: first.profile, channel: first.channel, token: first.token });
  await vi.waitFor(async () => expect(await second.events()).toEqual(['START', 'AUDIT', 'END', 'START']), soon);

  // The stored session outlives its profile, so the next start has to replace both; the last lines
  // check that they agree on the new `uid`.
  await firstValueFrom(second.sdk.profileService.deleteProfile(second.profile.uid));
  const third = await start(dbName);
  expect(third.profile.uid).not.toBe(first.profile.uid);
  const session = await firstValueFrom(third.sdk.sharedPreferences.getString(ProfileKeys.KEY_USER_SESSION));
  expect(JSON.parse(session!)).toMatchObject({ uid: third.profile.uid });
});

test('a start without the database of the last one notes that all profiles are lost', async () => {
  const preferences = new NativeSharedPreferences();
  const isLost = () => firstValueFrom(preferences.getString(ProfileKeys.KEY_PROFILES_LOST));
  const dbName = `lost-${Math.random()}.db`;
  await start(dbName);
  // Preferences are shared by all database names, so the start above may have set the note
  // already. Emptying it makes the next check tell of the second start alone.
  await firstValueFrom(preferences.putString(ProfileKeys.KEY_PROFILES_LOST, ''));
  await start(dbName);
  expect(await isLost()).toBe('');
  // A name not used before gives an empty database beside preferences that still remember a
  // profile.
  await start(`new-${dbName}`);
  expect(await isLost()).toBe('true');
});

test('each getter has a service, the same at every call', async () => {
  const sdk = await startSdk(inject('platformUrl'));
  // Getters live on the prototype, where their descriptors can be listed without calling them.
  const members = Object.entries(Object.getOwnPropertyDescriptors(QuorvelSdk.prototype));
  const getters = members.filter(([, { get }]) => get).map(([name]) => name as keyof QuorvelSdk);
  // Guards the loop below, which would pass without checking anything if the list were empty.
  expect(getters).toContain('archiveService');
  // Reads the getter twice: a new object at each call fails the comparison by identity, and a
  // missing service fails against the text.
  for (const name of getters) expect(sdk[name], name).toBe(sdk[name] ?? 'a service');
});

test('a platform that nobody knows ends the start', async () => {
  const sdk = new QuorvelSdk();
  // Nothing but the platform is given, so the check has to come before any other setting is read.
  const config = { platform: 'desktop' } as unknown as SdkConfig;
  await expect(sdk.init(config)).rejects.toThrow(new Error('FATAL_ERROR: Invalid platform'));
  expect(sdk.isInitialised).toBe(false);
});
