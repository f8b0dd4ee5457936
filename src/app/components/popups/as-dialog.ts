import { afterNextRender, ElementRef, inject } from '@angular/core';

/** Tells screen readers that the popover around a component is a dialog, and its name. Call it while that is created. */
export function asDialog(heading: () => string): void {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  afterNextRender(() => {
    const popover = host.closest('ion-popover');
    popover?.setAttribute('role', 'dialog');
    if (heading()) popover?.setAttribute('aria-label', heading());
  });
}
