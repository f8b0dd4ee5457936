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
import { InteractSubType, InteractType, type SdkTelemetryService } from '../telemetry/types';
import { serialQueue } from '../util/concurrency';
import { BegunDownloads } from './begun-downloads';
import { DownloadLane, type RunningDownload } from './download-lane';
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
/** An outline takes no longer than that, and the page of its book waits for the news. */
const OUTLINE_POLL_INTERVAL = 250;

export class DownloadServiceImpl implements DownloadService {
  private readonly queue: SharedPreferencesSetCollection<DownloadRequest>;
  /** Whoever opens a book waits for its outline, which is small: it must not wait for the films of another. */
  private readonly lanes = [new DownloadLane(false), new DownloadLane(true)];
  private readonly begun: BegunDownloads;
  private readonly completed = new Map<string, DownloadRequest>();
  /** What changes the queue or a running download happens one after the other. */
  private readonly inTurn = serialQueue();
  private delegate?: DownloadCompleteDelegate;

  constructor(
    preferences: SharedPreferences,
    private readonly eventsBus: EventsBusService,
    private readonly telemetry: SdkTelemetryService,
  ) {
    this.queue = new SharedPreferencesSetCollection(
      preferences,
      DownloadKeys.KEY_TO_DOWNLOAD_LIST,
      ({ identifier }) => identifier,
      forAllCollections,
    );
    this.begun = new BegunDownloads(preferences);
  }

  onInit(): Observable<undefined> {
    return defer(() => this.dropDamagedQueue()).pipe(
      tap(() => this.startNext()),
      switchMap(() => merge(...this.lanes.map((lane) => this.watch(lane)))),
      ignoreElements(),
    );
  }

  /** It would refuse every order, for good. */
  private async dropDamagedQueue(): Promise<void> {
    try {
      await this.queue.asList();
    } catch (error) {
      if (error instanceof SyntaxError) await this.queue.clear();
    }
  }

  download(requests: DownloadRequest[]): Observable<undefined> {
    return defer(async () => {
      // A download that has failed, or is to leave, keeps its place until then: ordered again, it would never start.
      for (const { leaving, lastProgress } of this.lanes) {
        const hasFailed = lastProgress?.status === DownloadStatus.STATUS_FAILED;
        const identifier = (leaving ?? (hasFailed ? lastProgress : undefined))?.identifier;
        if (identifier && requests.some((request) => request.identifier === identifier)) {
          await this.cancel({ identifier }, false).forEach(() => undefined);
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
    const isMeant = (request: DownloadRequest) => request.identifier === identifier;
    if (!downloadId) return defer(() => this.withdraw(isMeant, generateTelemetry));
    return defer(() =>
      this.inTurn(async () => {
        const isRunning = this.lanes.some(({ current$ }) => current$.value?.downloadId === downloadId);
        if (isRunning) await this.remove(isMeant, generateTelemetry);
        return undefined;
      }),
    );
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

  /** Takes requests out of the queue, and lets the next one begin when a running download is among them. */
  private async remove(isMeant: (request: DownloadRequest) => boolean, generateTelemetry: boolean): Promise<void> {
    const lanes = this.lanes.filter(({ current$ }) => current$.value && isMeant(current$.value));
    for (const lane of lanes) {
      lane.leaving = lane.current$.value!;
      await downloadManager.remove(lane.leaving.downloadId);
    }
    const requests = (await this.queue.asList()).filter(isMeant);
    const stopped = lanes.map(({ leaving }) => leaving!.downloadId);
    await this.begun.end(new Set(requests.map(({ identifier }) => identifier)), stopped);
    if (requests.length) await this.queue.removeAll(requests);
    if (generateTelemetry)
      for (const request of requests) this.record(InteractSubType.CONTENT_DOWNLOAD_CANCEL, request);
    for (const lane of lanes) lane.release();
    if (lanes.length) this.startNext();
  }

  /** In each lane that is free, starts the first request in the queue whose address is known. */
  private startNext(): void {
    this.inTurn(async () => {
      for (const lane of this.lanes) {
        while (!lane.current$.value) {
          const request = lane.findNext(byPriority(await this.queue.asList()));
          if (!request) break;
          await this.start(lane, request);
        }
      }
    }).catch((error) => console.error('The next download could not be started', error));
  }

  /** A request that the device refuses leaves the queue, so that the others get their turn. */
  private async start(lane: DownloadLane, request: DownloadRequest): Promise<void> {
    const { identifier, downloadUrl, mimeType, filename } = request;
    try {
      const order = { uri: downloadUrl, title: filename, description: '', mimeType, subPath: filename };
      const downloadId = await downloadManager.enqueue(order);
      await this.begun.note({ identifier, downloadId });
      lane.current$.next({ ...request, downloadId, downloadedFilePath: files.downloadDirectory + filename });
    } catch (error) {
      console.error(`${identifier} can't be downloaded`, error);
      return this.remove((each) => each.identifier === identifier, true);
    }
    this.record(InteractSubType.CONTENT_DOWNLOAD_INITIATE, request);
  }

  //#endregion

  //#region The running downloads
  private watch(lane: DownloadLane): Observable<unknown> {
    return lane.current$.pipe(switchMap((request) => (request ? this.follow(lane, request) : EMPTY)));
  }

  private follow(lane: DownloadLane, request: RunningDownload): Observable<unknown> {
    this.emit({ type: DownloadEventType.START });
    return interval(request.isOutline ? OUTLINE_POLL_INTERVAL : POLL_INTERVAL).pipe(
      exhaustMap(() => (lane.leaving === request ? this.leaveAgain(request) : this.getProgress(lane, request))),
      distinctUntilChanged((a, b) => JSON.stringify(a) === JSON.stringify(b)),
      tap((progress) => {
        lane.lastProgress = progress;
        const { status } = progress;
        if (status === DownloadStatus.STATUS_SUCCESSFUL) this.complete(lane, request);
        this.emit({ type: DownloadEventType.PROGRESS, payload: progress });
        const hasEnded = [DownloadStatus.STATUS_SUCCESSFUL, DownloadStatus.STATUS_FAILED].includes(status);
        if (hasEnded) this.emit({ type: DownloadEventType.END });
      }),
    );
  }

  /** Emits nothing while the device doesn't know the download. One that can't be asked for is given up. */
  private getProgress(lane: DownloadLane, request: RunningDownload): Observable<DownloadProgress> {
    const { identifier, downloadId } = request;
    const failed = { progress: -1, bytesDownloaded: 0, totalSizeInBytes: 0, status: DownloadStatus.STATUS_FAILED };
    return defer(() => downloadManager.query(downloadId)).pipe(
      switchMap((entry) => {
        if (!entry) return EMPTY;
        const { bytesDownloadedSoFar: bytesDownloaded, totalSizeBytes: totalSizeInBytes, isOutOfSpace } = entry;
        const status = entry.status as number;
        const progress = totalSizeInBytes > 0 ? Math.round((bytesDownloaded / totalSizeInBytes) * 100) : -1;
        const known = { downloadId, identifier, progress, bytesDownloaded, totalSizeInBytes, status, isOutOfSpace };
        const isRefused = status === DownloadStatus.STATUS_FAILED && entry.isRefused;
        // A new address that brings nothing would be followed by another one without end.
        if (!isRefused || bytesDownloaded <= lane.refusedAt) return of(known);
        lane.refusedAt = bytesDownloaded;
        return from(this.renewAddress(lane, request)).pipe(switchMap((isRenewed) => (isRenewed ? EMPTY : of(known))));
      }),
      catchError((error) => {
        console.error(`The download of ${identifier} got lost`, error);
        return concat(of({ downloadId, identifier, ...failed }), this.giveUp(identifier));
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

  private giveUp(identifier: string): Observable<never> {
    return this.cancel({ identifier }).pipe(
      ignoreElements(),
      catchError((error) => {
        console.error(`The download of ${identifier} could not be cancelled`, error);
        return EMPTY;
      }),
    );
  }

  private complete(lane: DownloadLane, request: RunningDownload): void {
    this.completed.set(request.identifier, request);
    if (!this.delegate) return;
    this.record(InteractSubType.CONTENT_DOWNLOAD_SUCCESS, request);
    lane.takeover = lastValueFrom(this.delegate.onDownloadCompletion(request), { defaultValue: undefined }).catch(
      (error) => console.error(`${request.identifier} was downloaded but not taken over`, error),
    );
  }
  //#endregion

  private emit(event: EventsBusEvent): void {
    this.eventsBus.emit({ namespace: EventNamespace.DOWNLOADS, event });
  }

  /** Nobody waits for it, and what goes wrong with it changes nothing here. */
  private record(subType: InteractSubType, { identifier, contentMeta, correlationData = [] }: DownloadRequest): void {
    const request = {
      type: InteractType.OTHER,
      subType,
      env: 'sdk',
      pageId: 'ContentDetail',
      id: 'ContentDetail',
      objId: identifier,
      objType: contentMeta?.contentType || 'Content',
      objVer: String(contentMeta?.pkgVersion || ''),
      correlationData,
    };
    defer(() => this.telemetry.interact(request)).subscribe({
      error: (error) => console.warn(`The download of ${identifier} was not recorded`, error),
    });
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
