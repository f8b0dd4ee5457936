import { defer, delay, firstValueFrom, map, type Observable, switchMap, tap } from 'rxjs';
import { NetworkError } from '../api/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ObjectUtil } from '../profile/object-util';
import type { ProfileService } from '../profile/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { soon } from '../util/soon';
import type { CertificateDownload } from './certificate-download';
import type { ContentStatesSyncer } from './content-states-syncer';
import { type CourseCache, withUpdate } from './course-cache';
import type { CourseRequests } from './course-requests';
import {
  type CapturedAnswers,
  generateAttemptId,
  type SyncAssessmentEventsHandler,
} from './sync-assessment-events-handler';
import {
  type ContentState,
  type ContentStateResponse,
  type CourseBatch,
  type CourseBatchDetailsRequest,
  type CourseBatchesRequest,
  type CourseCertificate,
  type CourseCertificateRequest,
  type CourseContext,
  type CourseService,
  type EnrollCourseRequest,
  type EnrolledCourse,
  type Enrolment,
  type FetchEnrolledCourseRequest,
  type GenerateAttemptIdRequest,
  type GetContentStateRequest,
  lastReadContentKey,
  LearningStatus,
  NoCertificateFound,
  type UnenrollCourseRequest,
  type UpdateContentStateRequest,
} from './types';

/** The server's list of enrolments shows a change only after a moment. */
const ENROLMENT_DELAY = 2000;
/** A user who wants to go doesn't wait longer for a bad line. */
const TIME_TO_SEND = 8000;

export class CourseServiceImpl implements CourseService {
  private readonly capturedAssessmentEvents = new Map<string, CapturedAnswers>();
  /** Readings of the list are numbered. What was asked before the taken one is outdated, however late it arrives. */
  private lastList = 0;
  private takenList = 0;

  constructor(
    private readonly requests: CourseRequests,
    private readonly cache: CourseCache,
    private readonly updates: ContentStatesSyncer,
    private readonly assessments: SyncAssessmentEventsHandler,
    private readonly certificates: CertificateDownload,
    private readonly profiles: ProfileService,
    private readonly preferences: SharedPreferences,
  ) {}

  getBatchDetails({ batchId }: CourseBatchDetailsRequest): Observable<CourseBatch> {
    return defer(() => this.requests.readBatch(batchId));
  }

  getCourseBatches(request: CourseBatchesRequest): Observable<CourseBatch[]> {
    return defer(() => this.requests.listBatches(request));
  }

  getKnownCourses(userId: string): Observable<EnrolledCourse[] | undefined> {
    return defer(() => this.cache.courses(userId));
  }

  getEnrolledCourses({ userId, returnFreshCourses }: FetchEnrolledCourseRequest): Observable<EnrolledCourse[]> {
    return defer(async () => {
      const sending = returnFreshCourses
        ? this.sendNow()
        : Promise.all([this.assessments.uploadKept(), this.updates.sendAll()]);
      sending.catch((error) => console.error('What waits for the server could not be read', error));
      const known = returnFreshCourses ? undefined : await this.cache.courses(userId);
      if (known) return known;
      // The server's list is to count it.
      await sending;
      try {
        return await this.refreshCourses(userId);
      } catch (error) {
        const cached = await this.cache.courses(userId);
        if (cached) return cached;
        throw error;
      }
    });
  }

  enrollCourse(request: EnrollCourseRequest): Observable<boolean> {
    const { userId, courseId, batchId, batchStatus, entry } = request;
    return this.changeEnrolment(userId, async () => {
      await this.requests.enrol(request);
      const batch = { ...entry?.batch, identifier: batchId, status: batchStatus };
      await this.cache.addCourse({ ...entry, userId, courseId, contentId: courseId, batchId, batch });
      const context: CourseContext = { userId, batchStatus };
      await firstValueFrom(this.preferences.putString(ContentKeys.COURSE_CONTEXT, JSON.stringify(context)));
    });
  }

  unenrollCourse(request: UnenrollCourseRequest): Observable<boolean> {
    return this.changeEnrolment(request.userId, async () => {
      await this.requests.unenrol(request).catch((error) => this.expectToHaveLeft(request, error));
      await this.cache.removeCourse(request);
    });
  }

  updateContentState(request: UpdateContentStateRequest): Observable<boolean> {
    return defer(async () => {
      // The device comes first: a bad line can hold the request for a minute, and the app may be closed meanwhile.
      await this.updates.add(request);
      const hasChanged = await this.cache.apply(request);
      await soon(this.updates.send(request));
      return hasChanged;
    });
  }

  getKnownContentState(enrolment: Enrolment): Observable<ContentStateResponse> {
    return defer(async () => ({ contentList: await this.localStates(enrolment) }));
  }

  getContentState(request: GetContentStateRequest): Observable<ContentStateResponse | undefined> {
    return defer(async () => {
      const { userId, batchId, courseIds } = request;
      const enrolment = { userId, batchId, courseId: courseIds[0] };
      if (!request.returnRefreshedContentStates && (await this.cache.states(enrolment))) {
        return { contentList: await this.localStates(enrolment) };
      }
      try {
        const answer = await this.requests.readContentStates(request);
        if (!answer) return undefined;
        await this.cache.putStates(enrolment, answer);
      } catch {
        // What the device knows has to do.
      }
      const contentList = await this.localStates(enrolment);
      await this.cache.countCompleted(enrolment, contentList);
      return { contentList };
    });
  }

  syncContentStates(): Observable<undefined> {
    return defer(() => this.updates.sendAll()).pipe(map(() => undefined));
  }

  sendUnsent(userId: string): Observable<number> {
    return defer(async () => {
      await soon(this.sendNow(), TIME_TO_SEND);
      const states = (await this.updates.waiting()).filter((update) => update.userId === userId);
      const contentIds = states.map(({ contentId }) => contentId);
      return new Set([...contentIds, ...(await this.assessments.waitingOf(userId))]).size;
    });
  }

  downloadCurrentProfileCourseCertificate(request: CourseCertificateRequest): Observable<{ path: string }> {
    return defer(() => this.findCertificate(request)).pipe(switchMap((found) => this.certificates.run(found)));
  }

  hasCapturedAssessmentEvent({ courseContext }: { courseContext: CourseContext }): boolean {
    return this.capturedAssessmentEvents.has(ObjectUtil.toOrderedString(courseContext));
  }

  captureAssessmentEvent(capture: { event: QuorvelTelemetry.Telemetry; courseContext: CourseContext }): void {
    const key = ObjectUtil.toOrderedString(capture.courseContext);
    const captured = this.capturedAssessmentEvents.get(key) ?? { context: { ...capture.courseContext }, events: [] };
    captured.events.push(capture.event);
    this.capturedAssessmentEvents.set(key, captured);
  }

  resetCapturedAssessmentEvents(): void {
    this.capturedAssessmentEvents.clear();
  }

  syncAssessmentEvents({ persistedOnly } = { persistedOnly: false }): Observable<undefined> {
    return defer(() => {
      if (persistedOnly) return this.assessments.uploadKept();
      const captured = [...this.capturedAssessmentEvents.values()];
      this.resetCapturedAssessmentEvents();
      return this.assessments.submit(captured);
    }).pipe(map(() => undefined));
  }

  generateAssessmentAttemptId(request: GenerateAttemptIdRequest): string {
    return generateAttemptId(request);
  }

  private sendNow(): Promise<unknown> {
    return Promise.all([this.assessments.uploadNow(), this.updates.sendNow()]);
  }

  /** A change that the server has taken holds, whether or not the list can be read again. */
  private changeEnrolment(userId: string, change: () => Promise<void>): Observable<boolean> {
    const freshCourses = this.getEnrolledCourses({ userId, returnFreshCourses: true });
    return defer(change).pipe(
      tap(() => (this.takenList = ++this.lastList)),
      delay(ENROLMENT_DELAY),
      switchMap(() => firstValueFrom(freshCourses).catch(() => undefined)),
      map(() => true),
    );
  }

  /** After a refusal: the user may have left the course on another phone. Fails with the refusal unless she has. */
  private async expectToHaveLeft({ userId, courseId, batchId }: Enrolment, refusal: unknown): Promise<void> {
    if (refusal instanceof NetworkError) throw refusal;
    const courses = await this.refreshCourses(userId).catch(() => undefined);
    const hasLeft = courses?.every((course) => course.courseId !== courseId || course.batchId !== batchId);
    if (!hasLeft) throw refusal;
  }

  private async refreshCourses(userId: string): Promise<EnrolledCourse[]> {
    const number = ++this.lastList;
    const answer = await this.requests.listEnrolments(userId);
    const { courses } = answer.result;
    if (number < this.takenList) return (await this.cache.courses(userId)) ?? courses;
    this.takenList = number;
    await this.cache.putCourses(userId, answer);
    this.noteLastRead(courses).catch((error) => console.error('The last read contents were not stored', error));
    return this.withWaiting(userId, courses);
  }

  /** The server's list doesn't count the lessons that it has refused so far. */
  private async withWaiting(userId: string, courses: EnrolledCourse[]): Promise<EnrolledCourse[]> {
    const waiting = (await this.updates.waiting()).filter((update) => update.userId === userId);
    const behind = courses.filter(({ batchId }) => waiting.some((update) => update.batchId === batchId));
    if (!behind.length) return courses;
    for (const { courseId, batchId } of behind) {
      const enrolment = { userId, courseId, batchId };
      await this.cache.countCompleted(enrolment, await this.localStates(enrolment));
    }
    return (await this.cache.courses(userId)) ?? courses;
  }

  private async noteLastRead(courses: EnrolledCourse[]): Promise<void> {
    for (const { userId, contentId, batchId, lastReadContentId } of courses) {
      if (!lastReadContentId) continue;
      const key = lastReadContentKey({ userId, courseId: contentId, batchId });
      await firstValueFrom(this.preferences.putString(key, lastReadContentId));
    }
  }

  /** The stored states, and on top of them the progress that the server hasn't heard of yet. */
  private async localStates(enrolment: Enrolment): Promise<ContentState[]> {
    const { userId, courseId, batchId } = enrolment;
    const waiting = await this.updates.waiting();
    const states = (await this.cache.states(enrolment)) ?? [];
    const statusOf = new Map(states.map(({ contentId, status }) => [contentId, status]));
    return waiting
      .filter((update) => update.userId === userId && update.courseId === courseId && update.batchId === batchId)
      .filter(({ contentId, status = 0 }) => status > (statusOf.get(contentId) ?? 0))
      .reduce(withUpdate, states);
  }

  /** The user may have completed the course in several batches, each with a certificate or without one. */
  private async findCertificate({ courseId, certificateToken }: CourseCertificateRequest): Promise<CourseCertificate> {
    const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
    const courses = await firstValueFrom(this.getEnrolledCourses({ userId: uid }));
    const certificates = courses
      .filter((each) => each.status === LearningStatus.COMPLETED && each.courseId === courseId)
      .flatMap((each) => each.certificates ?? [])
      .filter(({ url }) => url);
    const certificate = certificates.find(({ token }) => token === certificateToken) ?? certificates.at(0);
    if (!certificate) throw new NoCertificateFound(`No certificate found for ${courseId}`);
    return certificate;
  }
}
