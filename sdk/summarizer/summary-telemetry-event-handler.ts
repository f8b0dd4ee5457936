import { defer, firstValueFrom, type Observable } from 'rxjs';
import { type ContentService, MarkerType } from '../content/types';
import { ContentAccessStatus, type ProfileService } from '../profile/types';
import type { ProducerData, QuorvelTelemetry } from '../telemetry/types';
import type { CourseProgress } from './course-progress';
import type { Plays } from './plays';

type Telemetry = QuorvelTelemetry.Telemetry;

const CONTENT_PLAYER_PID = 'contentplayer';

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

/** Nobody waits for the task, and its failure ends no other. */
const startTask = (task: Promise<unknown>) =>
  void task.catch((error) => console.warn('An event of the player was not fully recorded', error));

/** Turns the player's events into learning records: course progress, played contents and the reports' rows. */
export class SummaryTelemetryEventHandler {
  constructor(
    private readonly plays: Plays,
    private readonly progress: CourseProgress,
    private readonly contents: ContentService,
    private readonly profiles: ProfileService,
  ) {}

  /** Whether the content player made the event. */
  static checkPData(pdata?: ProducerData): boolean {
    return !!pdata?.pid?.includes(CONTENT_PLAYER_PID);
  }

  /** Whether the event is about a course itself. */
  static checkIsCourse(event: Telemetry): boolean {
    return isSame(event.object?.type ?? '', 'course');
  }

  /** Emits as soon as the event's tasks have been started. */
  handle(event: Telemetry): Observable<undefined> {
    return defer(async () => {
      if (SummaryTelemetryEventHandler.checkPData(event.context?.pdata)) this.handlePlayerEvent(event);
      else if (event.eid === 'END' && SummaryTelemetryEventHandler.checkIsCourse(event)) {
        startTask(this.progress.leaveCourse());
      }
      return undefined;
    });
  }

  private handlePlayerEvent(event: Telemetry): void {
    const [uid, contentId] = [event.actor.id, event.object?.id];
    if (!uid || !contentId) return;
    switch (event.eid) {
      case 'START':
        this.plays.start(uid, contentId);
        startTask(this.progress.start(contentId));
        return startTask(this.markContentAsPlayed(uid, contentId));
      case 'ASSESS':
        startTask(this.progress.answer(contentId, event));
        return startTask(this.plays.answer(uid, contentId, event));
      case 'END':
        startTask(this.plays.end(uid, contentId, event));
        return startTask(this.progress.end(contentId, event));
    }
  }

  private async markContentAsPlayed(uid: string, contentId: string): Promise<void> {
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
