/** The parts of the browser's navigation object that tell the user's own "back" from one that the app makes. */
interface Entry {
  key: string;
  index: number;
  url: string | null;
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
  traverseTo(key: string): { committed: Promise<unknown>; finished: Promise<unknown> };
}
/** A page of the app, with what it takes to enter it anew. */
interface Place {
  state: unknown;
  url: string;
}

/** The browser keeps so many steps, those inside frames among them, and drops the oldest. */
const MOST_STEPS = 50;

const { navigation } = window as unknown as { navigation?: Navigation };
/** The app's page while a tap on the browser's back has moved away from it, until the browser is there again. */
let home: (Place & { key: string }) | undefined;
/** How many steps there were when the app last entered a page. */
let knownSteps = history.length;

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

/**
 * Goes back to a page that lies so many pages below, whatever frames have added to the history since. Where the browser has
 * dropped it, it is entered anew. So is the very first one: below it, nothing stops the user's next "back" from leaving the app.
 */
export function returnTo({ state, url }: Place, steps: number): void {
  if (!navigation) return history.go(-steps);
  const { href } = new URL(url, location.href);
  const below = navigation.entries().slice(1, navigation.currentEntry.index);
  const entry = below.findLast((entry) => entry.url === href);
  if (entry) return traverseTo(navigation, entry.key);
  enterPage('pushState', state, '', url);
  window.dispatchEvent(new PopStateEvent('popstate', { state }));
}

/**
 * Adds a page to the history, or puts it in the place of the present one. When the browser is just on its way home, what
 * is added now would cut that off: the page gets its place all the same, and the tap has come too late.
 */
export function enterPage(how: 'pushState' | 'replaceState', state: unknown, title: string, url?: string): void {
  const left = navigation?.currentEntry.key === home?.key ? undefined : home;
  if (left) home = undefined;
  if (left && how === 'pushState') history.pushState(left.state, '', left.url);
  // What a frame has added would stay with the new page, and the user's "back" would go through it without a sign.
  const isAdded = left || (isNewPage(url) && mayHaveFrameSteps());
  history[isAdded ? 'pushState' : how](state, title, url);
  knownSteps = history.length;
}

const isNewPage = (url = ''): boolean => new URL(url, location.href).href !== location.href;

/** Whether a frame may have added to the history since the app did. */
const mayHaveFrameSteps = (): boolean => history.length !== knownSteps || history.length >= MOST_STEPS;

/** One that another step overtakes is no failure. */
function traverseTo(navigation: Navigation, key: string): void {
  const { committed, finished } = navigation.traverseTo(key);
  for (const end of [committed, finished]) end.catch(() => undefined);
}

/**
 * The browser has moved before anyone can say no, so the page is moved to where it was, and neither step is heard by the
 * router. Only then the handlers are called, who may well go back by themselves.
 */
function watchHistory(navigation: Navigation, { isWanted, press }: Watcher): void {
  navigation.addEventListener('navigate', (event) => {
    const { navigationType, userInitiated, destination } = event as NavigateEvent;
    const isBack = navigationType === 'traverse' && destination.index < navigation.currentEntry.index;
    if (!isBack || !userInitiated || !destination.sameDocument || !isWanted()) return;
    home ??= { key: navigation.currentEntry.key, state: history.state, url: location.href };
  });
  window.addEventListener('popstate', (event) => {
    if (!home) return;
    event.stopImmediatePropagation();
    if (navigation.currentEntry.key !== home.key) return traverseTo(navigation, home.key);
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
    if (!below?.sameDocument) enterPage('pushState', history.state, '');
  };
  window.addEventListener('click', doubleFirst, { capture: true, once: true });
}
