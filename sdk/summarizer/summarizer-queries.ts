import type { Statement } from '../content/get-contents-handler';
import { oneOf } from '../db/conditions';

/** Begins the key under which the key-value store has a lesson's name from another phone; the lesson's id ends it. */
export const LESSON_NAME = 'lesson_name-';

const PROGRESS = `SELECT uid, content_id, COUNT(qid) AS no_of_questions, SUM(correct) AS correct_answers,
    SUM(time_spent) AS total_time_spent, h_data, SUM(max_score) AS total_max_score, SUM(score) AS total_score
  FROM learner_assessments`;
const WITH_SUMMARY = 'learner_assessments a LEFT JOIN learner_content_summary s USING (uid, content_id)';
const OF_USERS_AND_CONTENT = `${oneOf('a.uid')} AND a.content_id = ?`;

const ofUsersAndContent = (sql: string, uids: string[], ...args: string[]): Statement => ({
  sql,
  args: [JSON.stringify(uids), ...args],
});

/** The statements behind the reports: each is one query, whatever the number of learners. */
export const SummarizerQueries = {
  /** Sums by content over the answers of these users, what was played last first. */
  getChildProgressQuery: (uids: string[]): Statement => ({
    sql: `${PROGRESS} WHERE ${oneOf('uid')} GROUP BY content_id ORDER BY max(timestamp) DESC`,
    args: [JSON.stringify(uids)],
  }),

  /** Sums by user over the answers in this content. */
  getContentProgressQuery: (contentId: string): Statement => ({
    sql: `${PROGRESS} WHERE content_id = ? GROUP BY uid`,
    args: [contentId],
  }),

  /**
   * Name and declared score of contents. The phone's own record of one counts most, even when its files are gone; then what a
   * user has opened here, and last what came with results from another phone.
   */
  getContentNamesQuery: (contentIds: string[]): Statement => ({
    sql: `SELECT identifier, data ->> 'name' AS name, data ->> 'totalScore' AS total_score, max(rank) FROM (
        SELECT substr(key, ${LESSON_NAME.length + 1}) AS identifier, value AS data, 1 AS rank
          FROM no_sql WHERE key GLOB '${LESSON_NAME}*'
        UNION ALL SELECT identifier, data, 2 FROM content_marker WHERE uid IN (SELECT uid FROM profiles)
        UNION ALL SELECT identifier, local_data, 3 FROM content
      ) WHERE ${oneOf('identifier')} AND json_valid(data) GROUP BY identifier`,
    args: [JSON.stringify(contentIds)],
  }),

  getDetailReportsQuery: (uids: string[], contentId: string): Statement =>
    ofUsersAndContent(`SELECT a.*, s.total_ts FROM ${WITH_SUMMARY} WHERE ${OF_USERS_AND_CONTENT}`, uids, contentId),

  getReportsByUserQuery: (uids: string[], contentId: string): Statement =>
    ofUsersAndContent(
      `SELECT COALESCE(s.total_ts, SUM(a.time_spent)) AS total_ts, SUM(a.score) AS score, a.h_data, a.content_id,
          a.uid, p.handle, a.time_spent
        FROM ${WITH_SUMMARY} LEFT JOIN profiles p ON p.uid = a.uid WHERE ${OF_USERS_AND_CONTENT}
        GROUP BY a.uid ORDER BY p.handle`,
      uids,
      contentId,
    ),

  /** Sums by question; `users_count` is the number of learners who scored on it. */
  getQuestionReportsQuery: (uids: string[], contentId: string): Statement =>
    ofUsersAndContent(
      `SELECT a.*, SUM(score) AS marks, COUNT(qindex) AS occurence_count, SUM(max_score) AS sum_max_score,
          COUNT(*) FILTER (WHERE score > 0) AS users_count
        FROM learner_assessments a WHERE ${OF_USERS_AND_CONTENT} GROUP BY qid`,
      uids,
      contentId,
    ),

  getQuetsionDetailsQuery: (uids: string[], contentId: string, qid: string): Statement =>
    ofUsersAndContent(
      `SELECT uid, time_spent AS time, score AS result, max_score
        FROM learner_assessments a WHERE ${OF_USERS_AND_CONTENT} AND qid = ?`,
      uids,
      contentId,
      qid,
    ),

  /** Selects a learner's answer to a question. */
  getUpdateSelection: () => 'uid = ? AND content_id = ? AND h_data = ? AND qid = ?',

  /** Selects the summary of a learner's plays of a content. */
  getLearnerSummaryReadSelection: () => 'uid = ? AND content_id = ? AND h_data = ?',
};
