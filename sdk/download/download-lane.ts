import { BehaviorSubject } from 'rxjs';
import type { DownloadProgress, DownloadRequest } from './types';

/** A request that the device's download manager has accepted. */
export type RunningDownload = DownloadRequest & { downloadId: string };

/** One download after the other, and what is known of the running one. */
export class DownloadLane {
  readonly current$ = new BehaviorSubject<RunningDownload | undefined>(undefined);
  /** Settles when the delegate is done with the package of the running download. */
  takeover?: Promise<unknown>;
  /** The running download, once it is to leave. On a full storage the queue can't be written at once, and the others wait. */
  leaving?: RunningDownload;
  lastProgress?: DownloadProgress;
  /** How many bytes had come when the server last refused the address. */
  refusedAt = -1;

  constructor(private readonly isForOutlines: boolean) {}

  /** The first of the queue that may run here now. */
  findNext(queue: DownloadRequest[]): DownloadRequest | undefined {
    const known = queue.filter(({ lookUp }) => !lookUp);
    const outline = known.find(({ isOutline }) => isOutline);
    if (this.isForOutlines) return outline;
    // Only when its book is stored does a lesson come as a part of it.
    const unknown = new Set(queue.flatMap(({ lookUp, identifier }) => (lookUp ? identifier : [])));
    const isEarly = ({ isChildContent, collections }: DownloadRequest) =>
      isChildContent && (!!outline || collections?.some((each) => unknown.has(each)));
    return known.find((request) => !request.isOutline && !isEarly(request));
  }

  release(): void {
    this.lastProgress = undefined;
    this.takeover = undefined;
    this.leaving = undefined;
    this.refusedAt = -1;
    this.current$.next(undefined);
  }
}
