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

const cell = (value: string | number) => `"${String(value).replaceAll('"', '""')}"`;
const row = (...values: (string | number)[]) => values.map(cell).join(',');
/** A value stands bare where a spreadsheet can't split it. */
const fact = (label: string, value: string) => `${label},${/[",;\t\r\n]/.test(value) ? cell(value) : value}`;

/** Some spreadsheets pass over what isn't seen, and know the wide signs of East Asian keyboards. */
const FORMULA = /^[\s\p{C}]*[=＝]/u;
/** "-7 × 3 = ?", "+91 98…", "@asha": some spreadsheets compute these, too. */
const SIGNED = /^[\s\p{C}]*[+\-@＋－＠]/u;
const MONTH =
  'jan(uary)?|feb(ruary)?|mar(ch)?|apr(il)?|may|june?|july?|aug(ust)?|sept?(ember)?|oct(ober)?|nov(ember)?|dec(ember)?';
/** "007", "1e5", "1/2", "5 May", "10:30 am": what a spreadsheet would turn into a number, a date or a time. */
const NUMBER_OR_DATE = new RegExp(`^(?=.*\\d)([\\d\\s.,:/()%$€£₹-]|e[+-]?(?=\\d)|[ap]m?\\b|${MONTH})+$`, 'i');

/**
 * A name, title or id as others have written it, which a spreadsheet must neither run nor change. A leading tab keeps it a
 * text, and isn't seen. Not every program is known to heed it, so a plain formula gets an apostrophe, which is seen.
 */
function asWritten(text: string): string {
  if (FORMULA.test(text)) return `'${text}`;
  return SIGNED.test(text) || NUMBER_OR_DATE.test(text) ? `\t${text}` : text;
}

const asText = (lines: string[]) => lines.map((line) => `${line}\n`).join('');

/** Without the blank, a spreadsheet reads "1/2" as a date. */
const marks = (score: number, most: number) => ` ${outOf(score, most)}`;

const answerCells = ({ qtitle, qid, score, maxScore, timespent }: LearnerAssessmentDetails) => [
  asWritten(qtitle),
  asWritten(qid),
  marks(score, maxScore),
  formatTime(timespent),
];

export function userCsv({ report, handle }: UserReportNavState, results: ReportDetailPerUser, made: Export): string {
  const answers = results.reportDetailsList;
  return asText([
    fact('Device ID', asWritten(made.deviceId)),
    fact('User name (User ID)', asWritten(`${handle}(${report.uid})`)),
    fact('Content name (Content ID)', asWritten(`${report.name}(${report.contentId})`)),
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
    fact('Device ID', asWritten(made.deviceId)),
    fact('Group name (Group ID)', asWritten(`${group.name}(${group.gid})`)),
    fact('Content name (Content ID)', asWritten(`${report.name}(${report.contentId})`)),
    fact('Content started time', dateAndTime(firstAnswer)),
    fact('Average Time', averages.time),
    fact('Average Score', averages.score),
    fact('File export time', dateAndTime(made.expTime)),
    '',
    '',
    'Name,Time,Score',
    ...members.map(({ userName, totalTimespent, score }) =>
      row(asWritten(userName), formatTime(totalTimespent), score),
    ),
    '',
    '',
    'User name,UserID,Question#,QuestionId,Score,Time',
    '',
    ...members.flatMap((member) => [
      ...answersOf(member).map((answer) =>
        row(asWritten(member.userName), asWritten(member.uid), ...answerCells(answer)),
      ),
      '',
      '',
    ]),
    '',
  ]);
}
