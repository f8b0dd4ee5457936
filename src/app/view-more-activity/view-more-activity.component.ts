/*
 * Shows one whole list and opens what is tapped in it. The navigation state picks the list: local
 * contents, a searched section or the user's courses. load goes through mapper to the reader of
 * that list, and the count and the cards follow from the signals that are filled. A section's
 * course is first handed to CourseOpener, which may offer its batches, while an enrolled course or
 * a local content goes straight to its details. The state must have a headerTitle: without one
 * nothing is read, and the screen goes back once it has been entered.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { Content, ContentData, EnrolledCourse } from '@sdk';
import { FailureNoticeComponent } from '@src/app/components/failure-notice/failure-notice.component';
import { ViewAllCardComponent } from '@src/app/components/view-all-card/view-all-card.component';
import {
  ContentFilterConfig,
  Environment,
  InteractSubtype,
  type PageId,
  RouterLinks,
  ViewMore,
} from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { AppGlobalService } from '@src/services/app-global.service';
import { CourseOpener } from '@src/services/courses/course-opener.service';
import { OwnCourseCards } from '@src/services/courses/own-course-cards.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { LoaderService } from '@src/services/loader.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { getContentImg } from '@src/util/content-image';
import { detailsRouteOf } from '@src/util/details-route';
import { newestOnly } from '@src/util/newest-only';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { tappedObject } from '@src/util/tapped-object';
import { whileShown } from '@src/util/while-shown';
import { CourseCardComponent } from '@widgets/cards/course-card.component';
import { MyCourseCardComponent } from '@widgets/cards/my-course-card.component';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { firstValueFrom } from 'rxjs';
import { CourseWindows } from './course-windows';
import type { ViewMoreNavState } from './nav-state';

const RECENTLY_VIEWED_LIMIT = 20;

/** The whole of a list that another screen shows the beginning of: the user's courses, a section of courses, or contents. */
@Component({
  selector: 'app-view-more-activity',
  imports: [
    CardGroupDirective,
    CourseCardComponent,
    FailureNoticeComponent,
    InGroupsPipe,
    IonContent,
    MyCourseCardComponent,
    TranslatePipe,
    ViewAllCardComponent,
  ],
  providers: [CourseWindows],
  templateUrl: './view-more-activity.component.html',
  styleUrl: './view-more-activity.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ViewMoreActivityComponent {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly navigation = inject(NavigationService);
  private readonly opener = inject(CourseOpener);
  private readonly ownCards = inject(OwnCourseCards);
  private readonly pictures = inject(CardPictureService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  protected readonly getContentImg = getContentImg;
  protected readonly localCourses = inject(LocalCourseService);
  protected readonly section = inject(CourseWindows);

  protected readonly navParams = this.navigation.state<ViewMoreNavState>();
  // Analyses know this screen's taps by the name of the list.
  private readonly telemetry = screenTelemetry(this.navParams.pageName as PageId, Environment.HOME);
  /**
   * The callback runs when the screen is shown; the function that comes back is asked after a wait
   * whether the user is still here, before a toast is shown or a course is opened.
   */
  private readonly isShown = whileShown((visit) => {
    this.header.showHeaderWithBackButton();
    const isOfMine = this.navParams.pageName === ViewMore.PAGE_COURSE_ENROLLED;
    if (isOfMine) this.localCourses.onReturn(visit, () => this.localCourses.getEnrolledCourses(true));
  });
  private readonly nextRead = newestOnly();
  /**
   * Set only after a read that succeeded. Until then myCourses is undefined, which keeps a list
   * that is not read yet apart from an empty one.
   */
  private readonly wasMineRead = signal(false);

  protected readonly localContentsCard = !!this.navParams.pageName?.startsWith('resource.');
  /** Of these two and the section's list, only one is ever read. */
  protected readonly myCourses = computed((): readonly EnrolledCourse[] | undefined =>
    this.wasMineRead() ? this.appGlobal.getEnrolledCourseList() : undefined,
  );
  protected readonly myCards = computed(() => this.ownCards.cardsOf(this.myCourses() ?? []));
  protected readonly localContents = signal<readonly Content[] | undefined>(undefined);
  /**
   * An empty list counts as 0 and hides the lists after it, as ?? passes over only null and
   * undefined; with no list read there is no count.
   */
  protected readonly count = computed(
    () => (this.myCourses() ?? this.localContents() ?? this.section.searchList())?.length,
  );
  protected readonly hasFailed = signal(false);

  constructor() {
    // Reads again without the loader or a toast: if that fails, the old contents stay and the
    // error goes to the console.
    onTopic(
      'savedResources:update',
      ({ update }) => update && this.localContentsCard && this.getLocalContents().catch(console.error),
    );
    if (this.navParams.headerTitle) void this.load();
  }

  /**
   * Waits for the end of the transition; going back from the constructor would start while this
   * screen is still being opened.
   */
  ionViewDidEnter(): void {
    if (!this.navParams.headerTitle) void this.navigation.back();
  }

  protected async loadMore(): Promise<void> {
    if (this.network.networkInfo().isNetworkAvailable) await this.load();
    else this.toasts.showToast('NO_INTERNET_TITLE');
  }

  protected openEnrolledCourse(content: EnrolledCourse): void {
    void this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
  }

  protected readonly openCourseDetails = oneAtATime(async (course: ContentData) => {
    // openDetails is handed over for a course that opens at once. With no open batch the course
    // opens too, and the toast says why nothing was offered.
    const outcome = await this.opener.checkRetiredOpenBatch(course, {
      isWanted: this.isShown,
      openDetails: (content) => this.navigateToDetailsPage(content),
    });
    if (outcome === 'no batches') this.toasts.showToast('NO_BATCHES_AVAILABLE');
  });

  protected navigateToDetailPage(content: Content): void {
    // A card out of reach does nothing when tapped, and the tap isn't recorded either.
    if (!this.pictures.isInReach(content)) return;
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object: tappedObject(content), values: {} });
    void this.navigateToDetailsPage(content);
  }

  private navigateToDetailsPage(content: Content | ContentData): Promise<boolean> {
    return this.navigation.open(detailsRouteOf(content), { content });
  }

  protected readonly load = oneAtATime(async () => {
    // Errors of a read end here, so callers needn't catch them. hasFailed is set even when the
    // user has left, while the toast would then fall on another screen.
    try {
      await this.loaders.withLoader(this.mapper());
    } catch (error) {
      console.error('The list was not read', error);
      this.hasFailed.set(true);
      if (this.isShown()) this.toasts.showToast('ERROR_FETCHING_DATA');
    }
  });

  private async mapper(): Promise<void> {
    // A page name that is neither one of local contents nor the popular section is taken for the
    // user's courses.
    const { pageName, requestParams = { request: {} } } = this.navParams;
    if (this.localContentsCard) return this.getLocalContents();
    if (pageName === ViewMore.PAGE_COURSE_POPULAR) return this.section.search(requestParams);
    // A falsy result means that the read failed. It is turned into an error for load to catch, and
    // wasMineRead stays as it was.
    if (!(await this.localCourses.getEnrolledCourses())) throw new Error("The user's courses were not read");
    this.wasMineRead.set(true);
  }

  private async getLocalContents(): Promise<void> {
    // Taken before the first await, so the order of the calls decides and not that of the answers:
    // if an update starts a second read and that one answers first, the late answer of the first
    // is dropped.
    const isOutdated = this.nextRead();
    const { pageName, uid, audience } = this.navParams;
    const which =
      pageName === ViewMore.PAGE_RESOURCE_RECENTLY_VIEWED
        ? { recentlyViewed: true, contentTypes: [], limit: RECENTLY_VIEWED_LIMIT }
        : { contentTypes: await this.forms.getSupportedContentFilterConfig(ContentFilterConfig.NAME_LIBRARY) };
    const contents = await firstValueFrom(this.contents.getContents({ uid, audience, ...which }));
    if (!isOutdated()) this.localContents.set(contents);
  }
}
