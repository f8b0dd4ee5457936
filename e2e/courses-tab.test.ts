/*
 * Checks on the courses tab how a learner gets back into a course whose batch has ended, and how
 * progress is drawn. A course is listed once for each batch that was joined, so joining anew adds
 * a second card and leaves the old one.
 */
import { expect, test } from './fixtures';

const KITCHEN = 'Science in the Kitchen';

test('a guest signs in on the courses tab, finds her courses there, and resumes one whose batch has ended', async ({
  guest,
}) => {
  const { courses, signInCard, batchPopup, lesson } = guest;
  await courses.openTab();
  await signInCard.signIn(await signInCard.newAccount('deepa.menon'));
  await expect(courses.myCourse(KITCHEN)).toBeVisible();
  await expect(signInCard.landmark).toBeHidden();

  await courses.card('New courses', KITCHEN).click();
  await batchPopup.choose('RESUME', 'Harvest batch');
  await lesson.shown();
  await expect(lesson.title).toHaveText('What Is in My Lunch?');
});

test('a course whose batch has ended is found by the search, joined anew, and listed among her courses', async ({
  app,
}) => {
  const { courses, search, batchPopup, course, shell, page } = await app.startAs({ account: 'kavita.rao' });
  const stories = 'Teaching with Stories';
  await courses.openTab();
  await expect(courses.myCourse(stories)).toHaveCount(1);
  await search.open();
  await search.search('stories');
  await search.hits.filter({ hasText: stories }).click();
  await batchPopup.choose('ENROLL', 'Monsoon batch');
  await course.shown();
  await expect(course.title).toHaveText(stories);

  // One step back leads to the hits, the next to the tab from which the search was opened.
  await page.keyboard.press('Escape');
  await search.shown();
  await page.keyboard.press('Escape');
  await shell.shown();
  await expect(courses.myCourse(stories)).toHaveCount(2);
});

test('progress is seen in colours that the phone sets', async ({ signedIn, page }) => {
  await page.emulateMedia({ forcedColors: 'active' });
  await signedIn.courses.openTab();
  const track = signedIn.courses.row(signedIn.text('COURSES_IN_PROGRESS')).getByRole('img', { name: '%' }).first();
  const colourOf = (element: Element) => getComputedStyle(element).backgroundColor;
  // Forced colours replace the page's own backgrounds, which could make the bar and its track look
  // the same; so the computed colours of both are compared.
  expect(await track.locator('div').evaluate(colourOf)).not.toBe(await track.evaluate(colourOf));
});
