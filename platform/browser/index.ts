import { outsideAddress, webAddress } from './address';
import { HiddenFrame } from './hidden-frame';
import { FreshLoginPopUp, openForeign, PopUp } from './pop-up';
import { untilReturn } from './sign-in-tab';
import type { BrowserWindow, CustomTabs, ReservedWindow } from './types';

export * from './types';

/**
 * Opens an http(s) address in a window of the app ("_blank"), or any web, mail or telephone address outside it
 * ("_system"). Throws for other addresses, and when the browser refuses the window: it only opens one on a user's tap.
 */
export function openBrowser(url: string, target: '_blank' | '_system', options = ''): BrowserWindow {
  if (target === '_system') return openOutside(outsideAddress(url));
  const wants = (option: string) => options.split(',').includes(option + '=yes');
  if (wants('hidden')) return new HiddenFrame(webAddress(url));
  if (wants('clearsessioncache')) return new FreshLoginPopUp(url);
  // A window with a tool bar shows somebody else's page, for reading.
  return new PopUp(webAddress(url), wants('toolbar'));
}

/**
 * Opens the window of the next `openBrowser` now, while the user's tap still counts, for a caller that has yet to ask a
 * server for the address. Throws when the browser refuses it. The caller closes it in the end.
 */
export function reserveWindow(waitingText: string): ReservedWindow {
  return PopUp.reserve(waitingText);
}

/** Whether the user's last tap still lets a window open. */
export const mayOpenWindow = (): boolean => navigator.userActivation.isActive;

function openOutside(address: string): BrowserWindow {
  if (address.startsWith('http')) openForeign(address);
  else location.href = address;
  return OUTSIDE;
}

/** What the app holds of a window that isn't its own: nothing. */
const OUTSIDE: BrowserWindow = {
  onLoadStart: () => () => undefined,
  tellsOf: () => false,
  onExit: () => () => undefined,
  navigate: () => undefined,
  close: () => undefined,
};

/** Sign-in in a browser tab: both operations answer the query text of the address that ended the flow. */
export const customTabs: CustomTabs = {
  isAvailable: () => Promise.resolve(true),
  launch: untilReturn,
  launchInBrowser: untilReturn,
};
