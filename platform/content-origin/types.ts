/**
 * What comes in a package and can run is foreign code, so it runs on a second origin, where nothing of the app is in reach.
 * That origin has no files: its service worker asks the loader page for each one, and the loader asks the player. A lesson
 * can't reach the loader, though they share an origin: see `hideFrame`.
 */

/** Whoever serves the second origin's files puts the app's address in place of this. No lesson can change it there. */
export const APP_ORIGIN = '${appOrigin}';

/**
 * What all addresses of a version begin with there: "/1a2b3c4d-". So each version of the app has a loader, a service worker and
 * lessons of its own. It is no folder, or lessons could leave cookies in it.
 */
export const versionOf = (pathname: string): string => pathname.slice(0, pathname.indexOf('-') + 1);

/** The name of an empty page that the service worker has in every folder. */
export const EMPTY_PAGE = 'empty.html';

/** The one lesson that plays, or whoever cleans up after it, holds the lock of this name. */
export const TURN = 'second-origin';

/** What the loader does for the app. It answers on the port that comes with the order. */
export interface LoaderOrders {
  /** What the lesson before has kept in its local storage, unless that is too much. */
  readStorage(): Record<string, string> | undefined;
  /** Leaves nothing of the lesson before, and fills the local storage. */
  reset(entries: Record<string, string>): void;
  /** Hands over a second port, on which the player answers `FileRequest`s. */
  serve(): void;
}

export type LoaderOrder = {
  [Name in keyof LoaderOrders]: { order: Name; value?: Parameters<LoaderOrders[Name]>[0] };
}[keyof LoaderOrders];

/** Nothing but the value, or the reason why there is none. */
export type LoaderAnswer = { value?: unknown } | { reason: string };

/** What the loader says to the page that framed it: that it is there, and once it can take orders or has given up. */
export type LoaderState = { type: 'begun' } | { type: 'ready' } | { type: 'failed'; reason: string };

/** A version of the app that is being installed needs this one of the second origin. Comes with a port for whether it is there. */
export interface NextVersion {
  contentOrigin: string;
}

/** Comes with a port for the one `FileAnswer`. */
export interface FileRequest {
  path: string;
  range: string | null;
  /** It will be shown in a frame: see `lesson-page.ts`. */
  isPage: boolean;
}

export interface FileAnswer {
  status: number;
  headers: [name: string, value: string][];
  body: ReadableStream<Uint8Array> | null;
}

/** The name of errors by which scripts are only stopped until something is there. */
export const WAITING = 'Waiting';

/** A lesson's page asks the player to open what lies outside it, or one of its files that is no page. */
export interface LinkMessage {
  link: string;
}
