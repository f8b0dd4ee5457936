import type { Observable } from 'rxjs';

/** Texts by key, in the database. */
export interface KeyValueStore {
  getValue(key: string): Promise<string | undefined>;
  setValue(key: string, value: string): Promise<boolean>;
}

export enum CachedItemRequestSourceFrom {
  SERVER = 'server',
  CACHE = 'cache',
}

/** How one kind of server answer is loaded and kept. */
export interface CachedItemRequest<T> {
  id: string;
  /** Prefix of the item's key in the key-value store. */
  itemKey: string;
  /** Prefix of the preference that holds the time of caching; absent: "ttl_" and `itemKey`. */
  timeKey?: string;
  fromServer: () => Promise<T> | Observable<T>;
  /** A file shipped with the app that stands in for the server while nothing is cached. */
  fromFile?: () => Promise<T>;
  /** Milliseconds; absent: the configured time. */
  timeToLive?: number;
  /** `getCached` answers empty items without keeping them. */
  isEmpty?: (item: T) => boolean;
}

export interface CachedItemStore {
  /**
   * Server first, what the phone has when that fails. An item that may be shipped is waited for only some seconds; an answer
   * that comes later is kept for the next time.
   */
  get<T>(request: CachedItemRequest<T>): Promise<T>;
  /** Cache first; an item past its time is answered at once and refreshed behind the scenes. */
  getCached<T>(request: CachedItemRequest<T>): Promise<T>;
  /** As `getCached`; what the refresh brings follows if it is something else. Then it completes. */
  watch<T>(request: CachedItemRequest<T>): Observable<T>;
  /** The one or the other, as the source says; the cache first when there is none. */
  getFrom<T>(source: CachedItemRequestSourceFrom | undefined, request: CachedItemRequest<T>): Promise<T>;
}
