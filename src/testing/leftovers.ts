import { backButton } from '@platform/back-button';

/** The events that services listen to for as long as the app runs. */
const LASTING = /^(online|offline|visibilitychange|unhandledrejection|ion\w+WillPresent)$/;

/** Noted for the page's whole life: some are made outside a run of the app, or just after its end. */
const backClaims: (() => void)[] = [];
const { subscribeWithPriority } = backButton;
backButton.subscribeWithPriority = (...args) => {
  const release = subscribeWithPriority(...args);
  backClaims.push(release);
  return release;
};

/**
 * On a phone, timers and listeners end with the page. Tests share one page, so from now on they are noted; without
 * Vitest's spies, which a test may clear. Answers how to end them all.
 */
export function noteLeftovers(): () => void {
  const ends: (() => void)[] = [];
  const { setTimeout, setInterval } = window;
  const noted =
    (start: typeof setTimeout) =>
    (...args: Parameters<typeof setTimeout>) => {
      const id = start(...args);
      ends.push(() => clearTimeout(id));
      return id;
    };
  Object.assign(window, { setTimeout: noted(setTimeout), setInterval: noted(setInterval) });

  for (const target of [window, document] as EventTarget[]) {
    target.addEventListener = (...args) => {
      EventTarget.prototype.addEventListener.apply(target, args);
      if (LASTING.test(args[0])) ends.push(() => target.removeEventListener(...args));
    };
    ends.push(() => Reflect.deleteProperty(target, 'addEventListener'));
  }

  return () => {
    for (const end of ends) end();
    Object.assign(window, { setTimeout, setInterval });
    removeStrays();
  };
}

/** Ionic's overlays, and the phone's own dialogs. */
const OVERLAYS = 'body > [id^="ion-overlay-"], body > dialog';

/**
 * What a failed test leaves open, and an overlay that was asked for as the app closed and arrives after it: they would take
 * the next tests' taps and back button.
 */
export function removeStrays(): void {
  for (const release of backClaims.splice(0)) release();
  for (const overlay of document.querySelectorAll(OVERLAYS)) overlay.remove();
}
