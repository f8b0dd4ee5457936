import { AppLables } from '../../core/texts';
import { exitButton } from '../../player/exit';
import { showToaster, takeBack } from '../../player/toast';
import { noteProgress } from '../../player/standstill';

/** Says that nothing comes, until something does. */
export function tellLostLine(): void {
  showToaster('warning', AppLables.noInternet, { timeOut: 200_000, action: exitButton() });
}

export const lineIsBack = (): void => takeBack('warning', AppLables.noInternet);

/** Resolves after a pause, in milliseconds, or as soon as the phone has found a network. Never after `signal` has aborted. */
export function nextChance(pause: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const over = new AbortController();
    const goOn = () => {
      over.abort();
      clearTimeout(timer);
      // Who knows what is waited for isn't stuck.
      noteProgress();
      if (!signal.aborted) resolve();
    };
    const timer = setTimeout(goOn, pause);
    addEventListener('online', goOn, { signal: over.signal });
  });
}
