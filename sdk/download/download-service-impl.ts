import { downloadManager } from '@platform/downloads';
import { files } from '@platform/files';
import {
  catchError,
  concat,
  defer,
  distinctUntilChanged,
  EMPTY,
  exhaustMap,
  from,
  ignoreElements,
  interval,
  lastValueFrom,
  map,
  merge,
  type Observable,
  of,
  switchMap,
  tap,
} from 'rxjs';
import { EventNamespace, type EventsBusEvent, type EventsBusService } from '../events/types';
import { DownloadKeys } from '../preference-keys';
import { SharedPreferencesSetCollection } from '../preferences/shared-preferences-set-collection';
import type { SharedPreferences } from '../preferences/types';
import { InteractSubType, type SdkTelemetryService } from '../telemetry/types';
import { serialQueue } from '../util/concurrency';
import { logFailure } from '../util/log-failure';
import { BookParts, booksIn } from './book-parts';
import { DownloadLane, type RunningDownload } from './download-lane';
import { DownloadTelemetry } from './download-telemetry';
import {
  type DownloadCancelRequest,
  type DownloadCompleteDelegate,
  DownloadEventType,
  type DownloadProgress,
  type DownloadRequest,
  type DownloadService,
  DownloadStatus,
  type TrackDownloadRequest,
  type TrackDownloadResponse,
} from './types';

const POLL_INTERVAL = 1000;
/** So many packages, and so many outlines, run at most. All but one of them are held up by their servers. */
const LANES = 4;

export class DownloadServiceImpl implements DownloadService {
  private readonly queue: SharedPreferencesSetCollection<DownloadRequest>;
  /** Whoever opens a book waits for its outline, which is small: it must not wait for the films of another. */
  private readonly lanes = [false, true].flatMap((isForOutlines) =>
    Array.from({ length: LANES }, () => new DownloadLane(isForOutlines)),
  );
  private readonly completed = new Map<string, DownloadRequest>();
  private readonly telemetry: DownloadTelemetry;
  /** What changes the queue or a running download happens one after the other. */
  private readonly inTurn = serialQueue();
  private delegate?: DownloadCompleteDelegate;

  constructor(
    preferences: SharedPreferences,
    private readonly eventsBus: EventsBusService,
    telemetry: SdkTelemetryService,
  ) {
    this.telemetry = new DownloadTelemetry(telemetry);
    this.queue = new SharedPreferencesSetCollection(
      preferences,
      DownloadKeys.KEY_TO_DOWNLOAD_LIST,
      ({ identifier }) => identifier,
      forAllCollections,
    );
  }

  onInit(): Observable<undefined> {
    return defer(() => this.queue.dropDamaged()).pipe(
      tap(() => this.startNext()),
      switchMap(() => merge(...this.lanes.map((lane) => this.watch(lane)))),
      ignoreElements(),
    );
  }

  download(requests: DownloadRequest[]): Observable<undefined> {
    return defer(async () => {
      // A download that has failed, or is to leave, keeps its place until then: ordered again, it would never start.
      for (const { leaving, lastProgress } of this.lanes) {
        const hasFailed = lastProgress?.status === DownloadStatus.STATUS_FAILED;
        const ended = leaving ?? (hasFailed ? lastProgress : undefined);
        if (ended && requests.some(({ identifier }) => identifier === ended.identifier)) {
          await this.cancel(ended, false).forEach(() => undefined);
        }
      }
      await this.queue.addAll(requests);
      this.startNext();
      return undefined;
    });
  }

  endLookUp(identifiers: string[], found: DownloadRequest[]): Observable<undefined> {
    const ended = new Map<string, DownloadRequest | undefined>(
      identifiers.map((identifier) => [identifier, undefined]),
    );
    for (const request of found) ended.set(request.identifier, request);
    return defer(async () => {
      await this.queue.replaceEach((request) => {
        if (!request.lookUp || !ended.has(request.identifier)) return request;
        const { isChildContent, collections } = request;
        const known = ended.get(request.identifier);
        return known && { ...known, isChildContent, collections };
      });
      this.startNext();
      return undefined;
    });
  }

  cancel({ identifier, downloadId }: DownloadCancelRequest, generateTelemetry = true): Observable<undefined> {
    const isIt = (request: DownloadRequest) => request.identifier === identifier;
    if (downloadId) {
      return defer(() =>
        this.inTurn(async () => {
          const isRunning = this.lanes.some(({ current$ }) => current$.value?.downloadId === downloadId);
          if (isRunning) await this.remove(isIt, generateTelemetry);
          return undefined;
        }),
      );
    }
    const isForItAlone = ({ collections }: DownloadRequest) => !!collections?.every((each) => each === identifier);
    return defer(async () => {
      await this.withdraw((request) => isIt(request) || isForItAlone(request), generateTelemetry);
      await this.leaveCollections(new Set([identifier]));
      return undefined;
    });
  }

  cancelEach(identifiers: string[]): Observable<undefined> {
    const wanted = new Set(identifiers);
    return defer(async () => {
      await this.withdraw(({ identifier }) => wanted.has(identifier));
      await this.leaveCollections(wanted);
      return undefined;
    });
  }

  cancelAll(): Observable<undefined> {
    return defer(() => this.withdraw(() => true));
  }

  registerOnDownloadCompleteDelegate(delegate: DownloadCompleteDelegate): void {
    this.delegate = delegate;
  }

  getActiveDownloadRequests(): Observable<DownloadRequest[]> {
    return this.queue.asListChanges().pipe(map(byPriority));
  }

  getLastProgress(): Observable<DownloadProgress | undefined> {
    return defer(() => from(this.lanes.map(({ lastProgress }) => lastProgress)));
  }

  trackDownloads({ groupBy: { fieldPath, value } }: TrackDownloadRequest): Observable<TrackDownloadResponse> {
    if (!fieldPath || !value) return EMPTY;
    const matches = (request: DownloadRequest) => memberAt(request, fieldPath) === value;
    return this.getActiveDownloadRequests().pipe(
      map((queued) => ({
        completed: [...this.completed.values()].filter(matches),
        queued: queued.filter(matches),
      })),
    );
  }

  onContentDelete(identifier: string): void {
    this.completed.delete(identifier);
  }

  //#region The queue
  /** A package that is being taken in can't be taken back: it leaves the queue when that is done. */
  private async withdraw(isMeant: (request: DownloadRequest) => boolean, generateTelemetry = true): Promise<undefined> {
    const arrivals = await this.inTurn(async () => {
      const arriving = this.lanes.flatMap(({ takeover, current$: { value } }) =>
        takeover && value && isMeant(value) ? { ...value, takeover } : [],
      );
      const isArriving = ({ identifier }: DownloadRequest) => arriving.some((each) => each.identifier === identifier);
      await this.remove((each) => isMeant(each) && !isArriving(each), generateTelemetry);
      return arriving;
    });
    for (const arrival of arrivals) {
      await arrival.takeover;
      // The delegate may have failed to do so.
      await lastValueFrom(this.cancel(arrival, false));
    }
    return undefined;
  }

  /** What other collections want, too, goes on for them alone, and what is left without any as if it had been ordered alone. */
  private async leaveCollections(cancelled: ReadonlySet<string>): Promise<void> {
    const isCancelled = (collection: string) => cancelled.has(collection);
    if (!(await this.queue.asList()).some(({ collections }) => collections?.some(isCancelled))) return;
    await this.queue.replaceEach(({ collections, ...request }) => {
      const others = collections?.filter((each) => !isCancelled(each));
      return { ...request, collections: others?.length ? others : undefined };
    });
  }

  /** Takes requests out of the queue, and lets the next one begin. */
  private async remove(isMeant: (request: DownloadRequest) => boolean, generateTelemetry: boolean): Promise<void> {
    const lanes = this.lanes.filter(({ current$ }) => current$.value && isMeant(current$.value));
    for (const lane of lanes) lane.leaving = lane.current$.value;
    const requests = (await this.queue.asList()).filter(isMeant);
    const leaving = lanes.flatMap((lane) => lane.leaving ?? []);
    // After a restart the device goes on with what it had begun, also when others come first in the queue then.
    for (const filename of new Set([...leaving, ...requests].map((each) => each.filename))) {
      const downloadId = await downloadManager.findId(filename);
      if (downloadId) await downloadManager.remove(downloadId);
    }
    if (requests.length) await this.queue.removeAll(requests);
    if (generateTelemetry)
      for (const request of requests) this.telemetry.record(InteractSubType.CONTENT_DOWNLOAD_CANCEL, request);
    for (const lane of lanes) lane.release();
    if (requests.length || lanes.length) this.startNext();
  }

  /** Of packages and of outlines, starts the first in the queue that may run now, unless another one of its kind is under way. */
  private startNext(): void {
    this.inTurn(async () => {
      const queue = await this.queue.asList();
      const parts = new BookParts(queue, await this.findPresent(booksIn(queue)));
      const running = new Set(this.lanes.map(({ current$ }) => current$.value?.identifier));
      const waiting = queue.filter(({ identifier }) => !running.has(identifier));
      const leftOver = new Set(waiting.filter((each) => parts.isLeftOver(each)));
      if (leftOver.size) return this.remove((each) => leftOver.has(each), true);
      const next = byPriority(waiting.filter((each) => !each.lookUp && !parts.isEarly(each)));
      for (const isOutline of [false, true]) {
        const lanes = this.lanes.filter(({ isForOutlines }) => isForOutlines === isOutline);
        const free = lanes.find(({ current$ }) => !current$.value);
        const request = next.find((each) => !!each.isOutline === isOutline);
        if (free && request && lanes.every(({ letsOthersPass }) => letsOthersPass)) await this.start(free, request);
      }
    }).catch((error) => console.error('The next download could not be started', error));
  }

  private async findPresent(books: string[]): Promise<ReadonlySet<string> | undefined> {
    if (!books.length) return undefined;
    return this.delegate?.findPresent?.(books).catch((error) => {
      logFailure('Which books are on the device was not found out', error);
      return undefined;
    });
  }

  /** A request that the device refuses leaves the queue, so that the others get their turn. */
  private async start(lane: DownloadLane, request: DownloadRequest): Promise<void> {
    const { identifier, downloadUrl, mimeType, filename } = request;
    try {
      const order = { uri: downloadUrl, title: filename, description: '', mimeType, subPath: filename };
      const downloadId = await downloadManager.enqueue(order);
      lane.current$.next({ ...request, downloadId, downloadedFilePath: files.downloadDirectory + filename });
    } catch (error) {
      console.error(`${identifier} can't be downloaded`, error);
      return this.remove((each) => each.identifier === identifier, true);
    }
    this.telemetry.record(InteractSubType.CONTENT_DOWNLOAD_INITIATE, request);
  }

  //#endregion

  //#region The running downloads
  private watch(lane: DownloadLane): Observable<unknown> {
    return lane.current$.pipe(switchMap((request) => (request ? this.follow(lane, request) : EMPTY)));
  }

  private follow(lane: DownloadLane, request: RunningDownload): Observable<unknown> {
    this.emit({ type: DownloadEventType.START });
    // The next one begins as soon as this one is there. Whoever can't tell its end is asked again anyway.
    const end = defer(() => downloadManager.ended(request.downloadId)).pipe(catchError(() => EMPTY));
    return merge(interval(POLL_INTERVAL), end).pipe(
      exhaustMap(() => (lane.leaving === request ? this.leaveAgain(request) : this.getProgress(lane, request))),
      distinctUntilChanged((a, b) => JSON.stringify(a) === JSON.stringify(b)),
      tap((progress) => {
        lane.lastProgress = progress;
        if (progress.isHeldUp) this.startNext();
        const { status } = progress;
        if (status === DownloadStatus.STATUS_SUCCESSFUL) this.complete(lane, request);
        this.emit({ type: DownloadEventType.PROGRESS, payload: progress });
        const hasEnded = [DownloadStatus.STATUS_SUCCESSFUL, DownloadStatus.STATUS_FAILED].includes(status);
        if (hasEnded) this.emit({ type: DownloadEventType.END });
      }),
    );
  }

  /** Emits nothing while the device doesn't know the download, nor once it is to leave. One that can't be asked for is given up. */
  private getProgress(lane: DownloadLane, request: RunningDownload): Observable<DownloadProgress> {
    const { identifier, downloadId } = request;
    const failed = { progress: -1, bytesDownloaded: 0, totalSizeInBytes: 0, status: DownloadStatus.STATUS_FAILED };
    return defer(() => downloadManager.query(downloadId)).pipe(
      switchMap((entry) => {
        if (!entry || lane.leaving) return EMPTY;
        const { bytesDownloadedSoFar, totalSizeBytes, isOutOfSpace, isHeldUp } = entry;
        const known = {
          ...{ downloadId, identifier, isOutOfSpace, isHeldUp },
          progress: totalSizeBytes > 0 ? Math.round((bytesDownloadedSoFar / totalSizeBytes) * 100) : -1,
          bytesDownloaded: bytesDownloadedSoFar,
          totalSizeInBytes: totalSizeBytes,
          status: entry.status as number,
        };
        const isRefused = known.status === DownloadStatus.STATUS_FAILED && entry.isRefused;
        // A new address that brings nothing would be followed by another one without end.
        if (!isRefused || bytesDownloadedSoFar <= lane.refusedAt) return of(known);
        lane.refusedAt = bytesDownloadedSoFar;
        return from(this.renewAddress(lane, request)).pipe(switchMap((isRenewed) => (isRenewed ? EMPTY : of(known))));
      }),
      catchError((error) => {
        console.error(`The download of ${identifier} got lost`, error);
        return concat(of({ downloadId, identifier, ...failed }), this.giveUp(request));
      }),
    );
  }

  /** Signed addresses run out while their requests wait. Answers whether there was another one, with which the download goes on. */
  private async renewAddress(lane: DownloadLane, request: RunningDownload): Promise<boolean> {
    const downloadUrl = await lastValueFrom(this.delegate?.findAddress?.(request) ?? of(undefined)).catch((error) =>
      console.error(`${request.identifier} was not looked up again`, error),
    );
    if (!downloadUrl || downloadUrl === request.downloadUrl) return false;
    await this.inTurn(async () => {
      const isWanted = lane.current$.value === request && !lane.leaving;
      if (isWanted) await this.start(lane, { ...request, downloadUrl });
    });
    return true;
  }

  /** Whoever has asked for it was told of the failure. */
  private leaveAgain(request: RunningDownload): Observable<never> {
    return this.cancel(request, false).pipe(
      ignoreElements(),
      catchError(() => EMPTY),
    );
  }

  private giveUp(request: RunningDownload): Observable<never> {
    return this.cancel(request).pipe(
      ignoreElements(),
      catchError((error) => {
        console.error(`The download of ${request.identifier} could not be cancelled`, error);
        return EMPTY;
      }),
    );
  }

  private complete(lane: DownloadLane, request: RunningDownload): void {
    this.completed.set(request.identifier, request);
    if (!this.delegate) return;
    this.telemetry.record(InteractSubType.CONTENT_DOWNLOAD_SUCCESS, request);
    lane.takeover = lastValueFrom(this.delegate.onDownloadCompletion(request), { defaultValue: undefined }).catch(
      (error) => console.error(`${request.identifier} was downloaded but not taken over`, error),
    );
  }
  //#endregion

  private emit(event: EventsBusEvent): void {
    this.eventsBus.emit({ namespace: EventNamespace.DOWNLOADS, event });
  }
}

/** Several books may share a lesson: each of them counts it until it has come. What is ordered alone counts for itself. */
function forAllCollections(request: DownloadRequest, added: DownloadRequest): DownloadRequest {
  if (!request.collections && !added.collections) return request;
  const wanted = [request, added].flatMap(({ identifier, collections }) => collections ?? identifier);
  return { ...request, collections: [...new Set(wanted)] };
}

/** Requests of one priority keep their order. */
const byPriority = (requests: DownloadRequest[]) =>
  [...requests].sort((a, b) => (b.withPriority ?? 0) - (a.withPriority ?? 0));

const memberAt = (record: unknown, path: string) =>
  path
    .split('.')
    .reduce<unknown>((found, name) => (found ? (found as Record<string, unknown>)[name] : undefined), record);
