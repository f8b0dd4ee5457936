import { backButton, BackPriority } from '@platform/back-button';
import { firstValueFrom, fromEvent, merge } from 'rxjs';

type Overlay = HTMLElement & { backdropDismiss: boolean; dismiss(data?: unknown, role?: string): Promise<boolean> };

const CLOSABLE = ['Alert', 'Popover', 'Modal', 'ActionSheet'];
/** Selects the popups and loaders that are on the screen. */
export const SHOWN = ['alert', 'popover', 'modal', 'action-sheet', 'loading']
  .map((kind) => `ion-${kind}:not(.overlay-hidden)`)
  .join();
/** The class of a popup that has to do with the phone, and not with its user: nobody but her closes it, whoever she is by then. */
export const OF_PHONE = 'of-phone';
/** An answer may lead to the next question: that opens within this time. */
const CALM = 500;

/** What Ionic opens by itself, such as the list of a select, is closed by the back button like by a tap beside it. */
export function closeOverlaysOnBack(document: Document): void {
  for (const kind of CLOSABLE) {
    document.addEventListener(`ion${kind}WillPresent`, ({ target }) => answerFor(target as Overlay, kind));
  }
}

/**
 * Closes all that lies over the page, like a tap beside it. What the user has to answer stays, unless she is `gone` and it
 * has to do with her.
 */
export async function closeOverlays(document: Document, user?: 'gone'): Promise<void> {
  const overlays = document.querySelectorAll<Overlay>('ion-alert, ion-popover, ion-modal, ion-action-sheet');
  const closable = [...overlays].filter(
    ({ backdropDismiss, classList }) => backdropDismiss || (user === 'gone' && !classList.contains(OF_PHONE)),
  );
  await Promise.all(closable.map((overlay) => overlay.dismiss(undefined, 'backdrop')));
}

/** Resolves when nothing lies over the page any more. */
export async function overlaysAnswered(document: Document): Promise<void> {
  while (document.querySelector(SHOWN)) {
    await firstValueFrom(merge(...[...CLOSABLE, 'Loading'].map((kind) => fromEvent(document, `ion${kind}DidDismiss`))));
    await new Promise((resolve) => setTimeout(resolve, CALM));
  }
}

function answerFor(overlay: Overlay, kind: string): void {
  const stop = backButton.subscribeWithPriority(BackPriority.OVERLAY, () => {
    if (overlay.backdropDismiss) void overlay.dismiss(undefined, 'backdrop');
  });
  overlay.addEventListener(`ion${kind}WillDismiss`, stop, { once: true });
}

/**
 * Ionic hides the page from screen readers under an overlay, and shows it again when the last one begins to close. Of two
 * that close together, such as a list and a loader, neither is the last: the page would stay hidden for good.
 */
export function uncoverPageAfterOverlays(document: Document): void {
  const uncover = () => {
    if (document.querySelector(SHOWN)) return;
    document.querySelector('ion-router-outlet')?.removeAttribute('aria-hidden');
    document.body.classList.remove('backdrop-no-scroll');
  };
  for (const kind of [...CLOSABLE, 'Loading']) {
    // Not at once: the overlay that tells it is still in the page.
    document.addEventListener(`ion${kind}DidDismiss`, () => queueMicrotask(uncover));
  }
}
