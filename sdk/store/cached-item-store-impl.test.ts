/*
 * Runs CachedItemStoreImpl over storages in memory: cache first, server first and watched. Before
 * each test a new store gets one map of texts that stands behind both the key-value store and the
 * preferences, so a test can lay a cached item there and look up what was kept. The clock starts
 * at NOW, and an item's age comes from the time written beside it. Keeping and refreshing may go
 * on after the answer, so several tests wait for a write or a log line.
 */
import { defer, firstValueFrom, toArray } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { SdkConfig } from '../config';
import type { SharedPreferences } from '../preferences/types';
import { CachedItemStoreImpl } from './cached-item-store-impl';
import type { CachedItemRequest, KeyValueStore } from './types';

const HOUR = 3_600_000;
const NOW = 1_700_000_000_000;

let writes: string[];
let texts: Map<string, string>;
let store: CachedItemStoreImpl;
let isFull: boolean;

beforeEach(() => {
  // Just `Date` is replaced: `setTimeout` stays real, so waiting for work in the background needs
  // no clock moved by hand.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
  isFull = false;
  writes = [];
  texts = new Map();
  // Both fakes write through here, so `writes` shows the order across the two storages.
  const put = async (key: string, value: string) => {
    if (isFull) throw new Error('There is not enough free space on this device.');
    writes.push(key);
    texts.set(key, value);
  };
  const keyValueStore: KeyValueStore = {
    getValue: async (key) => texts.get(key),
    setValue: async (key, value) => put(key, value).then(() => true),
  };
  const preferences = {
    getString: (key: string) => defer(async () => texts.get(key) ?? ''),
    putString: (key: string, value: string) => defer(() => put(key, value).then(() => undefined)),
  } as Partial<SharedPreferences> as SharedPreferences;
  const apiConfig = { cached_requests: { timeToLive: 2 * HOUR } } as SdkConfig['apiConfig'];
  store = new CachedItemStoreImpl(keyValueStore, preferences, apiConfig);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const request = (values: Partial<CachedItemRequest<unknown>> = {}) => ({
  id: 'kerala',
  itemKey: 'channel-',
  fromServer: vi.fn(async (): Promise<unknown> => ['server']),
  ...values,
});
const fails = async () => {
  throw new Error('offline');
};
/**
 * The store joins prefix and id with a hyphen: "channel-" and "kerala" become "channel--kerala",
 * and the time has "ttl_" in front because the request names no `timeKey`. This goes past `put`,
 * so `writes` holds just what the store does itself.
 */
function cache(age: number, text = '["cache"]') {
  texts.set('channel--kerala', text);
  texts.set('ttl_channel--kerala', String(NOW - age));
}

describe('cache first', () => {
  // Items live two hours here, and an age equal to that is already past. A time one hour ahead
  // still counts as fresh, one a day ahead doesn't. NaN is written as the text "NaN", which is
  // there but gives no number, so the item is answered and refreshed.
  it.each([
    ['just within its time', 2 * HOUR - 1, 0],
    ['exactly at its time', 2 * HOUR, 1],
    ['from the future', -HOUR, 0],
    ['from a day on which the clock was wrong', -24 * HOUR, 1],
    ['of an unreadable time', NaN, 1],
  ])('answers an item %s and refreshes it %3$i times', async (_name, age, refreshes) => {
    cache(age);
    const asked = request();
    expect(await store.getCached(asked)).toEqual(['cache']);
    expect(asked.fromServer).toHaveBeenCalledTimes(refreshes);
    await vi.waitFor(() => expect(texts.get('channel--kerala')).toBe(refreshes ? '["server"]' : '["cache"]'));
  });

  it('lets the request say how long its item lives', async () => {
    cache(3 * HOUR);
    const asked = request({ timeToLive: 24 * HOUR });
    await store.getCached(asked);
    expect(asked.fromServer).not.toHaveBeenCalled();
  });

  it('goes on serving the item while its refresh fails', async () => {
    cache(3 * HOUR);
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    expect(await store.getCached(request({ fromServer: fails }))).toEqual(['cache']);
    await vi.waitFor(() => expect(warn).toHaveBeenCalledOnce());
    // The failed refresh wrote no new time and is no longer under way, so this call tries again
    // and warns a second time.
    expect(await store.getCached(request({ fromServer: fails }))).toEqual(['cache']);
    await vi.waitFor(() => expect(warn).toHaveBeenCalledTimes(2));
    warn.mockRestore();
  });

  it.each([['"broken'], ['']])('loads an item anew whose text is %j', async (text) => {
    cache(0, text);
    expect(await store.getCached(request())).toEqual(['server']);
  });

  it('takes the shipped file first, keeps it, and writes the time last', async () => {
    const asked = request({ fromFile: async () => ['file'] });
    expect(await store.getCached(asked)).toEqual(['file']);
    expect(await store.getCached(asked)).toEqual(['file']);
    expect(asked.fromServer).not.toHaveBeenCalled();
    expect(writes).toEqual(['channel--kerala', 'ttl_channel--kerala']);
  });

  it('asks the server when the shipped file fails', async () => {
    expect(await store.getCached(request({ fromFile: fails }))).toEqual(['server']);
  });

  // The first three are empty for the store itself. `{ list: [] }` has a key and would be kept if
  // the request didn't say otherwise.
  it.each([
    ['an empty list', [], undefined],
    ['an empty record', {}, undefined],
    ['nothing', null, undefined],
    ['what the caller calls empty', { list: [] }, () => true],
  ])('answers %s without keeping it', async (_name, item, isEmpty) => {
    expect(await store.getCached(request({ fromServer: async () => item, isEmpty }))).toEqual(item);
    expect(writes).toEqual([]);
  });
});

// The table is built before `beforeEach` has run, so the calls are wrapped in functions that look
// up `store` later.
it.each([
  ['from the server, cache first', () => store.getCached(request()), ['server']],
  ['from the shipped file', () => store.getCached(request({ fromFile: async () => ['file'] })), ['file']],
  ['from the server', () => store.get(request()), ['server']],
])('answers an item %s although the storage has no room for it', async (_name, ask, item) => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  isFull = true;
  expect(await ask()).toEqual(item);
  await vi.waitFor(() => expect(error).toHaveBeenCalledOnce());
  error.mockRestore();
});

describe('watched', () => {
  const watch = (asked: CachedItemRequest<unknown>) => firstValueFrom(store.watch(asked).pipe(toArray()));

  it.each([
    ['something else', async () => ['server'], [['cache'], ['server']]],
    ['the same', async () => ['cache'], [['cache']]],
    ['nothing', async () => [], [['cache']]],
    ['a failure', fails, [['cache']]],
  ])('tells of an item past its time, and then of %s', async (_name, fromServer, told) => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    cache(3 * HOUR);
    expect(await watch(request({ fromServer }))).toEqual(told);
  });

  // The order matters: the first call leaves nothing behind, the second keeps the server's item,
  // and the third finds it fresh and doesn't ask the failing server.
  it('tells one thing of an item that is new or within its time, and fails when there is none', async () => {
    await expect(watch(request({ fromServer: fails }))).rejects.toThrow('offline');
    expect(await watch(request())).toEqual([['server']]);
    expect(await watch(request({ fromServer: fails }))).toEqual([['server']]);
  });
});

describe('server first', () => {
  it('waits some seconds for what the phone has too, then no more until the server is quick again', async () => {
    vi.useFakeTimers({ now: NOW });
    let seconds = 20;
    const fromServer = () => new Promise((resolve) => setTimeout(() => resolve([`after ${seconds}`]), seconds * 1000));
    const shipped = request({ fromServer, fromFile: async () => ['file'] });
    /** What is answered, and after how many seconds. */
    const get = async (asked: CachedItemRequest<unknown>) => {
      const began = Date.now();
      const answer = store.get(asked).then((item) => [item, (Date.now() - began) / 1000]);
      // A minute is more than the slowest answer takes, so a late one is kept before the next
      // call. The seconds are measured when the answer comes, not after this minute.
      await vi.advanceTimersByTimeAsync(60_000);
      return answer;
    };
    // The patience of 3 seconds runs out before the server's 20. The store then counts the server
    // as slow and waits 0 seconds the next time.
    expect(await get(shipped)).toEqual([['file'], 3]);
    // What came too late is there for the next one.
    expect(await get(shipped)).toEqual([['after 20'], 0]);
    expect(await get(request({ id: 'unknown', fromServer, fromFile: fails }))).toEqual([['after 20'], 20]);
    // A record that never ships may have been changed by the user: an old one would mislead.
    expect(await get(request({ fromServer }))).toEqual([['after 20'], 20]);
    // The next call still gets the copy at once, but its server answer after 1 second, within the
    // 3, ends the slow state. The call after that is patient again and gets the server's item.
    seconds = 1;
    await get(shipped);
    expect(await get(shipped)).toEqual([['after 1'], 1]);
  });

  it('answers and keeps what the server says, although something is cached', async () => {
    cache(0);
    expect(await store.get(request())).toEqual(['server']);
    await vi.waitFor(() => expect(writes).toEqual(['channel--kerala', 'ttl_channel--kerala']));
  });

  it('answers nothing when the server does, and keeps what it had', async () => {
    cache(0);
    expect(await store.get(request({ fromServer: async () => null }))).toBeNull();
    // `get` doesn't wait for the keeping; one turn of the real timer lets a wrong write show.
    await new Promise((resolve) => setTimeout(resolve));
    expect(await store.getCached(request())).toEqual(['cache']);
  });

  it('falls back to the cache, then to the shipped file, then fails as the server did', async () => {
    const offline = request({ fromServer: vi.fn(fails) });
    await expect(store.get(offline)).rejects.toThrow('offline');
    // A silent server would keep the user waiting twice.
    expect(offline.fromServer).toHaveBeenCalledOnce();
    // The file is answered but not kept, so the cache has to be filled by hand for the last step.
    expect(await store.get({ ...offline, fromFile: async () => ['file'] })).toEqual(['file']);
    cache(0);
    expect(await store.get(offline)).toEqual(['cache']);
  });
});
