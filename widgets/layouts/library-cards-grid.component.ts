import { ChangeDetectionStrategy, Component, computed, input, output, type TemplateRef } from '@angular/core';
import { CardHoverComponent } from '../cards/card-hover.component';
import { LibraryCardComponent } from '../cards/library-card.component';
import { LibraryCardGridTypes } from '../enums';
import type { CardClickEvent, HoverAction, HoverActionEvent, HoverContext, ListedContent, Maybe } from '../types';
import { range } from './card-count';
import { LibraryCards } from './library-cards';

const PLACEHOLDERS = 3;

/** The first contents of a list in as many columns as fit. */
@Component({
  selector: 'qv-library-cards-grid',
  imports: [CardHoverComponent, LibraryCardComponent],
  templateUrl: './library-cards-grid.component.html',
  styleUrl: './library-cards.scss',
  styles: `
    .body {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(280px, 100%), 1fr));
      gap: var(--base-block-space);
    }

    .qvbtn {
      flex: none;
      max-width: 50%;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LibraryCardsGridComponent<T extends ListedContent = ListedContent> extends LibraryCards<T> {
  readonly type = input<LibraryCardGridTypes>();
  /** The actions of every card whose content has none of its own. */
  readonly hoverData = input<readonly HoverAction[]>([]);
  /** Draws a card's actions in place of the library's buttons. */
  // eslint-disable-next-line @angular-eslint/no-input-rename -- the name that callers bind is no identifier
  readonly gridTemplate = input<TemplateRef<HoverContext>>(undefined, { alias: 'hover-template' });
  /** Carries the whole list. */
  readonly viewMoreClick = output<CardClickEvent<Maybe<readonly T[]>>>();
  readonly cardClick = output<CardClickEvent<T>>();
  readonly hoverActionClick = output<HoverActionEvent>();

  protected readonly hasHover = computed(() => this.type() === LibraryCardGridTypes.INFINITE_CARD_GRID_WITH_HOVER);
  protected readonly placeholders = computed(() => range(this.maxCardCount() || PLACEHOLDERS));

  /** For a caller's own hover template to report through the grid. */
  hoverActionClicked(event: HoverActionEvent) {
    this.hoverActionClick.emit(event);
  }

  protected onViewMoreClick(event: Event) {
    this.viewMoreClick.emit({ event, data: this.contentList() });
  }

  protected onCardClick(event: Event, data: T) {
    this.cardClick.emit({ event, data });
  }
}
