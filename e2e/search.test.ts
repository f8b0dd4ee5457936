/*
 * Follows one teacher through the search screen in one session, each step building on the last.
 * The count of hits and the scroll place from before the lesson are what the way back is held to.
 * The same count then bounds the filtered results.
 */
import { expect, test } from './fixtures';

test('a teacher finds a lesson by a word, narrows the results, and finds her place and her search again', async ({
  guest,
}) => {
  const { search, filters, lesson, page } = guest;
  await search.open();
  await expect(search.landmark).toBeFocused();
  await page.keyboard.type('mag');
  await search.suggestions.getByRole('button', { name: 'Magnets All Around', exact: true }).click();
  await expect(search.hits.first()).toContainText('Magnets All Around');

  await search.search('water');
  await expect(search.status).toContainText('water');
  const all = await search.hits.count();
  // Looked up anew at each use, so it also serves after the way back.
  const last = search.hits.last();
  await last.scrollIntoViewIfNeeded();
  await expect(last).toBeInViewport({ ratio: 0.9 });
  await last.click();
  await lesson.shown();
  await page.goBack();
  await search.shown();
  await expect(search.hits).toHaveCount(all);
  await expect(last).toBeInViewport({ ratio: 0.9 });

  await filters.open();
  await filters.tick('RESOURCE_TYPE', 'video', 'worksheet');
  await expect(filters.select('RESOURCE_TYPE')).toContainText('2 Added');
  await filters.apply();
  await expect.poll(() => search.hits.count()).toBeLessThan(all);
  await filters.open();
  await expect(filters.select('RESOURCE_TYPE')).toContainText('2 Added');

  // The search that was being narrowed doesn't outlive the page.
  await page.reload();
  await search.shown();
  // The latest search stands first, and a tapped suggestion counts as one.
  await expect(search.history).toHaveText(['water', 'Magnets All Around']);
});
