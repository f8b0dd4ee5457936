/*
 * Follows each play of a content from its START through its ASSESS events to its END, and starts
 * the tasks that record it. The answers of a play are collected in memory by content, because the
 * course progress and the note of an ended play need them together with the END event. Tasks run
 * in the background, so a failed one is logged and the others go on. Plays still noted from the
 * last session are taken up again by `finishLastSession`.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import { type ContentService, MarkerType } from '../content/types';
import { ContentAccessStatus, type ProfileService } from '../profile/types';
import type { ProducerData, QuorvelTelemetry } from '../telemetry/types';
import type { CourseProgress } from './course-progress';
import { type EndedPlay, type EndedPlays, isInCourse } from './ended-plays';
import type { Plays } from './plays';

type Telemetry = QuorvelTelemetry.Telemetry;

const CONTENT_PLAYER_PID = 'contentplayer';

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

/**
 * A missing id becomes empty text, which `handlePlayerEvent` turns away.
 */
const learnerAndContent = ({ actor, object }: Telemetry) => [actor.id ?? '', object?.id ?? ''] as const;

/** Nobody waits for the task, and its failure ends no other. */
const startTask = (task: Promise<unknown>) =>
  void task.catch((error) => console.warn('An event of the player was not fully recorded', error));

/** Turns the player's events into learning records: course progress, played contents and the reports' rows. */
export class SummaryTelemetryEventHandler {
  /** Those of each play that hasn't ended, by its content. */
  private readonly answers = new Map<string, Telemetry[]>();

  constructor(
    private readonly plays: Plays,
    private readonly progress: CourseProgress,
    private readonly endedPlays: EndedPlays,
    private readonly contents: ContentService,
    private readonly profiles: ProfileService,
  ) {}

  /** Whether the content player made the event. */
  static checkPData(pdata?: ProducerData): boolean {
    // The producer's id only has to contain the player's name, so one with a prefix or suffix
    // matches too. Without an id the result is false.
    return !!pdata?.pid?.includes(CONTENT_PLAYER_PID);
  }

  /** Whether the event is about a course itself. */
  static checkIsCourse(event: Telemetry): boolean {
    return isSame(event.object?.type ?? '', 'course');
  }

  /** Emits as soon as the event's tasks have been started. */
  handle(event: Telemetry): Observable<undefined> {
    return defer(async () => {
      // The player's own events are tested first, so an END that it sends about a course is
      // handled as a play and doesn't leave the course.
      if (SummaryTelemetryEventHandler.checkPData(event.context?.pdata)) this.handlePlayerEvent(event);
      else if (event.eid === 'END' && SummaryTelemetryEventHandler.checkIsCourse(event)) {
        startTask(this.progress.leaveCourse());
      }
      return undefined;
    });
  }

  /** Stores what the last session had no time for. */
  async finishLastSession(): Promise<void> {
    for (const play of await this.endedPlays.left()) {
      const [uid, contentId] = learnerAndContent(play.events[0]);
      // The course progress takes over such a play as a whole, so it must not be started and
      // reported here as well.
      if (isInCourse(play)) {
        startTask(this.progress.finish(contentId, play));
        continue;
      }
      // The last event is the END, which `report` hands over itself. Of [answer 1, answer 2, END],
      // the play is started with the two answers and then ended with the third event.
      this.plays.start(uid, contentId, play.events.slice(0, -1));
      startTask(this.report(uid, contentId, play));
    }
  }

  private handlePlayerEvent(event: Telemetry): void {
    const [uid, contentId] = learnerAndContent(event);
    if (!uid || !contentId) return;
    const answers = this.answers.get(contentId) ?? [];
    switch (event.eid) {
      case 'START':
        // Replaces what a play of this content without an END has left, so its answers don't count
        // towards the new one.
        this.answers.set(contentId, []);
        this.plays.start(uid, contentId);
        startTask(this.progress.start(contentId));
        return startTask(this.markContentAsPlayed(uid, contentId));
      case 'ASSESS':
        // A new list is made instead of extending the old one, so a list that was handed out
        // before doesn't change.
        this.answers.set(contentId, [...answers, event]);
        return startTask(this.plays.answer(uid, contentId, event));
      case 'END':
        // `answers` was read above and still holds the list, so both tasks below get all of it,
        // while the next play begins with none.
        this.answers.delete(contentId);
        startTask(this.report(uid, contentId, { events: [...answers, event] }));
        return startTask(this.progress.end(contentId, [...answers, event]));
    }
  }

  private report(uid: string, contentId: string, play: EndedPlay): Promise<void> {
    // The ending is passed as a function, so `noteUntil` decides when it runs. `play` needs at
    // least one event, and its last must be the END.
    return this.endedPlays.noteUntil(() => this.plays.end(uid, contentId, play.events.at(-1)!), play);
  }

  private async markContentAsPlayed(uid: string, contentId: string): Promise<void> {
    // The steps run one after the other: the content type is needed for the access record, and a
    // failure in one step skips those after it.
    const { contentType, contentData } = await firstValueFrom(this.contents.getContentDetails({ contentId }));
    await firstValueFrom(
      this.profiles.addContentAccess({ status: ContentAccessStatus.PLAYED, contentId, contentType }),
    );
    const marker = { marker: MarkerType.PREVIEWED, isMarked: true, extraInfo: {} };
    await firstValueFrom(
      this.contents.setContentMarker({ uid, contentId, data: JSON.stringify(contentData), ...marker }),
    );
  }
}
