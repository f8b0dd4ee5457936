import { inject, Injectable } from '@angular/core';
import { DownloadEventType, type DownloadProgressEvent, DownloadStatus, EventNamespace } from '@sdk';
import { DOWNLOAD_SERVICE, EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import {
  distinctUntilChanged,
  filter,
  ignoreElements,
  map,
  mergeMap,
  mergeWith,
  type Observable,
  takeWhile,
} from 'rxjs';

/** Follows downloads that were just ordered to their end. */
@Injectable({ providedIn: 'root' })
export class DownloadWatchService {
  private readonly downloads = inject(DOWNLOAD_SERVICE);
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);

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

  /** A download that has failed keeps its place in the queue, and with it all those behind it. */
  private dropFailed(wanted: ReadonlySet<string>): Observable<never> {
    return this.sdkEvents.events<DownloadProgressEvent>(EventNamespace.DOWNLOADS).pipe(
      filter(
        ({ type, payload }) => type === DownloadEventType.PROGRESS && payload?.status === DownloadStatus.STATUS_FAILED,
      ),
      map(({ payload }) => payload!.identifier),
      filter((identifier) => wanted.has(identifier)),
      mergeMap((identifier) => this.downloads.cancel({ identifier }, false)),
      ignoreElements(),
    );
  }
}
