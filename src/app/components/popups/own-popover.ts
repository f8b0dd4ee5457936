import { DestroyRef, ElementRef, inject } from '@angular/core';
import { backButton } from '@platform/back-button';

/** Above the screens, whose handlers have 10. */
const BACK_PRIORITY = 11;

/** The popover that a component stands in. Call it while the component is created. */
export function ownPopover() {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const destroyRef = inject(DestroyRef);
  return {
    /** Closes this popover, whatever lies above or below it. */
    dismiss: async (data?: unknown): Promise<void> => {
      await host.closest('ion-popover')?.dismiss(data);
    },
    /** Answers the next press of the back button, for as long as the popover lives. */
    onBack(close: () => void): void {
      const stop = backButton.subscribeWithPriority(BACK_PRIORITY, () => {
        stop();
        close();
      });
      destroyRef.onDestroy(stop);
    },
  };
}
