/*
 * Checks that results of quizzes and lessons survive when the user hurries on, signs out or leaves
 * while the database is blocked. The tests share one pattern: start a lesson, hold the database
 * before its end, finish, do something hasty, then release the database or restart the app. What
 * playInCourse returns is a record of the platform's requests that goes on filling after the
 * return, so the tests poll it.
 */
import { ContentKeys } from '../sdk/preference-keys';
import type { QuorvelSdk } from '../sdk/quorvel-sdk';
import { prefer } from '../sdk/testing/situations';
import type { App } from './app';
import { expect, test } from './fixtures';
import { LessonStage } from './screens/lesson-stage';
import { answerLeafQuiz, LEAF_QUIZ } from './screens/reports';

test.use({ viewport: { width: 844, height: 390 } });

type Held = Window & { release?: () => void };

/** Nothing more is read or written until the database is released, as while a long book is taken in. */
async function holdDatabase({ dbService }: QuorvelSdk): Promise<void> {
  // Comes back only when the transaction has begun and its release is on the window, so whatever
  // the test does next finds the database taken. The transaction itself must not be awaited: it
  // ends with the release, which the test calls later.
  await new Promise<void>((held) => {
    const busy = () => new Promise<void>((release) => held(void ((window as Held).release = release)));
    void dbService.transaction(busy);
  });
}
const releaseDatabase = ({ page }: App) => page.evaluate(() => (window as Held).release?.());

/** Plays a lesson of a course that the user has just joined. */
async function playInCourse(app: App, courseId: string, identifier: string) {
  const { uid: userId } = await app.ask((sdk) => sdk.profileService.getActiveProfileSession());
  const context = { userId, courseId, batchId: `${courseId}-now`, batchStatus: 1 };
  await app.ask((sdk, request) => sdk.courseService.enrollCourse(request), context);
  await app.withSdk(prefer, { [ContentKeys.COURSE_CONTEXT]: JSON.stringify(context) });
  const course = { ...context, identifier: courseId };
  await app.openAbove('/content-details', { content: { identifier }, isCourse: true, course });
  // Watching starts before the lesson does, or its first requests could be missed.
  const received = app.course.watchPlatform();
  await app.lesson.play();
  return received;
}

/** Answers the quiz of a course up to its last question, and that with a busy database. */
async function finishCourseQuiz(app: App) {
  const { player } = app;
  const received = await playInCourse(app, 'quick-checks', 'water-exam');
  const stage = new LessonStage(player);
  await stage.shown('story');
  await player.control('Next').click();
  await stage.answer('Millimetres');
  await stage.answer('Boiled water');
  await stage.see('Paving the yard');
  // Two answers are in by now; the third and the end of the quiz fall into the time of the hold.
  // The third is wrong, hence 2/3.
  await app.withSdk(holdDatabase);
  await stage.answer('Paving the yard');
  await expect(player.endPage).toContainText('Your score is 2/3');
  return received;
}

// The first way lets go of the database itself; the second restarts the app without a release.
for (const [what, goOn] of [
  [
    'the next try begins at once',
    async (app: App) => {
      await app.player.endPage.getByRole('button', { name: 'Redo' }).click();
      await new LessonStage(app.player).shown('story');
      await releaseDatabase(app);
    },
  ],
  ['the app is closed at once', (app: App) => app.restart()],
] as const) {
  test(`a course's quiz counts once on a phone whose database is busy, also when ${what}`, async ({
    signedIn: app,
  }) => {
    const received = await finishCourseQuiz(app);
    await goOn(app);
    const events = [1, 1, 0].map((score) => ({ edata: { score } }));
    await expect.poll(() => received.attempts).toMatchObject([{ contentId: 'water-exam', events }]);
    await expect.poll(() => received.states.at(-1)).toMatchObject({ contentId: 'water-exam', status: 2 });
    // Looked at again after the state has arrived, when a second copy of the attempt has had more
    // time to come.
    expect(received.attempts).toHaveLength(1);
  });
}

/** Reads a page of a course to its end with a busy database. */
async function finishCourseSheet(app: App) {
  const { player } = app;
  const received = await playInCourse(app, 'water-lessons', 'well-depth');
  await expect(player.frame.locator('.page canvas').first()).toBeVisible();
  await app.withSdk(holdDatabase);
  await player.control('Next').click();
  await player.endPage.waitFor();
  return received;
}

async function backToLibrary(app: App) {
  await app.player.endPage.getByRole('button', { name: 'Exit' }).click();
  await app.player.closed();
  await app.lesson.shown();
  // A page that has come to the front brings its header, and hears the key from then on.
  await app.shell.button('BACK').click();
  await app.library.shown();
  await app.shell.button('HEADER_MENU').waitFor();
}

for (const [what, finish, isTaken] of [
  ['a quiz is signed out', finishCourseQuiz, true],
  ['a sheet that the platform does not take is asked', finishCourseSheet, false],
] as const) {
  test(`who signs out with a busy database right after ${what}`, async ({ signedIn: app }) => {
    const { page } = app;
    await finish(app);
    // From here on the platform refuses course states with a 500, so the progress stays unsent and
    // signing out has to ask first.
    if (!isTaken) await page.route('**/content/state/update', (route) => route.fulfill({ status: 500, json: {} }));
    await backToLibrary(app);
    await app.shell.button('HEADER_MENU').click();
    await page.locator('.qv-side-menu').getByText(app.text('LOGOUT')).click();
    // Shows that signing out is under way and waits; released earlier, the database would no
    // longer be busy for it.
    await page.locator('ion-loading').waitFor();
    await releaseDatabase(app);

    const question = page.getByRole('dialog', { name: app.text('UNSENT_PROGRESS') });
    const outcome = async () => ({
      isAsked: await question.isVisible(),
      isSignedIn: !!(await app.ask((sdk) => sdk.authService.getSession())),
    });
    // Not asked and still signed in is where it starts. Once that changes, the next line compares
    // both values: after the quiz false and false, after the refused sheet true and true.
    await expect.poll(outcome).not.toEqual({ isAsked: false, isSignedIn: true });
    expect(await outcome()).toEqual({ isAsked: !isTaken, isSignedIn: !isTaken });
  });
}

for (const [what, leave] of [
  [
    'leaves the app',
    async (app: App) => {
      await backToLibrary(app);
      await app.page.keyboard.press('Escape');
      await app.shell.exitQuestion.waitFor();
      await app.page.getByRole('button', { name: 'Yes' }).click();
      await app.page.locator('ion-loading').waitFor();
      await releaseDatabase(app);
      await app.page.getByText('The app was closed').waitFor();
    },
  ],
  ['closes it', (app: App) => app.restart()],
] as const) {
  test(`who ${what} after a quiz finds her result, however busy the database was`, async ({ app }) => {
    const { lesson, player, reports } = await app.startAs({ downloaded: [LEAF_QUIZ.id] });
    await lesson.open(LEAF_QUIZ.id);
    await lesson.play();
    await new LessonStage(player).see('Leaf');
    // Held before the first answer, so the whole quiz is played against a busy database.
    await app.withSdk(holdDatabase);
    await answerLeafQuiz(app);
    await leave(app);

    await reports.open();
    await reports.openUser('Guest1');
    await expect(reports.content(LEAF_QUIZ.name)).toContainText('Scored: 12.5 /15');
  });
}
