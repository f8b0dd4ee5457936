import { inject, Injectable, Injector } from '@angular/core';
import { untilSilent } from '@platform/http/silence';
import { takeKeptLink, whileOpeningLink } from '@platform/splash';
import { FirstStartService } from '../first-start.service';
import { ToastService } from '../toast.service';

/** The door to what opens links. That is loaded only when one comes: most starts have none. No operation rejects. */
@Injectable({ providedIn: 'root' })
export class LinksService {
  private readonly firstStart = inject(FirstStartService);
  private readonly injector = inject(Injector);
  private readonly toasts = inject(ToastService);

  /** Opens the link that has waited for the library. */
  libraryEntered(): void {
    this.firstStart.isLibraryEntered.set(true);
    const url = takeKeptLink();
    if (url) void this.openLink(url);
  }

  /** One that still waits for the library is older, and gives way. */
  openLink(url: string): Promise<void> {
    takeKeptLink();
    const open = async () => {
      const { SplaschreenDeeplinkActionHandlerDelegate } = await untilSilent(
        import('./deeplink-action-handler-delegate'),
      );
      await this.injector.get(SplaschreenDeeplinkActionHandlerDelegate).checkDeeplinkMatch(url);
    };
    return this.attempt(() => whileOpeningLink(url, open));
  }

  /** Opens a course, book, lesson or quiz as a link to it would. */
  navigateContent(identifier: string): Promise<void> {
    return this.attempt(async () => {
      const { LinkOpener } = await untilSilent(import('./link-opener'));
      await this.injector.get(LinkOpener).navigateContent(identifier);
    });
  }

  private attempt(open: () => Promise<void>): Promise<void> {
    return open().catch((error) => {
      console.error('A link was not opened', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    });
  }
}
