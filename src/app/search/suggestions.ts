import { inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { catchError, EMPTY, filter, type Observable, of, Subject, switchMap, tap, timer } from 'rxjs';
import { isSearchable, Searches } from './searches';

const QUIET_TIME = 400;

/** What the user may be about to type. A newer text drops the request for an older one. */
@Injectable()
export class Suggestions {
  private readonly searches = inject(Searches);
  private readonly searchFieldUpdate = new Subject<{ text: string; wait: number }>();
  private readonly options = signal<readonly string[]>([]);
  /** The text that the options are for. */
  private answered = '';

  readonly autoCompleteOptions = this.options.asReadonly();

  constructor() {
    this.searchFieldUpdate
      .pipe(
        switchMap(({ text, wait }) => (text ? this.ask(text, wait) : EMPTY)),
        takeUntilDestroyed(),
      )
      .subscribe((options) => this.options.set(options.filter(isSearchable)));
  }

  /** Asks when the text has rested for `wait` milliseconds. */
  follow(text: string, wait = QUIET_TIME): void {
    this.searchFieldUpdate.next({ text, wait });
    if (text) return;
    this.answered = '';
    this.options.set([]);
  }

  clear(): void {
    this.follow('');
  }

  private ask(text: string, wait: number): Observable<readonly string[]> {
    return timer(wait).pipe(
      filter(() => text !== this.answered),
      // Nobody has asked for them, so nobody is told when they fail.
      switchMap(() => this.searches.getAutoComplete(text).pipe(catchError(() => of([])))),
      tap(() => (this.answered = text)),
    );
  }
}
