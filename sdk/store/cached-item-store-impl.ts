import { defer, firstValueFrom, from, map, type Observable, race, timer } from 'rxjs';
import type { SdkConfig } from '../config';
import type { SharedPreferences } from '../preferences/types';
import { hasPassed } from '../util/dates';
import { logFailure } from '../util/log-failure';
import { type CachedItemRequest, CachedItemRequestSourceFrom, type CachedItemStore, type KeyValueStore } from './types';

/** Milliseconds that a user waits for a list of which the phone has a copy. */
const PATIENCE = 3000;

export class CachedItemStoreImpl implements CachedItemStore {
  private readonly refreshes = new Map<string, Promise<unknown>>();
  /** The last answer kept the user waiting: who has waited once needn't with each further choice. */
  private isSlow = false;

  constructor(
    private readonly keyValueStore: KeyValueStore,
    private readonly preferences: SharedPreferences,
    private readonly apiConfig: SdkConfig['apiConfig'],
  ) {}

  async get<T>(request: CachedItemRequest<T>): Promise<T> {
    const asked = fromServer(request);
    asked.then(
      (item) => this.keep(request, item),
      () => undefined,
    );
    const known = request.fromFile && (await this.isLate(asked)) ? await this.onPhone(request) : undefined;
    // The server isn't asked a second time: on a silent line the user would wait twice.
    return known ?? asked.catch(async (failure) => (await this.onPhone(request)) ?? Promise.reject(failure));
  }

  async getCached<T>(request: CachedItemRequest<T>): Promise<T> {
    return (await this.answer(request)).item;
  }

  watch<T>(request: CachedItemRequest<T>): Observable<T> {
    return defer(() => this.answers(request));
  }

  getFrom<T>(source: CachedItemRequestSourceFrom | undefined, request: CachedItemRequest<T>): Promise<T> {
    return source === CachedItemRequestSourceFrom.SERVER ? this.get(request) : this.getCached(request);
  }

  private async *answers<T>(request: CachedItemRequest<T>): AsyncGenerator<T> {
    const { item, fresh } = await this.answer(request);
    yield item;
    const news = await fresh;
    if (news !== undefined && JSON.stringify(news) !== JSON.stringify(item)) yield news;
  }

  /** The item, and what its refresh brings if it is past its time. */
  private async answer<T>(request: CachedItemRequest<T>): Promise<{ item: T; fresh?: Promise<T | undefined> }> {
    const cached = await this.read(request);
    if (!cached) return { item: await this.load(request) };
    const timeToLive = request.timeToLive ?? this.apiConfig.cached_requests.timeToLive;
    // A time that is no number counts as past.
    return { item: cached.item, fresh: hasPassed(timeToLive, cached.time) ? this.refresh(request) : undefined };
  }

  private isLate(asked: Promise<unknown>): Promise<boolean> {
    const began = Date.now();
    const settled = asked.then(
      () => {
        this.isSlow = Date.now() - began > PATIENCE;
        return false;
      },
      () => false,
    );
    const lost = timer(this.isSlow ? 0 : PATIENCE).pipe(map(() => (this.isSlow = true)));
    return firstValueFrom(race(settled, lost));
  }

  /** What stands in for the server; nothing is kept, as its answer may still come. */
  private async onPhone<T>(request: CachedItemRequest<T>): Promise<T | undefined> {
    return (await this.read(request))?.item ?? request.fromFile?.().catch(() => undefined);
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
    // The server has what isn't shipped, too.
    const item = (await request.fromFile?.().catch(() => undefined)) ?? (await fromServer(request));
    await this.keep(request, item);
    return item;
  }

  /** One at a time for each item. A failure is none of the caller's business. */
  private refresh<T>(request: CachedItemRequest<T>): Promise<T | undefined> {
    const key = itemKey(request);
    const refresh =
      this.refreshes.get(key) ??
      this.readNews(request)
        .catch((error) => logFailure(`${key} could not be refreshed`, error, 'warn'))
        .finally(() => this.refreshes.delete(key));
    this.refreshes.set(key, refresh);
    return refresh as Promise<T | undefined>;
  }

  private async readNews<T>(request: CachedItemRequest<T>): Promise<T | undefined> {
    const item = await fromServer(request);
    return (await this.keep(request, item)) ? item : undefined;
  }

  /** Answers false for an empty item, which isn't kept. */
  private async keep<T>(request: CachedItemRequest<T>, item: T): Promise<boolean> {
    if (isEmpty(item) || request.isEmpty?.(item)) return false;
    await this.store(request, item);
    return true;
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
