import { firstValueFrom } from 'rxjs';
import { ContentEventType, type ContentService, MimeType } from '../content/types';
import { type ContentStateResponse, type CourseService, lastReadContentKey, LearningStatus } from '../course/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { parseRecord } from '../util/parse-record';
import type { CoursePlay, EndedPlay, EndedPlays } from './ended-plays';

/** The percentage at which a content counts as done, where it is less than all. */
const ENOUGH_PROGRESS: Partial<Record<string, number>> = {
  [MimeType.YOUTUBE]: 20,
  [MimeType.VIDEO]: 20,
  [MimeType.WEBM]: 20,
  [MimeType.H5P]: 0,
  [MimeType.HTML]: 0,
};

type Course = CoursePlay['course'];

/** From one START of the player to its END. */
interface Play {
  course?: Promise<Course | undefined>;
  /** Read while it is played: when it ends, the line may be gone. */
  reading?: Promise<EndedPlay['content']>;
  /** What was read. */
  content?: EndedPlay['content'];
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
    play.reading = this.readContent(contentId).then(
      (content) => (play.content = content),
      () => undefined,
    );
    await this.noteLastRead(course, contentId);
    const { userId, courseId, batchId } = course;
    const request = { userId, batchId, courseIds: [courseId], contentIds: [contentId] };
    const status = statusIn(await firstValueFrom(this.courses.getContentState(request)), contentId);
    // On a bad line that can take longer than the play.
    if (status !== LearningStatus.NOT_STARTED || play.hasEnded) return;
    await this.update(course, contentId, LearningStatus.IN_PROGRESS, 5);
  }

  /** `events`: the answers of the play, and its end. */
  async end(contentId: string, events: QuorvelTelemetry.Telemetry[]): Promise<void> {
    const play = this.plays.get(contentId) ?? {};
    this.plays.delete(contentId);
    play.hasEnded = true;
    const course = (await play.course) ?? (await this.readCourse());
    // What is left of a play that was broken off.
    this.courses.resetCapturedAssessmentEvents();
    if (!course) return;
    const ended = { events, course, content: play.content };
    await Promise.all([this.noteLastRead(course, contentId), this.store(contentId, ended, play.reading)]);
  }

  /** Of a play that the last session has left. */
  async finish(contentId: string, play: CoursePlay): Promise<void> {
    this.courses.resetCapturedAssessmentEvents();
    await this.store(contentId, play);
  }

  async leaveCourse(): Promise<void> {
    await firstValueFrom(this.preferences.putString(ContentKeys.COURSE_CONTEXT, ''));
  }

  private store(contentId: string, play: CoursePlay, reading?: Play['reading']): Promise<void> {
    const submitted = this.submit(play);
    return this.endedPlays.noteUntil(() => Promise.all([submitted, this.complete(contentId, play, reading)]), play);
  }

  /** Finished answers are submitted at once. Of a play that was broken off, the player has to ask for it. */
  private async submit(play: CoursePlay): Promise<void> {
    const { events, course: courseContext } = play;
    for (const event of events)
      if (event.eid === 'ASSESS' && event.context.cdata?.some(({ type }) => type === 'AttemptId'))
        this.courses.captureAssessmentEvent({ event, courseContext });
    if (hasReached(100, play)) await firstValueFrom(this.courses.syncAssessmentEvents());
    // They have a queue of their own, whatever becomes of the rest.
    play.events = events.slice(-1);
  }

  private async complete(contentId: string, play: CoursePlay, reading?: Play['reading']): Promise<void> {
    const { course, content } = play;
    if (course.batchStatus !== LearningStatus.IN_PROGRESS) return;
    // What the phone doesn't know counts as new: the platform takes a lesson twice, but a lost one never comes back.
    const known = await firstValueFrom(this.courses.getKnownContentState(course));
    if (statusIn(known, contentId) === LearningStatus.COMPLETED) return;
    const { contentType, mimeType } = content ?? (await reading) ?? (await this.readContent(contentId));
    if (!contentType || !hasReached(ENOUGH_PROGRESS[mimeType] ?? 100, play)) return;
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

  private async readContent(contentId: string): Promise<NonNullable<EndedPlay['content']>> {
    const { contentType, mimeType } = await firstValueFrom(this.contents.getContentDetails({ contentId }));
    return { contentType, mimeType };
  }

  private update({ userId, courseId, batchId }: Course, contentId: string, status: LearningStatus, progress: number) {
    return firstValueFrom(this.courses.updateContentState({ userId, contentId, courseId, batchId, status, progress }));
  }

  private async noteLastRead(course: Course, contentId: string): Promise<void> {
    if (course.batchStatus !== LearningStatus.IN_PROGRESS) return;
    await firstValueFrom(this.preferences.putString(lastReadContentKey(course), contentId));
  }
}

const statusIn = (states: ContentStateResponse | undefined, contentId: string): number =>
  states?.contentList.find((state) => state.contentId === contentId)?.status || LearningStatus.NOT_STARTED;

function hasReached(progress: number, { events }: CoursePlay): boolean {
  const summary = events.at(-1)?.edata['summary'];
  return (
    Array.isArray(summary) && summary.some((entry: { progress?: number } | null) => (entry?.progress ?? -1) >= progress)
  );
}
