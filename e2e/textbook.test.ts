/*
 * Follows one book from the library through its download to a lesson that is played offline, and
 * back to the same place in the book.
 */
import { expect, test } from './fixtures';

test('a book is found, downloaded whole, and played without a connection', async ({ guest: app }) => {
  const { lesson, library, textbook, player, page } = app;
  await library.open('Numbers and Shapes Mathematics Class 8');
  await textbook.downloadAll();
  await expect(textbook.lesson('squares').getByRole('img', { name: 'on this phone' })).toBeVisible({ timeout: 30_000 });
  await expect(textbook.progress).toBeHidden();

  await app.goOffline();
  // The reload drops what the page held in memory, so the book must come from the phone's storage.
  await page.reload();
  await textbook.play('squares');
  await expect(player.webPage.getByText('The Pattern of Square Numbers').first()).toBeVisible();
  await player.exit();
  await lesson.leaveAfterPlay();
  await textbook.shown();
  await expect(textbook.lesson('squares')).toBeInViewport();
  await expect(textbook.unit('Squares and Square Roots')).toHaveAttribute('aria-expanded', 'true');
});
