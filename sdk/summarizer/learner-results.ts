import { put } from '../db/put';
import { LearnerAssessmentsEntry, LearnerSummaryEntry } from '../db/schema';
import type { DbStatements } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { SummarizerHandler } from './summarizer-handler';
import { SummarizerQueries } from './summarizer-queries';

const ANSWERS = LearnerAssessmentsEntry.TABLE_NAME;
const PLAYS = LearnerSummaryEntry.TABLE_NAME;
const OF_LEARNER = 'uid = ? AND content_id = ?';

/** What the player's events write into the tables of the reports. Each needs a transaction. */
export const LearnerResults = {
  isAnswer: (event: QuorvelTelemetry.Telemetry): boolean => !!SummarizerHandler.eventToAnswer(event).qid,

  putAnswer(tx: DbStatements, event: QuorvelTelemetry.Telemetry): Promise<boolean> {
    const answer = SummarizerHandler.eventToAnswer(event);
    const modelJson = SummarizerHandler.answerToRow(answer);
    const selection = SummarizerQueries.getUpdateSelection();
    const selectionArgs = [answer.uid, answer.contentId, answer.hierarchyData, answer.qid];
    return put(tx, { table: ANSWERS, selection, selectionArgs, modelJson });
  },

  async putPlay(tx: DbStatements, event: QuorvelTelemetry.Telemetry): Promise<boolean> {
    const play = SummarizerHandler.eventToPlay(event);
    const [earlier] = await tx.read({
      table: PLAYS,
      selection: SummarizerQueries.getLearnerSummaryReadSelection(),
      selectionArgs: [play.uid, play.contentId, play.hierarchyData],
    });
    // The table replaces the earlier row.
    return (await tx.insert({ table: PLAYS, modelJson: SummarizerHandler.playToRow(play, earlier) })) > 0;
  },

  async remove(tx: DbStatements, uid: string, contentId: string): Promise<undefined> {
    for (const table of [PLAYS, ANSWERS]) {
      await tx.delete({ table, selection: OF_LEARNER, selectionArgs: [uid, contentId] });
    }
  },

  async hasAnswers(tx: DbStatements, uid: string, contentId: string): Promise<boolean> {
    const selection = { selection: OF_LEARNER, selectionArgs: [uid, contentId] };
    return (await tx.read({ table: ANSWERS, columns: ['qid'], ...selection, limit: '1' })).length > 0;
  },
};
