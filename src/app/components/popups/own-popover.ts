import { DestroyRef, ElementRef, inject } from '@angular/core';
import { backButton } from '@platform/back-button';

/** Above the screens, whose handlers have 10. */
const BACK_PRIORITY = 11;

const CLOSING = ['ionPopoverWillDismiss', 'ionModalWillDismiss'];

/** The popover or modal that a component stands in. As the component's public member `overlay` it types the result. */
export interface OwnPopover<Result> {
  /** Closes this popover, whatever lies above or below it. */
  readonly dismiss: (result?: Result) => Promise<void>;
  /** Answers the next press of the back button, until the popover begins to close. */
  onBack(close: () => unknown): void;
}

/** Call it while the component is created. */
export function ownPopover<Result = never>(): OwnPopover<Result> {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const destroyRef = inject(DestroyRef);
  const overlay = () => host.closest<HTMLIonPopoverElement | HTMLIonModalElement>('ion-popover, ion-modal');
  const claims: (() => void)[] = [];
  return {
    async dismiss(result) {
      // Ionic begins to close a popover only when it has risen, and a press until then is meant for what lies below.
      if (overlay()) for (const stop of claims) stop();
      await overlay()?.dismiss(result);
    },
    onBack(close) {
      const stop = backButton.subscribeWithPriority(BACK_PRIORITY, () => {
        stop();
        close();
      });
      claims.push(stop);
      // Heard on the document: the component isn't in its popover yet.
      const onClosing = ({ target }: Event) => target === overlay() && stop();
      for (const type of CLOSING) document.addEventListener(type, onClosing);
      destroyRef.onDestroy(() => {
        stop();
        for (const type of CLOSING) document.removeEventListener(type, onClosing);
      });
    },
  };
}
