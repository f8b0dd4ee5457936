import { defer } from 'rxjs';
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
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
  isFull = false;
  writes = [];
  texts = new Map();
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
afterEach(() => vi.useRealTimers());

const request = (values: Partial<CachedItemRequest<unknown>> = {}) => ({
  id: 'kerala',
  itemKey: 'channel-',
  fromServer: vi.fn(async (): Promise<unknown> => ['server']),
  ...values,
});
const fails = async () => {
  throw new Error('offline');
};
function cache(age: number, text = '["cache"]') {
  texts.set('channel--kerala', text);
  texts.set('ttl_channel--kerala', String(NOW - age));
}

describe('cache first', () => {
  it.each([
    ['just within its time', 2 * HOUR - 1, 0],
    ['exactly at its time', 2 * HOUR, 1],
    ['from the future', -HOUR, 0],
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

describe('server first', () => {
  it('answers and keeps what the server says, although something is cached', async () => {
    cache(0);
    expect(await store.get(request())).toEqual(['server']);
    await vi.waitFor(() => expect(writes).toEqual(['channel--kerala', 'ttl_channel--kerala']));
  });

  it('falls back to the cache, then to the shipped file, then fails as the server did', async () => {
    const offline = request({ fromServer: fails });
    await expect(store.get(offline)).rejects.toThrow('offline');
    expect(await store.get({ ...offline, fromFile: async () => ['file'] })).toEqual(['file']);
    cache(0);
    expect(await store.get(offline)).toEqual(['cache']);
  });
});
