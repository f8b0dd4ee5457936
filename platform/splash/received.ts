/** Where the copies of the files lie that other apps hand over. */
export const INBOX = '/device/internal/cache/inbox/';
/** The parameter of the app's address by which the service worker names each file that it has put there. */
export const RECEIVED = 'received';
/** The same for a file that found no room there. */
export const NO_ROOM = 'no-room';
/** The parameter by which it tells that their sender hasn't named itself. */
export const UNKNOWN_SENDER = 'unknown-sender';

/** Anybody can write an address: only a file in a folder of the inbox is imported, and removed. */
export const isReceived = (path: string): boolean =>
  path.startsWith(INBOX) && /^[\da-f-]{36}\/(?!\.+$)[^/\\]+$/.test(path.slice(INBOX.length));
