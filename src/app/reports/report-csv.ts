// The text of the reports' files. Their words are English in every language.
import type { LearnerAssessmentDetails, ReportDetailPerUser, UserReport } from '@sdk';
import { dateAndTime } from '@src/util/dates';
import type { GroupReportNavState, UserReportNavState } from './nav-state';
import { averagesOf, formatTime, outOf } from './report-texts';

/** Where and when a file is made. */
export interface Export {
  deviceId: string;
  /** Milliseconds. */
  expTime: number;
}

/** Names and titles come from others: a spreadsheet must not take one for a formula. */
const cell = (value: string | number) =>
  `"${String(value)
    .replace(/^[=+\-@]/, "'$&")
    .replaceAll('"', '""')}"`;
const row = (...values: (string | number)[]) => values.map(cell).join(',');
/** A value stands bare where a spreadsheet can't misread it. */
const fact = (label: string, value: string) => `${label},${/^[=+\-@]|[",\r\n]/.test(value) ? cell(value) : value}`;
const asText = (lines: string[]) => lines.map((line) => `${line}\n`).join('');

/** Without the blank, a spreadsheet reads "1/2" as a date. */
const marks = (score: number, most: number) => ` ${outOf(score, most)}`;

const answerCells = ({ qtitle, qid, score, maxScore, timespent }: LearnerAssessmentDetails) => [
  qtitle,
  qid,
  marks(score, maxScore),
  formatTime(timespent),
];

export function userCsv({ report, handle }: UserReportNavState, results: ReportDetailPerUser, made: Export): string {
  const answers = results.reportDetailsList;
  return asText([
    fact('Device ID', made.deviceId),
    fact('User name (User ID)', `${handle}(${report.uid})`),
    fact('Content name (Content ID)', `${report.name}(${report.contentId})`),
    fact('Content started time', dateAndTime(answers[0].timestamp)),
    fact('Total Time', formatTime(results.totalTime)),
    fact('Total Score', marks(results.totalScore, report.totalQuestionsScore || results.maxTotalScore)),
    fact('File export time', dateAndTime(made.expTime)),
    '',
    '',
    'Question#,QuestionId,Score,Time',
    '',
    ...answers.map((answer) => row(...answerCells(answer))),
    '',
  ]);
}

export function groupCsv(
  { report, group }: Pick<GroupReportNavState, 'report' | 'group'>,
  members: UserReport[],
  results: Map<string, ReportDetailPerUser>,
  made: Export,
): string {
  const averages = averagesOf(members);
  if (!averages) return asText(['', '']);
  const answersOf = ({ uid }: UserReport) => results.get(uid)?.reportDetailsList ?? [];
  const firstAnswer = members.flatMap(answersOf).reduce((first, { timestamp }) => Math.min(first, timestamp), Infinity);
  return asText([
    fact('Device ID', made.deviceId),
    fact('Group name (Group ID)', `${group.name}(${group.gid})`),
    fact('Content name (Content ID)', `${report.name}(${report.contentId})`),
    fact('Content started time', dateAndTime(firstAnswer)),
    fact('Average Time', averages.time),
    fact('Average Score', averages.score),
    fact('File export time', dateAndTime(made.expTime)),
    '',
    '',
    'Name,Time,Score',
    ...members.map(({ userName, totalTimespent, score }) => row(userName, formatTime(totalTimespent), score)),
    '',
    '',
    'User name,UserID,Question#,QuestionId,Score,Time',
    '',
    ...members.flatMap((member) => [
      ...answersOf(member).map((answer) => row(member.userName, member.uid, ...answerCells(answer))),
      '',
      '',
    ]),
    '',
  ]);
}
