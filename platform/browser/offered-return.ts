import { ANY_RETURN, type OfferedReturn, RETURN_CHANNEL } from './return';

/**
 * Waits for the return of a sign-in that says nothing to this page's own window, and answers its query. Nobody else may take
 * it then, so `isExpected` must be sure. Never settles when `signal` ends the wait.
 */
export function offeredReturn(isExpected: (offer: OfferedReturn) => boolean, signal: AbortSignal): Promise<string> {
  const offers = new BroadcastChannel(RETURN_CHANNEL);
  signal.addEventListener('abort', () => offers.close());
  return new Promise((resolve) => {
    offers.onmessage = ({ data }: MessageEvent<OfferedReturn | string>) => {
      if (typeof data === 'string' || !isExpected(data)) return;
      offers.postMessage(data.id);
      offers.close();
      resolve(new URL(data.url).search.slice(1));
    };
    offers.postMessage(ANY_RETURN);
  });
}
