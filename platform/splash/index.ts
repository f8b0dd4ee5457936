/** What waits to be done since the app was opened by a link or a file. */
export interface SplashScreen {
  /** JSON text of a list of {`type`: "TELEMETRY" | "IMPORT" | "DEEPLINK", `payload`}. */
  getActions(): Promise<string>;
  /** What `getActions` has answered is done and won't be answered again. */
  markImportDone(): Promise<void>;
  /** The page draws its first screen by itself: there is nothing to take away. */
  hide(): Promise<void>;
  /** The name and the address of the logo that later starts show, in place of the app's own. */
  setContent(title: string, logo?: string): Promise<void>;
  /** Forgets what still waits, and that name and logo. */
  clearPrefs(): Promise<void>;
}

export interface LaunchAction {
  type: 'TELEMETRY' | 'IMPORT' | 'DEEPLINK';
  payload: Record<string, unknown>;
}

/** In local storage, so that a link opened in a second tab reaches the app in the first one when the user returns to it. */
const KEY = 'launch-actions';
const CONTENT_KEY = 'splash-content';
const handedOut = new Set<string>();

export const splashScreen: SplashScreen = {
  async getActions() {
    const waiting = readQueue();
    for (const { id } of waiting) handedOut.add(id);
    return JSON.stringify(waiting.map(({ type, payload }) => ({ type, payload })));
  },
  async markImportDone() {
    writeQueue(readQueue().filter(({ id }) => !handedOut.has(id)));
    handedOut.clear();
  },
  hide: () => Promise.resolve(),
  async setContent(title, logo) {
    localStorage.setItem(CONTENT_KEY, JSON.stringify({ title, logo }));
  },
  async clearPrefs() {
    writeQueue([]);
    localStorage.removeItem(CONTENT_KEY);
  },
};

/** Puts what `setContent` has stored on the page's splash. The app's own logo stays while the other can't be loaded. */
export function showSplashContent(splash: Element | null): void {
  const { title, logo }: { title?: string; logo?: string } = JSON.parse(localStorage.getItem(CONTENT_KEY) ?? '{}');
  const picture = splash?.querySelector('img');
  if (!picture || !title) return;
  picture.after(Object.assign(document.createElement('p'), { textContent: title }));
  if (logo) Object.assign(new Image(), { onload: () => (picture.src = logo), src: logo });
}

/** Puts an action at the end of the queue; it waits there, also over a restart, until it is done. */
export function queueLaunchAction(action: LaunchAction): void {
  writeQueue([...readQueue(), { id: crypto.randomUUID(), ...action }]);
}

/**
 * Turns the page's first address into an action when it is a link into the app, and not one of the app's own screens.
 * Call it before the router reads the address: the app then starts at its beginning.
 */
export function takeLaunchLink(isScreen: (path: string) => boolean): void {
  const { href, pathname } = location;
  if (pathname === '/' || isScreen(pathname)) return;
  queueLaunchAction({ type: 'DEEPLINK', payload: { url: href } });
  history.replaceState(null, '', '/');
}

type Waiting = LaunchAction & { id: string };

const readQueue = (): Waiting[] => JSON.parse(localStorage.getItem(KEY) ?? '[]');
const writeQueue = (queue: Waiting[]): void => localStorage.setItem(KEY, JSON.stringify(queue));
