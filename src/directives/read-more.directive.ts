/*
 * Shows either the projected content or, for a text above the limit, a cut that a click toggles.
 * The inputs feed computed signals, and `toggleState` is the only state.
 */
import { ChangeDetectionStrategy, Component, computed, input, signal } from '@angular/core';

/** Shortens a text that is longer than `length` to its beginning, with a link that shows the rest. */
@Component({
  selector: '[readMore]',
  host: { '(click)': 'onClick()' },
  template: `
    @if (isLong()) {
      <span>{{ toggleState() ? text() + ' ' : lessText() + '...' }}</span>
      <button type="button" class="qv-btn-link">{{ label() }}</button>
    } @else {
      <ng-content />
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReadMoreDirective {
  readonly text = input<string | null>('', { alias: 'readMore' });
  readonly length = input(0);
  readonly showMoreText = input('');
  readonly showLessText = input('');

  readonly toggleState = signal(false);
  readonly lessText = computed(() => this.text()?.slice(0, this.length()));
  /**
   * A length of 0 turns shortening off, and a null text counts as empty. With length 5, "Hello"
   * stays whole while "Hello world" becomes "Hello...".
   */
  readonly isLong = computed(() => this.length() > 0 && (this.text()?.length ?? 0) > this.length());
  protected readonly label = computed(() =>
    this.toggleState() ? this.showLessText() || 'Show Less' : this.showMoreText() || 'Show More',
  );

  /**
   * The whole host listens, so a click on the text toggles as well.
   */
  protected onClick(): void {
    if (this.isLong()) this.toggleState.update((isOpen) => !isOpen);
  }
}
