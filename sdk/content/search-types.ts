import type { ContentData } from './records';
import type { SearchType, SortOrder } from './values';

export interface ContentSortCriteria {
  sortAttribute: string;
  sortOrder: SortOrder;
}

export interface FilterValue {
  name: string;
  /** How many hits have this value; facet values only. */
  count?: number;
  /** Whether the value is part of the request. */
  apply?: boolean;
  /** These two come with some facet values: their place in a list, and the text to show instead of the name. */
  index?: number;
  translations?: string;
}

/** Values of one metadata field. */
export interface ContentSearchFilter {
  name: string;
  values: FilterValue[];
}

export interface ContentSearchCriteria {
  /** "search" reads the lists of values below, "filter" the three lists of filters at the end. */
  searchType: SearchType;
  query?: string;
  /** Default 0. */
  offset?: number;
  /** Default 100. */
  limit?: number;
  mode?: string;
  /** Fields that a hit must have. */
  exists?: string[];
  /** Fields whose values are to be counted. */
  facets?: string[];
  sortCriteria?: ContentSortCriteria[];
  /** Fields to return. */
  fields?: string[];
  contentStatusArray?: string[];
  contentTypes?: string[];
  keywords?: string[];
  zorvCodes?: string[];
  createdBy?: string[];
  grade?: string[];
  medium?: string[];
  board?: string[];
  language?: string[];
  topic?: string[];
  purpose?: string[];
  channel?: string[];
  mimeType?: string[];
  subject?: string[];
  /** Language of the answer. */
  languageCode?: string;
  /** Not sent. */
  audience?: string[];
  /** Not sent; tells the cached textbook pages apart. */
  framework?: string;
  facetFilters?: ContentSearchFilter[];
  impliedFilters?: ContentSearchFilter[];
  impliedFiltersMap?: Record<string, unknown>[];
}

/** What the search service is sent. */
export interface SearchRequest {
  query?: string;
  offset?: number;
  limit?: number;
  mode?: string;
  exists?: string[];
  facets?: string[];
  sort_by?: Record<string, string>;
  filters?: Record<string, unknown>;
  fields?: string[];
}

/** A search kept by the server, as the sections of assembled pages carry it. */
export interface StoredSearchRequest {
  request: SearchRequest & { searchType?: string };
}

export interface ContentSearchResult {
  id: string;
  responseMessageId: string;
  /** Asks the same again, with the hits counted by their facets: to be refined. */
  filterCriteria: ContentSearchCriteria;
  request: SearchRequest;
  contentDataList: ContentData[];
  collectionDataList: ContentData[];
}

/** Textbooks by their subjects. */
export interface ContentsGroupedByPageSection {
  name: string;
  /** The server's textbooks could not be read: only those on the device are listed. */
  isIncomplete?: true;
  sections: {
    contents: ContentData[];
    /** The subject with a capital first letter. */
    name: string;
    display: { name: { en: string } };
  }[];
}
