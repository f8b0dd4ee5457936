/*
 * Keeps the searches of one tab and reads them back as the text in the input changes. The tab is
 * settled once, when the service is created for a search page, and both writing and reading use
 * it. Failures on either side are logged and go no further, so a broken history does not stop a
 * search.
 */
import { inject, Injectable } from '@angular/core';
import type { SearchEntry } from '@sdk';
import { PageId } from '@src/app/constants';
import { SEARCH_HISTORY_SERVICE } from '@src/config/sdk-tokens';
import { SearchHistoryNamespaces } from '@src/config/search-history-namespaces';
import { NavigationService } from '@src/services/navigation.service';
import { catchError, type Observable, of, switchMap, timer } from 'rxjs';
import type { SearchNavState } from './nav-state';

/**
 * Milliseconds without typing before the history is read.
 */
const QUIET_TIME = 500;

/** What the user has searched before, from the same tab. */
@Injectable()
export class SearchHistory {
  private readonly history = inject(SEARCH_HISTORY_SERVICE);
  /**
   * A source other than the library, or none, counts as the course tab.
   */
  private readonly namespace =
    inject(NavigationService).state<SearchNavState>().source === PageId.LIBRARY
      ? SearchHistoryNamespaces.LIBRARY
      : SearchHistoryNamespaces.COURSE;

  addSearchHistoryEntry(query: string): void {
    // Spaces alone are not worth an entry.
    if (!query.trim()) return;
    this.history
      .addEntry({ query, namespace: this.namespace })
      .subscribe({ error: (error) => console.error('A search was not kept in the history', error) });
  }

  /** The newest entries; while the user types, a few that contain the text. */
  entriesFor(text$: Observable<string>): Observable<SearchEntry[]> {
    // New text drops the waiting timer and a read under way. Typing “m” and “a” within the quiet
    // time reads once, for “ma”; clearing the input reads ten entries at once.
    return text$.pipe(
      switchMap((like) => (like ? timer(QUIET_TIME).pipe(switchMap(() => this.read(5, like))) : this.read(10))),
    );
  }

  private read(limit: number, like?: string): Observable<SearchEntry[]> {
    // The error is caught on the single read. Caught further out, it would end the stream, and
    // later typing would get no entries.
    return this.history.getEntries({ like, limit, namespace: this.namespace }).pipe(
      catchError((error) => {
        console.error('The search history was not read', error);
        return of([]);
      }),
    );
  }
}
