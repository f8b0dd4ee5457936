import { database } from '../database';
import { loadDevice } from '../device';
import { hasBroughtAction } from '../splash';
import { followVersion } from '../sw/register';

/** Set for the one load of the page that tells that the app was closed. */
const CLOSED = 'app-closed';
/** Whoever wants to go waits no longer for a busy database. */
const TIME_TO_STORE = 30_000;
/** So long the page that has started another version of the app may take to come back, in milliseconds. */
const RESTART = 10_000;

/** Why this page has no app to show: another one has it, and may have got the link or file of this one too, or it was closed. */
export type Absence = 'open elsewhere' | 'opened elsewhere' | 'closed';

/** Tells the user, and answers how to take that back. */
type Tell = (why: Absence) => () => void;

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

let ready: Promise<void> | undefined;

/**
 * Resolves when the phone can be used: this page is the only one that holds the app's data, and the device's id is read.
 * Until then, `tell` says why not. Rejects when the browser gives it no storage.
 */
export function deviceReady(tell: Tell): Promise<void> {
  return (ready ??= start(tell).catch((error: Error) => {
    if (error.name !== 'SecurityError') throw error;
    throw new Error("The browser doesn't let the app keep its data on this device.", { cause: error });
  }));
}

async function start(tell: Tell) {
  if (!isSecureContext)
    throw new Error('The app can only keep its data on a secure page, whose address begins with https.');
  if (sessionStorage.getItem(CLOSED)) {
    sessionStorage.removeItem(CLOSED);
    tell('closed');
    return new Promise<never>(() => undefined);
  }
  await claimData(tell);
  // Or the browser may throw the downloaded content away when space runs short. Some ask the user first: nobody waits.
  navigator.storage.persist().catch(() => undefined);
  await loadDevice();
}

async function claimData(tell: Tell) {
  let takeBack: (() => void) | undefined;
  let notBefore = 0;
  const workers = navigator.serviceWorker;
  if (workers?.controller)
    workers.addEventListener('controllerchange', () => (notBefore = performance.now() + RESTART));
  for (let attempt = 1; !(await claimed()); attempt++) {
    // A page that was just reloaded may still hold the data for a moment.
    if (attempt === 5) takeBack = tell(hasBroughtAction() ? 'opened elsewhere' : 'open elsewhere');
    // A hidden tab waits, or it would take the data from one that is being reloaded; after an update, each one does.
    do await pause(100);
    while (takeBack && (document.hidden || performance.now() < notBefore));
  }
  if (!takeBack) return;
  // Meanwhile another version of the app may have gone to work.
  await followVersion();
  takeBack();
}

/** Takes the data for as long as this page lives, unless another page has it. */
function claimed(): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const hold = (lock: Lock | null) => {
      resolve(!!lock);
      return lock ? new Promise(() => undefined) : undefined;
    };
    navigator.locks.request('app-data', { ifAvailable: true }, hold).catch(reject);
  });
}

export const onPause = (listener: () => void) => onVisibility('hidden', listener);
export const onResume = (listener: () => void) => onVisibility('visible', listener);

/** Answers how to stop listening. */
function onVisibility(state: DocumentVisibilityState, listener: () => void): () => void {
  const check = () => {
    if (document.visibilityState === state) listener();
  };
  document.addEventListener('visibilitychange', check);
  return () => document.removeEventListener('visibilitychange', check);
}

/** Calls the listener at once when the app runs as an installed one, and when the user installs it. Answers how to stop. */
export function onInstalled(listener: () => void): () => void {
  if (matchMedia('(display-mode: standalone)').matches) listener();
  window.addEventListener('appinstalled', listener);
  return () => window.removeEventListener('appinstalled', listener);
}

/** Closes the app when what was said before is stored, which can take long on a busy phone. Until then `stay` calls it off. */
export async function exitApp(stay?: AbortSignal): Promise<void> {
  const calledOff = new Promise((resolve) => stay?.addEventListener('abort', resolve));
  // What was just said is still on its way to the database.
  const stored = pause(200).then(() => database.rest());
  await Promise.race([stored, pause(TIME_TO_STORE), calledOff]).catch(() => undefined);
  if (stay?.aborted) return;
  window.close();
  if (window.closed) return;
  // Browsers only close windows that a page has opened. Loading the page anew ends the app and frees its data.
  sessionStorage.setItem(CLOSED, 'true');
  location.replace(document.baseURI);
}
