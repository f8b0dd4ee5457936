import { backButton } from '@platform/back-button';

type Overlay = HTMLElement & { backdropDismiss: boolean; dismiss(data?: unknown, role?: string): Promise<boolean> };

/** Above the screens (10) and below the popovers that answer for themselves (11). */
const PRIORITY = 10.5;

/** What Ionic opens by itself, such as the list of a select, is closed by the back button like by a tap beside it. */
export function closeOverlaysOnBack(document: Document): void {
  for (const kind of ['Alert', 'Popover', 'Modal', 'ActionSheet']) {
    document.addEventListener(`ion${kind}WillPresent`, ({ target }) => answerFor(target as Overlay, kind));
  }
}

function answerFor(overlay: Overlay, kind: string): void {
  const stop = backButton.subscribeWithPriority(PRIORITY, () => {
    if (overlay.backdropDismiss) void overlay.dismiss(undefined, 'backdrop');
  });
  overlay.addEventListener(`ion${kind}WillDismiss`, stop, { once: true });
}
