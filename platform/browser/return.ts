// What the app, its service worker and the return page agree on about the end of a sign-in.

/** Where sign-ins come back to. */
export const RETURN_PATH = '/oauth2callback';

/** The file that is shown there. */
export const RETURN_PAGE = `${RETURN_PATH}.html`;

/** The type of the message {type, url} by which the return page tells its opener where it is. */
export const PAGE_MESSAGE = 'quorvel-browser';

/** On this channel a return is offered to whoever expects it. The tab that takes it answers with its `id`. */
export const RETURN_CHANNEL = 'sign-in-return';

/** Sent on the channel by an app that has started anew: what was offered before is offered again. */
export const ANY_RETURN = 'any-return';

/** Where `localStorage` holds the app's language for the return page, which runs without the app. */
export const RETURN_LANGUAGE = 'sign-in-language';

export interface OfferedReturn {
  id: string;
  url: string;
  referrer: string;
}
