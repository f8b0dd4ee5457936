import { MemoryPreferences } from '../../api/testing/memory-preferences';
import type { SdkConfig } from '../../config';
import { CachedItemStoreImpl } from '../../store/cached-item-store-impl';

/** The cache of server answers as it is, over a plain map and the given preferences. */
export function memoryCache(timeToLive: number, preferences = new MemoryPreferences()): CachedItemStoreImpl {
  const texts = new Map<string, string>();
  return new CachedItemStoreImpl(
    { getValue: async (key) => texts.get(key), setValue: async (key, value) => !!texts.set(key, value) },
    preferences,
    { cached_requests: { timeToLive } } as SdkConfig['apiConfig'],
  );
}
