/*
 * Checks the reports on a leaf quiz, first for one user who plays it, then for a group whose
 * results are put into the database by addClass. Both tests read the rows from the screen and
 * build the expected lines of the downloaded file from them, so that screen and file have to
 * agree.
 */
import { addClass } from '../src/testing/class';
import { expect, test } from './fixtures';
import { answerLeafQuiz, LEAF_QUIZ } from './screens/reports';

const KITCHEN = 'Which part of a plant is called its "kitchen"?';
/**
 * Matchers for use inside toEqual, for values that depend on when and how fast the test runs.
 */
const TIME = expect.stringMatching(/^\d\d:\d\d$/);
const DATE = expect.stringMatching(/^\d\d-\d\d-\d{4} \d\d:\d\d:\d\d [AP]M$/);

test('what a user has played is in her report, and in its file without a connection', async ({ app }) => {
  const { lesson, reports, report } = await app.startAs({ downloaded: [LEAF_QUIZ.id] });
  const { uid } = await app.ask((sdk) => sdk.profileService.getActiveProfileSession());
  await lesson.open(LEAF_QUIZ.id);
  await lesson.play();
  await answerLeafQuiz(app);
  // The play's time is stored last, and a new address would cut that short.
  const plays = () => app.withSdk((sdk) => sdk.dbService.read({ table: 'learner_content_summary' }));
  await expect.poll(plays).toHaveLength(1);

  await reports.open();
  // From here on the connection is gone: the report, its sorting and its download have to work
  // from the device.
  await app.goOffline();
  await reports.openUser('Guest1');
  await expect(reports.content(LEAF_QUIZ.name)).toContainText('Scored: 12.5 /15');
  await reports.content(LEAF_QUIZ.name).click();
  await report.shown();
  await expect(report.figures).toHaveText(['12.5 / 15', /^\d\d:\d\d$/]);
  const rows = await report.rows();
  // The results add up to the figures above: 1 + 1 + 0.5 + 0 + 10 is 12.5, out of 1 + 1 + 1 + 2 +
  // 10, which is 15.
  expect(rows).toEqual(['1/1', '1/1', '0.5/1', '0/2', '10/10'].map((result, i) => [`Q00${i + 1}`, TIME, result]));

  await report.tap('Result');
  // Sorted by value, lowest first, and equal results keep their order, Q001 before Q002. By
  // character code "0.5/1" would come before "0/2".
  await expect.poll(() => report.rows()).toEqual([3, 2, 0, 1, 4].map((i) => rows[i]));
  await report.tap('Q003');
  await expect(report.popup.getByRole('definition')).toHaveText(['0.5/1', /^To sprout, /, 'Half a mark for each']);
  await report.closePopup();

  const { name, lines } = await report.download();
  await app.expectToast(name);
  const device = await app.deviceId();
  expect(name).toMatch(new RegExp(`^${device}_${uid}_leaf-quiz_\\d{13}\\.csv$`));
  // The file has score before time, the screen time before score, and each score in the file
  // begins with a space. Only the first question's text is compared in full.
  expect(lines).toEqual([
    ['Device ID', device],
    ['User name (User ID)', `Guest1(${uid})`],
    ['Content name (Content ID)', 'Leaves, Roots and Seeds(leaf-quiz)'],
    ['Content started time', DATE],
    ['Total Time', await report.figures.last().innerText()],
    ['Total Score', ' 12.5/15'],
    ['File export time', DATE],
    ['Question#', 'QuestionId', 'Score', 'Time'],
    ...rows.map(([, time, result], i) => [i ? expect.any(String) : KITCHEN, `leaf-${i + 1}`, ` ${result}`, time]),
  ]);
});

test("a group's file holds the names and figures of its report and of each member's", async ({ app }) => {
  const { page, reports, report } = await app.startAs({ downloaded: [LEAF_QUIZ.id] });
  const { pupils, groups } = await app.withSdk(addClass);
  await reports.open();
  await reports.openGroup('Sunflowers');
  await reports.content(LEAF_QUIZ.name).click();
  await report.shown();
  // Averages of the two members below: (14.5 + 2) / 2 is 8.25, and 100 and 125 seconds give 112.5,
  // shown as 01:53.
  await expect(report.figures).toHaveText(['8.25', '01:53']);
  const members = await report.rows();
  expect(members).toEqual([
    ['Asha', '01:40', '14.5'],
    ['मीरा', '02:05', '2'],
  ]);

  const answers: unknown[][] = [];
  for (const [name, time, score] of members) {
    await report.tap(name);
    // Also makes sure that this member's report is the one on show before its rows are read.
    await expect(report.figures).toHaveText([`${score} / 15`, time]);
    for (const [i, [, time, result]] of (await report.rows()).entries()) {
      const question = [i ? expect.any(String) : KITCHEN, `leaf-${i + 1}`];
      answers.push([name, pupils[name as keyof typeof pupils], ...question, ` ${result}`, time]);
    }
    await report.tap('Back');
    // The member's report has to be gone before the next name is tapped in the group's.
    await expect(page.locator('app-user-report')).toHaveCount(0);
  }
  // Two members with five questions each, so no report was read without its rows.
  expect(answers).toHaveLength(10);

  await page.reload();
  await report.tap('By questions');
  await report.tap('Q002');
  await report.popup.getByRole('button', { name: 'User', exact: true }).click();
  await expect
    .poll(() => report.rows(report.popup))
    .toEqual([
      ['Asha', '00:07', '1/1'],
      ['मीरा', '01:15', '0/1'],
    ]);
  await report.closePopup();

  const { name, bytes, lines } = await report.download();
  expect(name).toContain(`_${groups.Sunflowers}_leaf-quiz_`);
  // Spreadsheet programs recognise UTF-8 by this mark, and one of the names is in Devanagari.
  expect([...bytes.subarray(0, 3)], 'the byte order mark of UTF-8').toEqual([0xef, 0xbb, 0xbf]);
  expect(lines.slice(1)).toEqual([
    ['Group name (Group ID)', `Sunflowers(${groups.Sunflowers})`],
    ['Content name (Content ID)', 'Leaves, Roots and Seeds(leaf-quiz)'],
    ['Content started time', DATE],
    ['Average Time', '01:53'],
    ['Average Score', '8.25'],
    ['File export time', DATE],
    ['Name', 'Time', 'Score'],
    ...members,
    ['User name', 'UserID', 'Question#', 'QuestionId', 'Score', 'Time'],
    ...answers,
  ]);
});
