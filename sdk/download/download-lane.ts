import { BehaviorSubject } from 'rxjs';
import type { DownloadProgress, DownloadRequest } from './types';

/** A request that the device's download manager has accepted. */
export type RunningDownload = DownloadRequest & { downloadId: string };

/** A place for one download, and what is known of it. */
export class DownloadLane {
  readonly current$ = new BehaviorSubject<RunningDownload | undefined>(undefined);
  /** Settles when the delegate is done with the package of the running download. */
  takeover?: Promise<unknown>;
  /** The running download, once it is to leave. On a full storage the queue can't be written at once, and the others wait. */
  leaving?: RunningDownload;
  lastProgress?: DownloadProgress;
  /** How many bytes had come when the server last refused the address. */
  refusedAt = -1;

  constructor(readonly isForOutlines: boolean) {}

  /** Whether another download of its kind may begin beside this one. */
  get letsOthersPass(): boolean {
    return !this.current$.value || !!this.lastProgress?.isHeldUp;
  }

  release(): void {
    this.lastProgress = undefined;
    this.takeover = undefined;
    this.leaving = undefined;
    this.refusedAt = -1;
    this.current$.next(undefined);
  }
}
