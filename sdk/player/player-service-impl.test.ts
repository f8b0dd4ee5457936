/*
 * Checks what a launch hands to the player and what it writes into the content record. A single
 * service, built over stubs, serves all tests. The stubs read `organisations`, `gid` and `channel`
 * only when they are called, so a test sets these first and then launches. The content is mapped
 * anew before each test, because the service changes the record that it is given.
 */
import { firstValueFrom, of, throwError } from 'rxjs';
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import type { SdkConfig } from '../config';
import { ContentMapper } from '../content/content-mapper';
import type { Content, HierarchyInfo } from '../content/types';
import type { AppInfo, DeviceInfo } from '../device/types';
import type { FrameworkService } from '../framework/types';
import type { GroupService } from '../group/types';
import { NoActiveSessionError, type ProfileService, type ServerProfile } from '../profile/types';
import { PlayerServiceImpl } from './player-service-impl';
import type { PlayerConfig } from './types';

const playerConfig = { showEndPage: false } as PlayerConfig;
const config = {
  apiConfig: {
    host: 'https://platform.example',
    api_authentication: { producerId: 'dev', producerUniqueId: 'dev.app', channelId: 'configured' },
  },
  appConfig: {},
  playerConfig,
} as SdkConfig;

let organisations: { organisationId: string }[] | undefined;
let gid: string | undefined;
let channel: string;
let content: Content;
beforeEach(() => {
  [organisations, gid, channel] = [undefined, undefined, 'state'];
  content = ContentMapper.mapServerResponseToContent({
    ...{ identifier: 'magnets', name: 'Magnets', mimeType: 'application/pdf', streamingUrl: 'https://server/magnets' },
  });
});

/**
 * While `organisations` is undefined the profile comes without a `serverProfile`, as for a user
 * whom the server does not know.
 */
const profiles = {
  getActiveProfileSession: () => of({ uid: 'asha', sid: 'session-1', createdTime: 0 }),
  getActiveSessionProfile: () => of({ serverProfile: organisations && ({ organisations } as ServerProfile) }),
} as unknown as ProfileService;
const service = new PlayerServiceImpl(
  config,
  { getDeviceID: () => 'device-1' } as DeviceInfo,
  { getVersionName: () => '2.0' } as AppInfo,
  profiles,
  { getActiveGroupSession: () => of(gid && { gid, sid: '', createdTime: 0 }) } as GroupService,
  { getActiveChannelId: () => of(channel) } as FrameworkService,
);
/**
 * Subscribes at once, so the stubs are read with the values that the test has set by then.
 */
const launch = (options = {}) => firstValueFrom(service.getPlayerConfig(content, options));

it('tells the player who plays what, and where', async () => {
  const launched = await launch();
  expect(launched).toEqual({
    metadata: content,
    config: playerConfig,
    context: {
      ...{ did: 'device-1', origin: 'https://platform.example', sid: 'session-1', channel: 'state' },
      ...{ pdata: { id: 'dev', pid: 'dev.app', ver: '2.0' }, actor: { id: 'asha', type: 'User' } },
      ...{ objectRollup: { l1: 'magnets' }, deeplinkBasePath: '' },
      cdata: [{ id: 'offline', type: 'PlayerLaunch' }],
    },
    appContext: { local: true, server: false, groupId: '' },
  });
  // `toEqual` passes over properties that are undefined, so only this line proves that the rollup
  // is left out altogether.
  expect(launched.context).not.toHaveProperty('contextRollup');
  // Equal content would also pass for the shared object itself; the player must get a copy.
  expect(launched.config).not.toBe(playerConfig);
  // The content is not on the device, so its address from the server stays.
  expect(content.contentData.streamingUrl).toBe('https://server/magnets');
});

it('names the group, the organisation and what the caller adds', async () => {
  // Of the two organisations only the first ends up in the rollup. The empty channel makes the
  // service fall back to the one of the configuration.
  [organisations, gid, channel] = [[{ organisationId: 'school' }, { organisationId: 'state' }], 'class-6', ''];
  const attempt = { id: '1', type: 'AttemptId' };
  // Arrays inside `toMatchObject` must agree in length and order, so this also fixes the order of
  // `cdata`: group, the caller's entries, kind of launch.
  expect(await launch({ streaming: true, correlationData: [attempt] })).toMatchObject({
    context: {
      cdata: [{ id: 'class-6', type: 'group' }, attempt, { id: 'streaming', type: 'PlayerLaunch' }],
      contextRollup: { l1: 'school' },
      channel: 'configured',
    },
    appContext: { groupId: 'class-6' },
  });
});

it('plays for nobody without a session, but hides no other failure', async () => {
  const session = vi.spyOn(profiles, 'getActiveProfileSession');
  // Holds for the next call only. After it the spy answers with the original stub again.
  session.mockReturnValueOnce(throwError(() => new NoActiveSessionError()));
  expect((await launch()).context).toMatchObject({ sid: '', actor: { id: '', type: 'User' }, channel: 'state' });
  session.mockReturnValueOnce(throwError(() => new Error('The database is gone')));
  await expect(launch()).rejects.toThrow('The database is gone');
});

describe('a content on the device', () => {
  // One slash at the end goes, no more: "/device/a//" keeps its first one.
  test.each([
    ['/device/a/', '/device/a'],
    ['/device/a//', '/device/a/'],
    ['', ''],
  ])('in "%s" is played from "%s"', (basePath, expected) => {
    Object.assign(content, { basePath, isAvailableLocally: true });
    // The record is complete before anyone waits for the answer.
    service.getPlayerConfig(content, {});
    // Nobody has subscribed to the observable above, so these values can only come from the call
    // itself.
    const { streamingUrl, previewUrl } = content.contentData;
    expect([content.basePath, streamingUrl, previewUrl]).toEqual([expected, expected, expected]);
  });

  // The rollup has four levels, so the fifth ancestor "e" is dropped. An empty list gives an empty
  // rollup, whereas a content without hierarchy, as in the first test, stands as its own `l1`.
  test.each([
    [['book', 'chapter'], { l1: 'book', l2: 'chapter' }],
    [['a', 'b', 'c', 'd', 'e'], { l1: 'a', l2: 'b', l3: 'c', l4: 'd' }],
    [[], {}],
  ])('below %j stands there', async (ancestors, rollup) => {
    content.hierarchyInfo = ancestors.map((identifier): HierarchyInfo => ({ identifier, contentType: '' }));
    expect((await launch()).context.objectRollup).toEqual(rollup);
    expect(content.rollup).toEqual(rollup);
  });
});
