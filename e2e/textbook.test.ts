import { expect, test } from './fixtures';

test('a book is found, downloaded whole, and played without a connection', async ({ guest: app }) => {
  const { library, textbook, player, page } = app;
  await library.open('Numbers and Shapes Mathematics Class 8');
  await textbook.downloadAll();
  await expect(textbook.progress).toBeVisible();
  await expect(textbook.lesson('squares').getByRole('img', { name: 'on this phone' })).toBeVisible({ timeout: 30_000 });
  await expect(textbook.progress).toBeHidden();

  await app.goOffline();
  await page.reload();
  await textbook.play('squares');
  await expect(player.webPage.getByText('The Pattern of Square Numbers').first()).toBeVisible();
  await player.exit();
  // The lesson's own page has taken the player's place, and may ask for a rating.
  await expect(async () => {
    if (!(await textbook.landmark.isVisible())) await page.keyboard.press('Escape');
    await expect(textbook.lesson('squares')).toBeInViewport({ timeout: 3000 });
  }).toPass();
  await expect(textbook.unit('Squares and Square Roots')).toHaveAttribute('aria-expanded', 'true');
});
