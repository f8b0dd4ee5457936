import { loadDevice } from '../device';
import { hasBroughtAction } from '../splash';
import { showNotice } from './notice';

/** Set for the one load of the page that tells that the app was closed. */
const CLOSED = 'app-closed';

let ready: Promise<void> | undefined;

/**
 * Resolves when the phone can be used: this page is the only one that holds the app's data, and the device's id is read.
 * Shows a notice and never resolves while the app is open in another tab; rejects when the browser gives it no storage.
 */
export function deviceReady(): Promise<void> {
  return (ready ??= start().catch((error: Error) => {
    if (error.name !== 'SecurityError') throw error;
    throw new Error("The browser doesn't let the app keep its data on this device.", { cause: error });
  }));
}

async function start() {
  if (!isSecureContext)
    throw new Error('The app can only keep its data on a secure page, whose address begins with https.');
  if (sessionStorage.getItem(CLOSED)) return stayClosed();
  await claimData();
  // Or the browser may throw the downloaded content away when space runs short. Some ask the user first: nobody waits.
  navigator.storage.persist().catch(() => undefined);
  await loadDevice();
}

async function claimData() {
  let notice: HTMLElement | undefined;
  for (let attempt = 1; !(await claimed()); attempt++) {
    // A page that was just reloaded may still hold the data for a moment.
    if (attempt === 5) {
      notice = hasBroughtAction()
        ? showNotice('Opened in the other tab', 'The app is already open there. You can close this tab.')
        : showNotice(
            'The app is already open',
            'It is open in another tab or window. Go on there, or close it: the app then opens here by itself.',
          );
    }
    // A hidden tab waits, or it would take the data from one that is being reloaded.
    do await new Promise((resolve) => setTimeout(resolve, 100));
    while (notice && document.hidden);
  }
  notice?.remove();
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

/** Closes the app a moment later, so that what was just said can still be stored. */
export function exitApp(): void {
  setTimeout(() => {
    window.close();
    if (window.closed) return;
    // Browsers only close windows that a page has opened. Loading the page anew ends the app and frees its data.
    sessionStorage.setItem(CLOSED, 'true');
    location.replace(document.baseURI);
  }, 200);
}

function stayClosed(): Promise<never> {
  sessionStorage.removeItem(CLOSED);
  showNotice('The app was closed', 'You can close this tab now.', {
    label: 'Open again',
    run: () => location.reload(),
  });
  return new Promise(() => undefined);
}
