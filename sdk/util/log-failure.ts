import { NetworkError } from '../api/types';

/**
 * Logs the failure of something that asks a server. To be without a connection is normal for this app, so a request that
 * got no reply is only mentioned: errors and warnings are kept for what somebody has to mend.
 */
export function logFailure(message: string, error: unknown, level: 'error' | 'warn' = 'error'): void {
  // Outside the SDK, a request without a reply fails with the status 0.
  const hadNoReply = error instanceof NetworkError || (error as { status?: unknown } | undefined)?.status === 0;
  console[hadNoReply ? 'info' : level](message, error);
}
