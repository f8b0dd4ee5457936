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
  await new Promise<void>((held) => {
    const busy = () => new Promise<void>((release) => held(void ((window as Held).release = release)));
    void dbService.transaction(busy);
  });
}
const releaseDatabase = ({ page }: App) => page.evaluate(() => (window as Held).release?.());

/** Answers the quiz of a course up to its last question, and that with a busy database. */
async function finishCourseQuiz(app: App) {
  const { lesson, player } = app;
  const { uid: userId } = await app.ask((sdk) => sdk.profileService.getActiveProfileSession());
  const context = { userId, courseId: 'quick-checks', batchId: 'quick-checks-now', batchStatus: 1 };
  await app.ask((sdk, request) => sdk.courseService.enrollCourse(request), context);
  await app.withSdk(prefer, { [ContentKeys.COURSE_CONTEXT]: JSON.stringify(context) });
  const course = { ...context, identifier: context.courseId };
  await app.openAbove('/content-details', { content: { identifier: 'water-exam' }, isCourse: true, course });
  const received = app.course.watchPlatform();
  await lesson.play();
  const stage = new LessonStage(player);
  await stage.shown('story');
  await player.control('Next').click();
  await stage.answer('Millimetres');
  await stage.answer('Boiled water');
  await stage.see('Paving the yard');
  await app.withSdk(holdDatabase);
  await stage.answer('Paving the yard');
  await expect(player.endPage).toContainText('Your score is 2/3');
  return received;
}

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
    expect(received.attempts).toHaveLength(1);
  });
}

for (const [what, leave] of [
  [
    'leaves the app',
    async (app: App) => {
      await app.player.endPage.getByRole('button', { name: 'Exit' }).click();
      await app.player.closed();
      await app.lesson.shown();
      // A page that has come to the front brings its header, and hears the key from then on.
      await app.shell.button('BACK').click();
      await app.library.shown();
      await app.shell.button('HEADER_MENU').waitFor();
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
    await app.withSdk(holdDatabase);
    await answerLeafQuiz(app);
    await leave(app);

    await reports.open();
    await reports.openUser('Guest1');
    await expect(reports.content(LEAF_QUIZ.name)).toContainText('Scored: 12.5 /15');
  });
}
