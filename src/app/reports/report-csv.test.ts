/*
 * Pins the text of the exported files for a user and for a group, and the time and label formats
 * they build on. Small fixtures supply one answer with fixed numbers, and the tests vary its hour,
 * its title and the names around it. Whole files are compared first, then single cells whose text
 * a spreadsheet might compute or convert.
 */
import type { LearnerAssessmentDetails, ReportDetailPerUser, UserReport } from '@sdk';
import { expect, test } from 'vitest';
import { groupCsv, userCsv } from './report-csv';
import { formatTime, questionLabel } from './report-texts';

/**
 * Months count from 0, so at(15) is 2 January 2020, 15:05:09 local time, which the files show as
 * 03:05:09 PM.
 */
const at = (hour: number) => new Date(2020, 0, 2, hour, 5, 9).getTime();
const made = { deviceId: 'd1', expTime: at(15) };
const report = { uid: 'u1', contentId: 'c1', name: 'Plants' };
const group = { gid: 'g1', name: 'Six' };

/**
 * The totals, 7 of 8 in 125 seconds, differ from the single answer's 0.5 of 2 in 75, so a user's
 * file that added up answers instead of taking the totals would fail.
 */
function resultsOf(hour: number, qtitle = 'Roots'): ReportDetailPerUser {
  const answer = { qtitle, qid: 'q1', score: 0.5, maxScore: 2, timespent: 75, timestamp: at(hour) };
  const reportDetailsList = [answer as LearnerAssessmentDetails];
  return { uid: 'u1', totalScore: 7, maxTotalScore: 8, totalTime: 125, reportDetailsList };
}

test("a user's file; without a declared score it counts out of the questions' marks", () => {
  expect(userCsv({ report, handle: 'Asha' }, resultsOf(0), made)).toBe(`Device ID,d1
User name (User ID),Asha(u1)
Content name (Content ID),Plants(c1)
Content started time,02-01-2020 12:05:09 AM
Total Time,02:05
Total Score, 7/8
File export time,02-01-2020 03:05:09 PM


Question#,QuestionId,Score,Time

"Roots","q1"," 0.5/2","01:15"

`);
});

test("a group's file begins with the earliest answer of any member", () => {
  const members = [
    { uid: 'u1', userName: 'Asha', score: 3, totalTimespent: 100 },
    { uid: 'u2', userName: 'मीरा', score: 2, totalTimespent: 50 },
  ] as UserReport[];
  // The first member listed answered at 11 and the second at 9, so taking the first in the list
  // would fail. The averages are (100 + 50) / 2 = 75 seconds and (3 + 2) / 2 = 2.50.
  const results = new Map(Object.entries({ u1: resultsOf(11), u2: resultsOf(9) }));
  expect(groupCsv({ report, group }, members, results, made)).toBe(`Device ID,d1
Group name (Group ID),Six(g1)
Content name (Content ID),Plants(c1)
Content started time,02-01-2020 09:05:09 AM
Average Time,01:15
Average Score,2.50
File export time,02-01-2020 03:05:09 PM


Name,Time,Score
"Asha","01:40","3"
"मीरा","00:50","2"


User name,UserID,Question#,QuestionId,Score,Time

"Asha","u1","Roots","q1"," 0.5/2","01:15"


"मीरा","u2","Roots","q1"," 0.5/2","01:15"



`);
  // Without members there are no averages, and two empty lines replace the whole file, headings
  // included.
  expect(groupCsv({ report, group }, [], new Map(), made)).toBe('\n\n');
});

test.each([
  ['a "b", c\nd', 'a ""b"", c\nd'],
  ['x",=1+1', 'x"",=1+1'],
  ['=HYPERLINK("x")', `'=HYPERLINK(""x"")`],
  [' \u200b\t=1+1', "' \u200b\t=1+1"],
  ['\n=1+1', "'\n=1+1"],
  ['＝1+1', "'＝1+1"],
  ['-7 × 3 = ?', '\t-7 × 3 = ?'],
  ['-5', '\t-5'],
  ['@asha', '\t@asha'],
  ["+cmd|' /C calc'!A0", "\t+cmd|' /C calc'!A0"],
  ['2 + 2 = ?', '2 + 2 = ?'],
])('%j stays one cell of plain text, as a name and as a title', (given, written) => {
  const text = userCsv({ report, handle: given }, resultsOf(0, given), made);
  expect(text).toContain(`\n"${written}","q1"`);
  const fact = `${written}(u1)`;
  // Among these samples, a quote, a tab or a line break is what makes the fact quoted; those with
  // a comma hold a quote as well.
  expect(text).toContain(`(User ID),${/["\t\n]/.test(written) ? `"${fact}"` : fact}\n`);
});

test.each([
  ['007', '\t007'],
  ['12345678901234567890', '\t12345678901234567890'],
  ['1e5', '\t1e5'],
  ['1/2', '\t1/2'],
  ['5 May', '\t5 May'],
  ['Sept-2020', '\tSept-2020'],
  ['May', 'May'],
  ['Asha; 6b', 'Asha; 6b'],
  ['5 plants', '5 plants'],
])('%j arrives in a spreadsheet as it was written', (given, written) => {
  const members = [{ uid: given, userName: given, score: 3, totalTimespent: 100 }] as UserReport[];
  const results = new Map([[given, resultsOf(9, given)]]);
  const text = groupCsv({ report, group: { gid: 'g1', name: given } }, members, results, made);
  expect(text).toContain(`\n"${written}","01:40","3"\n`);
  expect(text).toContain(`\n"${written}","${written}","${written}","q1"," 0.5/2","01:15"\n`);
  // No tab is expected here: "007(g1)" contains a "g", so it no longer looks like a number or a
  // date.
  const fact = `${given}(g1)`;
  expect(text).toContain(`(Group ID),${given.includes(';') ? `"${fact}"` : fact}\n`);
});

// Rounding comes before the split into minutes: 119.6 becomes 120 and reads "02:00", not "01:60".
test.each([
  [0, '00:00'],
  [7.4, '00:07'],
  [7.5, '00:08'],
  [119.6, '02:00'],
  [6000, '100:00'],
  [-3, '00:00'],
])('%d seconds read %s', (seconds, text) => expect(formatTime(seconds)).toBe(text));

// Only the last three characters of "001234" are kept, so 1234 loses its first digit.
test('questions are numbered with three digits', () => {
  expect([1, 12, 123, 1234].map(questionLabel)).toEqual(['Q001', 'Q012', 'Q123', 'Q234']);
});
