import { fetchUntilSilent } from '@platform/http/silence';
import { steadyNow } from '../../core/steady-clock';
import { PATIENCE } from '../../host/web-service';
import { noteProgress } from '../../player/standstill';
import { contentAddress } from './content-address';
import { lineIsBack, nextChance, tellLostLine } from './lost-line';

/** Between two attempts, in milliseconds. */
const [SHORTEST_PAUSE, LONGEST_PAUSE] = [200, 5000];
/** What a server, or one before it, answers when it can't serve just now. */
const BUSY = [408, 429, 502, 503, 504];

/** A server has answered, and would answer the same again. */
class RefusedError extends Error {}

export const isRefusal = (status = 0): boolean => status >= 400 && !BUSY.includes(status);

/** A fetch that fails when the server refuses, or falls silent, be it in the middle. `onBytes` hears how many bytes have come. */
export async function patientFetch(
  url: string,
  { signal, headers, onBytes }: { signal: AbortSignal; headers?: HeadersInit; onBytes?: (count: number) => void },
): Promise<Response> {
  const hear = (count: number) => {
    noteProgress();
    lineIsBack();
    onBytes?.(count);
  };
  const response = await fetchUntilSilent(url, { signal, headers, patience: PATIENCE, onBytes: hear });
  const { ok, status } = response;
  if (!ok) throw new (isRefusal(status) ? RefusedError : Error)(`"${url}" answers ${status}.`);
  return response;
}

/**
 * What the line fails to bring is asked for again as long as the content is open, and the user is told meanwhile. Rejects
 * when a server refuses it, or when a file of the phone can't be read for a while.
 */
export async function untilItComes<T>(ask: () => Promise<T>, signal: AbortSignal): Promise<T> {
  const isOnPhone = contentAddress().from === 'device';
  const giveUp = steadyNow() + (isOnPhone ? PATIENCE : Infinity);
  for (let pause = SHORTEST_PAUSE; ; pause = Math.min(2 * pause, LONGEST_PAUSE)) {
    try {
      return await ask();
    } catch (error) {
      if (signal.aborted || error instanceof RefusedError || steadyNow() >= giveUp) throw error;
      if (!isOnPhone) tellLostLine();
      await nextChance(pause, signal);
    }
  }
}
