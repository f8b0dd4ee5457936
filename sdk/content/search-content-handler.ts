/*
 * Converts both ways between search criteria and what the search service is sent and answers,
 * without sending anything itself. A stored request becomes criteria, and criteria become a
 * request whose filters depend on `searchType`. The reply, together with the request that led to
 * it, becomes a result with new criteria of type FILTER, so a refined search goes through
 * `getSearchContentRequest` again. The handler keeps no state between these calls; it reads only
 * the highest compatibility level from the app's configuration.
 */
import type { Answer } from '../api/ask-platform';
import type { SdkConfig } from '../config';
import { ArrayUtil } from '../util/array-util';
import { readFacets, readRecords } from './read-record';
import type {
  ContentSearchCriteria,
  ContentSearchFilter,
  ContentSearchResult,
  ContentSortCriteria,
  SearchRequest,
  StoredSearchRequest,
} from './search-types';
import { SearchType, SortOrder } from './values';

const DEFAULT_LIMIT = 100;
const SOFT_MODE = 'soft';
/** What a download needs to know of a content. */
const DOWNLOAD_FIELDS = ['downloadUrl', 'variants', 'mimeType', 'contentType', 'pkgVersion'];

type Filters = Record<string, unknown>;

/** The search service's reply. Its lists are read before they are used. */
export type SearchResponse = Answer<{ content?: unknown; collections?: unknown; facets?: unknown }>;

/** Translates between what callers search for and what the search service speaks. */
export class SearchContentHandler {
  constructor(private readonly appConfig: SdkConfig['appConfig']) {}

  getSearchCriteria({ request }: StoredSearchRequest): ContentSearchCriteria {
    // The order of the keys in `sort_by` becomes the order of the criteria. Whatever isn't exactly
    // "asc" sorts descending.
    const sortCriteria = Object.entries(request.sort_by ?? {}).map(([sortAttribute, order]): ContentSortCriteria => ({
      sortAttribute,
      sortOrder: order === SortOrder.ASC ? SortOrder.ASC : SortOrder.DESC,
    }));
    // A stored limit of 0 becomes 100, just as a missing one does. `contentTypes` is set beside
    // the implied filter of the same name because a search of type SEARCH doesn't read implied
    // filters.
    return {
      searchType: request.searchType === SearchType.FILTER ? SearchType.FILTER : SearchType.SEARCH,
      query: request.query,
      mode: request.mode === SOFT_MODE ? SOFT_MODE : undefined,
      exists: request.exists,
      offset: request.offset || 0,
      limit: request.limit || DEFAULT_LIMIT,
      sortCriteria,
      facets: request.facets,
      ...(request.filters && {
        contentTypes: request.filters['contentType'] as string[] | undefined,
        ...mapFilterValues(request.filters),
      }),
    };
  }

  /**
   * Offset and limit pass through without defaults. Of two sort criteria for one attribute, the
   * order of the later one wins, as `sort_by` has one key for each attribute.
   */
  getSearchContentRequest(criteria: ContentSearchCriteria): SearchRequest {
    return {
      query: criteria.query,
      offset: criteria.offset,
      limit: criteria.limit,
      mode: criteria.mode,
      exists: criteria.exists ?? [],
      facets: criteria.facets ?? [],
      sort_by: Object.fromEntries(
        (criteria.sortCriteria ?? []).map(({ sortAttribute, sortOrder }) => [sortAttribute, sortOrder]),
      ),
      filters: this.getFilters(criteria),
      fields: criteria.fields,
    };
  }

  /** Asks for contents by their ids. */
  getContentSearchFilter(identifiers: string[], statuses: string[], fields: string[] = []): SearchRequest {
    // The download fields are added even when the caller names no fields, so that the answer can
    // serve for a download.
    return {
      filters: {
        compatibilityLevel: this.playableLevels,
        identifier: ArrayUtil.deDupe(identifiers),
        status: statuses,
        objectType: ['Content'],
      },
      fields: [...fields, ...DOWNLOAD_FIELDS],
    };
  }

  mapSearchResponse(
    criteria: ContentSearchCriteria,
    { id, params, result }: SearchResponse,
    request: SearchRequest,
  ): ContentSearchResult {
    // The filters come from the request and not from the criteria, as only the request has them in
    // the form that was sent. Those that turn into facet filters are missing from the request in
    // the result.
    const { filterCriteria, remaining } = createFilterCriteria(criteria, result.facets, request.filters ?? {});
    return {
      id: id ?? '',
      responseMessageId: params?.resmsgid ?? '',
      filterCriteria,
      request: { ...request, filters: remaining },
      contentDataList: readRecords(result.content),
      collectionDataList: readRecords(result.collections),
    };
  }

  private get playableLevels() {
    return { min: 1, max: this.appConfig.maxCompatibilityLevel };
  }

  private getFilters(criteria: ContentSearchCriteria): Filters {
    // Both members of `SearchType` return, which is why TypeScript accepts the missing default. A
    // third member needs a case of its own here.
    switch (criteria.searchType) {
      case SearchType.SEARCH:
        return this.getSearchRequest(criteria);
      case SearchType.FILTER:
        return this.getFilterRequest(criteria);
    }
  }

  private getSearchRequest(criteria: ContentSearchCriteria): Filters {
    const { keywords, zorvCodes, createdBy, grade } = criteria;
    // Keywords, codes, creator and grade are left out when empty, while the other lists are sent
    // as []. Note the changed names: `grade` is sent as `gradeLevel`.
    return {
      compatibilityLevel: this.playableLevels,
      status: criteria.contentStatusArray,
      objectType: ['Content'],
      contentType: criteria.contentTypes ?? [],
      ...withoutEmpty({ keywords, zorvcodes: zorvCodes, createdBy, gradeLevel: grade }),
      medium: criteria.medium ?? [],
      board: criteria.board ?? [],
      language: criteria.language ?? [],
      topic: criteria.topic ?? [],
      purpose: criteria.purpose ?? [],
      channel: criteria.channel ?? [],
      mimeType: criteria.mimeType ?? [],
      subject: criteria.subject ?? [],
    };
  }

  private getFilterRequest(criteria: ContentSearchCriteria): Filters {
    const { contentTypes, facetFilters = [], impliedFilters = [], impliedFiltersMap = [] } = criteria;
    // Only values with `apply` count: medium with hindi applied and english not gives medium:
    // ['hindi']. A filter with nothing applied is dropped, so it can't replace an entry with an
    // empty list. If both lists name the same field, the implied filter wins.
    const chosen = [...facetFilters, ...impliedFilters]
      .map(({ name, values }) => [name, values.filter(({ apply }) => apply).map((value) => value.name)] as const)
      .filter(([, names]) => names.length);
    // Later entries replace earlier ones: a chosen contentType beats `contentTypes`, and the
    // implied maps beat everything. Status and object type have no default here; in a refined
    // search they come back as implied filters.
    return {
      compatibilityLevel: this.playableLevels,
      contentType: contentTypes ?? [],
      ...Object.fromEntries(chosen),
      ...Object.assign({}, ...impliedFiltersMap),
    };
  }
}

const withoutEmpty = (lists: Record<string, string[] | undefined>) =>
  Object.fromEntries(Object.entries(lists).filter(([, list]) => list?.length));

/** Lists become filters whose values all apply; any other value is kept as it is. */
function mapFilterValues(filters: Filters): Pick<ContentSearchCriteria, 'impliedFilters' | 'impliedFiltersMap'> {
  const impliedFilters: ContentSearchFilter[] = [];
  const impliedFiltersMap: Filters[] = [];
  for (const [name, value] of Object.entries(filters)) {
    // For example, { board: ['CBSE'] } becomes the filter board with the one value CBSE, applied.
    if (Array.isArray(value) && value.length) {
      impliedFilters.push({ name, values: value.map((each) => ({ name: each, apply: true })) });
    } else if (value) {
      // An empty list lands here too, since [] is truthy, and is sent again as it was. Null,
      // undefined, 0, false and empty texts are dropped.
      impliedFiltersMap.push({ [name]: value });
    }
  }
  return { impliedFilters, impliedFiltersMap };
}

/** What asks the same again. Filters that the reply counts as facets are offered as those; the remaining ones are implied. */
export function createFilterCriteria(
  criteria: ContentSearchCriteria,
  facets: SearchResponse['result']['facets'],
  filters: Filters = {},
): { filterCriteria: ContentSearchCriteria; remaining: Filters } {
  const filterCriteria: ContentSearchCriteria = {
    searchType: SearchType.FILTER,
    languageCode: criteria.languageCode,
    query: criteria.query,
    limit: criteria.limit,
    offset: criteria.offset,
    facets: criteria.facets,
    contentTypes: criteria.contentTypes,
    sortCriteria: criteria.sortCriteria ?? [],
    mode: criteria.mode === SOFT_MODE ? SOFT_MODE : 'hard',
  };
  if (!facets) return { filterCriteria, remaining: filters };

  // A copy, because the loop deletes from it and the caller's request must keep its filters.
  const remaining = { ...filters };
  filterCriteria.facetFilters = [];
  for (const { name, values } of readFacets<{ name: string; count: number | string }>(facets)) {
    // A filter may hold one value or a list: 'Hindi' and ['Hindi'] both give ['hindi'], and a
    // missing filter gives [].
    const chosen = [remaining[name] ?? []].flat().map((value) => String(value).toLowerCase());
    // Left in place, the filter would become an implied one as well, and `getFilterRequest` would
    // let that override what the user changes in the facet.
    delete remaining[name];
    // The count may arrive as text: "12" becomes 12.
    filterCriteria.facetFilters.push({
      name,
      values: values.map((value) => ({
        ...value,
        count: Number(value.count),
        apply: chosen.includes(value.name),
      })),
    });
  }
  return { filterCriteria: { ...filterCriteria, ...mapFilterValues(remaining) }, remaining };
}
