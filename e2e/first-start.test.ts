import { readFileSync } from 'node:fs';
import { type BrowserContext, expect, type Locator, type Page, test } from '@playwright/test';

/** The part of the SDK that these tests ask; the app leaves it in its window. */
interface Sdk {
  sharedPreferences: { getString(key: string): Answer<string | undefined> };
  deviceRegisterService: { getDeviceProfile(): Answer<{ userDeclaredLocation?: object }> };
  profileService: { getActiveSessionProfile(request: object): Answer<Record<string, unknown>> };
}
interface Answer<T> {
  subscribe(observer: { next(value: T): void; error(error: unknown): void }): void;
}
declare const window: { quorvel: Sdk };

const LANGUAGE = 'quorvelselected_language_code';
const USER_TYPE = 'quorvelselected_user_type';
const COMPLETED = 'quorvelis_onboarding_settings_completed';
const LOCATION = 'device_location_new';

const stored = (page: Page, key: string) =>
  page.evaluate(
    (name) =>
      new Promise<string | undefined>((next, error) =>
        window.quorvel.sharedPreferences.getString(name).subscribe({ next, error }),
      ),
    key,
  );
const profile = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<Record<string, unknown>>((next, error) =>
        window.quorvel.profileService.getActiveSessionProfile({ requiredFields: [] }).subscribe({ next, error }),
      ),
  );
const locationOnServer = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<object | undefined>((next, error) =>
        window.quorvel.deviceRegisterService
          .getDeviceProfile()
          .subscribe({ next: ({ userDeclaredLocation }) => next(userDeclaredLocation), error }),
      ),
  );

/** The app is closed and opened again. */
async function restart(context: BrowserContext, page: Page): Promise<Page> {
  await page.close();
  const next = await context.newPage();
  await next.goto('/');
  return next;
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const tabs = (page: Page) => page.getByRole('tab', { name: 'Library' });
const book = (page: Page) => page.getByRole('button', { name: 'A Book of Leaves' });
/** An entry of a select's list: its name ends with a mark that keeps it in order on a page written from the right. */
const entry = (page: Page, role: 'radio' | 'checkbox', name: string) =>
  page.getByRole(role, { name: `${name}\u200e`, exact: true });

async function choose(page: Page, role: 'radio' | 'checkbox', name: string): Promise<void> {
  await entry(page, role, name).click();
  await button(page, 'Submit').last().click();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
}

async function chooseLanguage(page: Page): Promise<void> {
  await page.getByRole('radio', { name: 'English' }).click();
  await button(page, 'Continue').click();
}

async function chooseClass(page: Page): Promise<void> {
  // Each tap leads to what is still to be chosen.
  await button(page, 'Continue').click();
  await choose(page, 'radio', 'Vasantpur State Board');
  await expect(page.getByRole('button', { name: /^Medium/ })).toBeEnabled();
  await button(page, 'Continue').click();
  await choose(page, 'checkbox', 'Hindi');
  await expect(page.getByRole('button', { name: /^Class/ })).toBeEnabled();
  await button(page, 'Continue').click();
  await choose(page, 'checkbox', 'Class 5');
  await button(page, 'Continue').click();
}

test('a stranger gets from the first screen to a list of books, and each restart goes on where it should', async ({
  context,
  page: first,
}) => {
  let page = first;
  await page.goto('/');
  await expect(button(page, 'Continue')).toBeDisabled();
  await page.getByRole('radio', { name: 'हिंदी' }).click();
  expect(await stored(page, LANGUAGE)).toBeFalsy();
  await chooseLanguage(page);
  await expect(page.getByRole('radio', { name: 'SGT' })).toBeVisible();
  expect(await stored(page, LANGUAGE)).toBe('en');

  page = await restart(context, page);
  await page.getByText('School complex HM').click();
  await expect(button(page, 'Continue as School complex HM')).toBeVisible();
  await expect.poll(() => stored(page, USER_TYPE)).toBe('teacher');
  await button(page, 'Continue as School complex HM').click();
  await expect(button(page, 'Allow')).toBeVisible();
  expect(await profile(page)).toMatchObject({ handle: 'Guest1', profileType: 'teacher', board: [], syllabus: [] });

  await button(page, 'Not now').click();
  await chooseClass(page);
  await expect(page.getByRole('heading', { name: 'Where do you live?' })).toBeVisible();
  expect(await stored(page, COMPLETED)).toBeFalsy();
  expect(await profile(page)).toMatchObject({
    syllabus: ['vasantpur-board'],
    medium: ['hindi'],
    grade: ['class5'],
    gradeValue: { class5: 'Class 5' },
  });

  page = await restart(context, page);
  // Asked again, without a way back, until it is known.
  await expect(page.getByRole('heading', { name: 'Where do you live?' })).toBeVisible();
  await expect(button(page, 'Back')).toHaveCount(0);
  await button(page, 'Submit').click();
  await expect(book(page)).toBeVisible();
  expect(await stored(page, COMPLETED)).toBe('true');
  await expect.poll(() => stored(page, LOCATION)).not.toContain('declaredOffline');
  expect(await locationOnServer(page)).toMatchObject({ state: 'Vasantpur', district: 'Amrapur' });

  page = await restart(context, page);
  await expect(tabs(page)).toBeVisible();
  await expect(page.locator('page-language-settings, page-user-type-selection')).toHaveCount(0);
});

test('who has only tapped a role comes to the tabs at the next start', async ({ context, page }) => {
  await page.goto('/');
  await chooseLanguage(page);
  await button(page, 'Back').click();
  // The language is chosen already.
  await button(page, 'Continue').click();
  await page.getByText('Other').click();
  await expect.poll(() => stored(page, USER_TYPE)).toBe('other');
  await expect(tabs(await restart(context, page))).toBeVisible();
});

test('without a connection all works the same, and the server learns of the place later', async ({ context, page }) => {
  await page.goto('/');
  await page.evaluate(() => navigator.serviceWorker.ready);
  await context.setOffline(true);
  await chooseLanguage(page);
  await page.getByText('SGT').click();
  await button(page, 'Continue as SGT').click();
  await button(page, 'Not now').click();
  await chooseClass(page);
  await page.locator('app-district-mapping ion-select').first().click();
  await choose(page, 'radio', 'Neelkot');
  // The districts open by themselves.
  await choose(page, 'radio', 'Himsagar');
  await button(page, 'Submit').click();
  await expect(tabs(page)).toBeVisible();
  expect(JSON.parse((await stored(page, LOCATION))!)).toMatchObject({ district: 'Himsagar', declaredOffline: true });
  await expect(page.getByRole('heading', { name: 'You are offline' })).toBeVisible();

  await context.setOffline(false);
  await expect.poll(() => stored(page, LOCATION)).not.toContain('declaredOffline');
  expect(await locationOnServer(page)).toMatchObject({ state: 'Neelkot', district: 'Himsagar' });
  await button(page, 'All').click();
  await expect(book(page)).toBeVisible();
});

test('a place that was chosen in an earlier run without a connection is sent at the start', async ({ page }) => {
  await page.addInitScript(() => {
    const place = { state: 'Neelkot', stateId: 'neelkot', district: 'Himsagar', districtId: 'neelkot-himsagar' };
    localStorage.setItem('device_location_new', JSON.stringify({ ...place, declaredOffline: true }));
  });
  await page.goto('/');
  // The regular registration comes later than this waits.
  await expect.poll(() => stored(page, LOCATION).catch(() => 'declaredOffline')).not.toContain('declaredOffline');
  expect(await locationOnServer(page)).toMatchObject({ state: 'Neelkot', district: 'Himsagar' });
});

test('the keyboard alone is enough', async ({ context, page }) => {
  await context.grantPermissions(['camera', 'microphone']);
  const tabTo = async (target: Locator) => {
    await expect(target).toBeVisible();
    for (let i = 0; i < 20 && !(await target.evaluate((each) => each.matches(':focus'))); i++) {
      await page.keyboard.press('Tab');
    }
    await expect(target).toBeFocused();
  };
  const press = async (target: Locator, key = 'Enter') => {
    await tabTo(target);
    await page.keyboard.press(key);
  };
  const pick = async (role: 'radio' | 'checkbox', name: string) => {
    // The list takes the focus once it has risen.
    await expect(page.getByRole('alertdialog')).toBeFocused();
    await press(entry(page, role, name), 'Space');
    // In a list of checkboxes the kit keeps Enter from doing anything.
    await press(button(page, 'Submit').last(), 'Space');
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  };
  await page.goto('/');
  await press(page.getByRole('radio', { name: 'हिंदी' }), 'Space');
  await page.keyboard.press('ArrowDown');
  await press(button(page, 'Continue'));
  await press(page.getByRole('radio', { name: 'SGT' }), 'Space');
  await press(button(page, 'Continue as SGT'));
  await press(button(page, 'Allow'));
  await press(page.getByRole('button', { name: /^Board/ }));
  await pick('radio', 'Early Years Programme');
  await press(page.getByRole('button', { name: /^Medium/ }));
  await pick('checkbox', 'English');
  await press(page.getByRole('button', { name: /^Class/ }));
  await pick('checkbox', 'Nursery');
  await press(button(page, 'Continue'));
  await press(button(page, 'Submit'));
  await expect(book(page)).toBeVisible();
  // Who has no mouse goes on from where they were.
  await press(button(page, 'Books'));
  await expect(book(page)).toBeHidden();
  await press(button(page, 'Documents'));
  await expect(book(page)).toBeVisible();
  await expect(button(page, 'Documents')).toBeFocused();
  expect(JSON.parse((await stored(page, 'app_permission_asked'))!)).toEqual({
    isCameraAsked: true,
    isStorageAsked: true,
    isRecordAudioAsked: true,
  });
});

test.describe('on the smallest screen with the largest letters', () => {
  test.use({ viewport: { width: 320, height: 568 } });

  for (const [language, name] of Object.entries({ en: 'English', hi: 'हिंदी', ur: 'اردو' })) {
    test(`nothing is cut off at the side, and the button stays in sight: ${name}`, async ({ page }) => {
      const texts: Record<string, string> = JSON.parse(readFileSync(`src/assets/i18n/${language}.json`, 'utf8'));
      const main = (key: string) => button(page, texts[key]!);
      const fits = async (action: Locator) => {
        await expect(action).toBeInViewport({ ratio: 1 });
        const widest = await page.evaluate(() =>
          Math.max(...[...document.querySelectorAll('ion-content *, ion-footer *')].map((each) => each.scrollWidth)),
        );
        expect(widest).toBeLessThanOrEqual(320);
      };
      const chooseFirst = async (role: 'radio' | 'checkbox') => {
        await main('CONTINUE').click();
        await page.getByRole('alertdialog').getByRole(role).first().click();
        await main('BTN_SUBMIT').last().click();
        await expect(page.getByRole('alertdialog')).toHaveCount(0);
      };
      await page.goto('/');
      await page.addStyleTag({ content: ':root { font-size: 175% !important }' });
      await page.getByRole('radio', { name }).click();
      await fits(main('CONTINUE'));
      await main('CONTINUE').click();
      await page.getByText('School complex HM').click();
      const role = page.locator('ion-footer').getByRole('button');
      await fits(role);
      await role.click();
      await fits(main('NOT_NOW'));
      await main('NOT_NOW').click();
      await fits(main('CONTINUE'));
      for (const kind of ['radio', 'checkbox', 'checkbox'] as const) await chooseFirst(kind);
      await main('CONTINUE').click();
      await fits(main('BTN_SUBMIT'));
      await main('BTN_SUBMIT').click();
      await expect(book(page)).toBeVisible();
      for (const tab of await page.getByRole('tab').all()) await expect(tab).toBeInViewport({ ratio: 1 });
    });
  }
});
