/** What a page says to a service worker. */
export type Message =
  /** A page of the app has started; its screens have addresses that begin with these names. */
  | { type: 'started'; screens: string[] }
  /** To a new version that waits: take over if no other page is open. Answers whether it does. */
  | { type: 'takeOver' };
