/*
 * Drives the language screen in a browser, first as the opening step for a newcomer and then as a
 * page reached from the menu. The checks set three things against each other: the document's lang
 * and dir show what is previewed, the stored preferences show what was confirmed, and the
 * telemetry shows how the page was left. A preview may change the first without touching the
 * second, until Continue is pressed.
 */
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, radio, see, type TestApp } from '@src/testing';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';

const { SELECTED_LANGUAGE, SELECTED_LANGUAGE_CODE } = PreferenceKey;
const language = () => `${document.documentElement.lang} ${document.documentElement.dir}`;

test('at the first start a tap previews a language, and going on stores it', async () => {
  const app = await openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
  const changes = app.listen('onAfterLanguageChange:update');
  await expect.element(button('Continue')).toBeDisabled();
  await app.expectAccessible();
  await radio('اردو').click();
  await expect.poll(language).toBe('ur rtl');
  expect(await app.preference(SELECTED_LANGUAGE_CODE)).toBe('');

  await radio('हिंदी').click();
  // Found by its Hindi text, so this click also waits until the page has been translated.
  await button('आगे बढ़ें').click();
  await app.expectRoute(RouterLinks.USER_TYPE_SELECTION);
  expect(language()).toBe('hi ltr');
  expect([await app.preference(SELECTED_LANGUAGE_CODE), await app.preference(SELECTED_LANGUAGE)]).toEqual([
    'hi',
    'हिंदी',
  ]);
  // Two languages were tapped, but the preview of Urdu publishes nothing: there is one event, for
  // the confirmed 'hi'.
  expect(changes).toEqual([{ selectedLanguage: 'hi' }]);
  const where = { env: 'onboarding', pageId: 'onboarding-language-setting' };
  await app.expectTelemetry({ ...where, eid: 'IMPRESSION' });
  await app.expectTelemetry(
    { ...where, subtype: 'continue-clicked', values: { selectedLanguage: 'hi' } },
    { ...where, subtype: 'language-settings-success', values: { previousLanguage: '', currentLanguage: 'hi' } },
  );
});

test('the language that was tapped stays in sight, though its letters make the list longer', async () => {
  const { innerWidth, innerHeight } = window;
  await page.viewport(360, 500);
  // Registered before the steps that may fail, so that later tests get their window size back in
  // any case.
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  await openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
  await radio('اردو').click();
  await expect.poll(language).toBe('ur rtl');
  // A font that loads late can change the height of the rows, so the position is judged only after
  // it.
  await document.fonts.ready;
  await expect.element(radio('اردو')).toBeInViewport({ ratio: 0.9 });
});

test('at the first start, back asks whether to leave the app', async () => {
  const app = await openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
  await see(radio('English'));
  app.pressBack();
  await see(control('dialog').getByText('Do you want to leave the app?'));
  await app.expectAccessible();
  await app.expectTelemetry({ subtype: 'device-back-clicked', env: 'onboarding' });
});

test.each<[string, (app: TestApp) => unknown, string, string]>([
  ['kept', () => button('Continue').click(), 'en', 'language-settings-success'],
  ['dropped by the arrow', () => button('Back').click(), 'hi', 'nav-back-clicked'],
  ["dropped by the phone's button", (app) => app.pressBack(), 'hi', 'device-back-clicked'],
])('from the menu, a previewed language is %s', async (_, leave, code, subtype) => {
  const app = await openScreen('language-setting/true', { preferences: { [SELECTED_LANGUAGE_CODE]: 'hi' } });
  await expect.element(radio('हिंदी')).toBeChecked();
  await radio('English').click();
  await see(heading(/language/));
  // With 'hi' stored and 'en' previewed, Continue ends at 'en', while both ways back end at 'hi',
  // on the document and in the store.
  await leave(app);
  await app.expectRoute(RouterLinks.TABS);
  await expect.poll(language).toBe(`${code} ltr`);
  expect(await app.preference(SELECTED_LANGUAGE_CODE)).toBe(code);
  await app.expectTelemetry({ subtype, env: 'settings', pageId: 'settings-language' });
});
