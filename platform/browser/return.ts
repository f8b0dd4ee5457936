// What the app and its service worker agree on about the end of a sign-in.

/** Where sign-ins come back to. */
export const RETURN_PATH = '/oauth2callback';

/** The type of the message {type, url} by which the return page tells its opener where it is. */
export const PAGE_MESSAGE = 'quorvel-browser';

/** On this channel the service worker offers a return that holds tokens. The tab that expects it answers with its `id`. */
export const RETURN_CHANNEL = 'sign-in-return';

export interface OfferedReturn {
  id: string;
  url: string;
  referrer: string;
}
