import { watchBrowser } from './browser-back';

export { enterPage, returnTo } from './browser-back';

/** Who answers first when several want to: what lies on top. */
export const BackPriority = {
  /** The app as a whole. */
  APP: 0,
  SCREEN: 10,
  /** Whatever closes like by a tap beside it, and loaders. */
  OVERLAY: 10.5,
  /** Popups that answer for themselves. */
  POPUP: 11,
  /** Lies over the popups, too. */
  COVER: 12,
  /** What the user can't get past, such as new terms of use. */
  BARRIER: 999,
  SCANNER: 10_000,
} as const;

/** Called with the function that passes the tap on to the handler below. */
export type BackHandler = (next: () => void) => void;

/**
 * The phone's back button, the browser's back and the Escape key. Only the newest handler of the highest priority is
 * called. The page itself doesn't move: a handler that wants to go back does so, and that isn't reported again.
 */
export interface BackButton {
  /** For one of `BackPriority`. Answers how to stop. */
  subscribeWithPriority(priority: number, handler: BackHandler): () => void;
  /** Acts as if the user had tapped it. */
  press(): void;
}

interface Subscription {
  priority: number;
  handler: BackHandler;
}

/** The one to call first stands first. */
let subscriptions: Subscription[] = [];

export const backButton: BackButton = {
  subscribeWithPriority(priority, handler) {
    const subscription = { priority, handler };
    subscriptions = [subscription, ...subscriptions].sort((a, b) => b.priority - a.priority);
    return () => {
      subscriptions = subscriptions.filter((other) => other !== subscription);
    };
  },
  press,
};

function press(): void {
  const waiting = [...subscriptions];
  const next = (): void => waiting.shift()?.handler(next);
  next();
}

// At once, as listeners of the window are called in the order in which they came, and the router must not be the first.
watchBrowser({ isWanted: () => subscriptions.length > 0, press });
