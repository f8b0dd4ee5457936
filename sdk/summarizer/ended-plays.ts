import { firstValueFrom } from 'rxjs';
import { HttpServerError, NetworkError } from '../api/types';
import { Token } from '../container';
import type { Content } from '../content/types';
import { type CourseContext, type Enrolment, LearningStatus, type UnsentLesson } from '../course/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { singleFlight } from '../util/concurrency';
import { parseList } from '../util/parse-record';

/** The answers of a play and its end. With a course they are to count there, and otherwise in the reports. */
export interface EndedPlay {
  events: QuorvelTelemetry.Telemetry[];
  course?: CourseContext & Enrolment;
  /** What is known of it: a later start may have no connection to ask. */
  content?: Pick<Content, 'contentType' | 'mimeType'>;
}

export type CoursePlay = EndedPlay & Required<Pick<EndedPlay, 'course'>>;

export const isInCourse = (play: EndedPlay): play is CoursePlay => !!play.course;

export const ENDED_PLAYS = new Token<EndedPlays>('ENDED_PLAYS');

/** Notes beside the database what is still to be stored there: it can be busy for longer than the app lives. */
export class EndedPlays {
  /** Each with what tries to store it. */
  private readonly unstored = new Map<EndedPlay, (() => Promise<unknown>) | undefined>();
  private reading?: Promise<EndedPlay[]>;

  constructor(private readonly preferences: SharedPreferences) {}

  /** Those that the last session had no time to store. They stay noted until they are. */
  left(): Promise<EndedPlay[]> {
    this.reading ??= this.read().catch((error) => {
      this.reading = undefined;
      throw error;
    });
    return this.reading;
  }

  /** Fails as `store` does. What fails for want of a connection stays noted, and is tried again. */
  async noteUntil(store: () => Promise<unknown>, play: EndedPlay): Promise<void> {
    const forget = () => this.unstored.delete(play);
    const attempt = singleFlight(() =>
      store().then(forget, (error) => {
        if (!isOfLine(error)) forget();
        throw error;
      }),
    );
    this.unstored.set(play, attempt);
    const stored = attempt();
    await Promise.allSettled([stored, this.write()]);
    await this.write();
    await stored;
  }

  /** What this user has done in courses and is still on its way to their queues. */
  lessonsOf(userId: string): UnsentLesson[] {
    return this.inCoursesOf(userId).map(({ events, course: { courseId, batchId } }) => {
      return { userId, courseId, batchId, contentId: events[0].object?.id ?? '', isRefused: false };
    });
  }

  /** Resolves when these have arrived there, or failed to, also those that have failed before. */
  async settle(userId: string): Promise<void> {
    const arrivals = this.inCoursesOf(userId).map(async (play) => {
      await this.unstored.get(play)?.();
      await this.write();
    });
    await Promise.allSettled(arrivals);
  }

  /** What was done after the end of a batch is offered once, and waits in no queue. */
  private inCoursesOf(userId: string): CoursePlay[] {
    const plays = [...this.unstored.keys()].filter(isInCourse);
    return plays.filter(({ course }) => course.userId === userId && course.batchStatus !== LearningStatus.COMPLETED);
  }

  private async read(): Promise<EndedPlay[]> {
    const text = await firstValueFrom(this.preferences.getString(ContentKeys.KEY_ENDED_PLAYS));
    const plays = parseList<EndedPlay>(text) ?? [];
    for (const play of plays) this.unstored.set(play, undefined);
    return plays;
  }

  private async write(): Promise<void> {
    await this.left();
    const text = JSON.stringify([...this.unstored.keys()]);
    await firstValueFrom(this.preferences.putString(ContentKeys.KEY_ENDED_PLAYS, text));
  }
}

/** That may go well the next time. What fails for another reason would do so again. */
const isOfLine = (error: unknown) => error instanceof NetworkError || error instanceof HttpServerError;
