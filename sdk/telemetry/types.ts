import type { Observable } from 'rxjs';
import type { Row } from '../db/types';
import type { Telemetry } from './events';
import type { Context } from './records';
import type {
  TelemetryAuditRequest,
  TelemetryEndRequest,
  TelemetryErrorRequest,
  TelemetryFeedbackRequest,
  TelemetryImpressionRequest,
  TelemetryInteractRequest,
  TelemetryInterruptRequest,
  TelemetryLogRequest,
  TelemetryShareRequest,
  TelemetryStartRequest,
} from './requests';

export * as QuorvelTelemetry from './events';
export * from './records';
export * from './requests';
export * from './values';
export { NumberUtil } from './number-util';

export interface TelemetryStat {
  unSyncedEventCount: number;
  /** Milliseconds; 0: never. */
  lastSyncTime: number;
}

export interface TelemetrySyncRequest {
  /** Packs the stored events whatever their number. */
  ignoreSyncThreshold?: boolean;
  /** Uploads whatever the user's auto-sync mode is. */
  ignoreAutoSyncMode?: boolean;
}

export interface TelemetrySyncStat {
  syncedEventCount: number;
  syncTime: number;
  /** Bytes of the compressed packets, as they were sent. */
  syncedFileSize: number;
  /** What ended the upload, when something did. The events uploaded before it are counted all the same. */
  error?: unknown;
}

export interface TelemetryImportRequest {
  sourceFilePath: string;
}

/** A failure that is reported as telemetry. */
export class TelemetryError extends Error {
  constructor(
    readonly errorCode: string,
    readonly errorType: string,
  ) {
    super(errorCode + errorType);
    this.name = 'TelemetryError';
  }
}

/** Completes events with what they all share: id, actor, session, device, producer and channel. */
export interface TelemetryDecorator {
  /** Completes and answers the event itself; `offset` is the server's time minus the device's. */
  decorate(event: Telemetry, uid: string, sid: string, offset: number | undefined, channelId: string): Telemetry;
  /** The event as a row of the `telemetry` table. */
  prepare(event: Telemetry): Row;
  /** Fills the given context and answers it. */
  buildContext(sid: string, channelId: string, context: Context): Context;
}

/** The timer of the work that has to happen regularly while the app runs. */
export interface TelemetryAutoSyncService {
  /** Works on every tick while subscribed; emits once per tick and never completes. */
  start(interval: number): Observable<undefined>;
  /** Stops the uploads only: the other work of the ticks goes on. */
  pause(): void;
  continue(): void;
  getSyncMode(): Observable<string | undefined>;
  setSyncMode(mode: string): Observable<undefined>;
}

/**
 * Records what happens in the app and uploads it.
 * Events carry the time of the call; they are stored when the answer is subscribed to, which emits true when stored.
 */
export interface SdkTelemetryService {
  readonly autoSync: TelemetryAutoSyncService;
  onInit(): Observable<undefined>;
  start(request: TelemetryStartRequest): Observable<boolean>;
  end(request: TelemetryEndRequest): Observable<boolean>;
  interact(request: TelemetryInteractRequest): Observable<boolean>;
  impression(request: TelemetryImpressionRequest): Observable<boolean>;
  log(request: TelemetryLogRequest): Observable<boolean>;
  /** Hands the request to the error logger too, at once. */
  error(request: TelemetryErrorRequest): Observable<boolean>;
  interrupt(request: TelemetryInterruptRequest): Observable<boolean>;
  share(request: TelemetryShareRequest): Observable<boolean>;
  feedback(request: TelemetryFeedbackRequest): Observable<boolean>;
  audit(request: TelemetryAuditRequest): Observable<boolean>;
  /** Stores an event made elsewhere, given as JSON text; false when it is no JSON. */
  saveTelemetry(event: string): Observable<boolean>;
  getTelemetryStat(): Observable<TelemetryStat>;
  /** Uploads what is stored; joins a run that is under way. */
  sync(request?: TelemetrySyncRequest): Observable<TelemetrySyncStat>;
  /** The time of the last sync and each later one; never completes. */
  lastSyncedTimestamp(): Observable<number | undefined>;
  /** The context that events of the active session carry. */
  buildContext(): Observable<Context>;
  /** Makes the next sync register the device again. */
  resetDeviceRegisterTTL(): Observable<undefined>;
  /** Adds the packets of another device's telemetry archive; false when that failed. */
  importTelemetry(request: TelemetryImportRequest): Observable<boolean>;
}
