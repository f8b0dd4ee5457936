import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, signal, untracked } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslateService } from '@ngx-translate/core';
import { hideKeyboard, onKeyboard } from '@platform/keyboard';
import type { CorrelationData } from '@sdk';
import { readRecords } from '@sdk/content/read-record';
import { logFailure } from '@sdk/util/log-failure';
import { soon } from '@sdk/util/soon';
import { FailureNoticeComponent } from '@src/app/components/failure-notice/failure-notice.component';
import { KindPillsComponent, type MimeTypePill } from '@src/app/components/kind-pills/kind-pills.component';
import { TextBookCardComponent } from '@src/app/components/text-book-card/text-book-card.component';
import {
  ContentType,
  CorReleationDataType,
  Environment,
  ImpressionSubtype,
  InteractSubtype,
  InteractType,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { CvutilService } from '@src/services/cvutil.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { NotificationService } from '@src/services/notification.service';
import { PopoverService } from '@src/services/popover.service';
import { LinksService } from '@src/services/quorvel-splashscreen/links.service';
import { TermNamesService } from '@src/services/term-names.service';
import { ToastService } from '@src/services/toast.service';
import { detailsRouteOf } from '@src/util/details-route';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry, type ValueMap } from '@src/util/screen-telemetry';
import { subOrgIds } from '@src/util/sub-org-ids';
import { type Visit, whileShown } from '@src/util/while-shown';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { addIcons } from 'ionicons';
import { funnel, funnelOutline, search } from 'ionicons/icons';
import { catchError, debounceTime, EMPTY, type Observable, of, Subject, switchMap, tap } from 'rxjs';
import type { SortForm } from '../explore-books-sort/explore-books-sort.component';
import {
  audienceOf,
  choicesIn,
  EVERYTHING,
  type ExploreAnswer,
  type ExploreHit,
  type ExploreSearchCriteria,
  type ExploreSearchForm,
  MIME_TYPES,
  searchCriteria,
  searchRequest,
  type SortChoices,
} from './explore-search';
import type { ExploreBooksNavState } from './nav-state';

addIcons({ funnel, funnelOutline, search });

const HEADER_BUTTONS = ['search', 'download'];

/** The library tab: books and lessons of all kinds, found by a pill and a few words. */
@Component({
  selector: 'app-explore-books',
  imports: [
    CardGroupDirective,
    FailureNoticeComponent,
    InGroupsPipe,
    IonContent,
    IonFooter,
    IonIcon,
    IonSpinner,
    KindPillsComponent,
    TextBookCardComponent,
    TranslatePipe,
  ],
  templateUrl: './explore-books.page.html',
  styleUrl: './explore-books.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExploreBooksPage {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly links = inject(LinksService);
  private readonly notifications = inject(NotificationService);
  private readonly names = inject(TermNamesService);
  private readonly partner = inject(CvutilService);
  private readonly popovers = inject(PopoverService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.EXPLORE_MORE_CONTENT, Environment.HOME);
  private readonly translate = inject(TranslateService);
  private readonly navParams = this.navigation.state<ExploreBooksNavState>();

  protected readonly mimeTypes = MIME_TYPES;
  protected readonly selectedMimeType = signal<MimeTypePill>(MIME_TYPES[0]);
  /** Absent until the first answer, and while one to another search is awaited. */
  protected readonly contentSearchResult = signal<readonly ExploreHit[] | undefined>(undefined);
  protected readonly showLoader = signal(false);
  protected readonly hasFailed = signal(false);
  protected readonly networkInfo = this.network.networkInfo;
  /** What the search can be narrowed to. */
  protected readonly sortChoices = signal<SortChoices | undefined>(undefined);
  private areChoicesRead = false;
  /** Out of the way while the user types. */
  protected readonly checkedSortByButton = signal(true);

  private readonly formChanges = new Subject<void>();
  private readonly searchForm = signal<ExploreSearchForm>({
    grade: this.navParams.selectedGrade,
    subject: [],
    board: [],
    medium: this.navParams.selectedMedium,
    mimeType: [],
  });
  /** The boards, mediums and classes that the search is narrowed to. */
  protected readonly narrowing = computed(() => {
    const { board, medium = [], grade = [] } = this.searchForm();
    const named = (category: string, names: readonly string[]) =>
      names.map((name) => this.names.translate(category, name));
    return [...named('board', board), ...named('medium', medium), ...named('gradeLevel', grade)].join(', ');
  });
  /** The text of the search field; absent until something was typed. */
  private typed?: string;
  /** The words that are searched: those that stood in the field when the user last asked for something. */
  private readonly query = signal('');
  /** What a screen reader says of the hits. The next search doesn't change it before its own answer. */
  protected readonly found = computed(() => {
    const count = this.contentSearchResult()?.length;
    return count && untracked(() => ({ count, query: this.query(), kind: this.selectedMimeType().name }));
  });
  private createdFor?: string[];
  /** The criteria of the last search as a text; absent when the user has asked for a new one. */
  private searched?: string;

  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** How far the list was scrolled when the page was left, until it is there again. */
  private leftAt?: number;

  constructor() {
    whileShown((visit) => this.enter(visit));
    whileShown((visit) => this.keepPlace(visit));
    whileShown(() => this.links.libraryEntered());
    whileShown(() => this.notifications.handleNotification());
    const correlation = correlationOf(this.navParams);
    this.telemetry.viewed({ subtype: ImpressionSubtype.EXPLORE_MORE_CONTENT, correlation });
  }

  /** A lesson's page hides the header, whereby the list grows taller and its end slips. */
  private async keepPlace(visit: Visit): Promise<void> {
    const list = await this.page.querySelector('ion-content')?.getScrollElement();
    if (!list) return;
    const resizes = new ResizeObserver(() => {
      if (this.leftAt === undefined) return;
      list.scrollTop = this.leftAt;
      if (Math.abs(list.scrollTop - this.leftAt) < 1) this.leftAt = undefined;
    });
    resizes.observe(list);
    visit.add(() => {
      resizes.disconnect();
      this.leftAt = list.scrollTop;
    });
  }

  protected onMimeTypeClicked(pill: MimeTypePill): void {
    this.changeSearch({ mimeType: pill.value });
    this.selectedMimeType.set(pill);
    this.telemetry.touched(InteractSubtype.FILTER_CLICKED, { correlation: [{ id: pill.name, type: 'MimeType' }] });
  }

  protected onQueryTyped(text: string): void {
    this.typed = text;
  }

  protected submit(): void {
    if (this.typed === undefined) return;
    hideKeyboard();
    this.changeSearch({});
  }

  protected tryAgain(): void {
    this.changeSearch({});
  }

  protected openContent(content: ExploreHit): void {
    const corRelation = [{ id: 'explore', type: CorReleationDataType.SOURCE }];
    void this.navigation.open(detailsRouteOf(content), { content, corRelation });
    const identifier = content.contentId ?? content.identifier;
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { values: { identifier }, correlation: corRelation });
  }

  protected readonly openSortOptionsModal = oneAtATime(async () => {
    const component = import('../explore-books-sort/explore-books-sort.component').then(
      async ({ ExploreBooksSortComponent }) => {
        // The list of a select stays as it was opened.
        await soon(this.names.readOthers());
        return ExploreBooksSortComponent;
      },
    );
    const { gradeList = [], ...choices } = this.sortChoices() ?? { boardList: [], mediumList: [] };
    // Classes are for who came with one.
    const inputs = { searchForm: this.searchForm(), ...choices, ...(this.navParams.selectedGrade && { gradeList }) };
    const answer = await (await this.popovers.showModal(component, inputs)).closed;
    if (answer) this.sortBy(answer.values);
    else this.telemetry.back(false);
    this.telemetry.touched(InteractSubtype.SORT_BY_CLICKED);
  });

  private async enter(visit: Visit): Promise<void> {
    await this.readOrganisations();
    // The user may have gone on already.
    if (visit.closed) return;

    visit.add(this.onSearchFormChange().subscribe());
    this.formChanges.next();
    visit.onTopic('app-global:profile-obj-changed', () => this.followUser());
    visit.onTopic('subOrgIds:update', () => this.followUser());
    visit.add(
      this.network.networkAvailability$.subscribe((isOnline) => {
        if (isOnline && this.hasFailed()) this.formChanges.next();
      }),
    );

    visit.keepHeader((header) => header.showHeaderWithHomeButton(HEADER_BUTTONS));
    visit.onHeader(({ name }) => this.handleHeaderEvents(name));
    visit.add(onKeyboard((isShown) => this.checkedSortByButton.set(!isShown)));
  }

  private async readOrganisations(): Promise<void> {
    this.createdFor = (await subOrgIds()) ?? [];
  }

  /** Who signs in or out may see other contents. */
  private async followUser(): Promise<void> {
    await this.readOrganisations();
    if (JSON.stringify(this.criteria()) !== this.searched) this.formChanges.next();
  }

  private sortBy({ board = [], medium = [], grade = [] }: SortForm): void {
    this.changeSearch({ board, medium, ...(this.navParams.selectedGrade && { grade }) });
    const correlation = [
      { id: board[0] ?? '', type: 'Board' },
      { id: medium[0] ?? '', type: 'Medium' },
    ];
    this.telemetry.touched(InteractSubtype.SORT_BY_FILTER_SET, { correlation });
  }

  private changeSearch(change: Partial<ExploreSearchForm>): void {
    this.searchForm.update((form) => ({ ...form, ...change }));
    this.query.set(this.typed ?? '');
    this.searched = undefined;
    this.formChanges.next();
  }

  /** One search at a time, and the newest wins: a tap while one runs cancels its request. */
  private onSearchFormChange(): Observable<unknown> {
    return this.formChanges.pipe(
      debounceTime(200),
      switchMap(() => this.search()),
    );
  }

  private criteria(form = this.searchForm(), query = this.query()): ExploreSearchCriteria {
    return searchCriteria(form, query, {
      audience: audienceOf(this.appGlobal.isUserLoggedIn(), this.appGlobal.getGuestUserType()),
      languageCode: this.translate.getCurrentLang() ?? '',
      createdFor: this.createdFor,
    });
  }

  private search(): Observable<unknown> {
    const criteria = this.criteria();
    this.reportSearch(InteractSubtype.SEARCH_INITIATED, { searchCriteria: criteria });
    // Who comes back to the same search keeps the hits, and so the place in the list.
    const isNew = JSON.stringify(criteria) !== this.searched;
    if (isNew) this.contentSearchResult.set(undefined);
    this.searched = JSON.stringify(criteria);
    this.showLoader.set(true);
    this.hasFailed.set(false);
    return this.partner.request<ExploreAnswer>(searchRequest(criteria)).pipe(
      tap(({ content }) => this.contentSearchResult.set(readRecords(content))),
      catchError((error) => {
        logFailure('The search failed', error);
        this.hasFailed.set(true);
        // Who comes back to it sees that there is no connection, and may have been told so on the page before.
        if (isNew && !this.networkInfo().isNetworkAvailable) this.toasts.showToast('ERROR_OFFLINE_MODE');
        return of(undefined);
      }),
      tap(() => {
        this.showLoader.set(false);
        this.reportSearch(InteractSubtype.SEARCH_COMPLETED, { searchResult: this.contentSearchResult()?.length });
      }),
      switchMap((answer) => (answer && !this.areChoicesRead ? this.readChoices(answer) : EMPTY)),
    );
  }

  /** A narrowed search only names what it was narrowed to: then one for everything is asked. */
  private readChoices(answer: ExploreAnswer): Observable<unknown> {
    const isNarrowed = !!this.query() || Object.values(this.searchForm()).some((names) => names?.length);
    const everything = { ...this.criteria(EVERYTHING, ''), limit: 1 };
    const telling = isNarrowed ? this.partner.request<ExploreAnswer>(searchRequest(everything)) : of(answer);
    return telling.pipe(
      tap((told) => {
        this.areChoicesRead = true;
        this.sortChoices.set(choicesIn(told));
      }),
      catchError((error) => {
        logFailure('What the search can be narrowed to was not read', error);
        return EMPTY;
      }),
    );
  }

  private handleHeaderEvents(button: string): void {
    if (button === 'search') void this.openSearch();
    if (button === 'download') this.redirectToActivedownloads();
  }

  private async openSearch(): Promise<void> {
    this.telemetry.touched(InteractSubtype.SEARCH_BUTTON_CLICKED, { pageId: PageId.LIBRARY });
    const state = { contentType: ContentType.FOR_LIBRARY_TAB, source: PageId.LIBRARY };
    await this.navigation.open(RouterLinks.SEARCH, state);
  }

  private redirectToActivedownloads(): void {
    this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED, { pageId: PageId.LIBRARY });
    void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
  }

  private reportSearch(subtype: InteractSubtype, values: ValueMap): void {
    this.telemetry.interact(InteractType.OTHER, subtype, { values });
  }
}

/** Analyses know these two with a list in place of a text, and without one when another screen has told neither. */
function correlationOf(navParams: ExploreBooksNavState): CorrelationData[] | undefined {
  const { selectedGrade, selectedMedium } = navParams;
  if (!Object.keys(navParams).length) return undefined;
  return [
    { id: selectedGrade as unknown as string, type: 'Grade' },
    { id: selectedMedium as unknown as string, type: 'Medium' },
  ];
}
