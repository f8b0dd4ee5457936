import type { Locator } from '@playwright/test';
import type { App } from './app';
import { expect, test } from './fixtures';

const LANGUAGE = 'quorvelselected_language_code';
const USER_TYPE = 'quorvelselected_user_type';
const COMPLETED = 'quorvelis_onboarding_settings_completed';
const LOCATION = 'device_location_new';
const LESSON = 'A Book of Leaves';

const profile = (app: App) => app.ask((sdk) => sdk.profileService.getActiveSessionProfile({ requiredFields: [] }));
const locationOnServer = async (app: App) =>
  (await app.ask((sdk) => sdk.deviceRegisterService.getDeviceProfile())).userDeclaredLocation;

test('a stranger gets from the first screen to a list of books, and each restart goes on where it should', async ({
  app,
}) => {
  const { languageScreen, roleScreen, permissionScreen, classScreen, districtScreen, library } = app;
  await app.start();
  await expect(languageScreen.button('CONTINUE')).toBeDisabled();
  await languageScreen.tap('हिंदी', 'hi');
  expect(await app.preference(LANGUAGE)).toBeFalsy();
  await languageScreen.choose();
  await roleScreen.shown();
  expect(await app.preference(LANGUAGE)).toBe('en');

  await app.restart();
  await roleScreen.tap('School complex HM');
  await expect(roleScreen.continue).toHaveAccessibleName('Continue as School complex HM');
  await expect.poll(() => app.preference(USER_TYPE)).toBe('teacher');
  await roleScreen.continue.click();
  await permissionScreen.shown();
  expect(await profile(app)).toMatchObject({ handle: 'Guest1', profileType: 'teacher', board: [], syllabus: [] });

  await permissionScreen.skip();
  await classScreen.choose('Vasantpur State Board', 'Hindi', 'Class 5');
  await districtScreen.shown();
  expect(await app.preference(COMPLETED)).toBeFalsy();
  expect(await profile(app)).toMatchObject({
    syllabus: ['vasantpur-board'],
    medium: ['hindi'],
    grade: ['class5'],
    gradeValue: { class5: 'Class 5' },
  });

  await app.restart();
  // Asked again, without a way back, until it is known.
  await districtScreen.shown();
  await expect(districtScreen.button('BACK')).toHaveCount(0);
  await districtScreen.submit();
  await expect(library.hit(LESSON)).toBeVisible();
  await library.shown();
  expect(await app.preference(COMPLETED)).toBe('true');
  await expect.poll(() => app.preference(LOCATION)).not.toContain('declaredOffline');
  expect(await locationOnServer(app)).toMatchObject({ state: 'Vasantpur', district: 'Amrapur' });

  await app.restart();
  await library.shown();
  await expect(app.page.locator('page-language-settings, page-user-type-selection')).toHaveCount(0);
});

test('who has only tapped a role comes to the tabs at the next start', async ({ app }) => {
  await app.start();
  await app.languageScreen.choose();
  await app.roleScreen.button('BACK').click();
  // The language is chosen already.
  await app.languageScreen.button('CONTINUE').click();
  await app.roleScreen.tap('Other');
  await expect.poll(() => app.preference(USER_TYPE)).toBe('other');
  await app.restart();
  await app.library.shown();
});

test('without a connection all works the same, and the server learns of the place later', async ({ app }) => {
  await app.start();
  await app.goOffline();
  await app.languageScreen.choose();
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  await app.classScreen.choose('Vasantpur State Board', 'Hindi', 'Class 5');
  await app.districtScreen.choose('Neelkot', 'Himsagar');
  await app.districtScreen.submit();
  await app.library.shown();
  expect(JSON.parse((await app.preference(LOCATION))!)).toMatchObject({ district: 'Himsagar', declaredOffline: true });
  await expect(app.library.offlineNotice).toBeVisible();

  await app.goOnline();
  await expect.poll(() => app.preference(LOCATION)).not.toContain('declaredOffline');
  expect(await locationOnServer(app)).toMatchObject({ state: 'Neelkot', district: 'Himsagar' });
  await expect(app.library.hit(LESSON)).toBeVisible();
});

test('a place that was chosen in an earlier run without a connection is sent at the start', async ({ app, page }) => {
  await page.addInitScript(() => {
    const place = { state: 'Neelkot', stateId: 'neelkot', district: 'Himsagar', districtId: 'neelkot-himsagar' };
    localStorage.setItem('device_location_new', JSON.stringify({ ...place, declaredOffline: true }));
  });
  await app.start();
  // The regular registration comes later than this waits.
  await expect.poll(() => app.preference(LOCATION).catch(() => 'declaredOffline')).not.toContain('declaredOffline');
  expect(await locationOnServer(app)).toMatchObject({ state: 'Neelkot', district: 'Himsagar' });
});

test('a screen whose script can not be loaded says so, and opens when it can', async ({ app, context }) => {
  await context.route('**/sw.js', (route) => route.abort());
  await app.start();
  await app.languageScreen.shown();
  // What the start itself loads would fail, too, and be taken for the screen.
  await app.page.waitForLoadState('networkidle');
  await context.setOffline(true);
  await app.languageScreen.choose();
  await app.expectToast('This page could not be loaded');

  await context.setOffline(false);
  await app.languageScreen.button('CONTINUE').click();
  await app.roleScreen.shown();
});

test('the keyboard alone is enough', async ({ app, context, page }) => {
  const { languageScreen, roleScreen, permissionScreen, classScreen, districtScreen, library, shell } = app;
  await context.grantPermissions(['camera', 'microphone']);
  const tabTo = async (target: Locator) => {
    await expect(target).toBeVisible();
    for (let i = 0; i < 60 && !(await target.evaluate((each) => each.matches(':focus'))); i++) {
      await page.keyboard.press('Tab');
    }
    await expect(target).toBeFocused();
  };
  const press = async (target: Locator, key = 'Enter') => {
    await tabTo(target);
    await page.keyboard.press(key);
  };
  const pick = async (label: string, name: string) => {
    await press(classScreen.select(label));
    // The list takes the focus once it has risen.
    await expect(classScreen.list).toBeFocused();
    await press(classScreen.entry(name), 'Space');
    // In a list of checkboxes Ionic keeps Enter from doing anything.
    await press(classScreen.confirmList, 'Space');
    await expect(classScreen.list).toHaveCount(0);
  };
  await app.start();
  await press(languageScreen.option('हिंदी'), 'Space');
  await page.keyboard.press('ArrowDown');
  await press(languageScreen.button('CONTINUE'));
  await press(roleScreen.option('SGT'), 'Space');
  await press(roleScreen.continue);
  await press(permissionScreen.button('GRANT_ACCESS'));
  await pick('BOARD', 'Early Years Programme');
  await pick('MEDIUM', 'English');
  await pick('CLASS', 'Nursery');
  await press(classScreen.button('CONTINUE'));
  await press(districtScreen.button('BTN_SUBMIT'));
  await expect(library.hit(LESSON)).toBeVisible();
  // Who has no mouse goes on from where they were.
  await press(library.button('COLLECTION'));
  await expect(library.hit(LESSON)).toBeHidden();
  await press(library.button('DOCS'));
  await expect(library.hit(LESSON)).toBeVisible();
  await expect(library.button('DOCS')).toBeFocused();

  const tab = (key: string) => shell.tab(app.text(key));
  await tabTo(tab('LIBRARY_BNAV'));
  const TABS = { ArrowRight: 'COURSES_BNAV', End: 'PROFILE_BNAV', ArrowLeft: 'DOWNLOAD_BNAV', Home: 'LIBRARY_BNAV' };
  for (const [key, name] of Object.entries(TABS)) {
    await page.keyboard.press(key);
    await expect(tab(name)).toBeFocused();
    await page.keyboard.press('Enter');
    await expect(tab(name)).toHaveAttribute('aria-selected', 'true');
    await expect(tab(name)).toBeFocused();
  }

  // A popup takes the focus, keeps it, and gives it back.
  await page.keyboard.press('Escape');
  await expect(page.locator('ion-popover')).toBeFocused();
  await press(page.locator('ion-popover').getByRole('button').last());
  await expect(tab('LIBRARY_BNAV')).toBeFocused();
  expect(JSON.parse((await app.preference('app_permission_asked'))!)).toEqual({
    isCameraAsked: true,
    isStorageAsked: true,
    isRecordAudioAsked: true,
  });
});

test.describe('on the smallest screen with the largest letters', () => {
  test.use({ viewport: { width: 320, height: 568 } });

  for (const [language, name] of Object.entries({ en: 'English', hi: 'हिंदी', ur: 'اردو' })) {
    test(`nothing is cut off at the side, and the button stays in sight: ${name}`, async ({ app, page }) => {
      const { languageScreen, roleScreen, permissionScreen, classScreen, districtScreen, library } = app;
      const fits = async (action: Locator) => {
        await expect(action).toBeInViewport({ ratio: 1 });
        const widest = await page.evaluate(() =>
          Math.max(...[...document.querySelectorAll('ion-content *, ion-footer *')].map((each) => each.scrollWidth)),
        );
        expect(widest).toBeLessThanOrEqual(320);
      };
      await app.enlargeLetters();
      await app.start();
      await languageScreen.tap(name, language);
      await fits(languageScreen.button('CONTINUE'));
      await languageScreen.button('CONTINUE').click();
      await roleScreen.tap('School complex HM');
      await fits(roleScreen.continue);
      await roleScreen.continue.click();
      await fits(permissionScreen.button('NOT_NOW'));
      await permissionScreen.skip();
      await fits(classScreen.button('SCAN_TAP'));
      await classScreen.chooseBoard();
      await fits(classScreen.button('CONTINUE'));
      await classScreen.chooseTheRest();
      await fits(districtScreen.button('BTN_SUBMIT'));
      await districtScreen.submit();
      await expect(library.hit(LESSON)).toBeVisible();
      for (const tab of await page.getByRole('tab').all()) await expect(tab).toBeInViewport({ ratio: 1 });
    });
  }
});
