import { DestroyRef, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { onInstalled } from '@platform/lifecycle';
import { keepAppFiles } from '@platform/sw/app-files';
import { ContentEventType, EventNamespace, NetworkStatus } from '@sdk';
import { CONTENT_SERVICE, DOWNLOAD_SERVICE, EVENTS_BUS_SERVICE, NETWORK_INFO_SERVICE } from '@src/config/sdk-tokens';
import { catchError, defer, EMPTY, filter, map, merge, retry, startWith, switchMap, timer } from 'rxjs';

const RETRIES = 5;

/**
 * Keeps the player's files for every kind of content that is on the device or on its way there, so that it plays
 * without a connection also when its kind was never played before. The decoder of codes comes along: a book on the
 * device is found by its code without a connection too.
 */
@Injectable({ providedIn: 'root' })
export class PlayerFilesService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly downloads = inject(DOWNLOAD_SERVICE);
  private readonly eventsBus = inject(EVENTS_BUS_SERVICE);
  private readonly online$ = inject(NETWORK_INFO_SERVICE).networkStatus$.pipe(
    filter((status) => status === NetworkStatus.ONLINE),
  );
  private readonly destroyRef = inject(DestroyRef);
  /** The groups of files that are kept, or are being fetched. */
  private readonly asked = new Set<string>();

  follow(): void {
    // Other apps hand packages to the installed app, of any kind and also when there is no connection.
    this.destroyRef.onDestroy(onInstalled(() => ['player-on-demand', 'scanner'].forEach((group) => this.keep(group))));

    const imported$ = this.eventsBus
      .events(EventNamespace.CONTENT)
      .pipe(filter(({ type }) => type === ContentEventType.CONTENT_EXTRACT_COMPLETED));
    const stored$ = merge(imported$, this.online$).pipe(
      startWith(undefined),
      switchMap(() => this.contents.getStoredMimeTypes().pipe(catchError((error) => (console.warn(error), EMPTY)))),
    );
    // Already while it downloads: many switch their data off the moment that it has arrived.
    const ordered$ = this.downloads
      .getActiveDownloadRequests()
      .pipe(map((requests) => requests.flatMap(({ contentMeta }) => contentMeta?.mimeType ?? [])));

    merge(stored$, ordered$)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((mimeTypes) => {
        if (mimeTypes.length) for (const group of ['player', 'scanner']) this.keep(group);
        for (const mimeType of mimeTypes) this.keep(`player:${mimeType}`);
      });
  }

  private keep(group: string): void {
    if (this.asked.has(group)) return;
    this.asked.add(group);
    // The line may return while an attempt is still failing, and a phone says "online" before its line carries anything.
    const nextChance = (_error: unknown, attempt: number) =>
      this.online$.pipe(switchMap(() => timer(500 * 2 ** attempt)));
    defer(() => keepAppFiles(group))
      .pipe(retry({ count: RETRIES, delay: nextChance }), takeUntilDestroyed(this.destroyRef))
      .subscribe({
        error: (error) => {
          this.asked.delete(group);
          console.warn(`The files of "${group}" are left to the next download or connection:`, error);
        },
      });
  }
}
