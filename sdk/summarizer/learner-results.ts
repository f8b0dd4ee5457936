import { put } from '../db/put';
import { LearnerAssessmentsEntry, LearnerSummaryEntry } from '../db/schema';
import type { DbStatements } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { SummarizerHandler } from './summarizer-handler';
import { SummarizerQueries } from './summarizer-queries';

const ANSWERS = LearnerAssessmentsEntry.TABLE_NAME;
const PLAYS = LearnerSummaryEntry.TABLE_NAME;
const TIMES = [
  [PLAYS, 'last_updated_on'],
  [ANSWERS, 'timestamp'],
];
const OF_LEARNER = 'uid = ? AND content_id = ?';

/** A phone whose battery was empty may have begun its time anew, and other phones tell by the times which result is newer. */
const after = <T extends { timestamp: number }>(former: number, result: T): T => ({
  ...result,
  timestamp: Math.max(result.timestamp, former + 1),
});

/** What the player's events write into the tables of the reports. Each needs a transaction. */
export const LearnerResults = {
  isAnswer: (event: QuorvelTelemetry.Telemetry): boolean => !!SummarizerHandler.eventToAnswer(event).qid,

  putAnswer(tx: DbStatements, event: QuorvelTelemetry.Telemetry, former = 0): Promise<boolean> {
    const answer = after(former, SummarizerHandler.eventToAnswer(event));
    const modelJson = SummarizerHandler.answerToRow(answer);
    const selection = SummarizerQueries.getUpdateSelection();
    const selectionArgs = [answer.uid, answer.contentId, answer.hierarchyData, answer.qid];
    return put(tx, { table: ANSWERS, selection, selectionArgs, modelJson });
  },

  async putPlay(tx: DbStatements, event: QuorvelTelemetry.Telemetry, former = 0): Promise<boolean> {
    const play = after(former, SummarizerHandler.eventToPlay(event));
    const [earlier] = await tx.read({
      table: PLAYS,
      selection: SummarizerQueries.getLearnerSummaryReadSelection(),
      selectionArgs: [play.uid, play.contentId, play.hierarchyData],
    });
    // The table replaces the earlier row.
    return (await tx.insert({ table: PLAYS, modelJson: SummarizerHandler.playToRow(play, earlier) })) > 0;
  },

  /** Answers the latest time of what was there, or 0. */
  async remove(tx: DbStatements, uid: string, contentId: string): Promise<number> {
    const times = [0];
    for (const [table, time] of TIMES) {
      const selection = { table, selection: OF_LEARNER, selectionArgs: [uid, contentId] };
      const rows = await tx.read({ ...selection, columns: [time] });
      times.push(...rows.map((row) => Number(row[time]) || 0));
      await tx.delete(selection);
    }
    return Math.max(...times);
  },

  async hasAnswers(tx: DbStatements, uid: string, contentId: string): Promise<boolean> {
    const selection = { selection: OF_LEARNER, selectionArgs: [uid, contentId] };
    return (await tx.read({ table: ANSWERS, columns: ['qid'], ...selection, limit: '1' })).length > 0;
  },
};
