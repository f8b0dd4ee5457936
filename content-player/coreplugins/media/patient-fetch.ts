import { fetchUntilSilent } from '@platform/http/silence';
import { runsElsewhere } from '@platform/http/withheld';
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
  { onBytes, ...request }: RequestInit & { signal: AbortSignal; onBytes?: (count: number) => void },
): Promise<Response> {
  const hear = (count: number) => {
    noteProgress();
    lineIsBack();
    onBytes?.(count);
  };
  const response = await fetchUntilSilent(url, { ...request, patience: PATIENCE, onBytes: hear });
  const { ok, status } = response;
  if (!ok) throw new (isRefusal(status) ? RefusedError : Error)(`"${url}" answers ${status}.`);
  return response;
}

/** Fetches a whole file, as `untilItComes` does. */
export function fetchWhole(url: string, signal: AbortSignal): Promise<Response> {
  const ask = async () => {
    const response = await patientFetch(url, { signal });
    // What falls silent in the middle fails here, and not with whoever reads it.
    return new Response(await response.blob(), response);
  };
  const askOnce = async () => {
    try {
      return await ask();
    } catch (error) {
      // Many a server doesn't let a page read that a file isn't there, which looks like a line that is down.
      if (!(error instanceof TypeError && (await runsElsewhere(new URL(url, location.href))))) throw error;
      return ask().catch((again) => {
        throw again instanceof TypeError ? new RefusedError(`"${url}" is kept back.`) : again;
      });
    }
  };
  return untilItComes(askOnce, signal);
}

/** Whether the server can send parts of what it has answered with. */
export const hasParts = ({ headers }: Response): boolean =>
  headers.get('Accept-Ranges') === 'bytes' && !headers.get('Content-Encoding');

/** Fetches a part of a file, up to the byte before `end`. */
export async function fetchPart(
  url: string,
  begin: number,
  end: number,
  request: { signal: AbortSignal; onBytes?: (count: number) => void },
): Promise<Uint8Array<ArrayBuffer>> {
  const response = await patientFetch(url, { ...request, headers: { Range: `bytes=${begin}-${end - 1}` } });
  if (response.status !== 206) {
    // Asked again and again, it would send the whole file each time.
    await response.body?.cancel();
    throw new RefusedError(`"${url}" has no parts any more.`);
  }
  return new Uint8Array(await response.arrayBuffer());
}

/**
 * What the line fails to bring is asked for again as long as the content is open, and the user is told meanwhile. Rejects
 * when a server refuses it, or when a file of the phone can't be read for a while.
 */
export async function untilItComes<T>(ask: () => Promise<T>, signal: AbortSignal): Promise<T> {
  const isOnPhone = contentAddress().from === 'device';
  const giveUp = performance.now() + (isOnPhone ? PATIENCE : Infinity);
  for (let pause = SHORTEST_PAUSE; ; pause = Math.min(2 * pause, LONGEST_PAUSE)) {
    try {
      return await ask();
    } catch (error) {
      if (signal.aborted || error instanceof RefusedError || performance.now() >= giveUp) throw error;
      if (!isOnPhone) tellLostLine();
      await nextChance(pause, signal);
    }
  }
}
