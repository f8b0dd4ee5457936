/*
 * Converts in both directions between the player's telemetry, the learners' tables and the report
 * records. An event first becomes an answer or a play with camelCase fields, and that becomes a
 * row with the tables' column names; rows that come back from the report queries become the
 * records shown to the user. Nothing here touches the database or keeps state. Values read from
 * events and rows pass through the small converters at the top, so a missing one ends up as empty
 * text or 0 instead of failing.
 */
import type { Row } from '../db/types';
import { NumberUtil, type QuorvelTelemetry } from '../telemetry/types';
import { groupBy } from '../util/group-by';
import { titleText } from './title-text';
import {
  ContentCache,
  type LearnerAssessmentDetails,
  type LearnerAssessmentSummary,
  type LearnerContentSummaryDetails,
  type QuestionDetail,
  type QuestionReport,
  ReportDetailPerUser,
  type UserReport,
} from './types';

// Events come from contents and rows from archives: any value may be missing or of another type.
const text = (value: unknown) => String(value ?? '');
/**
 * Null, undefined and text that is no number all become 0, so one bad cell adds nothing to a sum:
 * '7.5' gives 7.5 and 'abc' gives 0.
 */
const number = (value: unknown) => Number(value) || 0;
const integer = (value: unknown) => NumberUtil.parseInt(number(value));
const twoDecimals = (value: unknown) => NumberUtil.toFixed(number(value));
const sumOf = (rows: Row[], column: string) => rows.reduce((sum, row) => sum + number(row[column]), 0);

/** The mappings between the player's events, the rows of the learners' tables and the records of the reports. */
export const SummarizerHandler = {
  // `object` and `edata` may be missing, but `actor` must be there, as its id is read without a
  // check. Only the exact value 'Yes' in `pass` counts as correct.
  eventToAnswer({ actor, object, edata, ets }: QuorvelTelemetry.Telemetry): LearnerAssessmentDetails {
    const item = (edata?.['item'] ?? {}) as Record<string, unknown>;
    return {
      uid: text(actor.id),
      contentId: text(object?.id),
      qid: text(item['id']),
      qindex: number(edata?.['index']),
      correct: edata?.['pass'] === 'Yes' ? 1 : 0,
      score: number(edata?.['score']),
      timespent: number(edata?.['duration']),
      res: JSON.stringify(edata?.['resvalues'] ?? []),
      timestamp: number(ets),
      qdesc: text(item['desc']),
      qtitle: text(item['title']),
      maxScore: number(item['maxscore']),
      hierarchyData: '',
    };
  },

  eventToPlay: ({ actor, object, edata, ets }: QuorvelTelemetry.Telemetry): LearnerContentSummaryDetails => ({
    uid: text(actor.id),
    contentId: text(object?.id),
    timespent: number(edata?.['duration']),
    timestamp: number(ets),
    hierarchyData: '',
  }),

  // The fields in `same` keep their names as column names, so a field added to the answer record
  // also reaches the table under its own name unless it is renamed here.
  answerToRow: ({ contentId, timespent, maxScore, hierarchyData, ...same }: LearnerAssessmentDetails): Row => ({
    ...same,
    content_id: contentId,
    time_spent: timespent,
    max_score: maxScore,
    h_data: hierarchyData,
  }),

  /** `earlier` is the row of the learner's plays so far. The total is the time of the latest play, as reports show it. */
  playToRow(play: LearnerContentSummaryDetails, earlier: Row = {}): Row {
    // Without an earlier row both numbers are 0, so a first play of 40 seconds gives an average of
    // (0 * 0 + 40) / 1 = 40. A second one of 60 gives (40 * 1 + 60) / 2 = 50 with 2 sessions,
    // while `total_ts` becomes 60.
    const sessions = number(earlier['sessions']);
    return {
      uid: play.uid,
      content_id: play.contentId,
      h_data: play.hierarchyData,
      avg_ts: (number(earlier['avg_ts']) * sessions + play.timespent) / (sessions + 1),
      sessions: sessions + 1,
      total_ts: play.timespent,
      last_updated_on: play.timestamp,
    };
  },

  // Titles are turned into plain text on reading, not on writing, so the table keeps them as they
  // were saved.
  rowToAnswer: (row: Row): LearnerAssessmentDetails => ({
    uid: text(row['uid']),
    contentId: text(row['content_id']),
    qid: text(row['qid']),
    qindex: number(row['qindex']),
    correct: integer(row['correct']),
    score: twoDecimals(row['score']),
    timespent: number(row['time_spent']),
    res: text(row['res']),
    timestamp: number(row['timestamp']),
    qdesc: titleText(text(row['qdesc'])),
    qtitle: titleText(text(row['qtitle'])),
    maxScore: twoDecimals(row['max_score']),
    hierarchyData: text(row['h_data']),
  }),

  // Each group has at least one row, which `rowsToReport` relies on. The call goes through
  // `SummarizerHandler` and not `this`, because the service passes this method on as a bare
  // function.
  rowsToReportsPerUser(rows: Row[]): Map<string, ReportDetailPerUser> {
    const answers = groupBy(rows, ({ uid }) => text(uid));
    return new Map([...answers].map(([uid, own]) => [uid, SummarizerHandler.rowsToReport(uid, own)]));
  },

  /**
   * The marks are added as they are, and only their sum is rounded: so it is that of the group's report. Of a play that was
   * cut off, the time of its questions is all that is known.
   */
  rowsToReport(uid: string, rows: Row[]): ReportDetailPerUser {
    // `rows` must not be empty. Each row repeats the `total_ts` of the joined summary, so the
    // first one is enough; when it is null, the times of the answers are added up instead, while a
    // stored 0 stands. Three marks of 0.333 are summed to 0.999 before any rounding.
    return Object.assign(new ReportDetailPerUser(), {
      uid,
      reportDetailsList: rows.map(SummarizerHandler.rowToAnswer),
      totalScore: twoDecimals(sumOf(rows, 'score')),
      maxTotalScore: twoDecimals(sumOf(rows, 'max_score')),
      totalTime: number(rows[0]['total_ts'] ?? sumOf(rows, 'time_spent')),
    });
  },

  // A missing name becomes empty text, which `rowToSummary` takes as unknown.
  rowToContentCache: (row: Row): ContentCache =>
    Object.assign(new ContentCache(), {
      identifier: text(row['identifier']),
      name: titleText(text(row['name'])),
      totalScore: number(row['total_score']),
    }),

  // The name falls back with `||` because a known content can still have an empty name; `??` would
  // show that empty text instead of the id.
  rowToSummary: (row: Row, content?: ContentCache): LearnerAssessmentSummary => ({
    uid: text(row['uid']),
    contentId: text(row['content_id']),
    noOfQuestions: integer(row['no_of_questions']),
    correctAnswers: integer(row['correct_answers']),
    totalTimespent: number(row['total_time_spent']),
    hierarchyData: text(row['h_data']),
    totalMaxScore: twoDecimals(row['total_max_score']),
    totalScore: twoDecimals(row['total_score']),
    totalQuestionsScore: content?.totalScore ?? 0,
    name: content?.name || text(row['content_id']),
  }),

  // The query joins profiles loosely, so a learner without a profile has a null handle and gets an
  // empty user name.
  rowToUserReport: (row: Row): UserReport => ({
    totalTimespent: number(row['total_ts']),
    score: twoDecimals(row['score']),
    hData: text(row['h_data']),
    contentId: text(row['content_id']),
    uid: text(row['uid']),
    userName: text(row['handle']),
    timespent: number(row['time_spent']),
  }),

  // The row stands for all answers to one question: `marks`, `occurenceCount` and `sum_max_score`
  // carry the totals.
  rowToQuestionReport: (row: Row): QuestionReport => ({
    ...SummarizerHandler.rowToAnswer(row),
    marks: number(row['marks']),
    occurenceCount: number(row['occurence_count']),
    sum_max_score: number(row['sum_max_score']),
    correct_users_count: integer(row['users_count']),
  }),

  // `time` and `result` are aliases set in `getQuetsionDetailsQuery`. Renaming one there alone
  // would raise no error, only turn the value into 0.
  rowToQuestionDetail: (row: Row): QuestionDetail => ({
    uid: text(row['uid']),
    time: number(row['time']),
    result: NumberUtil.round(number(row['result'])),
    max_score: twoDecimals(row['max_score']),
  }),
};
