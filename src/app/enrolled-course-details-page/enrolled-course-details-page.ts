/*
 * Shows one course and keeps the user's enrolment, batch and progress in step with what the phone
 * and the platform know. The work lies in helper objects built once as fields, which share the
 * course identifier, a telemetry object and signals such as the enrolment record. A visit begins
 * in `enter`, which subscribes to events, reads the enrolment, waits for it briefly and only then
 * lets the loader follow the course. Later news leads to `lookForNews`, which reads the record
 * again and calls `followEnrolment` if the batch has changed. Taps on lessons go to the content
 * page with `lessonState`, unless the batch has not started yet.
 */
import { DatePipe, formatDate, NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Content, ContentEventType, EventNamespace } from '@sdk';
import { TextbookTocService } from '@src/app/collection-detail-qrx/textbook-toc-service';
import { CollectionChildComponent } from '@src/app/components/collection-child/collection-child.component';
import { FailureNoticeComponent } from '@src/app/components/failure-notice/failure-notice.component';
import { PbHorizontalComponent } from '@src/app/components/pb-horizontal/pb-horizontal.component';
import { QvDownloadPopupComponent } from '@src/app/components/popups/qv-download-popup/qv-download-popup.component';
import { type Segment, SegmentsComponent } from '@src/app/components/segments/segments.component';
import { SkeletonItemComponent } from '@src/app/components/skeleton-item/skeleton-item.component';
import { EventTopics, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { CountedPipe } from '@src/pipes/counted.pipe';
import { CSAPipe } from '@src/pipes/csa.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService, type HeaderEvent } from '@src/services/app-header.service';
import { CollectionDownload } from '@src/services/content/collection-download';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { Events } from '@src/services/events.service';
import { LandingService } from '@src/services/landing.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { isUnit } from '@src/util/content-tree';
import { identifierOf } from '@src/util/content-util';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline, shareSocialOutline, trashOutline } from 'ionicons/icons';
import { filter, firstValueFrom, timer } from 'rxjs';
import { CourseActions } from './course-actions';
import { CourseEnrolment } from './course-enrolment';
import { CourseInfoComponent } from './course-info/course-info.component';
import { CourseJoining } from './course-joining';
import { CourseLoader } from './course-loader';
import { CourseProgress } from './course-progress';
import { CourseTelemetry } from './course-telemetry';
import type { EnrolledCourseDetailsNavState } from './nav-state';

// Registers the icons by name, so that `ion-icon` can draw `cloud-download-outline` and the others
// without fetching an SVG file.
addIcons({ cloudDownloadOutline, shareSocialOutline, trashOutline });

type SegmentType = 'info' | 'modules';
const SEGMENTS: readonly Segment<SegmentType>[] = [
  { value: 'info', label: 'TRAINING_INFO' },
  { value: 'modules', label: 'TRAINING_MODULES' },
];

/** A phone that has never read the user's courses asks for them. On a bad line the course is shown before. */
const WAIT_FOR_ENROLMENT = 1000;

/** One course: what it is about and how to join it; for those who have, its lessons and their progress. */
@Component({
  selector: 'app-enrolled-course-details-page',
  imports: [
    CollectionChildComponent,
    CountedPipe,
    CourseInfoComponent,
    CSAPipe,
    DatePipe,
    FailureNoticeComponent,
    IonContent,
    IonIcon,
    NgTemplateOutlet,
    PbHorizontalComponent,
    QvDownloadPopupComponent,
    SegmentsComponent,
    SkeletonItemComponent,
    TranslatePipe,
  ],
  // A lesson that is tapped here must not move a textbook's page below.
  providers: [TextbookTocService],
  templateUrl: './enrolled-course-details-page.html',
  styleUrl: './enrolled-course-details-page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EnrolledCourseDetailsPage {
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly watch = inject(DownloadWatchService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly landing = inject(LandingService);
  private readonly navigation = inject(NavigationService);
  private readonly localCourses = inject(LocalCourseService);

  /**
   * The empty `content` stands in when the navigation state brings none, so the fields below can
   * still be built. `enter` then finds no identifier and goes back.
   */
  private readonly state = { content: {}, ...this.navigation.state() } as EnrolledCourseDetailsNavState;
  private readonly identifier = identifierOf(this.state.content);
  /**
   * The order of these fields matters, since each initialiser reads the ones above it: the loader
   * needs the telemetry, joining needs the enrolment, and progress needs both the enrolment and
   * the loader.
   */
  protected readonly telemetry = new CourseTelemetry(this.state);
  /**
   * The callback is an arrow function because `showTree` uses `enrolment`, which has no value yet
   * when this line runs.
   */
  protected readonly loader = new CourseLoader(this.state.content, this.telemetry, () => this.showTree());
  protected readonly enrolment = new CourseEnrolment(this.state.content);
  protected readonly joining = new CourseJoining(this.identifier, this.enrolment, this.telemetry);
  protected readonly progress = new CourseProgress(this.enrolment.record, this.loader.childrenData);
  protected readonly download = new CollectionDownload({
    identifier: this.identifier,
    pageId: PageId.COURSE_DETAIL,
    storedNodes: this.loader.storedNodes,
    arrival: this.loader.arrival,
    reload: () => this.loader.setChildContents(),
  });
  /** Its rating and credits have no control on the page. */
  readonly actions = new CourseActions(this.telemetry);

  /**
   * The template reaches only members of the class, so the imported function and the constant are
   * repeated here.
   */
  protected readonly isUnit = isUnit;
  protected readonly segments = SEGMENTS;
  /** Turns to the modules when the user is found enrolled, and stays when she leaves the course. */
  protected readonly segmentType = linkedSignal<boolean, SegmentType>({
    source: this.enrolment.isAlreadyEnrolled,
    // Runs again only when the enrolment flag changes, so a tab picked by hand stays until then.
    // With the flag going false, true, false the values are 'info', 'modules', 'modules', the last
    // one kept from `previous`.
    computation: (isEnrolled, previous) => (isEnrolled ? 'modules' : (previous?.value ?? 'info')),
  });
  /** The identifier of the open module: it stays open when the tree is replaced. */
  protected readonly shownGroup = signal<string | undefined>(undefined);
  protected readonly showCredits = signal(false);
  /**
   * Calls `enter` with a visit that holds the subscriptions. Read as a signal, it tells code that
   * has awaited something whether the page is still in front of the user.
   */
  private readonly isShown = whileShown((visit) => this.enter(visit));
  /**
   * Set by the first toggle, whether by tap or by `openFirstModule`, and never reset. A module
   * that the user has closed is therefore not opened again when the tree is replaced.
   */
  private hasOpenedModule = false;
  /** The one of which the page has asked last how it stands. */
  private followedBatch?: string;

  protected readonly isCreator = computed(() => {
    const userId = this.appGlobal.getSessionData()?.userToken;
    // Without the check on `userId`, a missing session and a course not yet loaded would compare
    // undefined with undefined, and anybody would count as the creator.
    return !!userId && this.loader.contentDetail()?.contentData['createdBy'] === userId;
  });
  protected readonly certificateNote = computed((): TextKey => {
    if (this.loader.contentDetail()?.contentData['certificate']) return 'TO_EARN_CERTIFICATE';
    return `COMPLETE_${this.progress.isAtAssessment() ? 'ASSESSMENT' : 'TRAINING'}_TO_EARN_CERTIFICATE`;
  });

  constructor() {
    // `handleBack` is a field declared further down, but all field initialisers have run before
    // the constructor's body does.
    onBack((isNavBack) => this.handleBack(isNavBack));
    onTopic(EventTopics.ENROL_COURSE_SUCCESS, ({ courseId, batchId }) => {
      // The topic is heard for other courses too; those leave this page as it is.
      if (courseId !== this.identifier) return;
      // Marks the user as joined at once, before either read has answered.
      this.enrolment.takeAsJoined(batchId);
      // What the phone knows of it comes first: a lesson may be played before the line says anything.
      void this.enrolment
        .read()
        .then(() => this.enrolment.read(true))
        .then(() => this.followEnrolment());
    });
    onTopic(EventTopics.UNENROL_COURSE_SUCCESS, () => this.followEnrolment());
  }

  protected onSegmentChange(segment: SegmentType): void {
    this.segmentType.set(segment);
    const { TRAINING_MODULE_CLICKED, TRAINING_INFO_CLICKED } = InteractSubtype;
    this.telemetry.touched(segment === 'modules' ? TRAINING_MODULE_CLICKED : TRAINING_INFO_CLICKED);
  }

  protected toggleGroup(module: Content): void {
    // Read before the signal is set, because the telemetry needs the state before the tap. With A
    // open, a tap on B gives false and puts B in A's place; a second tap on B gives true and
    // closes it, so at most one module is open.
    const isOpen = this.shownGroup() === module.identifier;
    this.hasOpenedModule = true;
    this.shownGroup.set(isOpen ? undefined : module.identifier);
    this.telemetry.moduleToggled(module, isOpen);
  }

  protected readonly startContent = oneAtATime(async (lesson: Content) => {
    this.telemetry.touched(InteractSubtype.START_CLICKED);
    // The tap has been reported by now, but `lessonOpened` is sent only for a lesson that really
    // opens.
    if (this.enrolment.isBatchNotStarted()) return this.tellStartDate();
    this.telemetry.lessonOpened(lesson);
    await this.navigation.open(RouterLinks.CONTENT_DETAILS, { ...this.lessonState(), content: lesson });
  });

  protected readonly resumeContent = oneAtATime(async ({ identifier }: Content) => {
    this.telemetry.touched(InteractSubtype.RESUME_CLICKED);
    // The organiser may have put the start off since: nothing would count.
    if (this.enrolment.isBatchNotStarted()) return this.tellStartDate();
    // Unlike `startContent`, this hands over only the identifier of the lesson, and adds the
    // enrolment record as the card from which the course is resumed.
    await this.navigation.open(RouterLinks.CONTENT_DETAILS, {
      ...this.lessonState(),
      content: { identifier },
      isResumedCourse: true,
      resumedCourseCardData: this.enrolment.record(),
    });
  });

  protected readonly showDownloadConfirmationAlert = oneAtATime(async ({ contentData }: Content) => {
    const question = await this.download.ask(contentData);
    // The notice about the start date appears while the question is still open and does not
    // prevent the download.
    if (question && this.enrolment.isBatchNotStarted()) this.tellStartDate();
    // Without a question, or with one closed by anything but a yes, nothing is downloaded and no
    // tap is reported.
    if (!(await question?.closed)) return;
    this.telemetry.touchedPlainly(InteractSubtype.DOWNLOAD_ALL_BUTTON_CLICKED);
    await this.download.downloadAll(contentData, this.telemetry.about);
  });

  /** Nothing more of the course is fetched, and its page is left. */
  protected readonly cancelDownload = oneAtATime(async (course: Content) => {
    this.telemetry.downloadCancelled(course);
    await this.download.cancel();
    // The user may have gone elsewhere while the download was being cancelled; leaving now would
    // take her off another page. It calls `leave` and not `goBack`, so no course update is
    // published.
    if (this.isShown()) await this.leave();
  });

  protected readonly showDeletePopup = oneAtATime(async (content: Content) => {
    if ((await this.actions.showDeletePopup(content)) && this.isShown()) await this.goBack();
  });

  private async enter(visit: Visit): Promise<void> {
    if (!this.identifier) return this.navigation.back();
    this.header.showHeaderWithBackButton();
    visit.onHeader((event) => this.handleHeaderEvents(event));
    visit.onTopic('courseToc:content-clicked', () => this.explainLockedLesson());
    // A lesson is counted a moment after its end, when the user may be back already.
    const contentEvents = this.sdkEvents.events(EventNamespace.CONTENT);
    const counted = contentEvents.pipe(filter(({ type }) => type === ContentEventType.COURSE_STATE_UPDATED));
    visit.add(counted.subscribe(() => void Promise.all([this.lookForNews(false), this.followProgress()])));
    // A new version comes by itself when the list of courses names it.
    const renewed = this.watch.imported$.pipe(filter((identifier) => identifier === this.identifier));
    // The new tree is shown only after the children have been set. If that fails, the error is
    // logged and the tree on the page stays.
    visit.add(renewed.subscribe(() => void this.loader.setChildContents().then(() => this.showTree(), console.error)));
    this.localCourses.onReturn(visit, () => Promise.all([this.lookForNews(), this.followEnrolment()]));

    // Asked before the read starts, so that the read cannot influence the answer.
    const mayHaveNews = this.localCourses.mayHaveNews();
    const read = this.enrolment.read();
    // Registered before the search for news below: `followEnrolment` notes the batch in its first
    // step, so `lookForNews` follows again only if its fresh read finds another one.
    void read.then(() => this.followEnrolment());
    if (mayHaveNews) void read.then(() => this.lookForNews());
    // Goes on with whichever comes first: a read of 300 ms is waited for in full, one of 5 seconds
    // for 1000 ms only. The slow read is not dropped, and the steps hung on it above still run
    // when it ends.
    await Promise.race([read, firstValueFrom(timer(WAIT_FOR_ENROLMENT))]);
    // The page may have been left during the wait, and the loader must not start to follow a visit
    // that is over.
    if (visit.closed) return;
    // Comes before the loader starts, because the loader reports through this same telemetry
    // object. After a timeout the batch may still be undefined here.
    this.telemetry.populateCorRelationData(this.enrolment.record()?.batchId);
    this.loader.follow(visit);
  }

  /** For a header with these buttons; the arrow is `onBack`'s. */
  private handleHeaderEvents({ name, event }: HeaderEvent): void {
    const course = this.loader.contentDetail();
    // Until the course has loaded there is nothing to share or to leave, so the buttons do
    // nothing.
    if (!course) return;
    if (name === 'share') void this.actions.share(course);
    if (name === 'more' && event && this.enrolment.showUnenrollButton())
      void this.joining.showOverflowMenu(event, course.contentData);
  }

  /** The user may have joined or left on another phone, and an organiser may have put her into another batch. */
  private async lookForNews(isFresh = true): Promise<void> {
    await this.enrolment.read(isFresh);
    // Whoever has read the change.
    if (this.enrolment.record()?.batchId !== this.followedBatch) await this.followEnrolment();
  }

  /** Reads the user's batch and progress, and the batches that she could join. */
  private async followEnrolment(): Promise<void> {
    // Must be set before anything is awaited. `followProgress` ends in `lookForNews`, which calls
    // this method again while the batches differ; noting the batch first is what ends that circle.
    this.followedBatch = this.enrolment.record()?.batchId;
    await Promise.all([this.followBatch(), this.followProgress()]);
  }

  private async followBatch(): Promise<void> {
    await this.enrolment.getBatchDetails();
    // Both questions are put after the batch has been read, so that they are answered from the
    // present state. The list of batches is fetched only for a page still shown and a user who may
    // join.
    if (this.isShown() && this.enrolment.mayJoin()) await this.joining.getAllBatches();
  }

  /** The platform may know of lessons that were done on another phone, or say that the user is in this batch no longer. */
  private async followProgress(): Promise<void> {
    await this.progress.getContentState();
    // The progress call may have altered the stored enrolment, so the record is read again,
    // without asking for a fresh one.
    await this.lookForNews(false);
  }

  /** The course may have other lessons than before: how far the user is, is read anew. */
  private showTree(): void {
    void this.enrolment.read();
    this.openFirstModule();
  }

  private openFirstModule(): void {
    const first = this.loader.childrenData()?.find(isUnit);
    // Goes through `toggleGroup`, which also sets `hasOpenedModule`; a second tree thus opens
    // nothing by itself. As no module has been toggled yet, the toggle can only open.
    if (first && !this.hasOpenedModule && this.loader.isNewToDevice) this.toggleGroup(first);
  }

  /**
   * Answers a tap on a lesson that cannot be played yet: the start date for those enrolled, the
   * way to join for others, and nothing for the course's creator.
   */
  private explainLockedLesson(): void {
    const course = this.loader.contentDetail()?.contentData;
    if (!course || this.isCreator()) return;
    // Has to come before the next question: while the enrolment is unread, a user who has joined
    // would look like one who has not, and be asked to join.
    if (!this.enrolment.isKnown()) return this.toasts.showToast('LOADING');
    if (this.enrolment.isAlreadyEnrolled()) this.tellStartDate();
    else void this.joining.joinTraining(course);
  }

  private tellStartDate(): void {
    const startDate = this.enrolment.batch()?.startDate;
    if (!startDate) return this.toasts.showToast('COURSE_HAS_NOT_BEGUN');
    // Formatted in English, with short month, day and year, whatever language the message around
    // it is in.
    const day = formatDate(startDate, 'mediumDate', 'en-US');
    this.toasts.showToast(this.texts.translateMessage('COURSE_WILL_BE_AVAILABLE', day));
  }

  /**
   * What both ways into a lesson hand to the content page. Without an enrolment the batch is an
   * empty string and `course` is undefined.
   */
  private lessonState() {
    const course = this.enrolment.record();
    const contentState = { batchId: course?.batchId ?? '', courseId: this.identifier };
    const corRelation = this.telemetry.corRelationList();
    return { depth: '1', contentState, isChildContent: true, isCourse: true, course, corRelation };
  }

  private readonly handleBack = oneAtATime((isNavBack: boolean) => {
    // Reported before the navigation starts, while the page is still there.
    this.telemetry.ended(isNavBack);
    return this.goBack();
  });

  /**
   * Used for the back button and after a deletion: it tells the listeners that the course data may
   * have changed, then leaves.
   */
  private goBack(): Promise<unknown> {
    this.events.publish('event:update_course_data');
    return this.leave();
  }

  private leave(): Promise<unknown> {
    // Where the user lands depends on how she came, so only these three values from the navigation
    // state are passed on.
    const { source, isOnboardingSkipped, isFromChannelDeeplink } = this.state;
    return this.landing.leave({ source, isOnboardingSkipped, isFromChannelDeeplink });
  }
}
