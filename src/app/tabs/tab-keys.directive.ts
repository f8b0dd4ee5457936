import { DestroyRef, Directive, effect, ElementRef, inject, input } from '@angular/core';
import { nextPaint } from '@src/util/next-paint';

/** Ionic opens a tab by Enter and Space, but lets no key reach it. Tab leads to the selected one, the arrows from there to the others. */
@Directive({ selector: 'ion-tab-button', host: { '(keydown)': 'move($event)' } })
export class TabKeysDirective {
  private readonly button = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly lifetime = inject(DestroyRef);

  readonly selected = input(false);

  constructor() {
    effect(() => void this.reach(this.selected() ? 0 : -1));
  }

  protected move(event: KeyboardEvent): void {
    const tabs = [...this.button.parentElement!.children];
    const onwards = this.button.matches(':dir(rtl)') ? -1 : 1;
    const at = tabs.indexOf(this.button);
    const target = {
      ArrowRight: tabs.at((at + onwards) % tabs.length),
      ArrowLeft: tabs.at((at - onwards) % tabs.length),
      Home: tabs[0],
      End: tabs.at(-1),
    }[event.key];
    if (!target || event.altKey || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    linkIn(target)?.focus();
  }

  private async reach(tabIndex: number): Promise<void> {
    // Ionic draws the button a moment after it has been made.
    while (!linkIn(this.button) && !this.lifetime.destroyed) await nextPaint();
    linkIn(this.button)?.setAttribute('tabindex', `${tabIndex}`);
  }
}

const linkIn = (button: Element) => button.shadowRoot?.querySelector('a');
