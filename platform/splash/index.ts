import { dropAllButFiles, dropHandedOut, handOut, type LaunchAction, queueLaunchAction } from './queue';
import { isReceived, NO_ROOM, RECEIVED, UNKNOWN_SENDER } from './received';

export { type LaunchAction, queueLaunchAction };

/** What waits to be done since the app was opened by a link or a file. */
export interface SplashScreen {
  /** JSON text of a list of {`type`: "TELEMETRY" | "IMPORT" | "DEEPLINK", `payload`}. A run of the app gets each once. */
  getActions(): Promise<string>;
  /** What `getActions` has answered is done, and won't be answered after a restart either. Files are until `finishFile`. */
  markImportDone(): Promise<void>;
  /** The page draws its first screen by itself: there is nothing to take away. */
  hide(): Promise<void>;
  /** The name and the address of the logo that later starts show, in place of the app's own. */
  setContent(title: string, logo?: string): Promise<void>;
  /** Forgets that name and logo, and what still waits, but for files. */
  clearPrefs(): Promise<void>;
}

const CONTENT_KEY = 'splash-content';
const KEPT_LINK_KEY = 'launch-kept-link';
/** In the session's storage: a link that makes the page hang must not come back for ever. */
const OPENING_KEY = 'launch-opening-link';

/** What is to be recorded of this start, before all that waits is done. */
let reports: LaunchAction[] = [];

export const splashScreen: SplashScreen = {
  getActions: async () => JSON.stringify([...reports.splice(0), ...handOut()]),
  markImportDone: async () => dropHandedOut(),
  hide: () => Promise.resolve(),
  async setContent(title, logo) {
    localStorage.setItem(CONTENT_KEY, JSON.stringify({ title, logo }));
  },
  async clearPrefs() {
    reports = [];
    dropAllButFiles();
    localStorage.removeItem(KEPT_LINK_KEY);
    localStorage.removeItem(CONTENT_KEY);
  },
};

/** Puts what `setContent` has stored on the page's splash. The app's own logo stays while the other can't be loaded. */
export function showSplashContent(splash: Element | null): void {
  const { title, logo }: { title?: string; logo?: string } = JSON.parse(localStorage.getItem(CONTENT_KEY) ?? '{}');
  const picture = splash?.querySelector('svg, img');
  if (!picture || !title) return;
  picture.after(Object.assign(document.createElement('p'), { textContent: title }));
  const image = new Image(96, 96);
  image.onload = () => picture.replaceWith(image);
  if (logo) image.src = logo;
}

/** Has the splash of this start recorded. */
export function countStart(): void {
  reports = ['IMPRESSION', 'INTERACT'].map((eid) => ({ type: 'TELEMETRY', payload: { eid } }));
}

/** Keeps one link that the app can't open yet, in place of an older one. It outlasts a restart. */
export function keepLink(url: string): void {
  localStorage.setItem(KEPT_LINK_KEY, url);
}

/** Answers the kept link, and forgets it. */
export function takeKeptLink(): string | undefined {
  const url = localStorage.getItem(KEPT_LINK_KEY) ?? undefined;
  localStorage.removeItem(KEPT_LINK_KEY);
  return url;
}

/** Runs `open`. When the page is reloaded before that has ended, the link is queued again. */
export async function whileOpeningLink(url: string, open: () => Promise<void>): Promise<void> {
  sessionStorage.setItem(OPENING_KEY, url);
  await open().finally(() => sessionStorage.getItem(OPENING_KEY) === url && sessionStorage.removeItem(OPENING_KEY));
}

let brought: LaunchAction[] = [];

/**
 * Turns the page's first address into actions when it is a link into the app, and not one of the app's own screens, or
 * names shared files. Call it before the router reads the address: the app then starts at its beginning.
 */
export function takeLaunchLink(isScreen: (path: string) => boolean): void {
  const { href, pathname, searchParams } = new URL(location.href);
  if (pathname === '/') {
    const filesIn = (parameter: string, more: object): LaunchAction[] =>
      searchParams
        .getAll(parameter)
        .filter(isReceived)
        .map((filePath) => ({ type: 'IMPORT', payload: { filePath, ...more } }));
    const sender = searchParams.has(UNKNOWN_SENDER) ? { isSenderUnknown: true } : {};
    brought = [...filesIn(RECEIVED, sender), ...filesIn(NO_ROOM, { hasNoRoom: true })];
  } else brought = isScreen(pathname) ? [] : [{ type: 'DEEPLINK', payload: { url: href } }];
  const interrupted = sessionStorage.getItem(OPENING_KEY);
  sessionStorage.removeItem(OPENING_KEY);
  if (interrupted && !brought.length) queueLaunchAction({ type: 'DEEPLINK', payload: { url: interrupted } });
  brought.forEach(queueLaunchAction);
  if (brought.length) history.replaceState(null, '', '/');
}

/** Whether this page was opened by a link or a file, which the tab with the app takes from the queue. */
export const hasBroughtAction = (): boolean => brought.length > 0;
