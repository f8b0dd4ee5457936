import { inject, Injectable } from '@angular/core';
import {
  DownloadEventType,
  type DownloadProgress,
  type DownloadProgressEvent,
  DownloadStatus,
  EventNamespace,
} from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { DOWNLOAD_SERVICE, EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import {
  catchError,
  distinctUntilChanged,
  EMPTY,
  filter,
  ignoreElements,
  map,
  merge,
  mergeMap,
  mergeWith,
  type Observable,
  switchMap,
  take,
  takeWhile,
} from 'rxjs';

/** Follows the downloads. */
@Injectable({ providedIn: 'root' })
export class DownloadWatchService {
  private readonly downloads = inject(DOWNLOAD_SERVICE);

  /** The progress of any download. */
  readonly progress$ = inject(EVENTS_BUS_SERVICE)
    .events<DownloadProgressEvent>(EventNamespace.DOWNLOADS)
    .pipe(
      filter(({ type }) => type === DownloadEventType.PROGRESS),
      map(({ payload }) => payload!),
    );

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
   * active ones, where the user can see it, until another waits behind it or its lesson's page is opened.
   */
  makeRoom(): void {
    merge(this.downloads.getLastProgress(), this.progress$)
      .pipe(
        switchMap((progress) => (progress?.status === DownloadStatus.STATUS_FAILED ? this.inTheWay(progress) : EMPTY)),
        mergeMap((identifier) =>
          this.downloads.cancel({ identifier }, false).pipe(
            catchError((error) => {
              logFailure('A failed download was not taken out of the queue', error);
              return EMPTY;
            }),
          ),
        ),
      )
      .subscribe();
  }

  /** Emits the download once others wait behind it, unless it leaves the queue before. */
  private inTheWay({ identifier }: DownloadProgress): Observable<string> {
    return this.downloads.getActiveDownloadRequests().pipe(
      takeWhile((queue) => queue.some((request) => request.identifier === identifier)),
      filter((queue) => queue.length > 1),
      take(1),
      map(() => identifier),
    );
  }

  /** A download that has failed keeps its place in the queue, and with it all those behind it. */
  private dropFailed(wanted: ReadonlySet<string>): Observable<never> {
    return this.progress$.pipe(
      filter(({ status, identifier }) => status === DownloadStatus.STATUS_FAILED && wanted.has(identifier)),
      mergeMap(({ identifier }) => this.downloads.cancel({ identifier }, false)),
      ignoreElements(),
    );
  }
}
