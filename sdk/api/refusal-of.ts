import { HttpClientError, HttpServerError } from './types';

/** The code by which the platform says why a call has failed; nothing when there was no such reply. */
export function refusalOf(error: unknown): string | undefined {
  const hasReply = error instanceof HttpClientError || error instanceof HttpServerError;
  return hasReply ? error.response.body?.params?.err : undefined;
}
