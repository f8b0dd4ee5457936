// The rows of the reports' tables: each keeps the numbers behind its texts, to be sorted by.
import type { LearnerAssessmentDetails, QuestionDetail, QuestionReport, UserReport } from '@sdk';
import type { AssessedContent, GroupMembers } from './nav-state';
import { formatTime, outOf, questionLabel } from './report-texts';

type Placed<Row> = Row & { place: number };

/** One user's answer to a question. */
export const answerRow = (answer: LearnerAssessmentDetails) => ({
  ...answer,
  index: questionLabel(answer.qindex),
  result: outOf(answer.score, answer.maxScore),
  timespent: formatTime(answer.timespent),
  seconds: answer.timespent,
});
export type AnswerRow = ReturnType<typeof answerRow>;

/** How a member of a group did in a content. */
export const memberRow = (member: UserReport, { name }: AssessedContent) => ({
  ...member,
  name,
  totalTimespent: formatTime(member.totalTimespent),
  seconds: member.totalTimespent,
});
export type MemberRow = Placed<ReturnType<typeof memberRow>>;

/**
 * The rows of people, each with its place in the order of their names, to be sorted by: names compare as the language does,
 * not as texts, where small letters come after Z.
 */
export function withPlaces<Row>(
  rows: readonly Row[],
  nameOf: (row: Row) => string,
  language?: string | null,
): Placed<Row>[] {
  const { compare } = new Intl.Collator(language ?? undefined);
  const inOrder = [...rows].sort((a, b) => compare(nameOf(a), nameOf(b)));
  return inOrder.map((row, place) => ({ ...row, place }));
}

/** How a group did on a question. */
export const questionRow = (question: QuestionReport, { uids, users }: GroupMembers) => ({
  ...question,
  index: questionLabel(question.qindex),
  accuracy: outOf(question.correct_users_count, question.occurenceCount),
  share: question.correct_users_count / question.occurenceCount,
  uids,
  users,
});
export type QuestionRow = ReturnType<typeof questionRow>;

/** A member's answer among those of the group to one question. */
export const memberAnswerRow = (answer: QuestionDetail, users: GroupMembers['users']) => ({
  ...answer,
  name: users[answer.uid] ?? '',
  res: outOf(answer.result, answer.max_score),
  time: formatTime(answer.time),
  seconds: answer.time,
});
export type MemberAnswerRow = Placed<ReturnType<typeof memberAnswerRow>>;
