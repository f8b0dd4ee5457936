/*
 * Starts the SDK three times over one database name and compares what a user would find after each
 * start. `start` waits for a token, then gathers token, channel and profile, together with a
 * reader for the telemetry table. The order of the starts matters, since each builds on what the
 * one before has stored.
 */
import { loadDevice } from '@platform/device';
import { firstValueFrom } from 'rxjs';
import { expect, inject, test, vi } from 'vitest';
import type { SdkConfig } from '../config';
import { ApiKeys, ProfileKeys } from '../preference-keys';
import { QuorvelSdk } from '../quorvel-sdk';

const config = (dbName: string) =>
  ({
    platform: 'native',
    apiConfig: {
      host: inject('platformUrl'),
      api_authentication: {
        mobileAppKey: 'dev-key',
        mobileAppSecret: 'dev-only-not-a-secret',
        mobileAppConsumer: 'dev-consumer',
        channelId: 'sample-channel',
        producerId: 'dev.app',
      },
      cached_requests: { timeToLive: 3_600_000 },
    },
    eventsBusConfig: { debugMode: false },
    dbConfig: { dbName },
    appConfig: {},
    telemetryConfig: {},
  }) as SdkConfig;

/** Starts the SDK as the app does, and tells what a user would find. */
async function start(dbName: string) {
  await loadDevice();
  const sdk = new QuorvelSdk();
  await sdk.init(config(dbName));
  const { dbService, frameworkService, profileService, sharedPreferences } = sdk;
  const token = () => firstValueFrom(sharedPreferences.getString(ApiKeys.KEY_API_TOKEN));
  // Polls because the token may arrive after `init` has resolved; read too early, it could not be
  // compared between two starts.
  await vi.waitFor(async () => expect(await token()).not.toBe(''));
  return {
    sdk,
    token: await token(),
    channel: await firstValueFrom(frameworkService.getActiveChannelId()),
    profile: await firstValueFrom(profileService.getActiveSessionProfile({ requiredFields: [] })),
    // A function and not a value: events may be written after the start, so each call reads the
    // table afresh.
    events: async () => (await dbService.read({ table: 'telemetry', orderBy: '_id' })).map((row) => row['event_type']),
  };
}

test('a first start makes a guest, the next one goes on with all, and a deleted guest is replaced', async () => {
  const dbName = `start-${Math.random()}.db`;
  const first = await start(dbName);
  expect(first.profile).toMatchObject({ handle: '', profileType: 'teacher', source: 'local' });
  expect(first.channel).toBe('sample-channel');
  await vi.waitFor(async () => expect(await first.events()).toEqual(['START', 'AUDIT']));

  const second = await start(dbName);
  expect(second).toMatchObject({ profile: first.profile, channel: first.channel, token: first.token });
  // Both starts write into one table: END and the second START follow the two events of the first.
  await vi.waitFor(async () => expect(await second.events()).toEqual(['START', 'AUDIT', 'END', 'START']));

  // Deleting leaves the stored session as it is, so the third start finds a session whose profile
  // is gone.
  await firstValueFrom(second.sdk.profileService.deleteProfile(second.profile.uid));
  const third = await start(dbName);
  expect(third.profile.uid).not.toBe(first.profile.uid);
  const session = await firstValueFrom(third.sdk.sharedPreferences.getString(ProfileKeys.KEY_USER_SESSION));
  expect(JSON.parse(session!)).toMatchObject({ uid: third.profile.uid });
});
