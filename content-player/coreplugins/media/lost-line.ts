import { AppLables } from '../../core/texts';
import { hideToast, showToaster } from '../../player/toast';

/** Says that there is no connection, and goes on once there is one again; not after `signal` has aborted. */
export function waitForLine(goOn: () => void, signal: AbortSignal): void {
  showToaster('warning', AppLables.noInternet, { timeOut: 200_000 });
  const onOnline = () => {
    hideToast();
    goOn();
  };
  addEventListener('online', onOnline, { signal, once: true });
}
