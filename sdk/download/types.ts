import type { Observable } from 'rxjs';
import type { ContentData, ContentImportRequest } from '../content/types';
import type { EventsBusEvent } from '../events/types';
import type { CorrelationData, Rollup } from '../telemetry/types';

/** The phone's own numbers. */
export enum DownloadStatus {
  STATUS_PENDING = 1,
  STATUS_RUNNING = 2,
  STATUS_PAUSED = 4,
  STATUS_SUCCESSFUL = 8,
  STATUS_FAILED = 16,
}

/** Event types of the namespace DOWNLOADS. */
export enum DownloadEventType {
  START = 'START',
  PROGRESS = 'PROGRESS',
  END = 'END',
}

/** A content package to download. The queue holds one request for each identifier. */
export interface DownloadRequest {
  identifier: string;
  /** Empty while the server hasn't told it. */
  downloadUrl: string;
  /** How to ask the server for the address. The request waits in the queue until that is known. */
  lookUp?: Pick<ContentImportRequest, 'contentStatusArray' | 'fields'>;
  /** Of what status the content may be when the server is asked for a new address. */
  contentStatusArray?: string[];
  mimeType: string;
  /** Name of the downloaded file. */
  filename: string;
  /** Where the package is to be imported: a folder URL that ends in "/". */
  destinationFolder: string;
  /** Of a collection no more than its metadata and pictures: it doesn't wait for other packages. */
  isOutline?: boolean;
  /** Whether it is downloaded as a part of a collection. */
  isChildContent: boolean;
  /** The books and courses that are being downloaded whole, of which this is a part; itself too when it was ordered alone. */
  collections?: string[];
  correlationData?: CorrelationData[];
  rollUp?: Rollup;
  /** For the list of active downloads. */
  contentMeta?: Partial<ContentData>;
  /** A higher number starts earlier; absent: 0. */
  withPriority?: number;
  /** These two are set when the download starts, and are not stored. */
  downloadId?: string;
  downloadedFilePath?: string;
}

export interface DownloadProgress {
  downloadId?: string;
  identifier: string;
  /** Whole percent; -1 while the size isn't known. */
  progress: number;
  bytesDownloaded: number;
  totalSizeInBytes: number;
  status: DownloadStatus;
  /** It has failed because the storage is full. */
  isOutOfSpace?: boolean;
  /** It waits for its server alone, and lets others pass. */
  isHeldUp?: boolean;
}
export type DownloadProgressEvent = EventsBusEvent<DownloadEventType.PROGRESS, DownloadProgress>;

export interface DownloadCancelRequest {
  identifier: string;
  /** Only this download of the content has ended: not one that was ordered after it, nor what was ordered for the content. */
  downloadId?: string;
}

export interface TrackDownloadRequest {
  groupBy: {
    /** Names of members joined by ".". */
    fieldPath: string;
    value: unknown;
  };
}
export interface TrackDownloadResponse {
  completed: DownloadRequest[];
  queued: DownloadRequest[];
}

/** Takes over what has been downloaded, and cancels the request when it is done with it. */
export interface DownloadCompleteDelegate {
  onDownloadCompletion(request: DownloadRequest): Observable<undefined>;
  /** Asks the server where the package is now. */
  findAddress?(request: DownloadRequest): Observable<string | undefined>;
  /** Those of the books and courses that are on the device. */
  findPresent?(identifiers: string[]): Promise<ReadonlySet<string>>;
}

/**
 * Downloads content packages one after the other, and beside them, also one by one, outlines. One that is held up by its
 * server lets the next begin. A lesson that was ordered for a book waits for that, and leaves the queue when it won't come.
 * The queue outlives restarts.
 */
export interface DownloadService {
  /** Works through the queue while it is subscribed; never completes. */
  onInit(): Observable<undefined>;
  /** Emits once the requests are stored in the queue. */
  download(requests: DownloadRequest[]): Observable<undefined>;
  /**
   * Ends the wait for the addresses of these contents: `found` takes the places of the requests that wait, and those that it
   * lacks leave the queue. One that was cancelled meanwhile stays so.
   */
  endLookUp(identifiers: string[], found: DownloadRequest[]): Observable<undefined>;
  /**
   * Removes a request from the queue with all that was ordered for it alone, and stops what is running of that. A package
   * that is being taken in is waited for: afterwards it is on the device. Whoever names a `downloadId` doesn't wait.
   */
  cancel(request: DownloadCancelRequest, generateTelemetry?: boolean): Observable<undefined>;
  /** Removes exactly these. What was ordered for one of them stays for others, or as if it had been ordered alone. */
  cancelEach(identifiers: string[]): Observable<undefined>;
  /** Does the same with the whole queue. */
  cancelAll(): Observable<undefined>;
  registerOnDownloadCompleteDelegate(delegate: DownloadCompleteDelegate): void;
  /** The queue in the order of downloading, with what is running: at once and after each change. Never completes. */
  getActiveDownloadRequests(): Observable<DownloadRequest[]>;
  /** Of what is running, first a package and then an outline, for a listener that comes late: the event bus tells only of changes. */
  getLastProgress(): Observable<DownloadProgress | undefined>;
  /** What was downloaded since the start and what is queued, of the requests that have this value. */
  trackDownloads(request: TrackDownloadRequest): Observable<TrackDownloadResponse>;
  /** Forgets that this content was downloaded. */
  onContentDelete(identifier: string): void;
}
