/*
 * Plays sets of questions through the app and checks the score shown at the end against the
 * recorded ASSESS events, or in a course against what the platform received. The three tests of
 * the set every-drop share TAPS and the helpers that work through it, while the last reads a
 * canvas lesson through LessonStage. Where events are compared, recording starts before the play,
 * so that its first events are included.
 */
import type { App } from './app';
import { expect, test } from './fixtures';
import { LessonStage } from './screens/lesson-stage';
import { preparedForCode } from './stored-content';

/**
 * One row for each question, in the order of the set, with the buttons to tap in turn. The empty
 * row stands for the question with blanks, which answer() fills by typing. Expected results are
 * derived from the rows, but the text "5/5" is written out in the tests and has to change with
 * their number.
 */
const TAPS = [
  ['risen into'],
  [],
  ['warms the', 'waters the', 'saves water'],
  ['Save', 'every', 'drop', 'of', 'rain'],
  ['The sun', 'Vapour', 'Rain falls', 'A plant'],
];

async function answer({ player: { webPage: lesson } }: App, cards: string[]): Promise<void> {
  // Tapped one after another, since the order is part of some answers. A name matches any button
  // that contains it, and the click fails if two do.
  for (const name of cards) await lesson.getByRole('button', { name }).click();
  if (!cards.length) {
    await lesson.getByLabel('Blank 1').fill('cloud');
    await lesson.getByLabel('Blank 2').fill('rain');
  }
  await lesson.getByRole('button', { name: 'Check' }).click();
  await expect(lesson.getByRole('status')).toHaveText('Well done!');
  await lesson.getByRole('button', { name: 'Next' }).click();
}

async function answerAll(app: App): Promise<void> {
  for (const cards of TAPS) await answer(app, cards);
  // After the last question one more Next is needed, this time the player's own control and not a
  // button in the web page.
  await app.player.control('Next').click();
}

test('a question set is answered in a stream, and from the device without a connection', async ({ app: start }) => {
  const app = await start.startAs({ downloaded: ['every-drop'] });
  const { page, lesson, player } = app;
  await lesson.open('every-drop');
  await lesson.shown();
  const events = await player.recordEvents();
  await preparedForCode(page);
  // The connection goes before the play begins and returns only after the score and the stored
  // play are checked, so all five answers are given offline.
  await app.goOffline();
  await lesson.play();
  await answerAll(app);
  await expect(player.endPage).toContainText('Your score is 5/5');
  const answered = async () => (await events('ASSESS')).map(({ edata }) => (edata['item'] as { type: string }).type);
  await expect.poll(answered).toEqual(['mcq', 'ftb', 'mtf', 'reorder', 'sequence']);

  // The play's time is stored last, and a new address would cut that short.
  const plays = () => app.withSdk((sdk) => sdk.dbService.read({ table: 'learner_content_summary' }));
  await expect.poll(plays).toHaveLength(1);
  await app.goOnline();
  await app.reports.open();
  await app.reports.openUser('Guest1');
  await app.reports.content('Every Drop').click();
  await app.report.shown();
  // A row is question, time and result. The time differs from run to run and is dropped.
  const results = (await app.report.rows()).map(([question, , result]) => [question, result]);
  expect(results).toEqual(TAPS.map((_, index) => [`Q00${index + 1}`, '1/1']));
  await app.report.tap('Q002');
  await expect(app.report.popup).toContainText('Where does the vapour go?');
});

test('in a course it is counted, and the platform has each answer once', async ({ guest: app }) => {
  const { courses, course } = app;
  // Collects only responses that arrive from now on, so it comes before joining and playing.
  const received = course.watchPlatform();
  await courses.openTab();
  await courses.card('Popular courses', 'A Laboratory for Ten Rupees').click();
  await course.join();
  await course.signIn(await app.signInCard.newAccount('suresh.pillai'));
  await expect(course.percent(0)).toBeVisible();
  await course.lesson('every-drop').getByRole('button').click();
  await app.lesson.play();
  await answerAll(app);
  await expect(app.player.endPage).toContainText('Your score is 5/5');
  await course.leaveEndPage();
  await expect(course.percent(50)).toBeVisible();
  await expect.poll(() => received.attempts).toHaveLength(1);
  expect(received.attempts[0]).toMatchObject({ contentId: 'every-drop', batchId: 'low-cost-lab-now' });
  expect(received.attempts[0]!.events).toHaveLength(TAPS.length);
  const states = () => received.states.map(({ contentId, status }) => `${contentId} ${status}`);
  await expect.poll(states).toContain('every-drop 2');
});

test('a streamed question set gives way to a web page above it, and goes on at its question', async ({
  guest: app,
}) => {
  const { lesson, outside, player } = app;
  await lesson.open('every-drop');
  await lesson.shown();
  const events = await player.recordEvents();
  await lesson.play();
  await answer(app, TAPS[0]);
  // The second question is on show before the set is left, so the interruption falls between two
  // questions.
  await expect(player.webPage.getByLabel('Blank 1')).toBeVisible();

  await outside.openInSecondTab('/play/content/rain-gauge');
  await expect(lesson.title).toHaveText('Make a Rain Gauge');
  await lesson.play();
  await player.webPage.getByRole('button', { name: '10 mm', exact: true }).click();
  await player.exit();
  await lesson.leaveAfterPlay();

  // Goes on with the second row. Had the set begun again at its first question, the search for
  // "Blank 1" would fail here.
  for (const cards of TAPS.slice(1)) await answer(app, cards);
  await player.control('Next').click();
  await expect(player.endPage).toContainText('Your score is 5/5');
  // One START for each content shows that the set was resumed and not started anew.
  expect((await events('START')).map(({ object }) => object?.id)).toEqual(['every-drop', 'rain-gauge']);
  expect(await events('ASSESS')).toHaveLength(5);
});

test("questions that are drawn with the player's own elements are answered on the canvas", async ({ guest: app }) => {
  const { lesson, player } = app;
  const stage = new LessonStage(player, player.webPage);
  await lesson.open('sun-and-rain');
  await lesson.shown();
  const events = await player.recordEvents();
  await lesson.play();
  await stage.see('What warms the sea?');
  await stage.tap('Sun');
  await stage.see('What fills our wells?');
  await stage.tap('Cloud');
  // Waits until the wrong option no longer shows, so that the next tap isn't aimed at the earlier
  // state of the canvas.
  await expect.poll(async () => Object.keys((await stage.read()).places)).not.toContain('Cloud');
  await stage.tap('Rain');
  // Two points out of two, yet three ASSESS events: the wrong tap on Cloud is recorded as "No" and
  // doesn't lower the score.
  await expect(player.endPage).toContainText(/SCORE\s*2 \/ 2/i);
  expect((await events('ASSESS')).map(({ edata }) => edata['pass'])).toEqual(['Yes', 'No', 'Yes']);
});
