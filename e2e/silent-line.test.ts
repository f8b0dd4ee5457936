/*
 * Lets the app's server fall silent for chosen addresses and checks that the app says so, stays
 * usable and recovers. A test first opens what it needs, then silences the line, and lets it speak
 * again at the end. Requests swallowed meanwhile are never answered, so recovery means that the
 * app or the player asks anew.
 */
import { BOOK, expect } from './fixtures';
import { hurry, hurryPlayers, test } from './silent-line';

const LOST_LINE = 'ERROR_NO_INTERNET_MESSAGE';

test('a film whose server falls silent waits, says so, and goes on from there', async ({ guest: app, line }) => {
  const { lesson, player } = app;
  await lesson.open('water-cycle');
  line.silence(/\.mp4/);
  await lesson.play();
  const lostLine = player.frame.getByText(app.text(LOST_LINE));
  await expect(lostLine).toBeVisible({ timeout: 60_000 });

  // It plays what comes, and waits again.
  line.silence(/\.mp4/, 4);
  const time = () => player.frame.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
  await expect.poll(time).toBeGreaterThan(1);
  await expect(lostLine).toBeHidden();
  await expect(lostLine).toBeVisible({ timeout: 90_000 });
  // If the film stopped at 7.5 seconds, it has to get past 8.5 once the line speaks.
  const there = await time();
  line.speak();
  await expect.poll(time).toBeGreaterThan(there + 1);
  await expect(lostLine).toBeHidden();
});

test.describe('what is read', () => {
  test.use({ viewport: { width: 844, height: 390 } });

  for (const [kind, id, file, shown] of [
    ['PDF', 'water-reader', /files\/.*\.pdf/, '/ 12'],
    ['EPUB', 'drop-story', /files\/.*\.epub/, /^1 of [1-9]/],
  ] as const) {
    test(`a streamed ${kind} whose server says nothing can be left, and opens when it speaks`, async ({
      guest: app,
      line,
    }) => {
      const { lesson, player } = app;
      const lostLine = () => player.frame.getByText(app.text(LOST_LINE));
      // This has to come before the player opens, as it reaches only pages that load later. A wait
      // of 30 seconds then takes 5.
      await hurryPlayers(app.page.context());
      await lesson.open(id);
      line.silence(file);
      await lesson.play();
      await expect(lostLine()).toBeVisible();
      await player.control('Exit').click();
      await player.closed();
      // The app goes on meanwhile.
      await app.restart();
      await app.library.shown();

      // The line is still silent for the file, so the message comes a second time. Then the same
      // player has to open the file without another tap.
      await lesson.open(id);
      await lesson.play();
      await expect(lostLine()).toBeVisible();
      line.speak();
      await expect(player.frame.getByText(shown)).toBeVisible();
      await expect(lostLine()).toBeHidden();
    });
  }
});

test.describe('before the rest of the app has arrived', () => {
  test.use({ serviceWorkers: 'block' });

  test('a screen that does not come in the first start says so, and its button helps', async ({ app, line, page }) => {
    const { languageScreen, roleScreen } = app;
    await app.start();
    await languageScreen.shown();
    // Matches scripts with eight characters after the last hyphen, such as /role-page-Ab12Cd34.js.
    // It is set only after the first screen is shown, which needs scripts itself.
    line.silence(/\/[\w-]+-[\w-]{8}\.js$/);
    await languageScreen.choose();
    const again = page.getByRole('button', { name: app.text('TRY_AGAIN') });
    await expect(again).toBeVisible({ timeout: 60_000 });
    line.speak();
    await again.click();
    await roleScreen.shown();
  });
});

test('while the platform says nothing, what is on the phone opens, and the rest is given up and can be asked for again', async ({
  withBook: app,
  line,
}) => {
  const { library, page, search, textbook } = app;
  const code = page.locator('app-search:not(.ion-page-hidden)');
  line.silence(/\/api\//);
  // Changes the timers of this page only, and only those started from now on; a reload would undo
  // it.
  await page.evaluate(hurry);
  await search.open();
  await search.search('magnets');
  await app.expectToast(app.text('SOMETHING_WENT_WRONG'));
  await page.keyboard.press('Escape');
  await library.shown();

  // What a code stands for is looked up as long as the user looks on.
  await app.outside.openInSecondTab('/zorv/WA7E03');
  await expect(code).toBeVisible();
  // The same text was shown for the search before, so the list is emptied lest the old toast pass
  // for the new one.
  await page.evaluate('toasts.length = 0');
  await app.expectToast(app.text('SOMETHING_WENT_WRONG'));
  await library.shown();

  // The book was downloaded, so it opens although the platform is still silent.
  await app.outside.openInSecondTab(`/play/collection/${BOOK.id}`);
  await textbook.shown();
  await expect(page.getByRole('heading', { name: BOOK.name })).toBeVisible();
  line.speak();
  await app.outside.openInSecondTab('/zorv/WA7E03');
  await expect(page.locator('app-qrcoderesult:not(.ion-page-hidden)')).toBeVisible();
});
