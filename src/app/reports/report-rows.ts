// The rows of the reports' tables: each keeps the numbers behind its texts, to be sorted by.
import type { LearnerAssessmentDetails, QuestionDetail, QuestionReport, UserReport } from '@sdk';
import type { AssessedContent, GroupMembers } from './nav-state';
import { formatTime, outOf, questionLabel } from './report-texts';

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
export type MemberRow = ReturnType<typeof memberRow>;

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
export type MemberAnswerRow = ReturnType<typeof memberAnswerRow>;
