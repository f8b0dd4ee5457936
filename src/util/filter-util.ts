import { SearchType, type StoredSearchRequest } from '@sdk';
import type { AppGlobalService } from '@src/services/app-global.service';

/** A stored search (JSON text) with the filters that the user has chosen on top of its own. */
export function updateFilterInSearchQuery(
  queryParams: string,
  appliedFilter: Record<string, string[]> | undefined,
  isFilterApplied: boolean,
): StoredSearchRequest {
  const search: StoredSearchRequest = JSON.parse(queryParams);
  const filters = { ...search.request.filters };
  for (const [name, values] of Object.entries(appliedFilter ?? {})) {
    // A stored search may hold a single value that is no list.
    if (values.length) filters[name] = unique([filters[name] ?? [], values].flat());
  }
  const searchType = isFilterApplied ? SearchType.FILTER : SearchType.SEARCH;
  return { ...search, request: { ...search.request, filters, searchType } };
}

/** A search's own values followed by the profile's, by their names when a category is given; nothing when there are none. */
export function applyProfileFilter(
  appGlobalService: Pick<AppGlobalService, 'getNameForCodeInFramework'>,
  profileFilter: string[],
  assembleFilter: string[] = [],
  categoryKey?: string,
): string[] | undefined {
  const names = categoryKey
    ? profileFilter.map((code) => appGlobalService.getNameForCodeInFramework(categoryKey, code) ?? code)
    : profileFilter;
  const values = unique([...assembleFilter, ...names].filter(Boolean));
  return values.length ? values : undefined;
}

const unique = <T>(values: T[]): T[] => [...new Set(values)];
