/*
 * Checks the Urdu layout in two ways. The first test leads two phones through the same screens and
 * compares where things stand, after giving the Urdu phone English texts. The second keeps the
 * Urdu texts and measures whether the fields leave room for a letter that reaches beyond its line.
 */
import type { Locator } from '@playwright/test';
import { prefer } from '../sdk/testing/situations';
import { dictionary } from '../tools/texts.mjs';
import type { App } from './app';
import { expect, test } from './fixtures';
import { differences, placesOn } from './places';
import { LEAF_QUIZ } from './screens/reports';

test.beforeEach(() => test.slow());

test('in Urdu every screen is the mirror of the English one', async ({ guest: english, secondPhone: urdu }) => {
  // With the same words and books on both phones, only the direction can move anything.
  const context = urdu.page.context();
  // Without a service worker the page makes its requests itself, and none is answered from a
  // worker's cache.
  await context.route('**/sw.js', (route) => route.abort());
  await context.route('**/assets/i18n/ur.json', (route) => route.fulfill({ json: dictionary('en') }));
  await context.route(/\/(middleware|form\/read)$/, async (route) => {
    const postData = route.request().postData()?.replace('"languageCode":"ur"', '"languageCode":"en"');
    const response = await route.fetch({ postData });
    // Renames the key, also where JSON is nested as text in JSON: `\"ur\":` becomes `\"unread\":`,
    // so a translation under it is not found.
    const body = (await response.text()).replaceAll(/\bur(\\*":)/g, 'unread$1');
    await route.fulfill({ response, body });
  });
  await urdu.startAs({});
  // The preference is stored first and the app started afterwards, so that it comes up in the new
  // language.
  await urdu.withSdk(prefer, { quorvelselected_language_code: 'ur' });
  await urdu.start();
  await expect(urdu.page.locator('html')).toHaveAttribute('dir', 'rtl');

  const compare = async (message: string, open: (app: App) => Promise<void>) => {
    await Promise.all([open(english), open(urdu)]);
    // Both screens are measured anew at each poll, since either may still be moving. An empty list
    // means that they mirror each other.
    const compared = async () => differences(await placesOn(urdu.page), await placesOn(english.page));
    await expect.poll(compared, { message, timeout: 10_000 }).toEqual([]);
  };
  await compare('the library', ({ library }) => library.shown());
  await compare('the menu', async ({ page, shell }) => {
    await shell.openMenu();
    // The one word that differs: each names the language in which it is.
    const names = page.locator('.qv-side-menu').getByText('اردو', { exact: true });
    // On the English phone the list is empty, `name` is undefined and nothing happens; on the Urdu
    // one the word is replaced.
    await names.evaluateAll(([name]) => name && (name.textContent = 'English'));
  });
  await compare('the settings', async (app) => {
    await app.start('/settings');
    await app.settings.shown();
  });
  await compare('the search', async (app) => {
    await app.start();
    await app.search.open();
    await app.search.landmark.pressSequentially('wat');
    await expect(app.search.suggestions.first()).toBeVisible();
  });
  await compare('the filters of the courses', async (app) => {
    await app.start();
    await app.courses.openTab();
    await app.courses.button('HEADER_FILTER').click();
    await expect(app.page.getByRole('button', { name: /^medium/i })).toBeVisible();
  });
  await compare('a book', async (app) => {
    await app.start();
    await app.library.open('Numbers and Shapes Mathematics Class 8');
    await app.textbook.shown();
  });
  await compare('a lesson', async ({ lesson }) => {
    await lesson.open(LEAF_QUIZ.id);
    await lesson.shown();
  });
  await compare('the users', ({ users }) => users.open());
  await compare('the reports', ({ reports }) => reports.open());
});

test('a field shows the first letter whole, though it leans out of the line', async ({ app }) => {
  await app.startAs({});
  await app.withSdk(prefer, { quorvelselected_language_code: 'ur' });
  app.language = 'ur';
  /** In pixels, what is left beside the letter. */
  const roomBeside = async (field: Locator) =>
    field.evaluate(async (input) => {
      // Until the font is there, the canvas would measure the letters of a fallback font.
      await document.fonts.ready;
      const { font, textIndent } = getComputedStyle(input);
      const context = Object.assign(document.createElement('canvas').getContext('2d')!, { font });
      Object.assign(context, { direction: 'rtl', textAlign: 'right' });
      // With the text aligned right, this is how far the ink goes beyond the right edge of the
      // line. An overhang of 3 with an indent of 4 leaves 1; a negative result means that the
      // letter is cut.
      const { actualBoundingBoxRight: overhang } = context.measureText('کتاب');
      // Without an overhang the comparison would hold for a field with no indent, and prove
      // nothing.
      if (overhang <= 0) throw new Error('The letter does not lean.');
      return parseFloat(textIndent) - overhang;
    });
  await app.start();
  await app.library.shown();
  expect(await roomBeside(app.library.landmark)).toBeGreaterThanOrEqual(0);
  await app.search.open();
  expect(await roomBeside(app.search.landmark)).toBeGreaterThanOrEqual(0);
  await app.users.open();
  await app.users.button('GROUPS').click();
  await app.users.submit('CREATE_NEW_GROUP');
  expect(await roomBeside(app.groupForm.landmark)).toBeGreaterThanOrEqual(0);
});
