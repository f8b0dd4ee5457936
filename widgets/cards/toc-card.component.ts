import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';
import { ORVANTA_CONSTANTS } from '../constants';
import type { Maybe, TocCardClickEvent, TocNode } from '../types';

/** One content of a table of contents. It reports when its content is to be opened. */
@Component({
  selector: 'qv-toc-card',
  template: `
    <button type="button" [attr.aria-current]="isActive() || null" (click)="onTocCardClick($event)">
      <img loading="lazy" alt="" [src]="picture()" (error)="picture.set(fallbackImg)" />
      <span class="qv__ellipsis qv__ellipsis--two">{{ content()?.name || content()?.identifier }}</span>
    </button>
  `,
  styleUrl: './toc-card.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TocCardComponent {
  readonly content = input<Maybe<TocNode>>();
  /** The caller binds it anew after a report. Without one, taps report nothing. */
  readonly activeContent = input<Maybe<TocNode>>();
  /** Carries a copy of the content: once at the start if it is the active one, and at every tap while it is not. */
  readonly tocCardClick = output<TocCardClickEvent>();

  protected readonly fallbackImg = ORVANTA_CONSTANTS.TOC_CARD_FALLBACK_IMG;
  protected readonly picture = linkedSignal(() => this.content()?.appIcon || this.fallbackImg);
  protected readonly isActive = computed(() => {
    const [content, active] = [this.content(), this.activeContent()];
    return !!content && !!active && content.qvUniqueIdentifier === active.qvUniqueIdentifier;
  });

  constructor() {
    // The caller will change its state, which must wait until this drawing is over.
    const announcing = setTimeout(() => this.isActive() && this.report({}));
    inject(DestroyRef).onDestroy(() => clearTimeout(announcing));
  }

  protected onTocCardClick(event: Event) {
    if (this.activeContent() && !this.isActive()) this.report(event);
  }

  private report(event: TocCardClickEvent['event']) {
    const content = this.content();
    if (content) this.tocCardClick.emit({ event, data: { ...content } });
  }
}
