/**
 * Downloaded web pages are foreign code, so they run on a second origin, where nothing of the app is in reach. That origin
 * has no files: its service worker asks its loader page for each one, and the loader asks the player that framed it.
 */

/** What the player says to the loader, with the port on which it answers `FileRequest`s. */
export interface OpenPage {
  type: 'open';
  /** Path and query of the page. */
  page: string;
}

/** What the loader says to the page that framed it, once it can show pages or has given up. */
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
