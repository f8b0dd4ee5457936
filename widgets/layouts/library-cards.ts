import { computed, Directive, input } from '@angular/core';
import { LibraryCardTypes } from '../enums';
import { defaultLibraryCardsGrid as sample } from '../samples';
import type { ListedContent, Maybe } from '../types';
import { firstOf } from './card-count';

/** What the stack and the grid share: a title above the first records of a list. */
@Directive()
export abstract class LibraryCards<T extends ListedContent> {
  readonly title = input<Maybe<string>>(sample.title);
  readonly contentList = input<Maybe<readonly T[]>>(sample.contentList as ListedContent[] as T[]);
  /** 0 shows them all. */
  readonly maxCardCount = input<Maybe<number>>(sample.maxCardCount);
  readonly viewMoreButtonText = input(sample.viewMoreButtonText);
  readonly isLoading = input<Maybe<boolean>>(false);

  protected readonly LibraryCardTypes = LibraryCardTypes;
  protected readonly shown = computed(() => firstOf(this.contentList(), this.maxCardCount()));
  protected readonly hasMore = computed(() => (this.contentList()?.length ?? 0) > this.shown().length);
}
