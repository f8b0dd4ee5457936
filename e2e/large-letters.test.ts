/*
 * Checks on a screen 320 pixels wide, with the app's letters enlarged beforehand, that text is not
 * cut off and controls are not pushed out of sight. Two measures are used: expectWhole compares
 * the size of an element's content with that of its box, and toBeInViewport with ratio 1 demands
 * that the whole element lies on the screen. The last group repeats its steps upright and
 * sideways, and sets the size before it starts the app.
 */
import type { Locator } from '@playwright/test';
import { download } from '../sdk/testing/situations';
import { expect, test } from './fixtures';

test.use({ viewport: { width: 320, height: 568 } });
test.beforeEach(({ app }) => app.enlargeLetters());

/**
 * The width has no tolerance, the height has 2 pixels: content 42 high in a box of 40 passes, 43
 * fails.
 */
const isWhole = (element: Element) =>
  element.scrollWidth <= element.clientWidth && element.scrollHeight <= element.clientHeight + 2;
const expectWhole = async (text: Locator) => {
  await expect(text).toBeVisible();
  expect(await text.evaluate(isWhole)).toBe(true);
};

test('names that begin alike can be told apart', async ({ guest, page }) => {
  const { search, library } = guest;
  const LONG = 'Our Past and Our People: Kingdoms, Villages and Trade Routes from the Eighth to the Eighteenth Century';
  // getByText finds the full title even where the style cuts it off on the screen, so finding it
  // proves nothing and its box has to be measured.
  await expectWhole(library.hit(LONG).getByText(LONG));
  await search.open();
  await search.landmark.pressSequentially('kingdoms');
  await expectWhole(search.suggestions.getByText(LONG));
  await search.landmark.press('Enter');
  await expectWhole(search.hits.getByText(LONG));
  await guest.start('/resources');
  await page.getByRole('button', { name: 'Class 7' }).click();
  await expectWhole(page.locator('app-resources').getByRole('button', { name: LONG }).getByText(LONG));
});

test('a course on the phone still has its menu', async ({ signedIn }) => {
  await signedIn.withSdk(download, 'storytelling');
  await signedIn.courses.openTab();
  await signedIn.courses.myCourse('Teaching with Stories').click();
  await signedIn.course.shown();
  for (const key of ['REMOVE', 'SHARE', 'MORE']) {
    await expect(signedIn.course.button(key)).toBeInViewport({ ratio: 1 });
  }
});

test.describe('lists to choose from have room for their choices', () => {
  for (const [held, viewport] of Object.entries({
    upright: { width: 320, height: 568 },
    sideways: { width: 568, height: 320 },
  })) {
    test(held, async ({ app, page }) => {
      await page.setViewportSize(viewport);
      await app.start();
      await app.languageScreen.choose('தமிழ்', 'ta');
      await app.roleScreen.choose();
      await app.permissionScreen.skip();
      await app.classScreen.chooseBoard();
      await app.classScreen.button('CONTINUE').click();
      for (const shown of [app.classScreen.entry(), app.classScreen.confirmList]) {
        await expect(shown).toBeInViewport({ ratio: 1 });
      }
      // Being in view is not enough: a list that has to scroll inside its own box is higher in
      // content than in box, and fails here.
      await expectWhole(app.classScreen.confirmList);
      await app.classScreen.pick();
    });
  }
});
