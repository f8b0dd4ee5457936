/*
 * Turns each kind of telemetry request into an event object and hands it to the recorder, and also
 * answers for uploads, statistics and archive imports. Most of the work is deferred until someone
 * subscribes, so a returned Observable that nobody subscribes to records nothing, and each further
 * subscription repeats the work. Uploads pass through one queue, which the reset of the device
 * registration shares, and equal upload requests share one run. The time of the last successful
 * upload lives twice, in a subject for observers and in the preferences for the next start, from
 * which onInit restores it.
 */
import { BehaviorSubject, defer, firstValueFrom, type Observable } from 'rxjs';
import type { DbService } from '../db/types';
import { type NetworkInfoService, NetworkStatus } from '../device/types';
import type { ErrorLoggerService } from '../error-log/types';
import { TelemetryKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { serialQueue } from '../util/concurrency';
import { logFailure } from '../util/log-failure';
import type { EventRecorder } from './event-recorder';
import type { TelemetryArchiveImport } from './telemetry-archive-import';
import type { TelemetrySyncHandler } from './telemetry-sync-handler';
import {
  type Context,
  QuorvelTelemetry,
  type RoadRequest,
  type SdkTelemetryService,
  type TelemetryAuditRequest,
  type TelemetryAutoSyncService,
  type TelemetryEndRequest,
  type TelemetryErrorRequest,
  type TelemetryFeedbackRequest,
  type TelemetryImportRequest,
  type TelemetryImpressionRequest,
  type TelemetryInteractRequest,
  type TelemetryInterruptRequest,
  type TelemetryLogRequest,
  type TelemetryShareRequest,
  type TelemetryStartRequest,
  type TelemetryStat,
  type TelemetrySyncRequest,
  type TelemetrySyncStat,
} from './types';

export class SdkTelemetryServiceImpl implements SdkTelemetryService {
  /**
   * Holds undefined until onInit finds a stored time or an upload succeeds. Later subscribers get
   * the latest value at once.
   */
  private readonly lastSynced = new BehaviorSubject<number | undefined>(undefined);
  private readonly inTurn = serialQueue();
  /**
   * The runs that are queued or under way, keyed by the JSON of their normalized request. An entry
   * lives only until its run settles.
   */
  private readonly syncs = new Map<string, Promise<TelemetrySyncStat>>();

  constructor(
    readonly autoSync: TelemetryAutoSyncService,
    private readonly recorder: EventRecorder,
    private readonly syncHandler: TelemetrySyncHandler,
    private readonly archiveImport: Pick<TelemetryArchiveImport, 'run'>,
    private readonly errorLogger: ErrorLoggerService,
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
    private readonly networkInfo: NetworkInfoService,
  ) {}

  onInit(): Observable<undefined> {
    return defer(async () => {
      const time = await this.readLastSyncTime();
      // A stored time of 0 means that none is known, so observers keep seeing undefined instead of
      // a date in 1970.
      if (time) this.lastSynced.next(time);
      return undefined;
    });
  }

  start(request: TelemetryStartRequest): Observable<boolean> {
    const { type, deviceSpecification, loc, mode, duration, pageId } = request;
    return this.record(
      new QuorvelTelemetry.Start(type, deviceSpecification, loc, mode, duration, pageId, ...surroundingsOf(request)),
    );
  }

  end(request: TelemetryEndRequest): Observable<boolean> {
    const { type, mode, duration, pageId, summaryList } = request;
    return this.record(new QuorvelTelemetry.End(type, mode, duration, pageId, summaryList, ...surroundingsOf(request)));
  }

  interact(request: TelemetryInteractRequest): Observable<boolean> {
    const { type, subType, id, pageId, pos, valueMap } = request;
    return this.record(
      new QuorvelTelemetry.Interact(type, subType, id, pageId, pos, valueMap, ...surroundingsOf(request)),
    );
  }

  impression(request: TelemetryImpressionRequest): Observable<boolean> {
    const { type, subType, pageId, visits } = request;
    return this.record(new QuorvelTelemetry.Impression(type, subType, pageId, visits, ...surroundingsOf(request)));
  }

  log({ type, level, message, pageId, params, env, actorType }: TelemetryLogRequest): Observable<boolean> {
    return this.record(new QuorvelTelemetry.Log(type, level, message, pageId, params, env, actorType));
  }

  error(request: TelemetryErrorRequest): Observable<boolean> {
    // Subscribed here and not chained to the result: the error log is written even if the caller
    // ignores the returned Observable, and a failure of it is merely noted without keeping the
    // telemetry event from being recorded.
    this.errorLogger.logError(request).subscribe({ error: (error) => logFailure('Error not logged', error) });
    const { errorCode, errorType, stacktrace, pageId } = request;
    return this.record(new QuorvelTelemetry.Error(errorCode, errorType, stacktrace, pageId));
  }

  interrupt({ type, pageId }: TelemetryInterruptRequest): Observable<boolean> {
    return this.record(new QuorvelTelemetry.Interrupt(type, pageId));
  }

  share(request: TelemetryShareRequest): Observable<boolean> {
    const { dir, type, items, correlationData, objId, objType, objVer, rollUp } = request;
    // The event starts with an empty list, and addItem fills it from the positional fields of each
    // item. A request without items still records a share event.
    const event = new QuorvelTelemetry.Share(dir, type, [], correlationData, objId, objType, objVer, rollUp);
    for (const item of items) {
      event.addItem(item.type, item.origin, item.identifier, item.pkgVersion, item.transferCount, item.size);
    }
    return this.record(event);
  }

  feedback(request: TelemetryFeedbackRequest): Observable<boolean> {
    const { rating, comments, env, objId, objType, objVer, commentid, commenttxt } = request;
    return this.record(
      new QuorvelTelemetry.Feedback(rating, comments, env, objId, objType, objVer, commentid, commenttxt),
    );
  }

  audit(request: TelemetryAuditRequest): Observable<boolean> {
    const { env, actor, currentState, updatedProperties, objId, objType, objVer, correlationData } = request;
    return this.record(
      new QuorvelTelemetry.Audit(env, actor, currentState, updatedProperties, objId, objType, objVer, correlationData),
    );
  }

  saveTelemetry(text: string): Observable<boolean> {
    return defer(async () => {
      let event: QuorvelTelemetry.Telemetry;
      // Only the parsing is guarded. Malformed text yields false, whereas a failure of the
      // recorder reaches the subscriber as an error.
      try {
        event = JSON.parse(text);
      } catch (error) {
        console.error('Telemetry that is no JSON', error);
        return false;
      }
      return this.recorder.record(event);
    });
  }

  getTelemetryStat(): Observable<TelemetryStat> {
    return defer(async () => {
      // Adds the events that are still single rows to those already inside packets: 3 stored
      // events and packets of 10 and 5 give 18. TOTAL yields 0 for an empty table where SUM would
      // yield NULL, which would make the whole sum NULL.
      const [{ count }] = await this.db.execute<{ count: number }>(
        `SELECT (SELECT COUNT(*) FROM telemetry) + (SELECT TOTAL(event_count) FROM processed_telemetry) AS count`,
      );
      return { unSyncedEventCount: count, lastSyncTime: await this.readLastSyncTime() };
    });
  }

  sync(request: TelemetrySyncRequest = {}): Observable<TelemetrySyncStat> {
    return defer(async () => {
      // Takes the status of this moment only; a change of network while the run waits in the queue
      // doesn't alter its request.
      const isOnline = (await firstValueFrom(this.networkInfo.networkStatus$)) === NetworkStatus.ONLINE;
      // Both flags are turned into real booleans and written in a fixed order, since the JSON of
      // this object decides which runs are equal. Offline, a call without arguments and one with
      // ignoreSyncThreshold false both become false/false and share a run; online, the threshold
      // is ignored whatever the caller passed.
      return this.joinOrRunSync({
        ignoreSyncThreshold: isOnline || !!request.ignoreSyncThreshold,
        ignoreAutoSyncMode: !!request.ignoreAutoSyncMode,
      });
    });
  }

  lastSyncedTimestamp(): Observable<number | undefined> {
    return this.lastSynced.asObservable();
  }

  buildContext(): Observable<Context> {
    return defer(() => this.recorder.buildContext());
  }

  resetDeviceRegisterTTL(): Observable<undefined> {
    // In turn, or a registration that is under way would note its success over the reset.
    return defer(() => this.inTurn(async () => void (await this.syncHandler.resetDeviceRegisterTTL())));
  }

  /**
   * Never fails towards the subscriber: a missing file, an archive of another kind and one that
   * was imported before all end as false, with the reason on the console.
   */
  importTelemetry({ sourceFilePath }: TelemetryImportRequest): Observable<boolean> {
    return defer(async () => {
      try {
        await this.archiveImport.run(sourceFilePath);
        return true;
      } catch (error) {
        console.error('Telemetry not imported', error);
        return false;
      }
    });
  }

  /**
   * Deferring means that the recorder is called per subscription, not when the event is built.
   */
  private record(event: QuorvelTelemetry.Telemetry): Observable<boolean> {
    return defer(() => this.recorder.record(event));
  }

  /** Joins a run that does the same; one that would do less or more is waited for. */
  private joinOrRunSync(request: TelemetrySyncRequest): Promise<TelemetrySyncStat> {
    const kind = JSON.stringify(request);
    const running = this.syncs.get(kind);
    if (running) return running;
    // The entry goes away on failure too, so the next equal request starts afresh instead of
    // receiving an old rejection. Callers that joined share the outcome, be it a result or an
    // error. The removal can't come before the set below, as finally runs its callback
    // asynchronously.
    const run = this.inTurn(() => this.runSync(request)).finally(() => this.syncs.delete(kind));
    this.syncs.set(kind, run);
    return run;
  }

  private async runSync(request: TelemetrySyncRequest): Promise<TelemetrySyncStat> {
    const stat = await this.syncHandler.handle(request);
    // A run that failed or had nothing to send leaves the last sync time as it was; the caller
    // still gets its stat.
    if (stat.error || !stat.syncedEventCount) return stat;
    const time = Date.now();
    // Observers learn the time before it is stored, while the caller of sync gets its stat only
    // after the preference is written.
    this.lastSynced.next(time);
    await firstValueFrom(this.preferences.putString(TelemetryKeys.KEY_LAST_SYNCED_TIME_STAMP, String(time)));
    return stat;
  }

  private async readLastSyncTime(): Promise<number> {
    // The preference holds text: "1700000000000" becomes that number, while a missing or
    // unreadable value ends as 0, because NaN is falsy.
    return Number(await firstValueFrom(this.preferences.getString(TelemetryKeys.KEY_LAST_SYNCED_TIME_STAMP))) || 0;
  }
}

/** The arguments with which the constructors of the events of a user's road end. */
const surroundingsOf = ({ env, objId, objType, objVer, rollup, correlationData }: RoadRequest) =>
  [env, objId, objType, objVer, rollup, correlationData] as const;
