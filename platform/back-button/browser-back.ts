/** The parts of the browser's navigation object that tell the user's own "back" from one that the app makes. */
interface Entry {
  key: string;
  index: number;
  sameDocument: boolean;
}
interface NavigateEvent extends Event {
  navigationType: string;
  userInitiated: boolean;
  destination: Entry;
}
interface Navigation extends EventTarget {
  currentEntry: Entry;
  entries(): Entry[];
  traverseTo(key: string): { finished: Promise<unknown> };
}

const { navigation } = window as unknown as { navigation?: Navigation };

export interface Watcher {
  /** Whether anybody would answer. */
  isWanted(): boolean;
  press(): void;
}

/** Reports the Escape key and the browser's own back. Browsers without the navigation object just go back. */
export function watchBrowser({ isWanted, press }: Watcher): void {
  // Before anything else on the page hears of it: else an open overlay would close twice.
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || event.isComposing || !isWanted()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      press();
    },
    { capture: true },
  );
  if (navigation) watchHistory(navigation, { isWanted, press });
}

/** Moves through the history by the app's own pages. The browser would also count each link followed inside a frame. */
export function goByPages(steps: number): void {
  const page = navigation?.entries()[navigation.currentEntry.index + steps];
  if (page) navigation?.traverseTo(page.key).finished.catch(() => undefined);
  else history.go(steps);
}

/**
 * The browser has moved before anyone can say no, so the page is moved to where it was, and neither step is heard by the
 * router. Only then the handlers are called, who may well go back by themselves.
 */
function watchHistory(navigation: Navigation, { isWanted, press }: Watcher): void {
  let home: string | undefined;
  navigation.addEventListener('navigate', (event) => {
    const { navigationType, userInitiated, destination } = event as NavigateEvent;
    const isBack = navigationType === 'traverse' && destination.index < navigation.currentEntry.index;
    if (isBack && userInitiated && destination.sameDocument && isWanted()) home ??= navigation.currentEntry.key;
  });
  window.addEventListener('popstate', (event) => {
    if (!home) return;
    event.stopImmediatePropagation();
    if (navigation.currentEntry.key !== home) {
      navigation.traverseTo(home).finished.catch(() => undefined);
      return;
    }
    home = undefined;
    press();
  });
  keepFirstPage(navigation);
}

/**
 * Back on the very first page would leave the app without a word, so that page stands in the history twice, from the first
 * tap on: what a page adds before any, the browser's back skips.
 */
function keepFirstPage(navigation: Navigation): void {
  const doubleFirst = () => {
    const below = navigation.entries()[navigation.currentEntry.index - 1];
    if (!below?.sameDocument) history.pushState(history.state, '');
  };
  window.addEventListener('click', doubleFirst, { capture: true, once: true });
}
