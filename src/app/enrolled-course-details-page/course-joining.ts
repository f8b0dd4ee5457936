/*
 * Reads the batches of one course and takes the user through joining and leaving. A search fills
 * `batches` or sets `hasFailed`, and the computed signals derive from these what can be joined and
 * whether the offline notice is due. Joining goes from a tap through the batches to the join
 * service or to the list of batches, while leaving goes from the menu through a question to
 * `CourseEnrolment`, which holds the user's record. Each of the user's ways is wrapped in
 * `oneAtATime`. An instance has to be made in an injection context.
 */
import { computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { ContentData, CourseBatch } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { ContentActionsComponent } from '@src/app/components/content-actions/content-actions.component';
import { EventTopics, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { CourseJoinService } from '@src/services/courses/course-join.service';
import { openBatchesOf, splitBatches } from '@src/services/courses/open-batches';
import { Events } from '@src/services/events.service';
import { LoaderService } from '@src/services/loader.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PlatformClock } from '@src/services/platform-clock.service';
import { PopoverService } from '@src/services/popover.service';
import { type Answer, QuestionService } from '@src/services/question.service';
import { ToastService } from '@src/services/toast.service';
import { newestOnly } from '@src/util/newest-only';
import { oneAtATime } from '@src/util/one-at-a-time';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import type { CourseEnrolment } from './course-enrolment';
import type { CourseTelemetry } from './course-telemetry';

/** The open batches of a course, and the user's ways into one and out of it. */
export class CourseJoining {
  private readonly clock = inject(PlatformClock);
  private readonly courses = inject(COURSE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly join = inject(CourseJoinService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly isShown = whileShown();
  /**
   * Each search draws its own check from here. One that has been overtaken by a later search
   * learns so from it, and leaves the signals alone.
   */
  private readonly beginSearch = newestOnly();

  private readonly isOnline = computed(() => this.network.networkInfo().isNetworkAvailable);
  /** The last search for batches. */
  readonly hasFailed = signal(false);
  /** Absent until the server has answered. */
  readonly batches = signal<readonly CourseBatch[] | undefined>(undefined);
  /**
   * Counts all batches that were read, also those that are closed to newcomers. With two batches
   * of which one is open this is undefined, and the user gets the list.
   */
  readonly onlyBatch = computed(() => (this.batches()?.length === 1 ? this.batches()?.[0] : undefined));
  /** Those of them that can still be joined. */
  readonly openBatches = computed(
    () => this.batches()?.filter(({ enrollmentEndDate }) => !this.clock.isOver(enrollmentEndDate)) ?? [],
  );
  /**
   * A failure while the phone is online isn't told as being offline, and who is enrolled already
   * needs no batches to join.
   */
  readonly showOfflineSection = computed(
    () => this.hasFailed() && !this.isOnline() && !this.enrolment.isAlreadyEnrolled(),
  );

  constructor(
    private readonly courseId: string,
    private readonly enrolment: CourseEnrolment,
    private readonly telemetry: CourseTelemetry,
  ) {
    // `takeUntilDestroyed` without an argument finds the page's `DestroyRef` by injection, so this
    // has to stay in the constructor.
    this.network.networkAvailability$.pipe(takeUntilDestroyed()).subscribe((isOnline) => {
      // Only a failed search is repeated. Batches that were read before the connection broke stay
      // as they are.
      if (isOnline && this.hasFailed()) void this.getAllBatches();
    });
  }

  /** Never rejects: the page tells of a failure. */
  async getAllBatches(): Promise<void> {
    const isOutdated = this.beginSearch();
    // Cleared before the request, so that the notice of the last failure goes away while the new
    // attempt runs.
    this.hasFailed.set(false);
    try {
      const batches = await firstValueFrom(this.courses.getCourseBatches(openBatchesOf(this.courseId)));
      if (!isOutdated()) this.batches.set(batches);
    } catch (error) {
      // The late failure of an older search must not put an error over the batches that a newer
      // one has brought.
      if (isOutdated()) return;
      logFailure(`The batches of ${this.courseId} were not read`, error);
      // `batches` keeps what an earlier search has found, so a failed repetition doesn't empty the
      // page.
      this.hasFailed.set(true);
    }
  }

  /** After a tap on a lesson. */
  readonly joinTraining = oneAtATime(async (course: ContentData) => {
    // Goes on only when the join service resolves to something truthy.
    if (await this.join.joinTraining()) await this.navigateToBatchListPage(course);
  });

  /** Joins the only batch, or has the user choose one. */
  readonly navigateToBatchListPage = oneAtATime(async (course: ContentData) => {
    const values = { enrollReq: openBatchesOf(this.courseId) };
    this.telemetry.touched(InteractSubtype.ENROLL_CLICKED, { values, correlation: undefined });
    // Stands after the telemetry, so the tap is recorded offline too.
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return;
    // The first attempt may have failed. Who goes back while it is repeated doesn't want to join.
    const isReady = this.batches() || (await this.loaders.untilBack(this.getAllBatches().then(() => true)));
    // `getAllBatches` never rejects and its result is mapped to true, so a falsy `isReady` doesn't
    // mean that the search has failed.
    if (!isReady || !this.isShown()) return;
    // A failed search shows itself here, by batches that are still absent. An empty list passes
    // this line and is answered by the next one.
    if (!this.batches()) return this.toasts.showToast('ERROR_FETCHING_DATA');
    if (!this.openBatches().length) return this.toasts.showToast('NO_BATCHES_AVAILABLE');

    const { object: telemetryObject, rollup: objRollup, correlation: corRelationList } = this.telemetry.about;
    const joined = { course, telemetryObject, objRollup, corRelationList };
    // At least one batch is open at this point, so an only batch is an open one.
    const batch = this.onlyBatch();
    if (!batch)
      return this.navigation.open(RouterLinks.COURSE_BATCHES, { ...joined, ...splitBatches(this.batches()!) });
    const userId = this.appGlobal.getUserId();
    // Without a user there is no request to record, and no outcome for which the batches would be
    // read again.
    if (!userId) return this.join.enrollIntoBatch(batch, joined);

    const request = this.localCourses.prepareEnrollCourseRequest(userId, batch, this.courseId);
    // Recorded under the page of the batches, and without the details of the course that `touched`
    // would add.
    this.telemetry.touchedPlainly(InteractSubtype.ENROLL_CLICKED, {
      pageId: PageId.COURSE_BATCHES,
      values: this.localCourses.prepareRequestValue(request),
    });
    // It may have been closed since the batches were read.
    if (!(await this.join.enrollIntoBatch(batch, joined))) void this.getAllBatches();
  });

  /** The menu at the tapped icon, whose one entry leads out of the batch. */
  readonly showOverflowMenu = oneAtATime(async (event: Event, content: ContentData) => {
    const inputs = { content, pageName: PageId.COURSE_DETAIL };
    const options = { event, cssClass: 'leave-training-popup', showBackdrop: false };
    const choice = await this.popovers.openPopover(ContentActionsComponent, inputs, options);
    // A menu that is closed without a choice may give nothing, hence the `?.`. The question comes
    // only after the entry was chosen.
    if (choice?.unenroll && (await this.confirmsLeaving())) await this.handleUnenrollment();
  });

  private confirmsLeaving(): Promise<Answer> {
    // `as const` keeps the two keys as literal types. As plain strings they wouldn't pass for text
    // keys.
    const [heading, title] = ['LEAVE_TRAINING_HEADING', 'UNENROLL_CONFIRMATION_MESSAGE'] as const;
    return this.questions.ask({ heading, title, yes: 'CONFIRM', no: 'CANCEL' });
  }

  private async handleUnenrollment(): Promise<void> {
    // Read after the question, not before: the record may have changed or gone while the dialog
    // was open.
    const record = this.enrolment.record();
    if (!record) return;
    try {
      // `unenrol` changes the page's batch only after the server has agreed, so a refusal leaves
      // the enrolment as it was.
      await this.loaders.withLoader(this.enrolment.unenrol(record));
    } catch (error) {
      console.error(`${this.courseId} was not left`, error);
      this.telemetry.happened(InteractSubtype.UNENROL_FAILURE);
      this.toasts.showToast(this.network.explains(error) ? 'ERROR_NO_INTERNET_MESSAGE' : 'SOMETHING_WENT_WRONG');
      return;
    }
    this.toasts.showToast('COURSE_UNENROLLED');
    // Published only on success, when the user's courses have been read again.
    this.events.publish(EventTopics.UNENROL_COURSE_SUCCESS, {});
    this.telemetry.happened(InteractSubtype.UNENROL_SUCCESS);
  }
}
