import { put } from '../db/put';
import { LearnerAssessmentsEntry, LearnerSummaryEntry } from '../db/schema';
import type { DbStatements } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { SummarizerHandler } from './summarizer-handler';
import { SummarizerQueries } from './summarizer-queries';

const ANSWERS = LearnerAssessmentsEntry.TABLE_NAME;
const PLAYS = LearnerSummaryEntry.TABLE_NAME;
const OF_LEARNER = 'uid = ? AND content_id = ?';
/** No play waits so long to be stored. */
const YEAR = 365 * 24 * 60 * 60_000;

type Telemetry = QuorvelTelemetry.Telemetry;

/** A phone whose battery was empty may have begun its time anew, and other phones tell by the times which result is newer. */
const after = <T extends { timestamp: number }>(former: number, result: T): T => ({
  ...result,
  timestamp: Math.max(result.timestamp, former + 1),
});

/** What the player's events write into the tables of the reports. Each needs a transaction. */
export const LearnerResults = {
  isAnswer: (event: Telemetry): boolean => !!SummarizerHandler.eventToAnswer(event).qid,

  putAnswer(tx: DbStatements, event: Telemetry, former = 0): Promise<boolean> {
    const answer = after(former, SummarizerHandler.eventToAnswer(event));
    const modelJson = SummarizerHandler.answerToRow(answer);
    const selection = SummarizerQueries.getUpdateSelection();
    const selectionArgs = [answer.uid, answer.contentId, answer.hierarchyData, answer.qid];
    return put(tx, { table: ANSWERS, selection, selectionArgs, modelJson });
  },

  async putPlay(tx: DbStatements, event: Telemetry, former = 0): Promise<boolean> {
    const play = after(former, SummarizerHandler.eventToPlay(event));
    const [earlier] = await tx.read({
      table: PLAYS,
      selection: SummarizerQueries.getLearnerSummaryReadSelection(),
      selectionArgs: [play.uid, play.contentId, play.hierarchyData],
    });
    // The table replaces the earlier row.
    return (await tx.insert({ table: PLAYS, modelJson: SummarizerHandler.playToRow(play, earlier) })) > 0;
  },

  /** Answers the latest time of what was there, or 0. Answers that are about to be stored again are no former result. */
  async remove(tx: DbStatements, uid: string, contentId: string, answers: Telemetry[] = []): Promise<number> {
    const rows = await readTimes(tx, uid, contentId, answers);
    for (const table of [PLAYS, ANSWERS])
      await tx.delete({ table, selection: OF_LEARNER, selectionArgs: [uid, contentId] });
    return Math.max(0, ...rows.map(({ time, givenAt }) => (time === givenAt ? 0 : time)));
  },

  /**
   * Whether this play is there already, or a later one, as after some days with a former version of the app. By their times
   * alone, a play on a phone whose clock had begun anew would be lost: it is years behind, or what is there is still to come.
   */
  async isOutdated(tx: DbStatements, answers: Telemetry[], end: Telemetry): Promise<boolean> {
    const { uid, contentId, timestamp } = SummarizerHandler.eventToPlay(end);
    const latest = Math.min(Date.now(), timestamp + YEAR);
    const rows = await readTimes(tx, uid, contentId, answers);
    return rows.some(({ time, givenAt }) => !givenAt && time >= timestamp && time <= latest);
  },

  async hasAnswers(tx: DbStatements, uid: string, contentId: string): Promise<boolean> {
    const selection = { selection: OF_LEARNER, selectionArgs: [uid, contentId] };
    return (await tx.read({ table: ANSWERS, columns: ['qid'], ...selection, limit: '1' })).length > 0;
  },
};

/** The times of a learner's rows for a content, and when those of these answers were given that are among them. */
async function readTimes(tx: DbStatements, uid: string, contentId: string, answers: Telemetry[]) {
  const selection = { selection: OF_LEARNER, selectionArgs: [uid, contentId] };
  const given = answers.map(SummarizerHandler.eventToAnswer);
  const plays = await tx.read({ table: PLAYS, columns: ['last_updated_on'], ...selection });
  const rows = await tx.read({ table: ANSWERS, columns: ['qid', 'res', 'time_spent', 'timestamp'], ...selection });
  return [
    ...plays.map((row) => ({ time: Number(row['last_updated_on']) || 0, givenAt: undefined })),
    ...rows.map((row) => {
      const isStored = ({ qid, res, timespent }: (typeof given)[number]) =>
        qid === row['qid'] && res === row['res'] && timespent === row['time_spent'];
      return { time: Number(row['timestamp']) || 0, givenAt: given.findLast(isStored)?.timestamp };
    }),
  ];
}
