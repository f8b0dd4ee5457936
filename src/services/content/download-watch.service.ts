import { inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  ContentEventType,
  type ContentImportedEvent,
  DownloadEventType,
  type DownloadProgress,
  type DownloadProgressEvent,
  type DownloadRequest,
  DownloadStatus,
  EventNamespace,
} from '@sdk';
import { groupBy } from '@sdk/util/group-by';
import { logFailure } from '@sdk/util/log-failure';
import { parseRecord } from '@sdk/util/parse-record';
import { PreferenceKey } from '@src/app/constants';
import { DOWNLOAD_SERVICE, EVENTS_BUS_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import {
  catchError,
  defer,
  distinctUntilChanged,
  EMPTY,
  filter,
  groupBy as groupEvents,
  ignoreElements,
  map,
  merge,
  mergeMap,
  mergeWith,
  type Observable,
  Subject,
  switchMap,
  take,
  takeWhile,
  tap,
} from 'rxjs';

/** The download of a whole book or course. */
export interface CollectionProgress {
  /** The server is still being asked for its packages. */
  isOrdering: boolean;
  /** What of it is in the queue, known to the server or not. */
  ordered: readonly string[];
  /** All that was ordered for it and has been in the queue since it began. */
  parts: readonly string[];
  /** Those of them that are still on their way. */
  remaining: readonly string[];
}

const { STATUS_FAILED, STATUS_SUCCESSFUL } = DownloadStatus;

/** Knows what is on its way to the device, whoever has ordered it, on whichever page, before or after a restart. */
@Injectable({ providedIn: 'root' })
export class DownloadWatchService {
  private readonly downloads = inject(DOWNLOAD_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);

  /** The progress of any download. */
  readonly progress$ = inject(EVENTS_BUS_SERVICE)
    .events<DownloadProgressEvent>(EventNamespace.DOWNLOADS)
    .pipe(
      filter(({ type }) => type === DownloadEventType.PROGRESS),
      map(({ payload }) => payload!),
    );
  /** The identifier of each content whose package has been taken in. */
  readonly imported$ = inject(EVENTS_BUS_SERVICE)
    .events<ContentImportedEvent>(EventNamespace.CONTENT)
    .pipe(
      filter(({ type }) => type === ContentEventType.IMPORT_COMPLETED),
      map(({ payload }) => payload?.contentId ?? ''),
    );

  private readonly queue = signal<readonly DownloadRequest[]>([]);
  /** What was last heard of each download, until it is on the device or has left the queue. */
  private readonly states = signal<ReadonlyMap<string, DownloadProgress>>(new Map());
  private readonly collections = signal<ReadonlyMap<string, CollectionProgress>>(new Map());
  /** The parts of these collections as text. */
  private storedOrders = '{}';
  private readonly failures = new Subject<string>();
  private readonly roomless = new Set<string>();
  private readonly fullStorage = new Subject<string>();

  /**
   * Downloads that have failed, and those whose package could not be taken in. First comes one that still stands in the
   * queue: a failure is told once, and that may have been before the page was opened.
   */
  readonly failures$ = defer(() =>
    merge(
      [...this.states().values()].flatMap(({ identifier, status }) => (status === STATUS_FAILED ? identifier : [])),
      this.failures,
    ),
  );

  /** There was no room for a package: told at once, but of the lessons of a whole book only when its download is over. */
  readonly noRoom$ = this.fullStorage.pipe(mergeMap((identifier) => this.endOfCollectionWith(identifier)));

  constructor() {
    merge(this.downloads.getLastProgress().pipe(filter(Boolean)), this.progress$)
      .pipe(takeUntilDestroyed())
      .subscribe((progress) => this.takeProgress(progress));
    inject(EVENTS_BUS_SERVICE)
      .events<ContentImportedEvent>(EventNamespace.CONTENT)
      .pipe(takeUntilDestroyed())
      .subscribe(({ type, payload }) => this.takeImport(type, payload?.contentId ?? ''));
    this.preferences
      .getString(PreferenceKey.COLLECTION_ORDERS)
      .pipe(
        tap((stored) => this.readOrders(stored)),
        switchMap(() => this.downloads.getActiveDownloadRequests()),
        takeUntilDestroyed(),
      )
      .subscribe((queue) => this.takeQueue(queue));
  }

  isQueued(identifier: string): boolean {
    return this.queue().some((request) => request.identifier === identifier);
  }

  /**
   * In whole percent, from the order to the end of the import; 0 while it waits or its size isn't known. What is ordered with
   * a whole book has none before its turn.
   */
  percentOf(identifier: string): number | undefined {
    const state = this.states().get(identifier);
    if (state) return state.status === STATUS_FAILED ? undefined : Math.round(Math.max(state.progress, 0)) || 0;
    const request = this.queue().find((each) => each.identifier === identifier);
    return request && (request.collections ?? [identifier]).includes(identifier) ? 0 : undefined;
  }

  /** How the download of a whole book or course stands. */
  ofCollection(identifier: string): CollectionProgress {
    return this.collections().get(identifier) ?? NO_COLLECTION;
  }

  /** Whether its last download has found no room, which the user is told anyway. */
  foundNoRoom(identifier: string): boolean {
    return this.roomless.has(identifier);
  }

  /**
   * How many of them are still on their way; it ends with 0. Whether one was stored, has failed or was cancelled, only the
   * device can tell.
   */
  remaining(identifiers: readonly string[]): Observable<number> {
    const wanted = new Set(identifiers);
    return this.downloads.getActiveDownloadRequests().pipe(
      map((queue) => queue.filter(({ identifier }) => wanted.has(identifier)).length),
      mergeWith(this.dropFailed(wanted)),
      distinctUntilChanged(),
      takeWhile((count) => count > 0, true),
    );
  }

  /**
   * Nobody watches what was ordered before the app was closed. When such a download fails, it stays in the list of the
   * active ones, where the user can see it, until another waits behind it or its lesson's page is opened. The last lesson
   * of a book ends the download of that.
   */
  makeRoom(): void {
    merge(this.downloads.getLastProgress().pipe(filter(Boolean)), this.progress$)
      .pipe(
        // An outline may arrive beside it.
        groupEvents(({ identifier }) => identifier),
        mergeMap((ofOne) =>
          ofOne.pipe(switchMap((progress) => (progress.status === STATUS_FAILED ? this.inTheWay(progress) : EMPTY))),
        ),
        mergeMap((failed) =>
          this.downloads.cancel(failed, false).pipe(
            catchError((error) => {
              logFailure('A failed download was not taken out of the queue', error);
              return EMPTY;
            }),
          ),
        ),
      )
      .subscribe();
  }

  private takeProgress(progress: DownloadProgress): void {
    const { identifier, status, isOutOfSpace } = progress;
    this.states.update((states) => new Map(states).set(identifier, progress));
    if (status !== STATUS_FAILED) return void this.roomless.delete(identifier);
    // A failure is reported again to each new listener.
    if (isOutOfSpace && !this.roomless.has(identifier)) this.takeAsRoomless(identifier);
    this.failures.next(identifier);
  }

  private takeImport(type: ContentEventType, contentId: string): void {
    if (type === ContentEventType.IMPORT_OUT_OF_SPACE) this.takeAsRoomless(contentId);
    if (type !== ContentEventType.IMPORT_COMPLETED) return;
    // It leaves the queue a moment later.
    this.queue.update((queue) => queue.filter(({ identifier }) => identifier !== contentId));
    this.forget([contentId]);
  }

  private takeAsRoomless(identifier: string): void {
    this.roomless.add(identifier);
    this.fullStorage.next(identifier);
  }

  private takeQueue(queue: readonly DownloadRequest[]): void {
    const queued = new Set(queue.map(({ identifier }) => identifier));
    const left = this.queue().flatMap(({ identifier }) => this.states().get(identifier) ?? []);
    const gone = left.filter(({ identifier }) => !queued.has(identifier));
    this.queue.set(queue);
    this.collections.update((known) => followCollections(known, queue));
    this.storeOrders();
    this.forget(gone.map(({ identifier }) => identifier));
    // What has arrived can't be cancelled: it was not taken in.
    for (const { identifier, status } of gone) if (status === STATUS_SUCCESSFUL) this.failures.next(identifier);
  }

  /** The queue holds only what remains of an order. */
  private readOrders(stored: string | undefined): void {
    this.storedOrders = stored || '{}';
    const orders = Object.entries(parseRecord<Record<string, string[]>>(stored) ?? {});
    this.collections.set(new Map(orders.map(([identifier, parts]) => [identifier, { ...NO_COLLECTION, parts }])));
  }

  private storeOrders(): void {
    const orders = JSON.stringify(Object.fromEntries([...this.collections()].map(([id, { parts }]) => [id, parts])));
    if (orders === this.storedOrders) return;
    this.storedOrders = orders;
    this.preferences
      .putString(PreferenceKey.COLLECTION_ORDERS, orders)
      .subscribe({ error: (error) => logFailure('How much was ordered of a book was not stored', error) });
  }

  private forget(identifiers: string[]): void {
    if (!identifiers.some((identifier) => this.states().has(identifier))) return;
    this.states.update((states) => new Map([...states].filter(([identifier]) => !identifiers.includes(identifier))));
  }

  private endOfCollectionWith(identifier: string): Observable<unknown> {
    const { collections } = this.queue().find((request) => request.identifier === identifier) ?? {};
    return this.downloads.getActiveDownloadRequests().pipe(
      filter((queue) => !queue.some((request) => request.collections?.some((each) => collections?.includes(each)))),
      take(1),
    );
  }

  /** Emits the download once others wait behind it, unless it leaves the queue before. */
  private inTheWay(failed: DownloadProgress): Observable<DownloadProgress> {
    return this.downloads.getActiveDownloadRequests().pipe(
      takeWhile((queue) => queue.some(({ identifier }) => identifier === failed.identifier)),
      filter((queue) => queue.length > 1 || !!queue[0].collections),
      take(1),
      map(() => failed),
    );
  }

  /** A download that has failed keeps its place in the queue, and with it all those behind it. */
  private dropFailed(wanted: ReadonlySet<string>): Observable<never> {
    return this.progress$.pipe(
      filter(({ status, identifier }) => status === STATUS_FAILED && wanted.has(identifier)),
      mergeMap((failed) => this.downloads.cancel(failed, false)),
      ignoreElements(),
    );
  }
}

const NO_COLLECTION: CollectionProgress = { isOrdering: false, ordered: [], parts: [], remaining: [] };

/** A download of a whole book is over when none of its parts is in the queue. */
function followCollections(
  known: ReadonlyMap<string, CollectionProgress>,
  queue: readonly DownloadRequest[],
): ReadonlyMap<string, CollectionProgress> {
  const queued = queue.flatMap(({ collections = [], ...part }) =>
    collections.map((collection) => ({ collection, part })),
  );
  return new Map(
    [...groupBy(queued, ({ collection }) => collection)].map(([collection, requests]) => {
      const remaining = requests.flatMap(({ part }) => (part.lookUp ? [] : part.identifier));
      const parts = [...new Set([...(known.get(collection)?.parts ?? []), ...remaining])];
      const ordered = requests.map(({ part }) => part.identifier);
      return [collection, { isOrdering: remaining.length < ordered.length, ordered, parts, remaining }];
    }),
  );
}
