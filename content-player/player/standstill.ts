import { isSeen } from '../host/seen';

let signs = 0;

/** What is waited for has come nearer. A file that has come says so by itself. */
export const noteProgress = (): void => void signs++;

new PerformanceObserver(noteProgress).observe({ type: 'resource' });

/**
 * Calls back, once, after so many seconds in which nothing has come, unless `signal` aborts before. While the phone is busy
 * none of them passes: a slow one is not stuck. Nor do they while nobody looks, since much then rests.
 */
export function onStandstill(limit: number, callback: () => void, signal: AbortSignal): void {
  let [seconds, known] = [0, signs];
  const timer = setInterval(() => {
    if (signs !== known || !isSeen()) [seconds, known] = [0, signs];
    else if (++seconds === limit) {
      clearInterval(timer);
      callback();
    }
  }, 1000);
  signal.addEventListener('abort', () => clearInterval(timer));
}
