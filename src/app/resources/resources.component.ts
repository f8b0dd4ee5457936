/*
 * Joins two sources on one screen: content read from the device by this component, and textbook
 * sections that its own TextbookShelves searches for on the server. The constructor sets up the
 * topics that call for a new read or search, while enter does what belongs to a single visit and
 * starts the reads. The two sources meet in the shelves' locallyDownloadResources, which
 * readDevice writes and the shelves use to mark their cards. Late answers are dropped, so
 * overlapping reads can't overwrite newer ones. Taps end in the navigation service, or in an
 * offline toast where a textbook is out of reach.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { connectionType } from '@platform/network';
import { type Content, type ContentRequest, TelemetryObject } from '@sdk';
import { FailureNoticeComponent } from '@src/app/components/failure-notice/failure-notice.component';
import { SkeletonItemComponent } from '@src/app/components/skeleton-item/skeleton-item.component';
import {
  CardSectionName,
  ContentFilterConfig,
  ContentType,
  CorReleationDataType,
  Environment,
  EventTopics,
  InteractSubtype,
  InteractType,
  MimeType,
  PageId,
  RouterLinks,
  ViewMore,
} from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { HideHeaderFooterDirective } from '@src/directives/hide-header-footer.directive';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { ContainerService, SCANNER_TAB } from '@src/services/container.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { NotificationService } from '@src/services/notification.service';
import { LinksService } from '@src/services/quorvel-splashscreen/links.service';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import { ToastService } from '@src/services/toast.service';
import { appNameSignal } from '@src/util/app-name-signal';
import { ContentUtil } from '@src/util/content-util';
import { newestOnly } from '@src/util/newest-only';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { tappedObject } from '@src/util/tapped-object';
import { type Visit, whileShown } from '@src/util/while-shown';
import { LibraryCardComponent } from '@widgets/cards/library-card.component';
import { LibraryCardTypes, LibraryFiltersLayout } from '@widgets/index';
import { LibraryCardsStackComponent } from '@widgets/layouts/library-cards-stack.component';
import { LibraryFiltersComponent } from '@widgets/library-filters/library-filters.component';
import { firstValueFrom, timer } from 'rxjs';
import { audienceOf } from './explore-books/explore-search';
import { type Textbook, TextbookShelves } from './textbook-shelves';

/**
 * In milliseconds, counted from the start of a visit.
 */
const COACH_MARK_DELAY = 2000;
/**
 * Holds for the recently viewed row only; readDevice asks for the books on the device without a
 * limit.
 */
const RECENTLY_VIEWED_LIMIT = 20;

/** The library's home: what the user has opened lately, and the textbooks of a medium and class by subject. */
@Component({
  selector: 'app-resources',
  imports: [
    FailureNoticeComponent,
    HideHeaderFooterDirective,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    LibraryCardComponent,
    LibraryCardsStackComponent,
    LibraryFiltersComponent,
    NgTemplateOutlet,
    SkeletonItemComponent,
    TranslatePipe,
  ],
  providers: [TextbookShelves],
  templateUrl: './resources.component.html',
  styleUrl: './resources.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ResourcesComponent {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly tabs = inject(ContainerService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly links = inject(LinksService);
  private readonly navigation = inject(NavigationService);
  private readonly scanner = inject(QuorvelQRScanner);
  private readonly watch = inject(DownloadWatchService);
  private readonly telemetry = screenTelemetry(PageId.LIBRARY, Environment.HOME);
  protected readonly pictures = inject(CardPictureService);
  /**
   * Provided by this component, so the chosen pills and the sections last as long as the component
   * does and are shared with no other screen.
   */
  protected readonly shelves = inject(TextbookShelves);

  protected readonly layouts = LibraryFiltersLayout;
  protected readonly recentCardType = LibraryCardTypes.RECENTLY_VIEWED;
  /**
   * Nine empty slots to loop over: only the length matters, the entries are undefined.
   */
  protected readonly placeholderRows = Array.from({ length: 9 });
  protected readonly appLabel = appNameSignal();
  protected readonly isOnline = computed(() => this.network.networkInfo().isNetworkAvailable);
  /**
   * Replaced as a whole by readDevice, and empty both before the first read and after a failed
   * one.
   */
  protected readonly recentlyViewedResources = signal<readonly Content[]>([]);

  /**
   * Reading a required query before the view exists throws, so use it in handlers and not while
   * the component is being constructed.
   */
  private readonly contentView = viewChild.required(IonContent);
  /**
   * Copied into a new array, so the navigation state doesn't carry the very array that audienceOf
   * returned.
   */
  private readonly audienceFilter = computed(() => [
    ...audienceOf(this.appGlobal.isUserLoggedIn(), this.appGlobal.getGuestUserType()),
  ]);
  /**
   * Each readDevice starts by taking a check from here, which tells it later whether a newer read
   * has begun.
   */
  private readonly nextRead = newestOnly();
  private readonly isShown = whileShown((visit) => this.enter(visit));

  constructor() {
    this.subscribeUtilityEvents();
    // Has to be called from the constructor: inject and afterRenderEffect need an injection
    // context, which a later handler doesn't have.
    this.keepClassInView();
    // Sent once for each component created, not for each visit.
    const values = { 'network-type': connectionType() };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.EXTRA_INFO, { values });
    this.appGlobal.generateConfigInteractEvent(PageId.LIBRARY, false);
    void inject(NotificationService).handleNotification();
  }

  protected swipeDownToRefresh({ target }: RefresherCustomEvent): void {
    // The spinner is dismissed at once and doesn't wait for the reads; the shelves tell of their
    // own progress through searchApiLoader.
    void target.complete();
    this.telemetry.touched(InteractSubtype.PULL_TO_REFRESH);
    this.readAllButTextbooks();
    // Goes by the pills as they are, so pulling down doesn't put a tapped medium or class back to
    // the profile's.
    void this.shelves.getGroupByPage();
  }

  protected navigateToViewMoreContentsPage(): void {
    const values = { SectionName: CardSectionName.SECTION_RECENT_RESOURCES };
    this.telemetry.touched(InteractSubtype.VIEWALL_CLICKED, { values });
    void this.navigation.open(RouterLinks.VIEW_MORE_ACTIVITY, {
      headerTitle: 'RECENTLY_VIEWED',
      pageName: ViewMore.PAGE_RESOURCE_RECENTLY_VIEWED,
      uid: this.appGlobal.getCurrentUser()?.uid,
      audience: this.audienceFilter(),
    });
  }

  protected recentlyViewedCardClick(item: Content, positionClicked: number): void {
    // Out of reach, a tap here does nothing at all: no toast and no telemetry, unlike a tap on a
    // textbook.
    if (!this.pictures.isInReach(item)) return;
    const values = { sectionName: CardSectionName.SECTION_RECENT_RESOURCES, positionClicked };
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object: tappedObject(item.contentData), values });
    // The two pages take different shapes: a collection is handed over as the whole item, anything
    // else as its contentData alone.
    if (item.mimeType === MimeType.COLLECTION)
      void this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, { content: item });
    else void this.navigation.open(RouterLinks.CONTENT_DETAILS, { content: item.contentData });
  }

  protected navigateToDetailPage(
    { data: content, index }: { data: Textbook; index: number },
    sectionName: string,
  ): void {
    // Only the identifier is taken from here. Type and version come from the textbook below, where
    // a missing one becomes an empty string and a version 3 becomes '3'.
    const { id } = tappedObject(content);
    const correlation = [{ id: sectionName, type: CorReleationDataType.SUBJECT }];
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, {
      object: new TelemetryObject(id, content.contentType ?? '', String(content.pkgVersion ?? '')),
      values: { sectionName: content.subject, positionClicked: index },
      rollup: ContentUtil.generateRollUp(undefined, id),
      correlation,
    });
    // Checked after the telemetry, so a tap that ends in the offline toast is counted too.
    if (!this.pictures.isInReach(content)) return this.presentToastForOffline();
    void this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, { content, corRelation: correlation });
  }

  protected navigateToTextbookPage(content: Textbook[], subjectName: string): void {
    this.telemetry.touched(InteractSubtype.VIEW_MORE_CLICKED);
    // One book in reach is enough to open the page. An empty list has none, so it ends in the
    // toast as well.
    if (!content.some((book) => this.pictures.isInReach(book))) return this.presentToastForOffline();
    void this.navigation.open(RouterLinks.TEXTBOOK_VIEW_MORE, { content, subjectName });
  }

  protected exploreOtherContents(): void {
    const [grade, medium] = [this.shelves.currentGrade(), this.shelves.currentMedium()];
    // The explore page gets lists: a grade 'Class 4' becomes ['Class 4'], and a missing one stays
    // undefined instead of becoming a list that holds undefined.
    const state = { selectedGrade: grade ? [grade] : undefined, selectedMedium: medium ? [medium] : undefined };
    void this.navigation.open(RouterLinks.EXPLORE_BOOK, state);
    const values = { board: this.appGlobal.getCurrentUser()?.board?.[0], class: grade, medium };
    this.telemetry.touched(InteractSubtype.SEE_MORE_CONTENT_CLICKED, { env: Environment.LIBRARY, values });
  }

  protected async logScrollEnd(): Promise<void> {
    const { scrollHeight, scrollTop, clientHeight } = await this.contentView().getScrollElement();
    // scrollTop can be a fraction and stop just short of the end, hence the rounding up. With a
    // height of 2000 and 800 visible, a scrollTop of 1199.5 gives 1999.5, rounded to 2000, which
    // counts as the end; 1100 gives 1900 and returns.
    if (scrollHeight > Math.ceil(scrollTop + clientHeight)) return;
    this.telemetry.interact(InteractType.SCROLL, InteractSubtype.BOOK_LIST_END_REACHED);
  }

  /**
   * In a row 1500 wide with 400 visible, the end is at a scrollLeft of 1100, or of -1100 from
   * right to left. Both add up to 1500, so the event is sent.
   */
  protected onScroll({ scrollWidth, scrollLeft, clientWidth }: HTMLElement): void {
    // From right to left, the position counts down from 0.
    if (scrollWidth > Math.ceil(Math.abs(scrollLeft) + clientWidth)) return;
    this.telemetry.interact(InteractType.SCROLL, InteractSubtype.RECENTLY_VIEWED_END_REACHED);
  }

  /**
   * Subscriptions are handed to the visit instead of being kept in fields, so nothing in this
   * class unsubscribes from them.
   */
  private enter(visit: Visit): void {
    visit.keepHeader((header) => header.showHeaderWithHomeButton(['search', 'download', 'notification']));
    visit.onHeader(({ name }) => this.handleHeaderEvents(name));
    // An import changes what is on the device, so the recent row and the local marks on the
    // textbooks have to be read again.
    visit.add(this.watch.imported$.subscribe(() => this.readDevice()));
    // It points at the scanner's tab, and makes no sense without one.
    if (this.tabs.getAllTabs().includes(SCANNER_TAB)) {
      // Emits a single time, as timer is given no period.
      visit.add(timer(COACH_MARK_DELAY).subscribe(() => void this.appGlobal.showCouchMarkScreen()));
    }
    // The pills and the device are read on every visit; the textbooks below are searched for only
    // while the shelves don't count as loaded.
    this.readAllButTextbooks();
    void this.shelves.loadUnlessComplete();
    this.links.libraryEntered();
  }

  private subscribeUtilityEvents(): void {
    // A message whose update is falsy is ignored.
    onTopic('savedResources:update', ({ update }) => update && this.readDevice());
    onTopic('event:update_recently_viewed', () => this.readDevice());
    // Elsewhere the tab bar answers it; this screen has none.
    onTopic('force_optional_upgrade', (upgrade) => this.appGlobal.openPopover(upgrade));
    // The flag keeps a failed search from showing the error toast. The search goes by the profile,
    // so a pill tapped earlier gives way where the profile names a medium or class.
    onTopic(
      'onAfterLanguageChange:update',
      ({ selectedLanguage }) => selectedLanguage && this.shelves.getPopularContent(true),
    );
    // The pills depend on the user's syllabus and the recent row on the uid, so a changed profile
    // calls for all of them and not just for a new search.
    onTopic(AppGlobalService.PROFILE_OBJ_CHANGED, () => {
      this.readAllButTextbooks();
      void this.shelves.getPopularContent();
    });
    // The topic names the page it is meant for; the scanner starts here only if that is the
    // library.
    onTopic(
      'event:showScanner',
      ({ pageName }) => pageName === PageId.LIBRARY && this.scanner.startScanner(pageName, false),
    );
    // A change that carries no tab stands for the scanner: the list still scrolls to the top, then
    // the scanner starts.
    onTopic(EventTopics.TAB_CHANGE, (tab) => {
      void this.contentView().scrollToTop();
      if (!tab) void this.scanner.startScanner(this.appGlobal.getPageIdForTelemetry());
    });
  }

  /** The user's class may be the tenth of the row. */
  private keepClassInView(): void {
    // Fetched outside the effect, whose callback runs later and without an injection context.
    const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterRenderEffect((onCleanup) => {
      // classSelected holds a list of one index, which the template string turns into plain text:
      // [9] gives #class9. With no class chosen it is [-1], and no pill is found. A recomputed
      // list is a new array, so the effect also runs again when the class pills change but the
      // index doesn't.
      const pill = this.isShown() ? page.querySelector(`#class${this.shelves.classSelected()}`) : null;
      if (!pill) return;
      // The row becomes longer or shorter when the font of its language arrives.
      const widths = new ResizeObserver(() =>
        pill.scrollIntoView({ behavior: 'smooth', block: 'end', inline: 'start' }),
      );
      // An observer also reports once when it starts, so this brings about the first scroll too.
      // The parent can't be null, as the pill was found inside the page's element.
      widths.observe(pill.parentElement!);
      // Runs before the effect's next run and when the component is destroyed, so an observer for
      // an earlier pill doesn't go on pulling the row back.
      onCleanup(() => widths.disconnect());
    });
  }

  /**
   * Nothing waits for these two. A failed read is dealt with inside each of them, so it doesn't
   * surface here as an unhandled rejection.
   */
  private readAllButTextbooks(): void {
    void this.shelves.getCategoryData();
    void this.readDevice();
  }

  /** What the user has opened lately, and which books are on the device. A list that can't be read is empty. */
  private async readDevice(): Promise<void> {
    // Taken before the first await, so the order of the calls decides which read is the newest,
    // not the order of the answers.
    const isOutdated = this.nextRead();
    // For whatever audience: a student's phone may hold a book for teachers.
    const common = { uid: this.appGlobal.getCurrentUser()?.uid, contentTypes: [] };
    // Each read catches its own failure, so a failed recent list doesn't cost the local marks, or
    // the other way round. A stream that ends without a value rejects in firstValueFrom and yields
    // an empty list too.
    const read = (request: ContentRequest) =>
      firstValueFrom(this.contents.getContents({ ...common, ...request })).catch(() => []);
    const [recent, local] = await Promise.all([read({ recentlyViewed: true, limit: RECENTLY_VIEWED_LIMIT }), read({})]);
    // Checked once both reads are in, so the two signals are set from the same read or not at all.
    if (isOutdated()) return;
    this.recentlyViewedResources.set(recent);
    // A new set and not a changed one: the signal compares by reference, and the shelves rebuild
    // their cards only when it differs.
    this.shelves.locallyDownloadResources.set(new Set(local.map(({ identifier }) => identifier)));
  }

  /**
   * The names are those that enter passes to showHeaderWithHomeButton. A new button needs an entry
   * in both places; an unknown name does nothing.
   */
  private handleHeaderEvents(button: string): void {
    if (button === 'search') void this.search();
    if (button === 'download') {
      this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED);
      void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
    }
    if (button === 'notification') {
      this.telemetry.touched(InteractSubtype.NOTIFICATION_CLICKED);
      void this.navigation.open(RouterLinks.NOTIFICATION);
    }
  }

  private readonly search = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.SEARCH_BUTTON_CLICKED);
    const configured = await this.forms.getSupportedContentFilterConfig(ContentFilterConfig.NAME_LIBRARY);
    // The fallback applies only when the configuration is null or undefined; an empty list is
    // passed on as it is.
    const state = { contentType: configured ?? ContentType.FOR_LIBRARY_TAB, source: PageId.LIBRARY };
    // The configuration may take a while. If the user has left the library by then, the search
    // page must not open over the screen they went to.
    if (this.isShown()) await this.navigation.open(RouterLinks.SEARCH, state);
  });

  private presentToastForOffline(): void {
    this.toasts.showToast('OFFLINE_WARNING_QRXUI_1', { cssClass: 'toastHeader offline', position: 'top' });
  }
}
