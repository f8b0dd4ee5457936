import { inject, Injectable } from '@angular/core';
import { appName } from '@platform/app-version';
import { onResume } from '@platform/lifecycle';
import {
  type ContentData,
  type CorrelationData,
  type CourseBatch,
  type EnrollCourseRequest,
  type EnrolledCourse,
  LearningStatus,
  NetworkError,
  type Rollup,
  type TelemetryObject,
} from '@sdk';
import { refusalOf } from '@sdk/api/refusal-of';
import { currentAmong } from '@sdk/course/current-batch';
import { readBatch } from '@sdk/course/read-batch';
import { hasPassed } from '@sdk/util/dates';
import { logFailure } from '@sdk/util/log-failure';
import { parseRecord } from '@sdk/util/parse-record';
import { soon } from '@sdk/util/soon';
import {
  Environment,
  EventTopics,
  InteractSubtype,
  InteractType,
  PageId,
  PreferenceKey,
  RouterLinks,
} from '@src/app/constants';
import { AUTH_SERVICE, COURSE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import type { TextKey } from '@src/texts';
import { signedInUserId } from '@src/util/active-profile';
import { ContentUtil } from '@src/util/content-util';
import { dayMonthYear } from '@src/util/dates';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import type { Visit } from '@src/util/while-shown';
import { filter, firstValueFrom } from 'rxjs';
import { AppGlobalService } from './app-global.service';
import { Events } from './events.service';
import { LoaderService } from './loader.service';
import { NavigationService } from './navigation.service';
import { NetworkService } from './network.service';
import { PlatformClock } from './platform-clock.service';
import { TextService } from './text.service';
import { ToastService } from './toast.service';

export interface EnrollCourse {
  userId: string;
  batch: Pick<CourseBatch, 'id' | 'courseId' | 'status'> & Partial<CourseBatch>;
  pageId: PageId;
  /** For the card among the user's courses, until the platform's list names it. */
  course?: ContentData;
  /** For a batch that doesn't name its course. */
  courseId?: string;
  telemetryObject?: TelemetryObject;
  objRollup?: Rollup;
  corRelationList?: CorrelationData[];
}

const { NOT_STARTED, IN_PROGRESS } = LearningStatus;
const ALREADY_ENROLLED = 'USER_ALREADY_ENROLLED_COURSE';
/** What the user is told when the platform gives one of these reasons. */
const REFUSALS: Partial<Record<string, TextKey>> = {
  [ALREADY_ENROLLED]: 'ALREADY_ENROLLED_COURSE',
  COURSE_BATCH_ENROLLMENT_ENDED: 'COURSE_ENDED',
};
/** A user who goes to and fro on a weak line doesn't load it with the same list each time. */
const NEWS_EVERY = 60_000;
const INFO_ICON = '<img src="assets/imgs/ic_info.svg" alt="">';

/** Enrols users, also into the batch that a guest has chosen before signing in, and words the notes on course cards. */
@Injectable({ providedIn: 'root' })
export class LocalCourseService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly clock = inject(PlatformClock);
  private readonly courses = inject(COURSE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly network = inject(NetworkService);
  private readonly telemetry = screenTelemetry(PageId.COURSE_BATCHES, Environment.HOME);
  /** When a fresh list was last asked for on the present connection. */
  private askedAt = 0;

  constructor() {
    this.network.networkAvailability$.subscribe(() => (this.askedAt = 0));
  }

  /** Rejects unless the user is enrolled now, and has told the user why: callers only close their loaders. */
  async enrollIntoBatch({ userId, batch, courseId, course, pageId, ...about }: EnrollCourse): Promise<void> {
    const enrollReq = { batchId: batch.id, courseId: batch.courseId || courseId || '', userId };
    const report = (subtype: InteractSubtype, error?: string) =>
      this.telemetry.interact(InteractType.OTHER, subtype, {
        pageId,
        values: { ...this.prepareRequestValue(enrollReq), ...(error && { error }) },
        object: about.telemetryObject,
        rollup: about.objRollup,
        correlation: about.corRelationList,
      });
    try {
      const request = { ...enrollReq, batchStatus: batch.status, entry: entryOf(course, batch) };
      const isEnrolled = await firstValueFrom(this.courses.enrollCourse(request));
      if (!isEnrolled) throw new Error('The platform did not confirm the enrolment');
      report(InteractSubtype.ENROLL_SUCCESS);
    } catch (error) {
      const { code, message } = this.reasonOf(error);
      this.toasts.showToast(message);
      report(InteractSubtype.ENROLL_FAILED, code);
      throw error;
    }
  }

  /**
   * The same behind a loader. The screens that show the course are told, also when the user is in the batch already:
   * she has joined it on another phone, or here just before the answer was lost.
   */
  async join(enrolment: EnrollCourse): Promise<void> {
    try {
      await this.loaders.withLoader(this.enrollIntoBatch(enrolment));
      this.toasts.showToast('COURSE_ENROLLED');
    } catch (error) {
      if (refusalOf(error) !== ALREADY_ENROLLED) throw error;
      await this.loaders.withLoader(this.getEnrolledCourses(true));
    }
    const { batch, courseId = '' } = enrolment;
    this.events.publish(EventTopics.ENROL_COURSE_SUCCESS, { batchId: batch.id, courseId: batch.courseId || courseId });
  }

  prepareEnrollCourseRequest(userId: string, batch: EnrollCourse['batch'], courseId = ''): EnrollCourseRequest {
    return { batchId: batch.id, courseId: batch.courseId || courseId, userId, batchStatus: batch.status };
  }

  /** What the events of an enrolment tell of it. */
  prepareRequestValue(enrollReq: Partial<EnrollCourseRequest>) {
    return { enrollReq };
  }

  /** Completes the enrolment that waits for a sign-in. While the steps after a sign-in still run, it waits for their end. */
  async checkCourseRedirect(): Promise<void> {
    const session = await firstValueFrom(this.auth.getSession());
    if (session && !this.appGlobal.isSignInOnboardingCompleted())
      return this.appGlobal.isJoinTraningOnboardingFlow.set(true);
    const batch = await this.read<CourseBatch>(PreferenceKey.BATCH_DETAIL_KEY);
    const course = await this.read<ContentData>(PreferenceKey.COURSE_DATA_KEY);
    if (!batch || !course) return;
    if (session && course['createdBy'] !== session.userToken)
      return this.enrollBatchAfterlogin(session.userToken, batch, course);
    await this.forget(PreferenceKey.BATCH_DETAIL_KEY);
    this.events.publish('return_course');
  }

  /**
   * Gives the screens the signed-in user's courses: what the phone knows at once, and a fresh list, if one is asked for,
   * when it has come. Answers the latest, or nothing when they can't be read.
   */
  async getEnrolledCourses(returnFreshCourses = false): Promise<EnrolledCourse[] | undefined> {
    if (returnFreshCourses) this.askedAt = Date.now();
    try {
      const userId = await signedInUserId(this.auth);
      if (!userId) return await this.share(userId, []);
      const known = returnFreshCourses && (await firstValueFrom(this.courses.getKnownCourses(userId)));
      if (known) await this.share(userId, known);
      const courses = await firstValueFrom(this.courses.getEnrolledCourses({ userId, returnFreshCourses }));
      return await this.share(userId, courses);
    } catch (error) {
      logFailure("The user's courses were not read", error);
      return undefined;
    }
  }

  /**
   * Organisers and other phones change a user's courses. So a page that shows them reads a fresh list when the user comes to
   * it, if this says so, and in `onReturn`.
   */
  mayHaveNews(): boolean {
    return hasPassed(NEWS_EVERY, this.askedAt);
  }

  /** Calls `look` when the user comes back to the app on this visit, or the connection does, and there may be news. */
  onReturn(visit: Visit, look: () => unknown): void {
    const lookIfDue = () => this.mayHaveNews() && void look();
    visit.add(onResume(lookIfDue));
    visit.add(this.network.networkAvailability$.pipe(filter((isOnline) => isOnline)).subscribe(lookIfDue));
  }

  /**
   * The same for a tap, which can't wait for a bad line: only a phone that has never read the courses asks for them, and no
   * longer than a moment.
   */
  async getKnownCourses(): Promise<EnrolledCourse[]> {
    return (await soon(this.getEnrolledCourses())) ?? this.appGlobal.getEnrolledCourseList() ?? [];
  }

  /** Until when a course that is under way has to be finished. */
  getEnrolledCourseSectionHTMLData({ batch, completionPercentage }: EnrolledCourse): string {
    const isUnderWay = !!completionPercentage && completionPercentage !== 100;
    if (isUnderWay && this.clock.wasClosedEarly(batch))
      return this.courseSectionHtml(this.texts.translateMessage('BATCH_HAS_ENDED'), 'card-section-danger');
    return this.note(isUnderWay ? batch?.endDate : undefined, (day, isPast) =>
      this.texts.translateMessage(isPast ? 'COURSE_ENDED_ON' : 'COMPLETE_BY', day),
    );
  }

  /** Until when a course can be joined, if it has just one batch. */
  getCourseSectionHTMLData(course: ContentData): string {
    const batches = course['batches'] as Partial<CourseBatch>[] | undefined;
    const onlyBatch = batches?.length === 1 && batches[0] ? readBatch(batches[0]) : undefined;
    return this.note(onlyBatch?.enrollmentEndDate, (day, isPast) =>
      isPast ? this.texts.translateMessage('COURSE_ENDED') : this.texts.translateMessage('LAST_DATE_TO_JOIN', day),
    );
  }

  /** Without a message the note is invisible, and keeps its card as high as the others. */
  courseSectionHtml(message: string, styleClass: string): string {
    if (!message) return `<div class="card-section-invisible">${INFO_ICON}</div>`;
    return `<div class="${styleClass}">${INFO_ICON}<span> ${message}</span></div>`;
  }

  private async share(userId: string | undefined, courses: EnrolledCourse[]): Promise<EnrolledCourse[]> {
    // On a slow line the user may have signed out meanwhile.
    if ((await signedInUserId(this.auth)) !== userId) return courses;
    const before = this.appGlobal.getEnrolledCourseList() ?? [];
    this.appGlobal.setEnrolledCourseList([...courses]);
    const isGone = (course: EnrolledCourse) => courses.every(({ courseId }) => courseId !== course.courseId);
    for (const course of before) if (course.userId === userId && isGone(course)) await this.tellWhatWaits(course);
    return courses;
  }

  /** An organiser may have taken the user out of the course while she went on learning. */
  private async tellWhatWaits({ courseName = '', ...course }: EnrolledCourse): Promise<void> {
    if (!(await firstValueFrom(this.courses.hasWaitingStates(course)))) return;
    this.toasts.showToast(this.texts.translateMessage('NO_LONGER_IN_COURSE', courseName));
  }

  private note(date: string | null | undefined, word: (day: string, isPast: boolean) => string): string {
    if (!date) return this.courseSectionHtml('', '');
    const isPast = this.clock.isOver(date);
    // Set apart, or Urdu moves the day behind the year.
    const day = `<bdi>${dayMonthYear(date)}</bdi>`;
    return this.courseSectionHtml(word(day, isPast), isPast ? 'card-section-danger' : 'card-section-secondary');
  }

  private readonly enrollBatchAfterlogin = oneAtATime(
    async (userId: string, batch: CourseBatch, course: ContentData) => {
      const object = ContentUtil.getTelemetryObject(course);
      const rollup = ContentUtil.generateRollUp(undefined, object.id);
      const correlation = (await this.read<CorrelationData[]>(PreferenceKey.CDATA_KEY)) ?? [];
      const values = this.prepareRequestValue(this.prepareEnrollCourseRequest(userId, batch));
      this.telemetry.touched(InteractSubtype.ENROLL_CLICKED, { object, values, rollup, correlation });

      const about = { telemetryObject: object, objRollup: rollup, corRelationList: correlation };
      let failure: unknown;
      try {
        const place = await this.loaders.withLoader(this.placeBeside(batch));
        if (place) this.tellOfPlace(place);
        else await this.join({ userId, batch, course, pageId: PageId.COURSE_BATCHES, ...about });
        this.events.publish(EventTopics.COACH_MARK_SEEN, { showWalkthroughBackDrop: false, appName: await appName() });
      } catch (error) {
        failure = error;
      }
      // Not before: when the app is closed meanwhile, its next start joins the course.
      await this.forget(PreferenceKey.BATCH_DETAIL_KEY);
      await this.forget(PreferenceKey.CDATA_KEY);
      await this.navigateTocourseDetails();
      if (failure instanceof NetworkError) return;
      if ((await this.getEnrolledCourses())?.length) await this.forget(PreferenceKey.COURSE_DATA_KEY);
    },
  );

  /** Who was a guest could not be told that she is in a batch already. In a second one, her lessons would be counted apart. */
  private async placeBeside({ courseId, status }: CourseBatch): Promise<EnrolledCourse | undefined> {
    const courses = (await this.getEnrolledCourses(true)) ?? [];
    const place = currentAmong(courses.filter((course) => course.courseId === courseId));
    // Who waits for her batch to begin can learn in a running one at once.
    return status === IN_PROGRESS && place?.batch?.status === NOT_STARTED ? undefined : place;
  }

  private tellOfPlace({ batchId, courseId }: EnrolledCourse): void {
    this.toasts.showToast('ALREADY_ENROLLED_COURSE');
    this.events.publish(EventTopics.ENROL_COURSE_SUCCESS, { batchId, courseId });
  }

  /** From the list of batches back to the course below it. */
  private async navigateTocourseDetails(): Promise<void> {
    if (this.navigation.url.includes(RouterLinks.COURSE_BATCHES)) await this.navigation.back();
  }

  private reasonOf(error: unknown): { code?: string; message: TextKey } {
    const code = error instanceof NetworkError ? 'NETWORK_ERROR' : undefined;
    if (this.network.explains(error)) return { code, message: 'ERROR_NO_INTERNET_MESSAGE' };
    const refusal = refusalOf(error) ?? '';
    return {
      code: refusal === ALREADY_ENROLLED ? refusal : code,
      message: REFUSALS[refusal] ?? 'SOMETHING_WENT_WRONG',
    };
  }

  private async read<T extends object>(key: string): Promise<T | undefined> {
    return parseRecord<T>(await firstValueFrom(this.preferences.getString(key)));
  }

  private async forget(key: string): Promise<void> {
    await firstValueFrom(this.preferences.putString(key, ''));
  }
}

/** In the words of the platform's list. */
const entryOf = (course: ContentData | undefined, batch: Partial<CourseBatch>): Partial<EnrolledCourse> => ({
  courseName: course?.name,
  // That of a course on the device would need its folder, too.
  courseLogoUrl: course?.appIcon?.startsWith('http') ? course.appIcon : undefined,
  leafNodesCount: Number(course?.['leafNodesCount']) || undefined,
  content: course,
  batch,
});
