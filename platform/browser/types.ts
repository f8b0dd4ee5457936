export interface BrowserWindow {
  /** Reports the address of each page that begins to load, as far as the window tells of its origin. */
  onLoadStart(listener: (url: string) => void): () => void;
  /** A browser tells of the app's own origin only. */
  tellsOf(origin: string): boolean;
  onExit(listener: () => void): () => void;
  navigate(url: string): void;
  close(): void;
}

/** A window that waits for its first page. It stays the same window when `openBrowser` has taken it. */
export interface ReservedWindow {
  isClosed(): boolean;
  focus(): void;
  close(): void;
}

/** The user closed a sign-in tab before it had returned. */
export class WindowClosedError extends Error {
  constructor() {
    super('The sign-in window was closed.');
  }
}

export interface CustomTabs {
  isAvailable(): Promise<boolean>;
  launch(url: string): Promise<string>;
  launchInBrowser(url: string): Promise<string>;
}
