/*
 * Fills the courses tab with two lists of cards, the user's enrolled courses and the offered rows,
 * and decides when to load them again. MyCourses, CourseSections and CourseTaps are provided by
 * the component itself, so their state belongs to one page instance. The loading methods hand
 * nothing back to the page: the computed lists read the signals of those services, and the view
 * follows. A first visit, a pull, a retry, a new profile or language and a returning connection
 * load both halves, while a channel change reloads the offered rows alone.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { connectionType } from '@platform/network';
import type { ContentData, EnrolledCourse } from '@sdk';
import { SignInCardComponent } from '@src/app/components/sign-in-card/sign-in-card.component';
import {
  ContentFilterConfig,
  ContentType,
  Environment,
  EventTopics,
  InteractSubtype,
  InteractType,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { HideHeaderFooterDirective } from '@src/directives/hide-header-footer.directive';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { OwnCourseCards } from '@src/services/courses/own-course-cards.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { LoaderService } from '@src/services/loader.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PopoverService } from '@src/services/popover.service';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import { ToastService } from '@src/services/toast.service';
import { isAccessibleForNonStudentRole } from '@src/util/active-profile';
import { getContentImg } from '@src/util/content-image';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { CourseCardGridTypes } from '@widgets/index';
import { CourseCardsHlistComponent } from '@widgets/layouts/course-cards-hlist.component';
import { PageFilterPage } from '../page-filter/page-filter.page';
import { CourseSections } from './course-sections';
import { CourseTaps } from './course-taps';
import { MyCourses } from './my-courses';

/** The courses tab: the user's own courses, and below them the rows that the platform offers. */
@Component({
  selector: 'app-courses',
  imports: [
    CourseCardsHlistComponent,
    HideHeaderFooterDirective,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    NgTemplateOutlet,
    SignInCardComponent,
    TranslatePipe,
  ],
  providers: [CourseSections, CourseTaps, MyCourses],
  templateUrl: './courses.page.html',
  styleUrl: './courses.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoursesPage {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly ownCards = inject(OwnCourseCards);
  private readonly popovers = inject(PopoverService);
  private readonly scanner = inject(QuorvelQRScanner);
  private readonly telemetry = screenTelemetry(PageId.COURSES, Environment.HOME);
  protected readonly mine = inject(MyCourses);
  protected readonly sections = inject(CourseSections);
  protected readonly taps = inject(CourseTaps);

  protected readonly courseCardType = CourseCardGridTypes;
  protected readonly isOnline = computed(() => this.network.networkInfo().isNetworkAvailable);
  /**
   * All three conditions must hold, so a signed-in user does not get the card even when the
   * configuration flag is on.
   */
  protected readonly showSignInCard = computed(
    () =>
      !this.appGlobal.isUserLoggedIn() &&
      isAccessibleForNonStudentRole(this.appGlobal.getGuestUserType()) &&
      this.appGlobal.DISPLAY_SIGNIN_FOOTER_CARD_IN_COURSE_TAB_FOR_TEACHER(),
  );
  /**
   * The list depends on the connection too, because asCard reads isOnline: going offline or online
   * rebuilds the cards with other pictures, without a new load.
   */
  protected readonly myCards = computed(() =>
    this.ownCards.cardsOf(this.mine.enrolledCourses()).map((card, place) => this.asCard(card, place)),
  );
  /**
   * Places count within a section: two sections of three and two courses give 0, 1, 2 and then 0,
   * 1.
   */
  protected readonly rows = computed(() =>
    this.sections.popularAndLatestCourses().map((section) => ({
      section,
      cards: section.contents.map((course, place) => {
        const info_to_display = this.localCourses.getCourseSectionHTMLData(course);
        // The spread makes a new object, so the course held in the sections signal stays without
        // info_to_display.
        return this.asCard({ ...course, info_to_display }, place);
      }),
    })),
  );
  /**
   * Also true when there are no rows at all, since every() holds for an empty list. Rows with 0
   * and 3 cards give false.
   */
  protected readonly hasNoCourses = computed(() => this.rows().every(({ cards }) => !cards.length));

  /** Else a link has opened it above a play. */
  private readonly isTab = this.navigation.isInFront(RouterLinks.COURSE_TAB);
  private readonly isShown = whileShown((visit) => this.enter(visit));
  private isFirstVisit = true;
  /**
   * Kept from the topic until the next visit, when enter passes it on with the configuration
   * event.
   */
  private isOnBoardingCardCompleted = false;

  constructor() {
    // Has to run in the constructor, because takeUntilDestroyed() without an argument needs an
    // injection context.
    this.subscribeUtilityEvents();
    const values = { 'network-type': connectionType() };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.EXTRA_INFO, { pageId: PageId.LIBRARY, values });
  }

  protected refresh({ target }: RefresherCustomEvent): void {
    // Closes the pull indicator at once instead of holding it until the loads end.
    void target.complete();
    this.telemetry.touched(InteractSubtype.PULL_TO_REFRESH);
    // The old rows go before the load starts, so hasNoCourses is true until new ones arrive. The
    // enrolled courses stay visible meanwhile.
    this.sections.popularAndLatestCourses.set([]);
    this.getCourseTabData();
  }

  protected retryShowingPopularCourses(): void {
    if (this.isOnline()) this.getCourseTabData();
    else this.taps.showOfflineWarning();
  }

  /**
   * Both loads start together and neither waits for the other. Calls may overlap: in MyCourses an
   * outdated read leaves the loader on for the newest one to switch off.
   */
  private getCourseTabData(): void {
    void this.mine.getEnrolledCourses(true);
    void this.sections.getPopularAndLatestCourses();
  }

  private enter(visit: Visit): void {
    const buttons = ['search', 'filter', 'download'];
    visit.keepHeader((header) =>
      this.isTab ? header.showHeaderWithHomeButton(buttons) : header.showHeaderWithBackButton(buttons),
    );
    visit.onHeader(({ name }) => this.handleHeaderEvents(name));
    this.appGlobal.generateConfigInteractEvent(PageId.COURSES, this.isOnBoardingCardCompleted);
    // Later visits keep the offered rows as they are and read the enrolled courses again when the
    // local service may have news.
    if (this.isFirstVisit) this.getCourseTabData();
    else if (this.localCourses.mayHaveNews()) void this.mine.getEnrolledCourses(true);
    // Cleared after the check above; done earlier, the first visit would skip the full load.
    this.isFirstVisit = false;
    this.localCourses.onReturn(visit, () => this.mine.getEnrolledCourses(true));
  }

  private subscribeUtilityEvents(): void {
    const loadSections = () => this.sections.getPopularAndLatestCourses();
    onTopic(AppGlobalService.PROFILE_OBJ_CHANGED, () => this.getCourseTabData());
    onTopic('subOrgIds:update', loadSections);
    onTopic(EventTopics.COURSE_PAGE_ASSEMBLE_CHANNEL_CHANGE, loadSections);
    // Also the user's own courses, whose cards carry a worded date.
    onTopic('onAfterLanguageChange:update', () => this.getCourseTabData());
    onTopic(EventTopics.TAB_CHANGE, (tab) => {
      // Coming back to the tab drops a filter that is in force. Without one there is nothing to
      // undo, and the rows are left alone.
      if (tab === RouterLinks.COURSES && this.sections.appliedFilter()) void this.sections.applyFilter(undefined);
    });
    onTopic('onboarding-card:completed', (card) => (this.isOnBoardingCardCompleted = card.isOnBoardingCardCompleted));
    // The topic names the page that the scanner is meant for, so requests for other pages are
    // passed over here.
    onTopic('event:showScanner', ({ pageName }) => pageName === PageId.COURSES && this.scanner.startScanner(pageName));
    // The offline notice goes with the outage, and would leave an empty page behind.
    this.network.networkAvailability$.pipe(takeUntilDestroyed()).subscribe((isOnline) => {
      // Reloads just when the rows failed for lack of a connection. A page that already shows
      // courses is not disturbed by a network that comes and goes.
      if (isOnline && this.sections.trouble() === 'ERROR_NO_INTERNET_MESSAGE') this.getCourseTabData();
    });
  }

  private handleHeaderEvents(button: string): void {
    if (button === 'search') void this.search();
    if (button === 'filter') void this.showFilter();
    if (button === 'download') {
      this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED);
      void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
    }
  }

  private readonly search = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.SEARCH_BUTTON_CLICKED);
    // Only to have the form at hand for the search; its answer is not needed here.
    void this.forms.getSupportedContentFilterConfig(ContentFilterConfig.NAME_COURSE);
    // Awaited so that the promise seen by oneAtATime lasts until the navigation has settled.
    await this.navigation.open(RouterLinks.SEARCH, { contentType: ContentType.FOR_COURSE_TAB, source: PageId.COURSES });
  });

  private readonly showFilter = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.FILTER_BUTTON_CLICKED);
    const filter = await this.loaders.untilBack(this.forms.getCourseFilterConfig());
    // The user may have left while the configuration was loading, and the popover would then open
    // above another screen. A missing configuration ends here silently, whereas an empty one gets
    // the toast below.
    if (!filter || !this.isShown()) return;
    if (!filter.length) return this.toasts.showToast('ERROR_FETCHING_DATA');
    const inputs = { filter, applied: this.sections.appliedFilter(), pageId: PageId.COURSES };
    const answer = await this.popovers.openPopover(PageFilterPage, inputs, { cssClass: 'qv-popover resource-filter' });
    // Closing the popover without an answer sends no telemetry and keeps the current filter.
    if (!answer) return;
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.APPLY_FILTER_CLICKED, {
      pageId: PageId.COURSE_PAGE_FILTER,
      values: { filters: answer.filters },
    });
    // An answer without apply has been recorded above, but leaves the rows unchanged.
    if (answer.apply) void this.sections.applyFilter(answer.filters);
  });

  /** Without a connection the app's own picture stands in for the course's. */
  private asCard<Course extends ContentData | EnrolledCourse>(course: Course, place: number) {
    // place and cardImg follow the spread, so they win over properties of the same name in the
    // course.
    return { ...course, place, cardImg: getContentImg(this.isOnline() ? course : {}) };
  }
}
