import { inject, Injectable } from '@angular/core';
import { ErrorEventType, EventNamespace, QuorvelSdk } from '@sdk';
import { filter, take } from 'rxjs';
import { NavigationService } from './navigation.service';
import { ToastService } from './toast.service';

const DURATION = 10_000;

/** Says that a server doesn't let the app read its replies, which would look like a bad line. */
@Injectable({ providedIn: 'root' })
export class WithheldRepliesService {
  private readonly navigation = inject(NavigationService);
  private readonly toasts = inject(ToastService);
  private told?: Error;

  /** Of all that the app asks by itself, one failure in a run is enough. */
  watch(): void {
    QuorvelSdk.instance.eventsBusService
      .events(EventNamespace.ERROR)
      .pipe(
        filter(({ type }) => type === ErrorEventType.REPLIES_WITHHELD),
        take(1),
      )
      .subscribe(({ payload }) => void this.tell(payload as Error));
  }

  /** For what the user has asked for. The watch may have told the same failure already. */
  async tell(error: Error): Promise<void> {
    if (error === this.told) return;
    this.told = error;
    console.error(error.message);
    // The splash would cover it.
    await this.navigation.settled();
    this.toasts.showToast('SERVER_REFUSES_APP', { duration: DURATION });
  }
}
