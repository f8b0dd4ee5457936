import { filter, firstValueFrom, merge, type Observable, takeUntil, timer } from 'rxjs';
import { type Content, ContentEventType, type ContentService, MimeType } from '../content/types';
import { type CourseContext, type CourseService, lastReadContentKey, LearningStatus } from '../course/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { parseRecord } from '../util/parse-record';
import { soon } from '../util/soon';

/** After its end an assessment has this long to submit its score. */
const TIME_TO_SUBMIT = 2000;
const LOOKS_EVERY = 100;
/** Content types that are complete only when their answers have been submitted. */
const ASSESSMENTS = ['selfassess', 'onboardingresource'];
/** The percentage at which a content counts as done, where it is less than all. */
const ENOUGH_PROGRESS: Partial<Record<string, number>> = {
  [MimeType.YOUTUBE]: 20,
  [MimeType.VIDEO]: 20,
  [MimeType.WEBM]: 20,
  [MimeType.H5P]: 0,
  [MimeType.HTML]: 0,
};

type Course = CourseContext & Required<Pick<CourseContext, 'userId' | 'courseId' | 'batchId'>>;

/** From one START of the player to the next. */
interface Play {
  contentId?: string;
  /** Those that count for the course. */
  answers: QuorvelTelemetry.Telemetry[];
  course?: Course;
  /** Read while it is played: when it ends, the line may be gone. */
  content?: Promise<Content | undefined>;
  hasEnded?: boolean;
  /** Known once the next play has begun, which forgets the captured answers. */
  leftAnswersUnsent?: boolean;
}

/** Follows what the learner does in the player while she is in a course, and tells the course service. */
export class CourseProgress {
  private play: Play = { answers: [] };
  /** By their content: plays that go on when another one has been left, such as one that a link has opened above them. */
  private readonly waiting = new Map<string, Play>();

  constructor(
    private readonly courses: CourseService,
    private readonly contents: ContentService,
    private readonly preferences: SharedPreferences,
    private readonly eventsBus: EventsBusService,
    private readonly stopped$: Observable<unknown>,
  ) {}

  async start(contentId: string): Promise<void> {
    const play: Play = { contentId, answers: [] };
    this.turnTo(play);
    const course = (play.course = await this.readCourse());
    if (course?.batchStatus !== LearningStatus.IN_PROGRESS) return;
    play.content = this.readContent(contentId).catch(() => undefined);
    await this.noteLastRead(course, contentId);
    const status = await this.statusOf(course, contentId);
    // On a bad line that can take longer than the play.
    if (status !== LearningStatus.NOT_STARTED || play.hasEnded) return;
    await this.update(course, contentId, LearningStatus.IN_PROGRESS, 5);
  }

  async answer(contentId: string, event: QuorvelTelemetry.Telemetry): Promise<void> {
    if (!event.context.cdata?.some(({ type }) => type === 'AttemptId')) return;
    this.goOn(contentId);
    this.play.answers.push(event);
    // Without waiting, where the course is known: the score may be submitted right after the last answer.
    const courseContext = (this.play.contentId === contentId && this.play.course) || (await this.readCourse());
    if (courseContext) this.courses.captureAssessmentEvent({ event, courseContext });
  }

  async end(contentId: string, event: QuorvelTelemetry.Telemetry): Promise<void> {
    this.goOn(contentId);
    const { play } = this;
    const isOfPlay = play.contentId === contentId;
    play.hasEnded ||= isOfPlay;
    const course = (isOfPlay && play.course) || (await this.readCourse());
    if (course?.batchStatus !== LearningStatus.IN_PROGRESS) return;
    if (play === this.play) await this.noteLastRead(course, contentId);
    // What isn't known in a moment counts as new: the platform takes a lesson twice, but a lost one never comes back.
    if ((await soon(this.statusOf(course, contentId))) === LearningStatus.COMPLETED) return;

    const content = (isOfPlay && (await play.content)) || (await this.readContent(contentId));
    const isAssessment = ASSESSMENTS.includes(content.contentType?.toLowerCase());
    if (isAssessment && !(await this.isSubmitted(play, course))) return;
    if (!isCompleted(content, event.edata['summary'])) return;

    await this.update(course, contentId, LearningStatus.COMPLETED, 100);
    this.eventsBus.emit({
      namespace: EventNamespace.CONTENT,
      event: { type: ContentEventType.COURSE_STATE_UPDATED, payload: { contentId: course.courseId } },
    });
  }

  async leaveCourse(): Promise<void> {
    await firstValueFrom(this.preferences.putString(ContentKeys.COURSE_CONTEXT, ''));
  }

  private goOn(contentId: string): void {
    const play = this.waiting.get(contentId);
    if (!play) return;
    this.turnTo(play);
    const { answers, course: courseContext } = play;
    if (courseContext) for (const event of answers) this.courses.captureAssessmentEvent({ event, courseContext });
  }

  /** Only the answers of the present play are captured. */
  private turnTo(play: Play): void {
    const { play: last } = this;
    last.leftAnswersUnsent = this.hasUnsentAnswers(last.course);
    if (last.contentId && !last.hasEnded) this.waiting.set(last.contentId, last);
    if (play.contentId) this.waiting.delete(play.contentId);
    this.courses.resetCapturedAssessmentEvents();
    play.leftAnswersUnsent = undefined;
    this.play = play;
  }

  /** Nothing unless the context is whole: an enrolment stores one that names no course. */
  private async readCourse(): Promise<Course | undefined> {
    const text = await firstValueFrom(this.preferences.getString(ContentKeys.COURSE_CONTEXT));
    const course = parseRecord<Course>(text);
    return course?.userId && course.courseId && course.batchId ? course : undefined;
  }

  private readContent(contentId: string): Promise<Content> {
    return firstValueFrom(this.contents.getContentDetails({ contentId }));
  }

  private async isSubmitted(play: Play, course: Course): Promise<boolean> {
    const submitted$ = timer(0, LOOKS_EVERY).pipe(
      filter(() => !(play.leftAnswersUnsent ?? this.hasUnsentAnswers(course))),
      takeUntil(merge(timer(TIME_TO_SUBMIT), this.stopped$)),
    );
    const isSubmitted = (await firstValueFrom(submitted$, { defaultValue: undefined })) !== undefined;
    // Once the next content has begun, the captured answers are its own.
    if (play === this.play) this.courses.resetCapturedAssessmentEvents();
    return isSubmitted;
  }

  private hasUnsentAnswers(courseContext: Course | undefined): boolean {
    return !!courseContext && this.courses.hasCapturedAssessmentEvent({ courseContext });
  }

  private async statusOf({ userId, courseId, batchId }: Course, contentId: string): Promise<number> {
    const request = { userId, batchId, courseIds: [courseId], contentIds: [contentId] };
    const states = await firstValueFrom(this.courses.getContentState(request));
    return states?.contentList.find((state) => state.contentId === contentId)?.status || LearningStatus.NOT_STARTED;
  }

  private update({ userId, courseId, batchId }: Course, contentId: string, status: LearningStatus, progress: number) {
    return firstValueFrom(this.courses.updateContentState({ userId, contentId, courseId, batchId, status, progress }));
  }

  private noteLastRead(course: Course, contentId: string): Promise<undefined> {
    return firstValueFrom(this.preferences.putString(lastReadContentKey(course), contentId));
  }
}

function isCompleted({ contentType, mimeType }: Content, summary: unknown): boolean {
  if (!contentType || !Array.isArray(summary)) return false;
  const enough = ENOUGH_PROGRESS[mimeType] ?? 100;
  return summary.some((entry: { progress?: number } | null) => (entry?.progress ?? -1) >= enough);
}
