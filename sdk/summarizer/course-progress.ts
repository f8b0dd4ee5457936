import { firstValueFrom } from 'rxjs';
import { type Content, ContentEventType, type ContentService, MimeType } from '../content/types';
import { type ContentStateResponse, type CourseService, lastReadContentKey, LearningStatus } from '../course/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { parseRecord } from '../util/parse-record';
import type { EndedPlay, EndedPlays } from './ended-plays';

/** The percentage at which a content counts as done, where it is less than all. */
const ENOUGH_PROGRESS: Partial<Record<string, number>> = {
  [MimeType.YOUTUBE]: 20,
  [MimeType.VIDEO]: 20,
  [MimeType.WEBM]: 20,
  [MimeType.H5P]: 0,
  [MimeType.HTML]: 0,
};

type Course = NonNullable<EndedPlay['course']>;

/** From one START of the player to its END. */
interface Play {
  course?: Promise<Course | undefined>;
  /** Read while it is played: when it ends, the line may be gone. */
  content?: Promise<Content | undefined>;
  hasEnded?: boolean;
}

/** Follows what the learner does in the player while she is in a course, and tells the course service. */
export class CourseProgress {
  /** By their content. One that a link has covered goes on when another has ended. */
  private readonly plays = new Map<string, Play>();

  constructor(
    private readonly courses: CourseService,
    private readonly contents: ContentService,
    private readonly preferences: SharedPreferences,
    private readonly eventsBus: EventsBusService,
    private readonly endedPlays: EndedPlays,
  ) {}

  async start(contentId: string): Promise<void> {
    const play: Play = { course: this.readCourse() };
    this.plays.set(contentId, play);
    const course = await play.course;
    if (course?.batchStatus !== LearningStatus.IN_PROGRESS) return;
    play.content = this.readContent(contentId).catch(() => undefined);
    await this.noteLastRead(course, contentId);
    const { userId, courseId, batchId } = course;
    const request = { userId, batchId, courseIds: [courseId], contentIds: [contentId] };
    const status = statusIn(await firstValueFrom(this.courses.getContentState(request)), contentId);
    // On a bad line that can take longer than the play.
    if (status !== LearningStatus.NOT_STARTED || play.hasEnded) return;
    await this.update(course, contentId, LearningStatus.IN_PROGRESS, 5);
  }

  /** `events`: the answers of the play, and its end. The course is known of a play that the last session has left. */
  async end(contentId: string, events: QuorvelTelemetry.Telemetry[], known?: Course): Promise<void> {
    const play = this.plays.get(contentId) ?? {};
    this.plays.delete(contentId);
    play.hasEnded = true;
    const course = known ?? (await play.course) ?? (await this.readCourse());
    // What is left of a play that was broken off.
    this.courses.resetCapturedAssessmentEvents();
    if (!course) return;
    const summary = events.at(-1)?.edata['summary'];
    const stored = [this.submit(events, course, summary), this.complete(course, contentId, play, summary)];
    await this.endedPlays.noteUntil(Promise.all(stored), { events, course });
  }

  async leaveCourse(): Promise<void> {
    await firstValueFrom(this.preferences.putString(ContentKeys.COURSE_CONTEXT, ''));
  }

  /** Finished answers are submitted at once. Of a play that was broken off, the player has to ask for it. */
  private async submit(events: QuorvelTelemetry.Telemetry[], courseContext: Course, summary: unknown): Promise<void> {
    for (const event of events)
      if (event.eid === 'ASSESS' && event.context.cdata?.some(({ type }) => type === 'AttemptId'))
        this.courses.captureAssessmentEvent({ event, courseContext });
    if (hasReached(100, summary)) await firstValueFrom(this.courses.syncAssessmentEvents());
  }

  private async complete(course: Course, contentId: string, play: Play, summary: unknown): Promise<void> {
    if (course.batchStatus !== LearningStatus.IN_PROGRESS) return;
    await this.noteLastRead(course, contentId);
    // What the phone doesn't know counts as new: the platform takes a lesson twice, but a lost one never comes back.
    const known = await firstValueFrom(this.courses.getKnownContentState(course));
    if (statusIn(known, contentId) === LearningStatus.COMPLETED) return;
    const { contentType, mimeType } = (await play.content) ?? (await this.readContent(contentId));
    if (!contentType || !hasReached(ENOUGH_PROGRESS[mimeType] ?? 100, summary)) return;
    await this.update(course, contentId, LearningStatus.COMPLETED, 100);
    this.eventsBus.emit({
      namespace: EventNamespace.CONTENT,
      event: { type: ContentEventType.COURSE_STATE_UPDATED, payload: { contentId: course.courseId } },
    });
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

  private update({ userId, courseId, batchId }: Course, contentId: string, status: LearningStatus, progress: number) {
    return firstValueFrom(this.courses.updateContentState({ userId, contentId, courseId, batchId, status, progress }));
  }

  private noteLastRead(course: Course, contentId: string): Promise<undefined> {
    return firstValueFrom(this.preferences.putString(lastReadContentKey(course), contentId));
  }
}

const statusIn = (states: ContentStateResponse | undefined, contentId: string): number =>
  states?.contentList.find((state) => state.contentId === contentId)?.status || LearningStatus.NOT_STARTED;

const hasReached = (progress: number, summary: unknown): boolean =>
  Array.isArray(summary) && summary.some((entry: { progress?: number } | null) => (entry?.progress ?? -1) >= progress);
