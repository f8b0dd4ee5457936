/*
 * Follows two learners from joining a course to its certificate or to leaving it again. The first
 * works mostly offline: the lessons are downloaded, then played without a connection, and what the
 * platform has received is compared only after going online. The second has to pick a batch and
 * answer several questions about herself before she is in, and ends where she began, with the
 * course on offer.
 */
import { expect, test } from './fixtures';
import { LessonStage } from './screens/lesson-stage';

test('a guest joins a course, completes it without a connection, and gets her certificate', async ({ guest: app }) => {
  const { page, courses, course, player, profile } = app;
  test.slow();
  const received = course.watchPlatform();
  await courses.openTab();
  await courses.card('New courses', 'Teaching about Water').click();
  // A guest is asked to sign in here, and the joining then goes on by itself: join isn't called a
  // second time.
  await course.join();
  await course.signIn(await app.signInCard.newAccount('suresh.pillai'));
  await expect(course.percent(0)).toBeVisible();
  await course.downloadAll();

  await app.goOffline();
  await page.reload();
  await course.play('Watch', 'water-cycle');
  // Too short to count: afterwards only the sheet is done, one lesson of three, so 33 and not 66.
  await course.watchFilm(3);
  await course.button('START_COURSE_NOW').click();
  await app.lesson.play();
  await course.readSheet();
  // Lessons are counted in the order of their ends, so the three seconds have had their turn.
  await expect(course.module('Done Read')).toBeVisible();
  await expect(course.percent(33)).toBeVisible();
  await expect(course.module('Watch')).toHaveAccessibleName('Watch');

  await course.play('Watch', 'water-cycle');
  // A fifth of its minute is enough.
  await course.watchFilm(18);
  await expect(course.percent(66)).toBeVisible();

  const stage = new LessonStage(player);
  await course.play('Check Yourself', 'water-exam');
  await stage.shown('story');
  await player.control('Next').click();
  await stage.answer('Millimetres');
  // A wrong answer that may be tried again. It is sent with a score of 0 like any other, so three
  // questions give four answers, 1, 0, 1, 0, and still 2 of 3 points.
  await stage.answer('Cold water', /try again/i);
  await stage.answer('Boiled water');
  await stage.answer('Paving the yard');
  await expect(player.endPage).toContainText('Your score is 2/3');
  await course.leaveEndPage();
  await expect(course.completion).toBeVisible();

  await app.goOnline();
  await page.keyboard.press('Escape');
  await expect(courses.myCourse('Teaching about Water')).toBeVisible();
  await profile.open();
  expect(await profile.certificate()).toMatch(/Suresh Pillai[^]*Teaching about Water/);

  const states = received.states.map(({ contentId, status }) => `${contentId} ${status}`);
  // No lesson may report the same status twice. Statuses other than 2 are allowed beside the three
  // that are asked for next.
  expect(states).toEqual([...new Set(states)]);
  expect(states).toEqual(expect.arrayContaining(['well-depth 2', 'water-cycle 2', 'water-exam 2']));
  const events = [1, 0, 1, 0].map((score) => ({ edata: { score } }));
  // The answers go in a request of their own.
  await expect
    .poll(() => received.attempts)
    .toMatchObject([{ batchId: 'water-lessons-now', contentId: 'water-exam', events }]);
});

test('a new teacher picks one of three batches, passes all checks, learns, and leaves', async ({ guest: app }) => {
  const { page, courses, course, districtScreen, teacherIdPopup } = app;
  const name = 'A Trip to the Village Well';
  await courses.openTab();
  await courses.card('New courses', name).click();
  await course.join();
  await app.batches.join('Evening batch');
  await course.signIn(await app.signInCard.newAccount('sunita.patil'));
  await app.termsScreen.accept();
  await districtScreen.shown();
  await districtScreen.button('BTN_SUBMIT').click();
  await teacherIdPopup.confirm('vasantpur');
  await teacherIdPopup.submit('VP-2041');
  await teacherIdPopup.button('OKAY').click();
  await expect(course.percent(0)).toBeVisible();

  await course.play('Before You Go', 'well-depth');
  await course.readSheet();
  await expect(course.percent(20)).toBeVisible();
  await page.keyboard.press('Escape');
  await courses.myCourse(name).click();

  await course.leave();
  // Leaving has to be finished before the key closes the page.
  await expect(page.locator('ion-loading')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await courses.shown();
  await expect(courses.myCourse(name)).toHaveCount(0);
  await courses.card('New courses', name).click();
  // Being asked to join shows that she is out of the course, not merely that its card is gone.
  await expect(course.button('JOIN_TRAINING')).toBeVisible();
});
