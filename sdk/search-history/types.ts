import type { Observable } from 'rxjs';

export interface SearchEntry {
  uid: string;
  query: string;
  /** Milliseconds. */
  timestamp: number;
}
export interface AddSearchHistoryEntryRequest {
  query: string;
  /** Place of the search, such as "LIBRARY". */
  namespace: string;
}
export interface GetSearchHistoryEntriesRequest {
  /** Text that the queries must contain. */
  like?: string;
  limit: number;
  namespace: string;
}

/** The latest ten searches of each user in each place. Fails with `NoActiveSessionError`. */
export interface SearchHistoryService {
  addEntry(request: AddSearchHistoryEntryRequest): Observable<undefined>;
  /** Newest first. */
  getEntries(request: GetSearchHistoryEntriesRequest): Observable<SearchEntry[]>;
}
