/**
 * What comes in a package and can run is foreign code, so it runs on a second origin, where nothing of the app is in reach.
 * That origin has no files: its service worker asks the loader page for each one, and the loader asks the player that framed
 * it. A lesson can't reach the loader, though they share an origin: see `hideFrame`.
 */

/** Path of the player's own files, which a lesson with plugins needs beside its own. */
export const PLAYER_ADDRESS = '/content-player';

/** What the loader does for the page that framed it. It answers on the port that comes with the order. */
export interface LoaderOrders {
  /** Puts the service worker back that a lesson may have removed: it can be, without a connection, while a page lives. */
  guard(): void;
  /** What the lesson before has kept in its local storage. */
  readStorage(): Record<string, string>;
  /** Empties all storage of the origin, and fills the local one. */
  renewStorage(entries: Record<string, string>): void;
  /** Hands over a second port, on which the player answers `FileRequest`s. */
  serve(): void;
}

export type LoaderOrder = {
  [Name in keyof LoaderOrders]: { order: Name; value?: Parameters<LoaderOrders[Name]>[0] };
}[keyof LoaderOrders];

/** Nothing but the value, or the reason why there is none. */
export type LoaderAnswer = { value?: unknown } | { reason: string };

/** What the loader says to the page that framed it, once it can take orders or has given up. */
export type LoaderState = { type: 'ready' } | { type: 'failed'; reason: string };

/** Comes with a port for the one `FileAnswer`. */
export interface FileRequest {
  path: string;
  range: string | null;
}

export interface FileAnswer {
  status: number;
  headers: [name: string, value: string][];
  body: ReadableStream<Uint8Array> | null;
}
