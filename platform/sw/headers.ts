import { lookup } from 'mrmime';

/** The type of a file, by the ending of its name. */
export function typeOf(path: string): string {
  const type = lookup(path) ?? 'application/octet-stream';
  return type.startsWith('text/') ? `${type}; charset=utf-8` : type;
}

/**
 * What the app's own files say of themselves. Not what their server says: its mistakes would stay on the device for as long as
 * the file does. The sign-in runs in a window that has to reach its opener.
 */
export const headersOf = (address: string): Record<string, string> => ({
  'Content-Type': typeOf(address),
  'Content-Security-Policy': "frame-ancestors 'self'",
  'Cross-Origin-Opener-Policy': 'same-origin-allow-popups',
  'X-Content-Type-Options': 'nosniff',
});
