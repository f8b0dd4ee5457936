import { DestroyRef, ElementRef, inject, type Signal, signal } from '@angular/core';
import { backButton, BackPriority } from '@platform/back-button';
import { SHOWN } from '@src/app/close-overlays';

const CLOSING = ['ionPopoverWillDismiss', 'ionModalWillDismiss'];

/** The second of a double tap: the popover that the first has closed is still there. */
function ignore(tap: Event): void {
  tap.preventDefault();
  tap.stopImmediatePropagation();
}

const levelOf = (overlay: Element) => Number(getComputedStyle(overlay).zIndex);

/** The popover or modal that a component stands in. As the component's public member `overlay` it types the result. */
export interface OwnPopover<Result> {
  /** True once it begins to close: what is still being looked up then must lead to nothing. */
  readonly isClosed: Signal<boolean>;
  /** Waits for the work, but no longer than the popover is open. */
  whileOpen<T>(work: Promise<T>): Promise<T | void>;
  /** Closes this popover, whatever lies above or below it. */
  readonly dismiss: (result?: Result) => Promise<void>;
  /** Whether another popup or a loader lies above it: the back button is theirs. */
  isCovered(): boolean;
  /** Answers the next press of the back button, until the popover begins to close. */
  onBack(answer: () => unknown): void;
}

/** Call it while the component is created. */
export function ownPopover<Result = never>(): OwnPopover<Result> {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const destroyRef = inject(DestroyRef);
  const overlay = () => host.closest<HTMLIonPopoverElement | HTMLIonModalElement>('ion-popover, ion-modal');
  const isClosed = signal(false);
  let tellClosed!: () => void;
  const closed = new Promise<void>((resolve) => (tellClosed = resolve));
  const claims: (() => void)[] = [];
  const close = () => {
    isClosed.set(true);
    host.addEventListener('click', ignore, { capture: true });
    tellClosed();
    for (const stop of claims) stop();
  };
  // Heard on the document: the component isn't in its popover yet.
  const onClosing = ({ target }: Event) => target === overlay() && close();
  for (const type of CLOSING) document.addEventListener(type, onClosing);
  destroyRef.onDestroy(() => {
    close();
    for (const type of CLOSING) document.removeEventListener(type, onClosing);
  });
  const isCovered = () => {
    const own = overlay();
    return !!own && [...document.querySelectorAll(SHOWN)].some((other) => levelOf(other) > levelOf(own));
  };
  return {
    isClosed: isClosed.asReadonly(),
    isCovered,
    whileOpen: (work) => Promise.race([work, closed]),
    async dismiss(result) {
      // Ionic begins to close a popover only when it has risen, and a press until then is meant for what lies below.
      if (overlay()) close();
      await overlay()?.dismiss(result);
    },
    onBack(answer) {
      const stop = backButton.subscribeWithPriority(BackPriority.POPUP, (next) => {
        if (isCovered()) return next();
        stop();
        answer();
      });
      claims.push(stop);
    },
  };
}
