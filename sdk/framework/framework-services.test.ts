/*
 * Runs the framework service and the util service on top of it against fakes for the server,
 * shipped files, settings and profiles, and checks which source answers a read. `beforeEach`
 * builds both services anew around module variables. The fakes look at `server`, `files` and
 * `isSignedIn` at the moment of a call, so a test can change them halfway through. One preference
 * store is shared by the cache and both services, which lets a test read or plant what they keep.
 */
import { defer, firstValueFrom, of } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import { type ApiService, NetworkError, type Request } from '../api/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import type { ProfileService } from '../profile/types';
import type { SystemSettingsService } from '../settings/types';
import { CachedItemRequestSourceFrom } from '../store/types';
import { FrameworkServiceImpl } from './framework-service-impl';
import { FrameworkUtilServiceImpl } from './framework-util-service-impl';
import { memoryCache } from './testing/memory-cache';
import { type Channel, type Framework, NoActiveChannelFoundError, NoFrameworkFoundError } from './types';

const HOUR = 3_600_000;
const { SERVER } = CachedItemRequestSourceFrom;
/**
 * The channel id here is 'configured', while the settings fake names 'default' as the default
 * channel, so a result tells which of the two was used.
 */
const config = {
  apiConfig: { api_authentication: { channelId: 'configured' } },
  frameworkServiceConfig: {
    channelApiPath: '/channel',
    frameworkApiPath: '/framework',
    channelConfigDirPath: '/data/channel',
    frameworkConfigDirPath: '/data/framework',
    systemSettingsDefaultChannelIdKey: 'custodianOrgId',
  },
} as SdkConfig;

/**
 * The board's name marks the copy: 'shipped', 'served' or 'newer' in a result shows where the
 * framework was read from.
 */
const framework = (board: string): Framework => ({
  identifier: 'state',
  name: 'State',
  translations: '{"hi":"राज्य"}',
  categories: [{ code: 'board', name: 'Board', terms: [{ identifier: board, code: board, name: board }] }],
});

/** What the server answers, by path; nothing: no connection. */
let server: Record<string, unknown> | undefined;
/**
 * Contents by path below the assets directory, without the `result` wrapper that the fake adds.
 */
let files: Record<string, unknown>;
/**
 * Requests in the order they were made, noted before the connection is checked, so failed ones
 * count too.
 */
let asked: string[];
let preferences: Map<string, string>;
let isSignedIn: boolean;
let frameworks: FrameworkServiceImpl;
let util: FrameworkUtilServiceImpl;

beforeEach(() => {
  // Only `Date` is faked: the cache's age can be moved by hand while promises and timers run on as
  // usual.
  vi.useFakeTimers({ now: 1_700_000_000_000, toFake: ['Date'] });
  server = undefined;
  files = {};
  asked = [];
  isSignedIn = false;
  const stored = new MemoryPreferences();
  preferences = stored.values;
  const api = {
    // The work is deferred, so a request is noted when somebody subscribes and not when it is
    // built.
    fetch: ({ path, parameters }: Request) =>
      defer(async () => {
        asked.push([path, parameters['categories']].filter(Boolean).join('?'));
        // A path without an entry fails like a lost connection, even while `server` has others.
        if (!server?.[path]) throw new NetworkError('offline');
        return { body: { result: server[path] } };
      }),
  } as unknown as ApiService;
  const fileService = {
    readFileFromAssets: async (path: string) => {
      // Cuts everything up to and including '/assets': 'www/assets/data/channel/x.json' is looked
      // up as '/data/channel/x.json'.
      const name = path.replace(/^.*\/assets/, '');
      if (!files[name]) throw new Error(`There is no ${name}`);
      return JSON.stringify({ result: files[name] });
    },
  } as FileService;
  const settings = { getSystemSettings: ({ id }) => of({ id, value: 'default' }) } as SystemSettingsService;
  const profiles = {
    getActiveSessionProfile: () => of(isSignedIn ? { serverProfile: { id: 'asha' } } : {}),
  } as unknown as ProfileService;
  frameworks = new FrameworkServiceImpl(config, api, fileService, memoryCache(2 * HOUR, stored), stored, settings);
  util = new FrameworkUtilServiceImpl(frameworks, profiles, stored);
});
afterEach(() => vi.useRealTimers());

describe('the active channel', () => {
  it('is the configured one on a first start and the stored one later', async () => {
    await expect(firstValueFrom(frameworks.getActiveChannelId())).rejects.toThrow(NoActiveChannelFoundError);
    await frameworks.preInit();
    expect([frameworks.activeChannelId, preferences.get('channelId')]).toEqual(['configured', 'configured']);

    // Planted behind the service's back, as if chosen in an earlier run: `preInit` must take it
    // over and not write 'configured' on top.
    preferences.set('channelId', 'chosen');
    await frameworks.preInit();
    expect([frameworks.activeChannelId, preferences.get('channelId')]).toEqual(['chosen', 'chosen']);
  });
});

describe('the terms of a category', () => {
  const boards = async (more = {}) => {
    const request = { currentCategoryCode: 'board', language: 'en', requiredCategories: ['board', 'medium'], ...more };
    return (await firstValueFrom(util.getFrameworkCategoryTerms(request))).map(({ name }) => name);
  };

  it('come from the shipped files, the server, then the cache, which is refreshed behind the scenes', async () => {
    files = {
      '/data/channel/channel-configured.json': { channel: { identifier: 'configured', defaultFramework: 'state' } },
      '/data/framework/framework-state.json': { framework: framework('shipped') },
    };
    await frameworks.preInit();
    expect(await boards()).toEqual(['shipped']);
    // The shipped copy was enough: a request that names no source didn't turn to the server at
    // all.
    expect(asked).toEqual([]);
    // Asking for terms also made the framework the active one, because the request doesn't set
    // `keepsActiveFramework`.
    expect(preferences.get('quorvelcurrent_framework_id')).toBe('state');

    server = {
      '/channel/read/configured': { channel: { identifier: 'configured', defaultFramework: 'state' } },
      '/framework/read/state': { framework: framework('served') },
    };
    expect(await boards({ from: SERVER })).toEqual(['served']);
    // The channel comes first, since its `defaultFramework` says which framework to read. The
    // categories asked for are part of the second request.
    expect(asked).toEqual(['/channel/read/configured', '/framework/read/state?board,medium']);

    // Without a connection, and when the platform's answers have nothing in them.
    for (server of [undefined, { '/channel/read/configured': {}, '/framework/read/state': { framework: {} } }])
      expect(await boards({ from: SERVER })).toEqual(['served']);

    // There is no channel entry any more: with a `frameworkId` the channel isn't read. `from:
    // SERVER` has no effect on that path either, so the answer is still 'served' and nothing is
    // asked.
    server = { '/framework/read/state': { framework: framework('newer') } };
    asked = [];
    expect(await boards({ frameworkId: 'state', from: SERVER })).toEqual(['served']);
    expect(asked).toEqual([]);
    // This is the cache's whole time to live. The next read still gives the old copy and starts
    // the refresh, and later reads find 'newer' once that is stored, hence the repeated attempts.
    vi.setSystemTime(Date.now() + 2 * HOUR);
    expect(await boards({ frameworkId: 'state' })).toEqual(['served']);
    await vi.waitFor(async () => expect(await boards({ frameworkId: 'state' })).toEqual(['newer']));
  });
});

it('a choice is narrowed by the one before it, in whatever order the platform has the categories', async () => {
  // Makes a category with one term, whose associations point to the single terms of the categories
  // in `goesWith`.
  const category = (code: string, ...goesWith: string[]) => {
    const associations = goesWith.map((other) => ({ identifier: `my-${other}`, category: other }));
    return { code, name: code, terms: [{ identifier: `my-${code}`, code, name: `My ${code}`, associations }] };
  };
  // The order is deliberately unlike that of `requiredCategories`: gradeLevel stands before medium
  // here but is chosen after it, and the board's associations name subject before medium.
  const categories = [
    category('board', 'subject', 'medium'),
    category('subject'),
    category('gradeLevel'),
    category('medium', 'gradeLevel', 'subject'),
  ];
  server = { '/framework/read/state': { framework: { ...framework(''), categories } } };
  const offered = async (currentCategoryCode: string, prevCategoryCode: string) => {
    // A term has the code of its category here, so the previous category's code is also the code
    // of the chosen term.
    const choice = { currentCategoryCode, prevCategoryCode, selectedTermsCodes: [prevCategoryCode] };
    const requiredCategories = ['board', 'medium', 'gradeLevel', 'subject'];
    const request = { ...choice, frameworkId: 'state', language: 'en', requiredCategories };
    return (await firstValueFrom(util.getFrameworkCategoryTerms(request))).map(({ name }) => name);
  };
  expect(await offered('medium', 'board')).toEqual(['My medium']);
  expect(await offered('gradeLevel', 'medium')).toEqual(['My gradeLevel']);
});

describe('the frameworks to choose from', () => {
  const channel = (identifier: string, ...names: string[]): { channel: Channel } => ({
    channel: { identifier, frameworks: names.map((name) => ({ identifier: name, name })) },
  });
  const suggested = async (more = {}) => {
    const request = { language: 'hi', requiredCategories: ['board'], ...more };
    return (await firstValueFrom(util.getActiveChannelSuggestedFrameworkList(request))).map(({ name }) => name);
  };

  it('are those that have a name, sorted, and those of the own channel for whoever is signed in', async () => {
    server = {
      '/channel/read/default': channel('default', 'Zeta', 'alpha', null as never, 'Beta'),
      '/channel/read/own': channel('own', 'Own'),
    };
    // The own channel is stored from the start, yet a guest gets the default channel's list: being
    // signed in decides, not the stored id.
    preferences.set('channelId', 'own');
    // The entry without a name is gone, and case doesn't count in the sorting: by character codes
    // 'alpha' would come last.
    expect(await suggested()).toEqual(['alpha', 'Beta', 'Zeta']);
    isSignedIn = true;
    expect(await suggested()).toEqual(['Own']);
    expect(await suggested({ ignoreActiveChannel: true })).toEqual(['alpha', 'Beta', 'Zeta']);
  });

  // Both cases take the same branch, as `frameworks?.length` is undefined for one and 0 for the
  // other.
  it.each([undefined, []])('are the default framework alone where the channel lists none: %j', async (list) => {
    const channel = { identifier: 'default', defaultFramework: 'state', frameworks: list };
    files['/data/channel/channel-default.json'] = { channel };
    files['/data/framework/framework-state.json'] = { framework: framework('shipped') };
    expect(await suggested()).toEqual(['State']);
    // Without a `frameworkId` the service finds the same framework by itself, through the default
    // channel.
    const same = await firstValueFrom(frameworks.getFrameworkDetails({ requiredCategories: ['board'] }));
    expect(same.identifier).toBe('state');
  });

  it('are said to be missing where the channel has no default framework either', async () => {
    files['/data/channel/channel-default.json'] = channel('default');
    await expect(suggested()).rejects.toThrow(NoFrameworkFoundError);
  });
});
