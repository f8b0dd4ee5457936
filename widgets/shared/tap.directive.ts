import { Directive, ElementRef, inject, input, output } from '@angular/core';

/** Makes a block a button. Enter and Space become real clicks, so they also reach whoever listens further up. */
@Directive({
  selector: '[qvTap]',
  host: {
    '[attr.role]': 'isButton() ? "button" : null',
    '[attr.tabindex]': 'isButton() ? 0 : null',
    '(click)': 'qvTap.emit($event)',
    '(keydown)': 'onKey($event)',
  },
})
export class TapDirective {
  /** Off for a block that holds buttons of its own: it then only reports taps. */
  readonly isButton = input(true);
  readonly qvTap = output<Event>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected onKey(event: KeyboardEvent) {
    if (event.target !== this.element || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    if (!event.repeat) this.element.click();
  }
}
