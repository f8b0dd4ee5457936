import { Component, DestroyRef, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { ModalController } from '@ionic/angular/modal-controller';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { hideKeyboard, onKeyboard } from '@platform/keyboard';
import { webStorage } from '@platform/preferences';
import type { CorrelationData } from '@sdk';
import { TextBookCardComponent } from '@src/app/components/text-book-card/text-book-card.component';
import {
  ContentType,
  CorReleationDataType,
  Environment,
  ImpressionSubtype,
  ImpressionType,
  InteractSubtype,
  InteractType,
  MimeType,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { CvutilService } from '@src/services/cvutil.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import type { ValueMap } from '@src/util/telemetryutil';
import { addIcons } from 'ionicons';
import { search } from 'ionicons/icons';
import { catchError, debounceTime, type Observable, of, Subject, Subscription, switchMap, tap } from 'rxjs';
import type { SortForm } from '../explore-books-sort/explore-books-sort.component';
import {
  audienceOf,
  type ExploreAnswer,
  type ExploreHit,
  type ExploreSearchForm,
  MIME_TYPES,
  type MimeTypePill,
  searchCriteria,
  searchRequest,
} from './explore-search';

addIcons({ search });

const { HOME } = Environment;
const PAGE = PageId.EXPLORE_MORE_CONTENT;
const HEADER_BUTTONS = ['search', 'download'];

type Named = { name: string };
/** The class and the medium of the user, when another screen has opened the page with them. */
type ExploreBooksNavState = { selectedGrade: string[]; selectedMedium: string[] };

/** The library tab: books and lessons of all kinds, found by a pill and a few words. */
@Component({
  selector: 'app-explore-books',
  imports: [IonContent, IonIcon, IonSpinner, TextBookCardComponent, TranslatePipe],
  templateUrl: './explore-books.page.html',
  styleUrl: './explore-books.page.scss',
})
export class ExploreBooksPage {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly commonUtil = inject(CommonUtilService);
  private readonly partner = inject(CvutilService);
  private readonly events = inject(Events);
  private readonly modals = inject(ModalController);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly translate = inject(TranslateService);
  private readonly navParams = this.navigation.state<ExploreBooksNavState>();

  protected readonly mimeTypes = MIME_TYPES;
  protected readonly selectedMimeType = signal<MimeTypePill>(MIME_TYPES[0]);
  /** Absent until the first answer, and while one is awaited. */
  protected readonly contentSearchResult = signal<readonly ExploreHit[] | undefined>(undefined);
  protected readonly showLoader = signal(false);
  protected readonly hasFailed = signal(false);
  protected readonly networkInfo = this.commonUtil.networkInfo;
  /** What the search can be narrowed to, as an answer has told. */
  protected readonly sortChoices = signal<{ boardList: Named[]; mediumList: Named[] } | undefined>(undefined);
  /** Out of the way while the user types. */
  protected readonly checkedSortByButton = signal(true);

  private readonly formChanges = new Subject<void>();
  private searchForm: ExploreSearchForm = { subject: [], board: [], mimeType: [] };
  /** The text of the search field; absent until something was typed. */
  private query?: string;
  private createdFor?: string[];
  /** All that ends when the page is left. */
  private visit = new Subscription();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.visit.unsubscribe());
    const { VIEW } = ImpressionType;
    const { EXPLORE_MORE_CONTENT } = ImpressionSubtype;
    const correlation = correlationOf(this.navParams);
    this.telemetry.generateImpressionTelemetry(
      VIEW,
      EXPLORE_MORE_CONTENT,
      PAGE,
      HOME,
      '',
      '',
      '',
      undefined,
      correlation,
    );
  }

  async ionViewWillEnter(): Promise<void> {
    this.visit.unsubscribe();
    const visit = (this.visit = new Subscription());
    this.createdFor = JSON.parse((await webStorage.getItem('subOrgIds')) || '[]');
    // The user may have gone on already.
    if (visit.closed) return;

    visit.add(this.onSearchFormChange().subscribe());
    const { selectedGrade: grade, selectedMedium: medium } = this.navParams;
    this.changeSearch({ grade, medium });

    const showHeader = () => this.header.showHeaderWithHomeButton(HEADER_BUTTONS);
    this.events.subscribe('update_header', showHeader);
    visit.add(() => this.events.unsubscribe('update_header', showHeader));
    visit.add(this.header.headerEventEmitted$.subscribe(({ name }) => this.handleHeaderEvents(name)));
    showHeader();
    visit.add(onKeyboard((isShown) => this.checkedSortByButton.set(!isShown)));
  }

  ionViewWillLeave(): void {
    this.visit.unsubscribe();
  }

  protected onMimeTypeClicked(pill: MimeTypePill): void {
    this.changeSearch({ mimeType: pill.value });
    this.selectedMimeType.set(pill);
    this.report(InteractSubtype.FILTER_CLICKED, PAGE, undefined, [{ id: pill.name, type: 'MimeType' }]);
  }

  protected onQueryTyped(text: string): void {
    this.query = text;
  }

  protected submit(): void {
    if (this.query !== undefined) this.changeSearch({});
  }

  protected openContent(content: ExploreHit): void {
    const corRelation = [{ id: 'explore', type: CorReleationDataType.SOURCE }];
    const isCollection = content.mimeType === MimeType.COLLECTION;
    const route = isCollection ? RouterLinks.COLLECTION_DETAIL_QRX : RouterLinks.CONTENT_DETAILS;
    void this.navigation.open(route, { content, corRelation });
    const identifier = content.contentId ?? content.identifier;
    this.report(InteractSubtype.CONTENT_CLICKED, PAGE, { identifier }, corRelation);
  }

  protected async openSortOptionsModal(): Promise<void> {
    const { ExploreBooksSortComponent } = await import('../explore-books-sort/explore-books-sort.component');
    const modal = await this.modals.create({
      component: ExploreBooksSortComponent,
      componentProps: { searchForm: this.searchForm, ...this.sortChoices() },
    });
    await modal.present();
    const { data } = await modal.onDidDismiss<{ values: SortForm }>();
    if (data) this.sortBy(data.values);
    else this.telemetry.generateBackClickedTelemetry(PAGE, HOME, false);
    this.report(InteractSubtype.SORT_BY_CLICKED, PAGE);
  }

  private sortBy({ board = [], medium = [] }: SortForm): void {
    this.changeSearch({ board, medium });
    const correlation = [
      { id: board[0] ?? '', type: 'Board' },
      { id: medium[0] ?? '', type: 'Medium' },
    ];
    this.report(InteractSubtype.SORT_BY_FILTER_SET, PAGE, undefined, correlation);
  }

  private changeSearch(change: Partial<ExploreSearchForm>): void {
    this.searchForm = { ...this.searchForm, ...change };
    this.formChanges.next();
  }

  /** One search at a time, and the newest wins: a tap while one runs cancels its request. */
  private onSearchFormChange(): Observable<unknown> {
    return this.formChanges.pipe(
      debounceTime(200),
      switchMap(() => this.search()),
    );
  }

  private search(): Observable<unknown> {
    const criteria = searchCriteria(this.searchForm, this.query ?? '', {
      audience: audienceOf(this.appGlobal.isUserLoggedIn(), this.appGlobal.getGuestUserType()),
      languageCode: this.translate.getCurrentLang() ?? '',
      createdFor: this.createdFor,
    });
    this.reportSearch(InteractSubtype.SEARCH_INITIATED, { searchCriteria: criteria });
    this.showLoader.set(true);
    this.hasFailed.set(false);
    this.contentSearchResult.set(undefined);
    return this.partner.request<ExploreAnswer>(searchRequest(criteria)).pipe(
      tap((answer) => this.show(answer)),
      catchError((error) => {
        console.error('The search failed', error);
        this.hasFailed.set(true);
        if (!this.networkInfo().isNetworkAvailable) this.commonUtil.showToast('ERROR_OFFLINE_MODE');
        return of(undefined);
      }),
      tap(() => {
        this.showLoader.set(false);
        hideKeyboard();
        this.reportSearch(InteractSubtype.SEARCH_COMPLETED, { searchResult: this.contentSearchResult()?.length });
      }),
    );
  }

  private show({ content = [], facets = [] }: ExploreAnswer): void {
    this.contentSearchResult.set(content);
    // A narrowed search only names what it was narrowed to.
    if (this.sortChoices() || !facets.length) return;
    const choices = (facet: string) => facets.find(({ name }) => name === facet)?.values ?? [];
    this.sortChoices.set({ boardList: choices('board'), mediumList: choices('medium') });
  }

  private handleHeaderEvents(button: string): void {
    if (button === 'search') void this.openSearch();
    if (button === 'download') this.redirectToActivedownloads();
  }

  private async openSearch(): Promise<void> {
    this.report(InteractSubtype.SEARCH_BUTTON_CLICKED, PageId.LIBRARY);
    const state = { contentType: ContentType.FOR_LIBRARY_TAB, source: PageId.LIBRARY };
    await this.navigation.open(RouterLinks.SEARCH, state);
  }

  private redirectToActivedownloads(): void {
    this.report(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED, PageId.LIBRARY);
    void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
  }

  private reportSearch(subtype: string, values: object): void {
    this.telemetry.generateInteractTelemetry(InteractType.OTHER, subtype, HOME, PAGE, undefined, { ...values });
  }

  private report(subtype: string, pageId: string, values?: ValueMap, correlation?: CorrelationData[]): void {
    const { TOUCH } = InteractType;
    this.telemetry.generateInteractTelemetry(TOUCH, subtype, HOME, pageId, undefined, values, undefined, correlation);
  }
}

/** Analyses know these two with a list in place of a text. */
function correlationOf({
  selectedGrade,
  selectedMedium,
}: Partial<ExploreBooksNavState>): CorrelationData[] | undefined {
  if (!selectedGrade && !selectedMedium) return undefined;
  return [
    { id: selectedGrade as unknown as string, type: 'Grade' },
    { id: selectedMedium as unknown as string, type: 'Medium' },
  ];
}
