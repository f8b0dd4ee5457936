import type { ContentSearchCriteria } from '@sdk';

/** Both are handed over in memory: they belong to a search page that is open. */
export interface FiltersNavState {
  filterCriteria: ContentSearchCriteria;
  /** Gets the criteria after each tick. Ticks are kept also when the user leaves without applying them. */
  onChange(criteria: ContentSearchCriteria): void;
}
