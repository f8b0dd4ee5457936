import { HttpClientError, HttpServerError, NetworkError, ResponseCode } from './types';

const FOR_GOOD = [ResponseCode.HTTP_BAD_REQUEST, ResponseCode.HTTP_TOO_LARGE];

/** Whether a server would say the same of this very body next time. The status tells: proxies refuse with pages of their own. */
export function isRefusedForGood(error: unknown): boolean {
  const status = statusOf(error);
  return status !== undefined && FOR_GOOD.includes(status);
}

/** Whether a server may take the same data in smaller portions. */
export const isTooLarge = (error: unknown) => statusOf(error) === ResponseCode.HTTP_TOO_LARGE;

function statusOf(error: unknown): number | undefined {
  if (error instanceof NetworkError) return error.status;
  const hasReply = error instanceof HttpClientError || error instanceof HttpServerError;
  return hasReply ? error.response.responseCode : undefined;
}
