import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input, output, type TemplateRef } from '@angular/core';
import { LibraryCardTypes } from '../enums';
import { staticContent } from '../samples';
import { TapDirective } from '../shared/tap.directive';
import type { CardClickEvent, HoverContext, LibraryContent, Maybe } from '../types';
import { CardSkeletonComponent } from './card-skeleton.component';

/** One content or textbook. A tap is reported, and travels on to the card's element. */
@Component({
  selector: 'qv-library-card',
  imports: [CardSkeletonComponent, NgTemplateOutlet, TapDirective],
  templateUrl: './library-card.component.html',
  styleUrls: ['./card.scss', './library-card.component.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LibraryCardComponent<T extends Maybe<LibraryContent> = LibraryContent> {
  readonly content = input(staticContent as LibraryContent as T);
  readonly isMobile = input(false);
  readonly isOffline = input(false);
  /** The card never takes a picture from its content. */
  readonly cardImg = input<Maybe<string>>('');
  readonly type = input<LibraryCardTypes>(LibraryCardTypes.DESKTOP_TEXTBOOK);
  /** Stands before the medium, or before the section of a scan's result. */
  readonly moreInfoLabel = input('Medium');
  readonly section = input<Maybe<string>>('');
  readonly isLoading = input<Maybe<boolean>>(false);
  /** Drawn last inside the card. */
  // eslint-disable-next-line @angular-eslint/no-input-rename -- the name that callers bind is no identifier
  readonly gridTemplate = input<TemplateRef<HoverContext>>(undefined, { alias: 'hover-template' });
  /** Stands in for a content without hover data of its own. */
  readonly hoverData = input<unknown>();
  readonly cardClick = output<CardClickEvent<T>>();

  protected readonly LibraryCardTypes = LibraryCardTypes;
  protected readonly record = computed<LibraryContent>(() => this.content() ?? {});
  protected readonly subject = computed(() => String(this.record().subject ?? ''));
  protected readonly grade = computed(() => String(this.record().gradeLevel ?? ''));
  protected readonly hoverContext = computed<HoverContext>(() => {
    const hoverData = this.record().hoverData ?? this.hoverData();
    return { $implicit: hoverData, hoverData, content: this.content() };
  });

  protected onClick(event: Event) {
    this.cardClick.emit({ event, data: this.content() });
  }
}
