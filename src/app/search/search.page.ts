/*
 * Takes the typed text through history, suggestions and search to an opened result. Each search
 * replaces the one that runs and, once answered, fills the results, the filter criteria and the
 * filter icon; `shows` picks the panel from them. The filters page gets the criteria object itself
 * and sends it back over a topic to be searched again. A correlation list travels along: a keyword
 * search restarts it, filters and taps extend it, and leaving reports it. The services under
 * `providers` belong to one page, so stacked search pages do not share them.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  type ElementRef,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { hideKeyboard } from '@platform/keyboard';
import type { ContentData, ContentSearchCriteria, CorrelationData, SearchEntry } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { TextBookCardComponent } from '@src/app/components/text-book-card/text-book-card.component';
import { CorReleationDataType, RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { LandingService } from '@src/services/landing.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { appNameSignal } from '@src/util/app-name-signal';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { whileShown } from '@src/util/while-shown';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { addIcons } from 'ionicons';
import { arrowBack } from 'ionicons/icons';
import { filter, finalize, type Observable, type Subscription, take, timer } from 'rxjs';
import { CodeResultsComponent } from './code/code-results.component';
import { facetsToShow, isAnyApplied } from './filters/facets';
import type { SearchNavState } from './nav-state';
import { type ResultList, ResultOpener } from './result-opener';
import { ResultPlaceholdersComponent } from './result-placeholders.component';
import { SearchHistory } from './search-history';
import { SearchTelemetry } from './search-telemetry';
import { SearchVisit } from './search-visit';
import { type Found, isSearchable, Searches } from './searches';
import { Suggestions } from './suggestions';

// Ionicons finds an icon by its name only after it was registered.
addIcons({ arrowBack });

/**
 * Milliseconds between the page being shown and the first focus.
 */
const FOCUS_DELAY = 100;
const FOUND_BY_FILTER: CorrelationData = { id: 'filter', type: CorReleationDataType.DISCOVERY_TYPE };

/** Finds contents by a few words, or shows what a printed code leads to. */
@Component({
  selector: 'app-search',
  imports: [
    CardGroupDirective,
    CodeResultsComponent,
    InGroupsPipe,
    IonContent,
    IonIcon,
    ResultPlaceholdersComponent,
    TextBookCardComponent,
    TranslatePipe,
  ],
  providers: [Searches, SearchHistory, SearchTelemetry, SearchVisit, Suggestions],
  templateUrl: './search.page.html',
  styleUrl: './search.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SearchPage {
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly history = inject(SearchHistory);
  private readonly landing = inject(LandingService);
  private readonly navigation = inject(NavigationService);
  private readonly opener = inject(ResultOpener);
  private readonly searches = inject(Searches);
  private readonly suggestions = inject(Suggestions);
  private readonly telemetry = inject(SearchTelemetry);
  private readonly isShown = inject(SearchVisit).isShown;
  /**
   * Repeats the latest value to a new subscriber: one who comes while the page is in front is
   * answered at once, others when it is shown again. It is a field because `toObservable` needs
   * the injection context.
   */
  private readonly shown$ = toObservable(this.isShown).pipe(filter(Boolean));

  /**
   * May be absent, as a page opened with a code offers no search.
   */
  private readonly searchBar = viewChild<ElementRef<HTMLInputElement>>('searchInput');
  private readonly contentView = viewChild.required(IonContent);
  /**
   * Present just while the results of a code are on the page; `goBack` uses it to tell the two
   * uses apart.
   */
  private readonly codeResults = viewChild<CodeResultsComponent>('codeResults');

  protected readonly state = this.navigation.state<SearchNavState>();
  protected readonly appName = appNameSignal();
  protected readonly searchKeywords = signal('');
  protected readonly canSearch = computed(() => isSearchable(this.searchKeywords()));
  protected readonly autoCompleteOptions = this.suggestions.autoCompleteOptions;
  /** Absent until it was read. */
  protected readonly searchHistory = toSignal(this.history.entriesFor(toObservable(this.searchKeywords)));
  /** Absent until the text in the input has been answered. */
  protected readonly searchContentResult = signal<readonly ContentData[] | undefined>(undefined);
  /** What was searched in place of the typed text. */
  protected readonly didYouMean = signal('');
  protected readonly showLoader = signal(false);
  /** Whether the results can be filtered, and are. */
  protected readonly filterIcon = signal<'plain' | 'applied' | undefined>(undefined);

  /** What stands below the bar. Results stay while they are searched again: that search may fail. */
  protected readonly shows = computed(() => {
    // Undefined and empty differ here: undefined gives the start panel, `[]` gives “nothing
    // found”. The loader matters only without results, so searching again after an empty answer
    // shows the placeholders.
    const results = this.searchContentResult();
    if (results?.length) return 'results';
    if (this.showLoader()) return 'placeholders only';
    return results ? 'nothing found' : 'start panel';
  });

  /**
   * Comes with an answer and is replaced when a filter is ticked. The topic compares it by
   * identity, so a copy would no longer be recognised.
   */
  private filterCriteria?: ContentSearchCriteria;
  /**
   * Starts with what the opening page handed over and is replaced, not changed in place.
   */
  private corRelationList = this.state.corRelation ?? [];
  /**
   * The current search or, after a failure, the wait to show its message. Cancelling it therefore
   * also drops a message that is out of date.
   */
  private running?: Subscription;
  private isFirstLaunch = true;

  constructor() {
    this.telemetry.opened(this.corRelationList);
    whileShown((visit) => {
      this.header.hideHeader();
      // The timer is tied to this visit, and later visits set none: coming back from a result does
      // not pull the focus into the input again.
      if (this.isFirstLaunch) visit.add(timer(FOCUS_DELAY).subscribe(() => this.focus()));
      this.isFirstLaunch = false;
    });
    onBack((isNavBack) => this.goBack(isNavBack));
    // Another search page may lie below this one: each knows its own criteria.
    onTopic('search.applyFilter', (criteria) => criteria === this.filterCriteria && this.applyFilter(criteria));
    // Ends a request or a waiting message when the page is destroyed.
    inject(DestroyRef).onDestroy(() => this.running?.unsubscribe());
  }

  /**
   * Runs for each change of the text. Old results would no longer fit it, so the page returns to
   * the start panel and a search under way is given up.
   */
  protected onEdit(text: string): void {
    this.running?.unsubscribe();
    this.searchKeywords.set(text);
    this.searchContentResult.set(undefined);
    this.filterIcon.set(undefined);
    this.suggestions.follow(text);
  }

  protected handleCancel(): void {
    this.onEdit('');
    this.focus();
  }

  /**
   * Puts a suggestion into the input to be refined, and asks for suggestions that follow from it.
   * No search starts.
   */
  protected appendToQuery(option: string): void {
    this.searchKeywords.set(option);
    this.suggestions.follow(option, 0);
    this.focus();
  }

  protected onSuggestionTap(option: string): void {
    this.searchKeywords.set(option);
    // A suggestion is searched as it stands, with no correction.
    this.searchHandler(1);
  }

  protected onSearchHistoryTap({ query }: SearchEntry): void {
    this.searchKeywords.set(query);
    // Correction stays on, so a misspelt entry finds what it found the first time.
    this.searchHandler();
    this.telemetry.historyTapped(query);
  }

  /**
   * Searches the text that is in `searchKeywords`, so callers set it first. Passing 1 turns the
   * correction off.
   */
  protected searchHandler(skipAutocorrect: 0 | 1 = 0): void {
    // Comes before the check below: Enter on a text that is too short still clears the
    // suggestions.
    this.suggestions.clear();
    void this.contentView().scrollToTop();
    const query = this.searchKeywords();
    if (!isSearchable(query)) return;
    this.history.addSearchHistoryEntry(query);
    hideKeyboard();
    // Emptied before the answer, so that leaving during the search or after its failure does not
    // report the message id of an earlier one.
    this.corRelationList = [];
    this.run(this.searches.byKeywords(query, skipAutocorrect), (found) => {
      this.corRelationList = [{ id: found.messageId, type: 'API' }];
      this.didYouMean.set(found.didYouMean ?? '');
      this.telemetry.searched(found);
    });
  }

  protected readonly showFilter = oneAtATime(async () => {
    this.telemetry.filterTapped();
    // There is nothing to filter until an answer has brought criteria.
    if (!this.filterCriteria) return;
    // An answer that came now would replace the criteria that are being edited.
    this.running?.unsubscribe();
    // Both stay in memory because a function cannot be serialised and the criteria must remain the
    // same object. Each tick stores the new object here, so the one that the topic brings later
    // matches.
    await this.navigation.open(
      RouterLinks.FILTERS,
      { filterCriteria: this.filterCriteria, onChange: (criteria) => (this.filterCriteria = criteria) },
      { inMemory: ['filterCriteria', 'onChange'] },
    );
  });

  protected readonly openContent = oneAtATime(async (content: ContentData, index: number) => {
    // Stored before the second call, so that the list built there already holds the tap. `[API]`
    // becomes `[API, SearchResult]`, and going back to tap again adds another entry.
    this.corRelationList = this.opener.generateInteractEvent(content, index, this.resultList());
    await this.opener.checkRetiredOpenBatch(content, this.resultList());
  });

  protected readonly goBack = oneAtATime(async (isNavBack: boolean) => {
    const codeResults = this.codeResults();
    // The results of a code keep correlation data of their own, which take precedence over the
    // page's.
    this.telemetry.back(isNavBack, codeResults?.corRelationList() ?? this.corRelationList);
    if (codeResults) codeResults.endScan();
    // The user may leave before the code of the list has come.
    else this.telemetry.scanEnded(this.corRelationList);
    // Last, so that the events are recorded before the page is left.
    await this.landing.leave({ source: this.state.source });
  });

  /**
   * Keeps the correlation data and the corrected text of the keyword search that it refines.
   */
  private applyFilter(criteria: ContentSearchCriteria): void {
    this.run(this.searches.byFilter(criteria), (found) => this.telemetry.counted(found));
  }

  /** One search at a time, whatever its kind: a new one cancels the one before. */
  private run(request: Observable<Found>, onFound: (found: Found) => void): void {
    // Must come before the loader is set: cancelling runs the `finalize` of the old search, which
    // switches the loader off.
    this.running?.unsubscribe();
    this.showLoader.set(true);
    // `finalize` covers an answer, a failure and a cancelled search alike.
    this.running = request.pipe(finalize(() => this.showLoader.set(false))).subscribe({
      next: (found) => {
        // Goes first because a keyword search sets the correlation list here, and `show` may then
        // add to it.
        onFound(found);
        this.show(found);
      },
      // The results, the criteria and the icon are left untouched, so the user can go on with what
      // was there.
      error: (error) => {
        logFailure('The search failed', error);
        // The user may still be on the way back from the filters, or have opened a result.
        this.running = this.shown$.pipe(take(1)).subscribe(() => {
          // Read when the message appears, so it fits the connection at that moment and not at the
          // failure.
          const { isNetworkAvailable } = this.network.networkInfo();
          this.toasts.showToast(isNetworkAvailable ? 'SOMETHING_WENT_WRONG' : 'ERROR_OFFLINE_MODE');
        });
      },
    });
  }

  private show({ contents, filterCriteria }: Found): void {
    this.searchContentResult.set(contents);
    this.filterCriteria = filterCriteria;
    if (isAnyApplied(filterCriteria)) {
      // Also when nothing was found: the filter has to be loosened then.
      this.filterIcon.set('applied');
      // With a filter applied, `[API]` becomes `[API, filter]`, and a tap later comes after both.
      this.corRelationList = [...this.corRelationList, FOUND_BY_FILTER];
    } else {
      // Without an applied filter the icon needs hits as well as at least one facet to offer.
      this.filterIcon.set(
        contents.length && filterCriteria && facetsToShow(filterCriteria).length ? 'plain' : undefined,
      );
    }
  }

  /**
   * The values are those of this moment, while `isWanted` is the signal itself and tells later
   * whether the page is still in front.
   */
  private resultList(): ResultList {
    return {
      source: this.state.source,
      corRelation: this.corRelationList,
      searchKeywords: this.searchKeywords(),
      isWanted: this.isShown,
    };
  }

  private focus(): void {
    // Does nothing when there is no input. `preventScroll` keeps the browser from moving the page
    // to it.
    this.searchBar()?.nativeElement.focus({ preventScroll: true });
  }
}
