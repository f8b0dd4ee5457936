import { inject, Injectable, Injector } from '@angular/core';
import { isOutOfRoom } from '@platform/files';
import { ErrorEventType, EventNamespace } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';

/** Tells of a download, a file or a result that has found no room. The screen that it came from may be long gone by then. */
@Injectable({ providedIn: 'root' })
export class FullStorageService {
  private readonly downloads = inject(DownloadWatchService);
  private readonly injector = inject(Injector);
  private readonly navigation = inject(NavigationService);
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly toasts = inject(ToastService);

  follow(): void {
    // The list of the active downloads says it itself, once in a visit.
    const isListOpen = () => this.navigation.isInFront(RouterLinks.ACTIVE_DOWNLOADS);
    this.downloads.noRoom$.subscribe(() => isListOpen() || void this.tell());
    this.sdkEvents.events(EventNamespace.ERROR).subscribe(({ type, payload }) => {
      if (type !== ErrorEventType.RESULT_NOT_STORED) return;
      // The next pupil may be waiting for the lesson behind it.
      const text = isOutOfRoom(payload) ? 'RESULT_NOT_SAVED' : 'SOMETHING_WENT_WRONG';
      this.toasts.showToast(text, { duration: 10_000 });
    });
  }

  /** Says why something could not be stored: with this text, unless the phone is full. */
  explain(error: unknown, otherwise: TextKey): void {
    if (isOutOfRoom(error)) void this.tell();
    else this.toasts.showToast(otherwise);
  }

  /** The lessons of a book fail one after the other: one notice is enough. */
  readonly tell = oneAtATime(async () => {
    const { LowSpaceService } = await import('../download-manager/low-space.service');
    await this.injector.get(LowSpaceService).tellOfFullStorage();
  });
}
