/*
 * Plays lessons inside the whole app and checks what shows only there: one player page shared by
 * different kinds of lesson, a lesson that waits beneath another, course results on their way to
 * the server, the microphone, and lessons that are broken. A LessonStage reads and taps what is
 * drawn on the canvas, while the player object handles the buttons and end page around it. A stage
 * has to be shown before it is answered, so most steps wait for a stage or a text first.
 */
import type { Assessment } from '../sdk/course/course-requests';
import { ContentKeys } from '../sdk/preference-keys';
import { prefer } from '../sdk/testing/situations';
import type { App } from './app';
import { expect, test } from './fixtures';
import { LessonStage, type Point } from './screens/lesson-stage';

test.use({
  viewport: { width: 844, height: 390 },
  // Adds to the browser's arguments a simulated microphone and a permission prompt that accepts by
  // itself. The configured arguments are kept and have to exist, as spreading undefined into the
  // list would throw.
  launchOptions: async ({ launchOptions }, use) =>
    use({
      ...launchOptions,
      args: [...launchOptions.args!, '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    }),
});

async function play({ lesson, player }: App, identifier: string, firstStage: string): Promise<LessonStage> {
  const stage = new LessonStage(player);
  await lesson.open(identifier);
  await lesson.play();
  // Returns once the first stage is there, so a caller can tap at once.
  await stage.shown(firstStage);
  return stage;
}

test('a lesson, a PDF and a lesson again share one page, and nothing else', async ({ guest: app }) => {
  const { page, player, textbook } = app;
  const stage = new LessonStage(player);
  await app.downloadPart('water7', ['water-welcome', 'water-reader']);
  const events = await player.recordEvents();
  await app.library.hit('A Year of Water').first().click();
  await textbook.shown();
  await page.getByRole('button', { name: 'Welcome to a Year of Water' }).click();
  await app.lesson.play();
  await stage.shown('story');
  // A handle stays with this one element, unlike a locator, which would also find a new canvas. If
  // the canvas were replaced later, the handle would report it as not visible.
  const firstCanvas = await stage.canvas.elementHandle();
  await player.control('Next').click();
  await stage.answer('The rain');
  await expect(player.endPage).toContainText(/SCORE\s*1 \/ 1/i);

  await player.control(/^Go to Next/).click();
  const pdfPage = player.frame.locator('.page canvas').first();
  await expect(pdfPage).toBeVisible();
  await expect(stage.canvas).toBeHidden();
  await player.frame.getByLabel('Page', { exact: true }).fill('12');
  await page.keyboard.press('Enter');
  await player.control('Next').click();
  await expect(player.endPage).toContainText(/You just completed\s*Water, from the Sea/);
  // The score of the lesson played before must not linger on the end page of a PDF, which has
  // none.
  await expect(player.endPage).not.toContainText(/score/i);

  await player.control(/^Go to Previous/).click();
  await stage.see('Welcome to a Year of Water');
  await expect(pdfPage).toBeHidden();
  expect(await firstCanvas!.isVisible()).toBe(true);
  await player.control('Next').click();
  // The wrong answer this time gives 0 of 1, so nothing of the first play's point was carried
  // over.
  await stage.answer('The wind');
  await expect(player.endPage).toContainText(/SCORE\s*0 \/ 1/i);

  const lesson = { id: 'water-welcome', rollup: { l1: 'water7' } };
  // The lesson lies directly in the book and has just l1, while the PDF lies in a unit and has l2
  // too.
  const plays = [lesson, { id: 'water-reader', rollup: { l1: 'water7', l2: 'water7-1' } }, lesson];
  // Two of the PDF's twelve pages were seen.
  const finished = [100, 17, 100].map((progress, i) => ({ object: plays[i], edata: { summary: [{ progress }] } }));
  await expect.poll(() => events('END')).toMatchObject(finished);
  // toEqual is stricter than the check above: an l2 left over from the PDF would make the third
  // play fail.
  expect((await events('START')).map(({ object }) => object?.rollup)).toEqual(plays.map(({ rollup }) => rollup));
  const all = (await Promise.all(['START', 'IMPRESSION', 'INTERACT', 'END'].map(events))).flat();
  // Both stages belong to the lesson, so events that name them must carry its id and not the
  // PDF's. An empty set would fail too, which proves that there were such events.
  const onStages = all.filter(({ edata }) => ['story', 'ask'].includes(edata['pageid'] as string));
  expect(new Set(onStages.map(({ object }) => object?.id))).toEqual(new Set([lesson.id]));
});

test('a lesson waits while the user looks at a link, and plays another lesson there', async ({ guest: app }) => {
  const { lesson, outside, player } = app;
  const stage = await play(app, 'water-welcome', 'story');
  await player.control('Next').click();
  // The lesson is left waiting on its second stage, so that a restart would be noticed: it would
  // show "story" again.
  await stage.shown('ask');
  await outside.openInSecondTab('/play/content/water-reader');
  await expect(lesson.title).toHaveText(/^Water, from the Sea/);
  await lesson.play();
  await expect(player.frame.locator('.page canvas').first()).toBeVisible();
  await player.exit();
  await lesson.leaveAfterPlay();

  await stage.shown('ask');
  await stage.answer('The rain');
  await expect(player.endPage).toContainText(/SCORE\s*1 \/ 1/i);
});

test('a self-assessment of a course counts when it is finished, each question by its last answer', async ({
  signedIn: app,
}) => {
  const { page, lesson, player } = app;
  const stage = new LessonStage(player);
  const { uid: userId } = await app.ask((sdk) => sdk.profileService.getActiveProfileSession());
  const context = { userId, courseId: 'quick-checks', batchId: 'quick-checks-now', batchStatus: 1 };
  await app.ask((sdk, request) => sdk.courseService.enrollCourse(request), context);
  const received = { states: [] as number[], attempts: [] as Assessment[] };
  // Notes what the server has accepted. An aborted request gets no response and is not counted,
  // and a request may hold states, attempts or both.
  page.on('response', (response) => {
    if (!response.url().endsWith('/content/state/update') || !response.ok()) return;
    const { contents = [], assessments = [] } = response.request().postDataJSON().request;
    received.states.push(...contents.map(({ status }: { status: number }) => status));
    received.attempts.push(...assessments);
  });
  const course = { ...context, identifier: context.courseId };
  // As the course's page notes it. It outlasts the reload on the lesson's page.
  await app.withSdk(prefer, { [ContentKeys.COURSE_CONTEXT]: JSON.stringify(context) });
  await app.openAbove('/content-details', { content: { identifier: 'water-exam' }, isCourse: true, course });
  const begin = async () => {
    await lesson.play();
    await stage.shown('story');
    await player.control('Next').click();
  };

  await begin();
  await stage.answer('Hours');
  await stage.see('Boiled water');
  // One answer reports the course's lesson as begun, with status 1. Leaving now sends no attempt,
  // as the check before the last answer confirms.
  await expect.poll(() => received.states).toEqual([1]);
  await player.exit();
  await lesson.answer('CLOSE').click();

  await begin();
  await stage.answer('Millimetres');
  // A wrong answer may be corrected, but it stays in the record of the attempt.
  await stage.answer('Cold water', /try again/i);
  await stage.answer('Boiled water');
  await stage.see('Paving the yard');
  expect(received).toEqual({ states: [1], attempts: [] });
  await stage.answer('Paving the yard');
  // The answers score 1, then 0 and 1 for the second question, then 0. The last answer to each
  // question counts, 1 + 1 + 0, hence 2 of 3, yet all four are sent.
  await expect(player.endPage).toContainText('Your score is 2/3');
  await expect.poll(() => received.states).toEqual([1, 2]);
  const answers = (...scores: number[]) => ({
    ...{ userId, batchId: context.batchId, contentId: 'water-exam' },
    events: scores.map((score) => ({ edata: { score } })),
  });
  // The answers go in a request of their own.
  await expect.poll(() => received.attempts).toMatchObject([answers(1, 0, 1, 0)]);

  const redo = async (...given: string[]) => {
    await player.endPage.getByRole('button', { name: 'Redo' }).click();
    await stage.shown('story');
    await player.control('Next').click();
    for (const answer of given) await stage.answer(answer);
    // The end page has to be reached before returning, since the next redo begins with a button on
    // it.
    await expect(player.endPage).toContainText('Your score is');
  };
  // Both wait for the line.
  const update = '**/content/state/update';
  // Set on the context, the rule covers requests from its other pages as well.
  await page.context().route(update, (route) => route.abort());
  await redo('Millimetres', 'Boiled water', 'Paving the yard');
  await redo('Hours', 'Boiled water', 'Paving the yard');
  const kept = () => app.withSdk((sdk) => sdk.dbService.read({ table: 'course_assessment' }));
  // Two attempts of three answers each are kept on the device, one row for an answer.
  await expect.poll(async () => (await kept()).length).toBe(6);
  // The line has to be free again before the sync, which is asked for what was kept.
  await page.context().unroute(update);
  await app.ask((sdk) => sdk.courseService.syncAssessmentEvents({ persistedOnly: true }));
  await expect.poll(() => received.attempts).toMatchObject([answers(1, 0, 1, 0), answers(1, 1, 0), answers(0, 1, 0)]);
  // Three finished plays need three attempt ids. The server could not tell a redo from the attempt
  // before it if they shared one.
  expect(new Set(received.attempts.map(({ attemptId }) => attemptId)).size).toBe(3);
});

test("a lesson's own buttons begin it again, open a link and finish it", async ({ guest: app }) => {
  const { page, lesson, player } = app;
  const stage = new LessonStage(player);
  await lesson.open('plant-gifts');
  await lesson.shown();
  const events = await player.recordEvents();
  await lesson.play();
  await stage.shown('warmUp');
  await stage.skipTo('result');
  // Beginning again counts as a new play: it ends the first with an END and sends a second START,
  // so the exit later brings the ENDs to two.
  await stage.tap('From the start');
  await stage.shown('warmUp');
  const start = { object: { id: 'plant-gifts' } };
  await expect.poll(() => events('START')).toMatchObject([start, start]);
  await stage.tap('Tree');
  await stage.tap('Check');
  await stage.see('Right! Now go on.');
  await player.control('Next').click();
  await stage.shown('quiz');
  await player.exit();
  await expect.poll(() => events('END')).toHaveLength(2);

  const link = 'https://en.wikipedia.org/wiki/Water_cycle';
  // The link opens in a page of its own, which a route set on the app's page would not cover. The
  // reply is made up here, so no connection is needed.
  await page.context().route(link, (route) => route.fulfill({ contentType: 'text/html', body: 'Water' }));
  await play(app, 'water-journey', 'film');
  await stage.skipTo('more');
  const [opened] = await Promise.all([page.context().waitForEvent('page'), stage.tap('Read more')]);
  await expect(opened).toHaveURL(link);
  // Without an opener, the linked page has no hold on the app's window.
  expect(await opened.evaluate(() => window.opener)).toBeNull();
  await opened.close();
  await stage.tap('Finish');
  await player.endPage.getByRole('button', { name: 'Exit' }).click();
  await player.closed();
});

test('a voice is recorded and played back at the second try, when the microphone is allowed', async ({
  guest: app,
}) => {
  const stage = await play(app, 'say-aloud', 'welcome');
  const microphone: Point = [63, 60];
  await stage.tap('English');
  await stage.see('Water is life.');
  await app.page.evaluate(() => {
    // This own property hides the browser's method for a single call: it deletes itself before it
    // rejects. The first tap is therefore refused, and the second reaches the real method and the
    // simulated microphone.
    navigator.mediaDevices.getUserMedia = () => {
      Reflect.deleteProperty(navigator.mediaDevices, 'getUserMedia');
      return Promise.reject(new DOMException('Permission denied', 'NotAllowedError'));
    };
  });
  await stage.tap(microphone);
  await stage.see('Allow the microphone, then tap it again.');
  await stage.tap(microphone);
  // The verdict waits until the recording has stopped by itself and has been played to its end.
  await stage.see('Well spoken!');
});

test('broken lessons do no harm, and each has a way out', async ({ app }) => {
  const { page, lesson, player } = await app.startAs({ downloaded: ['hostile-lesson'] });
  const requests: string[] = [];
  // Listening starts before the lesson is opened, so that its earliest requests are noted as well.
  page.on('request', (request) => requests.push(request.url()));

  const stage = await play(app, 'hostile-lesson', 'traps');
  await player.frame.getByText('Win a prize').first().click();
  await stage.tap('Tap here');
  await stage.see('Tapped');
  // These three texts, in this order, are what the stage may show after both taps.
  expect(Object.keys((await stage.read()).places)).toEqual(['A Lesson Full of Traps', 'Tapped', 'Tap here']);
  await player.control('Next').click();
  await stage.see('The player is still there');
  await player.exit();
  // The lesson has neither set a variable in the app's window nor opened a further page.
  expect([await page.evaluate('window.attacked'), page.context().pages().length]).toEqual([undefined, 1]);
  expect(requests.filter((url) => /secret\.(png|json)/.test(url))).toEqual([]);

  await play(app, 'lost-media', 'gaps');
  await stage.see('The moon is missing');
  const [sun, moon]: Point[] = [
    [33, 45],
    [67, 45],
  ];
  // The sun's colour is awaited, as a picture may arrive late. The moon's place is read once after
  // that and has to show another colour, since its picture is missing.
  await expect.poll(() => stage.pixel(sun)).toEqual([255, 194, 52, 255]);
  expect(await stage.pixel(moon)).toEqual([234, 246, 253, 255]);
  // Missing media must not hold the lesson up: it goes on to the next stage and to its end page.
  await player.control('Next').click();
  await stage.shown('after');
  await player.control('Next').click();
  await player.endPage.getByRole('button', { name: 'Exit' }).click();
  await player.closed();

  await lesson.open('no-start');
  await lesson.play();
  await app.expectToast('No Stage found, existing canvas');
  // Nobody leaves the player here: with no stage to begin on, it shows the message and closes by
  // itself.
  await player.closed();
});
