import type { Locator } from '@playwright/test';
import { download } from '../sdk/testing/situations';
import { expect, test } from './fixtures';

test.use({ viewport: { width: 320, height: 568 } });
test.beforeEach(({ app }) => app.enlargeLetters());

const isWhole = (element: Element) =>
  element.scrollWidth <= element.clientWidth && element.scrollHeight <= element.clientHeight + 2;
const expectWhole = async (text: Locator) => {
  await expect(text).toBeVisible();
  expect(await text.evaluate(isWhole)).toBe(true);
};

test('names that begin alike can be told apart', async ({ guest, page }) => {
  const { search, library } = guest;
  const LONG = 'Our Past and Our People: Kingdoms, Villages and Trade Routes from the Eighth to the Eighteenth Century';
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
