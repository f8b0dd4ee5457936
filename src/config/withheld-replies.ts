import type { Injector } from '@angular/core';
import { ErrorEventType, EventNamespace, QuorvelSdk } from '@sdk';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { filter, take } from 'rxjs';

const DURATION = 10_000;

/** Says it once in a run when the platform doesn't let the app read its replies, which would look like a bad line. */
export function reportWithheldReplies(injector: Injector): void {
  QuorvelSdk.instance.eventsBusService
    .events(EventNamespace.ERROR)
    .pipe(
      filter(({ type }) => type === ErrorEventType.REPLIES_WITHHELD),
      take(1),
    )
    .subscribe(async ({ payload }) => {
      console.error((payload as Error).message);
      // The splash would cover it.
      await injector.get(NavigationService).settled();
      injector.get(ToastService).showToast('SERVER_REFUSES_APP', { duration: DURATION });
    });
}
