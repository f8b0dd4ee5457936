import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { LibraryCardComponent } from '../cards/library-card.component';
import { IconComponent } from '../shared/icon.component';
import type { CardClickEvent, ListedContent } from '../types';
import { CardGroupDirective, InGroupsPipe } from './card-groups';
import { LibraryCards } from './library-cards';

/** The first books of a list below each other, and a button that leads to the rest. */
@Component({
  selector: 'qv-library-cards-stack',
  imports: [CardGroupDirective, InGroupsPipe, IconComponent, LibraryCardComponent],
  templateUrl: './library-cards-stack.component.html',
  styleUrls: ['./library-cards.scss', './library-cards-stack.component.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LibraryCardsStackComponent<T extends ListedContent = ListedContent> extends LibraryCards<T> {
  /** Dims the cards of what is not on the device. */
  readonly isOffline = input(false);
  readonly viewMoreClick = output<Event>();
  readonly cardClick = output<{ data: T; index: number }>();

  protected showAllList(event: Event) {
    this.viewMoreClick.emit(event);
  }

  protected emitCardClick({ data }: CardClickEvent<T>, index: number) {
    this.cardClick.emit({ data, index });
  }
}
