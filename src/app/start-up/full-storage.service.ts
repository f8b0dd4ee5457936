import { inject, Injectable, Injector } from '@angular/core';
import { RouterLinks } from '@src/app/constants';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { NavigationService } from '@src/services/navigation.service';
import { oneAtATime } from '@src/util/one-at-a-time';

/** Tells of a download or a file that has found no room. The screen that has ordered it may be long gone by then. */
@Injectable({ providedIn: 'root' })
export class FullStorageService {
  private readonly downloads = inject(DownloadWatchService);
  private readonly injector = inject(Injector);
  private readonly navigation = inject(NavigationService);

  follow(): void {
    // The list of the active downloads says it itself, once in a visit.
    const isListOpen = () => this.navigation.isInFront(RouterLinks.ACTIVE_DOWNLOADS);
    this.downloads.noRoom$.subscribe(() => isListOpen() || void this.tell());
  }

  /** The lessons of a book fail one after the other: one notice is enough. */
  readonly tell = oneAtATime(async () => {
    const { LowSpaceService } = await import('../download-manager/low-space.service');
    await this.injector.get(LowSpaceService).tellOfFullStorage();
  });
}
