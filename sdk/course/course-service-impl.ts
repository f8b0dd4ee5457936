import { defer, delay, firstValueFrom, map, type Observable, switchMap, tap } from 'rxjs';
import { refusalOf } from '../api/refusal-of';
import { NetworkError } from '../api/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ObjectUtil } from '../profile/object-util';
import type { ProfileService } from '../profile/types';
import type { EndedPlays } from '../summarizer/ended-plays';
import type { ClockOffset } from '../telemetry/clock-offset';
import type { QuorvelTelemetry } from '../telemetry/types';
import { soon } from '../util/soon';
import type { BatchMoves } from './batch-moves';
import type { CertificateDownload } from './certificate-download';
import type { ContentStatesSyncer } from './content-states-syncer';
import type { CourseCache } from './course-cache';
import type { CourseRequests } from './course-requests';
import type { KnownCourses } from './known-courses';
import type { OutlineRenewal } from './outline-renewal';
import {
  type CapturedAnswers,
  generateAttemptId,
  type SyncAssessmentEventsHandler,
} from './sync-assessment-events-handler';
import {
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
  type UnsentLesson,
  type UpdateContentStateRequest,
} from './types';

/** The server's list of enrolments shows a change only after a moment. */
const ENROLMENT_DELAY = 2000;
/** In seconds. A user who wants to go doesn't wait longer for a bad line. */
const TIME_TO_SEND = 8;
const ALREADY_ENROLLED = 'USER_ALREADY_ENROLLED_COURSE';
const NOT_ENROLLED = 'USER_NOT_ENROLLED_COURSE';

export class CourseServiceImpl implements CourseService {
  private readonly capturedAssessmentEvents = new Map<string, CapturedAnswers>();
  /** Readings of the list are numbered. What was asked before the taken one is outdated, however late it arrives. */
  private lastList = 0;
  private takenList = 0;

  constructor(
    private readonly requests: CourseRequests,
    private readonly cache: CourseCache,
    private readonly known: KnownCourses,
    private readonly updates: ContentStatesSyncer,
    private readonly assessments: SyncAssessmentEventsHandler,
    private readonly moves: BatchMoves,
    private readonly outlines: OutlineRenewal,
    private readonly certificates: CertificateDownload,
    private readonly profiles: ProfileService,
    private readonly preferences: SharedPreferences,
    private readonly clock: ClockOffset,
    private readonly endedPlays: EndedPlays,
    private readonly tellOfNews: (courseId: string) => void,
  ) {}

  clockOffset(): Observable<number> {
    return this.clock.values;
  }

  getBatchDetails({ batchId }: CourseBatchDetailsRequest): Observable<CourseBatch> {
    return defer(() => this.requests.readBatch(batchId));
  }

  getCourseBatches(request: CourseBatchesRequest): Observable<CourseBatch[]> {
    return defer(() => this.requests.listBatches(request));
  }

  getKnownCourses(userId: string): Observable<EnrolledCourse[] | undefined> {
    return defer(() => this.known.list(userId));
  }

  getEnrolledCourses({ userId, returnFreshCourses }: FetchEnrolledCourseRequest): Observable<EnrolledCourse[]> {
    return defer(async () => {
      const sending = this.sendWaiting(returnFreshCourses);
      const known = returnFreshCourses ? undefined : await this.known.list(userId);
      if (known) return known;
      // The server's list is to count it.
      await sending;
      try {
        return await this.refreshCourses(userId);
      } catch (error) {
        const cached = await this.known.list(userId);
        if (cached) return cached;
        throw error;
      }
    });
  }

  enrollCourse(request: EnrollCourseRequest): Observable<boolean> {
    const { userId, courseId, batchId, batchStatus, entry } = request;
    return this.changeEnrolment(userId, async () => {
      const batch = { ...entry?.batch, identifier: batchId, status: batchStatus };
      const course = { ...entry, userId, courseId, contentId: courseId, batchId, batch };
      await this.requests.enrol(request).catch(async (error) => {
        if (refusalOf(error) === ALREADY_ENROLLED) await this.cache.addCourse(course);
        throw error;
      });
      await this.cache.addCourse(course);
      const context: CourseContext = { userId, batchStatus };
      await firstValueFrom(this.preferences.putString(ContentKeys.COURSE_CONTEXT, JSON.stringify(context)));
    });
  }

  unenrollCourse(request: UnenrollCourseRequest): Observable<boolean> {
    return this.changeEnrolment(request.userId, async () => {
      await this.requests.unenrol(request).catch((error) => this.expectToHaveLeft(request, error));
      await this.cache.leaveCourse(request);
    });
  }

  updateContentState(request: UpdateContentStateRequest): Observable<boolean> {
    return defer(async () => {
      // The device comes first: a bad line can hold the request for a minute, and the app may be closed meanwhile.
      const known = await this.known.states(request);
      await this.updates.add(request);
      await soon(this.deliver(request));
      return !known.some(({ contentId, status }) => contentId === request.contentId && status === request.status);
    });
  }

  hasWaitingStates({ userId, courseId }: Pick<Enrolment, 'userId' | 'courseId'>): Observable<boolean> {
    return defer(() => this.lessonsOf(userId)).pipe(
      map((lessons) => lessons.some((lesson) => lesson.courseId === courseId)),
    );
  }

  getKnownContentState(enrolment: Enrolment): Observable<ContentStateResponse> {
    return defer(async () => ({ contentList: await this.known.states(enrolment) }));
  }

  getContentState(request: GetContentStateRequest): Observable<ContentStateResponse | undefined> {
    return defer(async () => {
      const { userId, batchId, courseIds } = request;
      const enrolment = { userId, batchId, courseId: courseIds[0] };
      if (request.returnRefreshedContentStates || !(await this.cache.hasStates(enrolment))) {
        try {
          const ask = () => this.requests.readContentStates(request);
          if (!(await this.cache.refreshStates(enrolment, ask))) return undefined;
        } catch (error) {
          // What the device knows has to do.
          if (refusalOf(error) === NOT_ENROLLED) await this.followOrganiser(enrolment);
        }
      }
      return { contentList: await this.known.states(enrolment) };
    });
  }

  syncContentStates(): Observable<undefined> {
    return defer(() => this.updates.sendAll()).pipe(map(() => undefined));
  }

  sendUnsent(userId: string): Observable<UnsentLesson[]> {
    return defer(async () => {
      let unsent = await this.unsentOf(userId);
      if (!unsent.length) return [];
      const sending = this.sendAndFollow(userId).then(() => true);
      // The limit is for the line: each look waits for a busy database.
      for (let second = 0, isDone; unsent.length && !isDone && second < TIME_TO_SEND; second++) {
        isDone = await soon(sending);
        unsent = await this.unsentOf(userId);
      }
      return unsent;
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

  /** A change that the server has taken holds, whether or not the list can be read again, and nobody waits long for that. */
  private changeEnrolment(userId: string, change: () => Promise<void>): Observable<boolean> {
    const freshCourses = this.getEnrolledCourses({ userId, returnFreshCourses: true });
    return defer(change).pipe(
      tap(() => (this.takenList = ++this.lastList)),
      delay(ENROLMENT_DELAY),
      switchMap(() => soon(firstValueFrom(freshCourses).catch(() => undefined))),
      map(() => true),
    );
  }

  /** What the user asks for waits for no pause. Fails only when what waits can't be read, which need not concern the caller. */
  private sendWaiting(isAskedFor = false): Promise<unknown> {
    const sending = isAskedFor
      ? Promise.all([this.assessments.uploadNow(), this.updates.sendNow()])
      : Promise.all([this.assessments.uploadKept(), this.updates.sendAll()]);
    sending.catch((error) => console.error('What waits for the server could not be read', error));
    return sending;
  }

  /** Twice, since a sending that is under way may have begun before they moved. Never fails. */
  private async sendMoved(): Promise<void> {
    for (let time = 0; time < 2; time++) await this.sendWaiting(true).catch(() => undefined);
  }

  private async sendAndFollow(userId: string): Promise<void> {
    await this.endedPlays.settle(userId);
    await this.sendWaiting(true);
    if (!(await this.unsentOf(userId)).some(({ isRefused }) => isRefused)) return;
    await this.refreshCourses(userId).catch(() => undefined);
    // Only what belongs to another batch now is on its way.
    await this.sendWaiting();
  }

  private async unsentOf(userId: string): Promise<UnsentLesson[]> {
    return [...(await this.lessonsOf(userId)), ...(await this.assessments.waitingOf(userId))];
  }

  /** Those that wait in the queue, and those that are on their way there. */
  private async lessonsOf(userId: string): Promise<UnsentLesson[]> {
    // First, or one could get there between the two looks.
    const played = this.endedPlays.lessonsOf(userId);
    const waiting = (await this.updates.waiting())
      .filter((update) => update.userId === userId)
      .map(({ courseId, batchId, contentId, isRefused = false }) => ({
        userId,
        courseId,
        batchId,
        contentId,
        isRefused,
      }));
    return [...played, ...waiting];
  }

  /** What the platform doesn't take may be for a batch that the user is no longer in: its list tells. */
  private async deliver(update: UpdateContentStateRequest): Promise<void> {
    if (!(await this.updates.send(update))) return;
    const courses = await this.refreshCourses(update.userId).catch(() => undefined);
    if (courses) this.tellOfNews(update.courseId);
  }

  /** The platform says that the user isn't in this batch, whatever its list has told. */
  private async followOrganiser(enrolment: Enrolment): Promise<void> {
    await this.cache.removeCourse(enrolment);
    await this.refreshCourses(enrolment.userId).catch(() => undefined);
  }

  /** After a refusal: the user may have left the course on another phone. Fails with the refusal unless she has. */
  private async expectToHaveLeft({ userId, courseId, batchId }: Enrolment, refusal: unknown): Promise<void> {
    if (refusal instanceof NetworkError) throw refusal;
    const answer = await this.requests.listEnrolments(userId).catch(() => undefined);
    const hasLeft = answer?.result.courses.every(
      (course) => course.courseId !== courseId || course.batchId !== batchId,
    );
    if (!hasLeft) throw refusal;
  }

  private async refreshCourses(userId: string): Promise<EnrolledCourse[]> {
    const number = ++this.lastList;
    const answer = await this.requests.listEnrolments(userId);
    const { courses } = answer.result;
    if (number >= this.takenList) {
      this.takenList = number;
      await this.cache.putCourses(userId, answer);
      this.noteLastRead(courses).catch((error) => console.error('The last read contents were not stored', error));
      const haveMoved = await this.moves.follow(userId, (await this.cache.courses(userId)) ?? courses);
      // They were refused for the batch alone.
      if (haveMoved) void this.sendMoved();
      void this.outlines.follow(userId);
    }
    return (await this.known.list(userId)) ?? courses;
  }

  private async noteLastRead(courses: EnrolledCourse[]): Promise<void> {
    for (const { userId, contentId, batchId, lastReadContentId } of courses) {
      if (!lastReadContentId) continue;
      const key = lastReadContentKey({ userId, courseId: contentId, batchId });
      await firstValueFrom(this.preferences.putString(key, lastReadContentId));
    }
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
