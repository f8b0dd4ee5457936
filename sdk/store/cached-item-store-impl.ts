import { firstValueFrom, from } from 'rxjs';
import type { SdkConfig } from '../config';
import type { SharedPreferences } from '../preferences/types';
import { logFailure } from '../util/log-failure';
import { type CachedItemRequest, CachedItemRequestSourceFrom, type CachedItemStore, type KeyValueStore } from './types';

export class CachedItemStoreImpl implements CachedItemStore {
  private readonly refreshing = new Set<string>();

  constructor(
    private readonly keyValueStore: KeyValueStore,
    private readonly preferences: SharedPreferences,
    private readonly apiConfig: SdkConfig['apiConfig'],
  ) {}

  async get<T>(request: CachedItemRequest<T>): Promise<T> {
    let item: T;
    try {
      item = await fromServer(request);
    } catch {
      return this.getCached(request);
    }
    void this.store(request, item);
    return item;
  }

  async getCached<T>(request: CachedItemRequest<T>): Promise<T> {
    const cached = await this.read(request);
    if (!cached) return this.load(request);
    const timeToLive = request.timeToLive ?? this.apiConfig.cached_requests.timeToLive;
    // A time that is no number counts as past.
    if (!(Date.now() - cached.time < timeToLive)) void this.refresh(request);
    return cached.item;
  }

  getFrom<T>(source: CachedItemRequestSourceFrom | undefined, request: CachedItemRequest<T>): Promise<T> {
    return source === CachedItemRequestSourceFrom.SERVER ? this.get(request) : this.getCached(request);
  }

  /** An item counts as cached when its time is there and its text can be read. */
  private async read<T>(request: CachedItemRequest<T>): Promise<{ item: T; time: number } | undefined> {
    const time = await firstValueFrom(this.preferences.getString(timeKey(request)));
    if (!time) return undefined;
    const text = await this.keyValueStore.getValue(itemKey(request));
    if (!text) return undefined;
    try {
      return { item: JSON.parse(text), time: Number(time) };
    } catch {
      return undefined;
    }
  }

  private async load<T>(request: CachedItemRequest<T>): Promise<T> {
    if (request.fromFile) {
      try {
        return await this.keep(request, await request.fromFile());
      } catch {
        // The server has it, too.
      }
    }
    return this.keep(request, await fromServer(request));
  }

  private async refresh<T>(request: CachedItemRequest<T>): Promise<void> {
    const key = itemKey(request);
    if (this.refreshing.has(key)) return;
    this.refreshing.add(key);
    try {
      await this.keep(request, await fromServer(request));
    } catch (error) {
      logFailure(`${key} could not be refreshed`, error, 'warn');
    } finally {
      this.refreshing.delete(key);
    }
  }

  private async keep<T>(request: CachedItemRequest<T>, item: T): Promise<T> {
    if (!isEmpty(item) && !request.isEmpty?.(item)) await this.store(request, item);
    return item;
  }

  /** The time comes last: it says that the item is there. On a full storage, callers get the item all the same. */
  private async store<T>(request: CachedItemRequest<T>, item: T): Promise<void> {
    try {
      await this.keyValueStore.setValue(itemKey(request), JSON.stringify(item));
      await firstValueFrom(this.preferences.putString(timeKey(request), String(Date.now())));
    } catch (error) {
      console.error(`${itemKey(request)} could not be kept`, error);
    }
  }
}

type Keys = Pick<CachedItemRequest<unknown>, 'id' | 'itemKey' | 'timeKey'>;
const itemKey = ({ itemKey, id }: Keys) => `${itemKey}-${id}`;
const timeKey = ({ itemKey, timeKey = `ttl_${itemKey}`, id }: Keys) => `${timeKey}-${id}`;
const fromServer = <T>(request: CachedItemRequest<T>) => firstValueFrom(from(request.fromServer()));
const isEmpty = (item: unknown) => item == null || (typeof item === 'object' && Object.keys(item).length === 0);
