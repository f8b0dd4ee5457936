import { isOutOfRoom } from '@platform/files';
import type { DbAccess, DbService } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { serialQueue } from '../util/concurrency';
import { LearnerResults } from './learner-results';

type Telemetry = QuorvelTelemetry.Telemetry;

interface Play {
  uid: string;
  contentId: string;
  hasAnswers: boolean;
  /** Answers that aren't stored yet. */
  waiting: Telemetry[];
  /** Whether its answers have taken the place of the learner's earlier result. */
  isReported: boolean;
  /** The time of the result that it has replaced. */
  former: number;
  /** The last session had no time to store it, so a later one may be in the reports. */
  isLeft: boolean;
  hasEnded?: boolean;
}

const keyOf = (uid: string, contentId: string) => `${uid} ${contentId}`.toLowerCase();

/**
 * Stores what learners play for the reports: each answer as it is given, so that a play that is cut off leaves what there was
 * of it. On a full phone the earlier result stays until the play ends, and then gives way to the whole of the new one.
 */
export class Plays {
  /** The last of each learner and content. One may wait while another is played. */
  private readonly plays = new Map<string, Play>();
  /** Rows are written in the order of the events. */
  private readonly inTurn = serialQueue();

  constructor(
    private readonly db: DbService,
    private readonly onLost: (error: unknown) => void,
  ) {}

  /** `left`: the answers of a play that the last session had no time to store. Only its end is still to come. */
  start(uid: string, contentId: string, left?: Telemetry[]): void {
    const waiting = left?.filter(LearnerResults.isAnswer) ?? [];
    const play = { uid, contentId, hasAnswers: waiting.length > 0, waiting, isReported: false, former: 0 };
    this.plays.set(keyOf(uid, contentId), { ...play, isLeft: !!left });
  }

  async answer(uid: string, contentId: string, event: Telemetry): Promise<void> {
    if (!LearnerResults.isAnswer(event)) return;
    const play = this.find(uid, contentId);
    play.hasAnswers = true;
    play.waiting.push(event);
    await this.inTurn(async () => {
      if (play.isReported) return this.store(play, this.db);
      // Without room to spare, the rest of the play might not follow.
      return this.store(play, this.db.dispensable).catch((error) => {
        if (!isOutOfRoom(error)) throw error;
      });
    });
  }

  async end(uid: string, contentId: string, event: Telemetry): Promise<void> {
    const play = this.find(uid, contentId);
    try {
      await this.inTurn(() => this.store(play, this.db, event));
    } catch (error) {
      if (play.hasAnswers) this.onLost(error);
      throw error;
    } finally {
      play.hasEnded = true;
    }
  }

  isBeingAnswered(uid: string, contentId: string): boolean {
    const play = this.plays.get(keyOf(uid, contentId));
    return !!play?.hasAnswers && !play.hasEnded;
  }

  /** Of a play whose start is unknown, the answers so far are in the reports. */
  private find(uid: string, contentId: string): Play {
    const unknown = { uid, contentId, hasAnswers: true, waiting: [], isReported: true, former: 0, isLeft: false };
    return this.plays.get(keyOf(uid, contentId)) ?? unknown;
  }

  private async store(play: Play, db: Pick<DbAccess, 'transaction'>, end?: Telemetry): Promise<void> {
    const { uid, contentId } = play;
    const answers = [...play.waiting];
    await db.transaction(async (tx) => {
      if (end && play.isLeft && (await LearnerResults.isOutdated(tx, answers, end))) return;
      if (answers.length && !play.isReported) play.former = await LearnerResults.remove(tx, uid, contentId, answers);
      for (const answer of answers) await LearnerResults.putAnswer(tx, answer, play.former);
      // A play without an answer leaves the reported one as it is.
      const counts = play.hasAnswers || !(await LearnerResults.hasAnswers(tx, uid, contentId));
      if (end && counts) await LearnerResults.putPlay(tx, end, play.former);
    });
    play.waiting.splice(0, answers.length);
    play.isReported ||= answers.length > 0;
  }
}
