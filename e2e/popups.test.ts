/*
 * Checks what the app shows while the script of a popup or page is late or fails to come. Each
 * test first opens the screen it starts from and only then interferes with script requests, so
 * that just the next piece of the app is affected.
 */
import { expect, test } from './fixtures';

// Without it each script comes from the server, as in the first minutes of the app on a phone.
test.use({ serviceWorkers: 'block' });

const SCRIPTS = '**/*.js';

test('the first popup on a slow line shows that it is coming, and two taps bring one', async ({ guest, page }) => {
  const loader = page.getByRole('dialog', { name: guest.text('LOADING') });
  const popup = page.getByRole('dialog', { name: guest.text('SHARE') });
  await guest.lesson.open('water-cycle');
  await guest.lesson.shown();
  // The promise runs its function at once, so arrive is set before anything can call it. Each
  // script request waits for the promise, and after arrive() later ones pass straight through.
  let arrive!: () => void;
  const line = new Promise<void>((resolve) => (arrive = resolve));
  await page.route(SCRIPTS, (route) => line.then(() => route.continue()));

  await guest.lesson.button('SHARE').click();
  await expect(loader).toBeVisible();
  // Escape closes the loader but the first request is still held. The second tap therefore adds a
  // wait, and the count at the end shows that only one popup comes of both.
  await page.keyboard.press('Escape');
  await expect(loader).toBeHidden();
  await guest.lesson.button('SHARE').click();
  await expect(loader).toBeVisible();
  arrive();
  await expect(popup).toBeVisible();
  await expect(page.locator('ion-popover')).toHaveCount(1);
});

test('the first page on a slow line shows that it is coming', async ({ guest, page }) => {
  const coming = page.getByRole('progressbar', { name: guest.text('LOADING') });
  await expect(coming).toBeHidden();
  let arrive!: () => void;
  const line = new Promise<void>((resolve) => (arrive = resolve));
  await page.route(SCRIPTS, (route) => line.then(() => route.continue()));
  await guest.library.open('Sunny Days');
  await expect(coming).toBeVisible();
  arrive();
  await guest.textbook.shown();
  await expect(coming).toBeHidden();
});

test('a popup that can not be loaded says so, and comes when the line is back', async ({ guest, page }) => {
  await guest.lesson.open('water-cycle');
  await guest.lesson.shown();
  await page.route(SCRIPTS, (route) => route.abort());
  await guest.lesson.button('SHARE').click();
  await guest.expectToast(guest.text('SCREEN_NOT_LOADED'));
  await page.unroute(SCRIPTS);
  await guest.lesson.button('SHARE').click();
  await expect(page.locator('ion-popover')).toBeVisible();
});
