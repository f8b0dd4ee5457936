import { expect, type Page, test } from '@playwright/test';

declare const window: { quorvel?: { isInitialised: boolean } };

/** A user who has been through the first start. A value in local storage is taken over by the app's preferences. */
test.beforeEach(({ context }) =>
  context.addInitScript(() => {
    localStorage.setItem('quorvelis_onboarding_settings_completed', 'true');
    localStorage.setItem('quorvelselected_language_code', 'en');
    localStorage.setItem('quorvelselected_user_type', 'teacher');
    localStorage.setItem('device_location_new', '{"state":"Vasantpur","district":"Amrapur"}');
  }),
);

const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const heading = (page: Page, name: string) => page.locator('app-application-header').getByRole('heading', { name });
const exitQuestion = (page: Page) => page.getByText('Do you want to leave the app?');

const isMenuOpen = (page: Page) =>
  page.locator('ion-menu').evaluate((menu) => (menu as HTMLElement & { isOpen(): Promise<boolean> }).isOpen());

async function start(page: Page, address = '/'): Promise<void> {
  await page.goto(address);
  await expect(tab(page, 'Library')).toBeVisible();
}

async function openFromMenu(page: Page, entry: string): Promise<void> {
  await page.getByRole('button', { name: 'burger menu' }).click();
  await page.locator('.qv-side-menu').getByText(entry).click();
  await expect(heading(page, entry)).toBeVisible();
}

test('starts with the tabs, also without a connection', async ({ page, context }) => {
  await start(page);
  for (const name of ['Library', 'Courses', 'Downloads', 'Profile']) await expect(tab(page, name)).toBeVisible();
  expect(await page.evaluate(() => window.quorvel?.isInitialised)).toBe(true);
  await expect(page.locator('#splash')).toHaveCount(0);

  // The app's files are kept once the service worker runs the page.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.reload();
  await expect(tab(page, 'Library')).toBeVisible();
  await expect.poll(() => page.evaluate(() => !!navigator.serviceWorker.controller)).toBe(true);
  const faults: string[] = [];
  page.on('pageerror', (error) => faults.push(String(error)));
  await context.setOffline(true);
  await page.reload();
  await expect(tab(page, 'Library')).toHaveAttribute('aria-selected', 'true');
  await openFromMenu(page, 'Settings');
  expect(faults).toEqual([]);
});

test('says so when it cannot start, and offers to try again', async ({ page }) => {
  await page.route('**/build-config.json', (route) => route.fulfill({ status: 500 }), { times: 1 });
  await page.goto('/');
  await expect(page.getByRole('alert')).toContainText('The app could not start');
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect(tab(page, 'Library')).toBeVisible();
});

test('a second tab says that the app is open, and takes over when the first is closed', async ({ page, context }) => {
  await start(page);
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.getByRole('alert')).toContainText('already open');
  await page.close();
  await expect(tab(second, 'Library')).toBeVisible();
});

test('back closes what is open, goes back, and asks on a tab before it leaves the app', async ({ page }) => {
  await start(page);
  await tab(page, 'Courses').click();
  await expect(tab(page, 'Courses')).toHaveAttribute('aria-selected', 'true');
  await openFromMenu(page, 'Settings');
  await page.goBack();
  await expect(heading(page, 'Courses')).toBeVisible();

  await page.getByRole('button', { name: 'burger menu' }).click();
  await expect.poll(() => isMenuOpen(page)).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(() => isMenuOpen(page)).toBe(false);
  await expect(exitQuestion(page)).toBeHidden();

  await page.keyboard.press('Escape');
  await expect(exitQuestion(page)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(exitQuestion(page)).toBeHidden();
  await expect(heading(page, 'Courses')).toBeVisible();
});

test('offers a due upgrade a while after the start', async ({ page }) => {
  await page.route('**/build-config.json', async (route) => {
    const buildValues = await (await route.fetch()).json();
    await route.fulfill({ json: { ...buildValues, VERSION_CODE: '1' } });
  });
  await start(page);
  await expect(page.locator('ion-popover').getByRole('button', { name: 'Update' })).toBeVisible();
});

test('a typed address begins at the start; a reload keeps the page and the way back', async ({ page }) => {
  await start(page, '/settings');
  await tab(page, 'Courses').click();
  await openFromMenu(page, 'Help');
  await page.reload();
  await expect(heading(page, 'Help')).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(heading(page, 'Courses')).toBeVisible();
  await expect(tab(page, 'Courses')).toHaveAttribute('aria-selected', 'true');
});
