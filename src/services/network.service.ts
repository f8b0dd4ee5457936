import { inject, Injectable, signal } from '@angular/core';
import { connectionType, onNetworkChange } from '@platform/network';
import { HttpServerError, NetworkError } from '@sdk';
import type { TextKey } from '@src/texts';
import { distinctUntilChanged, map, Observable, share } from 'rxjs';
import { ToastService } from './toast.service';

/** Whether the phone has a connection. */
@Injectable({ providedIn: 'root' })
export class NetworkService {
  private readonly toasts = inject(ToastService);

  /** Every change of the connection, not its present state: that is `networkInfo`. */
  readonly networkAvailability$: Observable<boolean> = new Observable<'online' | 'offline'>((subscriber) =>
    onNetworkChange((type) => subscriber.next(type)),
  ).pipe(
    map((type) => type === 'online'),
    distinctUntilChanged(),
    share(),
  );
  readonly networkInfo = signal({ isNetworkAvailable: connectionType() !== 'none' });

  constructor() {
    this.networkAvailability$.subscribe((isNetworkAvailable) => this.networkInfo.set({ isNetworkAvailable }));
  }

  /** Whether a request has failed for want of a connection. With one, it's the platform that can't be reached. */
  explains(failure: unknown): boolean {
    return failure instanceof NetworkError && !this.networkInfo().isNetworkAvailable;
  }

  /** What to say when something could not be read: `offline` without a connection, `otherwise` when the platform refuses. */
  readFailure(failure: unknown, offline: TextKey, otherwise: TextKey): TextKey {
    if (this.explains(failure)) return offline;
    const isOutOfReach = failure instanceof NetworkError || failure instanceof HttpServerError;
    return isOutOfReach ? 'ERROR_FETCHING_DATA' : otherwise;
  }

  /** For what needs a connection: true when there is none, and then the user is told so. */
  refusesOffline(text: TextKey): boolean {
    const isOffline = !this.networkInfo().isNetworkAvailable;
    if (isOffline) this.toasts.showToast(text);
    return isOffline;
  }
}
