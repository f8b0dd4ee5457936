import { HttpClientError, HttpServerError, NetworkError, Response, ResponseCode } from './types';

const FOR_GOOD = [ResponseCode.HTTP_BAD_REQUEST, ResponseCode.HTTP_TOO_LARGE];
const MINUTE = 60_000;
const LONGEST_PAUSE = 60 * MINUTE;

/** Whether a server would say the same of this very body next time. The status tells: proxies refuse with pages of their own. */
export function isRefusedForGood(error: unknown): boolean {
  const status = statusOf(error);
  return status !== undefined && FOR_GOOD.includes(status);
}

/** Whether a server may take the same data in smaller portions. */
export const isTooLarge = (error: unknown) => statusOf(error) === ResponseCode.HTTP_TOO_LARGE;

/**
 * Whether it is this data that is refused, for now or for good: other data may be taken. Any other failure is that of the
 * server or the line.
 */
export function isRefused(error: unknown): boolean {
  if (isRefusedForGood(error)) return true;
  // A gateway that doesn't know the way, or wants to hear less, gives no such reason.
  const isOfData = error instanceof HttpClientError && !!error.response.body?.params?.err;
  return isOfData && statusOf(error) !== ResponseCode.HTTP_TOO_MANY;
}

/**
 * How many milliseconds to leave a busy server alone after this failure: what it asks for, within reason, or some minutes.
 * Once it is back, not all phones come at the same moment. None when nothing has replied, as the line may be back any time,
 * and when it was the data that was refused.
 */
export function pauseAfter(error: unknown): number {
  if (statusOf(error) === undefined || isRefused(error)) return 0;
  return Math.min(pauseAskedBy(error) ?? (1 + 2 * Math.random()) * MINUTE, LONGEST_PAUSE);
}

function pauseAskedBy(error: unknown): number | undefined {
  const header = error instanceof NetworkError ? error.retryAfter : responseOf(error)?.retryAfter;
  const pause = /^\d+$/.test(header ?? '') ? Number(header) * 1000 : Date.parse(header ?? '') - Date.now();
  return pause > 0 ? pause : undefined;
}

const statusOf = (error: unknown) => (error instanceof NetworkError ? error.status : responseOf(error)?.responseCode);

function responseOf(error: unknown): Response | undefined {
  if (error instanceof Response) return error;
  return error instanceof HttpClientError || error instanceof HttpServerError ? error.response : undefined;
}
