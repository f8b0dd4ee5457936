import { backButton } from '@platform/back-button';

/** The events that services listen to for as long as the app runs. */
const LASTING = /^(online|offline|visibilitychange|unhandledrejection|ion\w+WillPresent)$/;

/**
 * On a phone, timers and listeners end with the page. Tests share one page, so from now on they are noted; without
 * Vitest's spies, which a test may clear. Answers how to end them all.
 */
export function noteLeftovers(): () => void {
  const ends: (() => void)[] = [];
  const { setTimeout, setInterval } = window;
  const { subscribeWithPriority } = backButton;
  const noted =
    (start: typeof setTimeout) =>
    (...args: Parameters<typeof setTimeout>) => {
      const id = start(...args);
      ends.push(() => clearTimeout(id));
      return id;
    };
  Object.assign(window, { setTimeout: noted(setTimeout), setInterval: noted(setInterval) });

  backButton.subscribeWithPriority = (...args) => {
    const unsubscribe = subscribeWithPriority(...args);
    ends.push(unsubscribe);
    return unsubscribe;
  };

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
    Object.assign(backButton, { subscribeWithPriority });
  };
}

/** A toast or loader that was asked for as the app closed arrives after it, and would lie over the tests that follow. */
export function removeStrayOverlays(): void {
  for (const overlay of document.querySelectorAll('body > [id^="ion-overlay-"]')) overlay.remove();
}
