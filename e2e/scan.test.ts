/*
 * Scans codes during the first start, before board, medium and class are chosen, and checks where
 * each kind leads: a list of results, a single lesson, a course, a downloaded book or a
 * certificate's page. Every test begins with reachBoardScreen(), and most then check how the first
 * start goes on or is walked back.
 */
import { download } from '../sdk/testing/situations';
import type { App } from './app';
import { scan, useCamera } from './camera';
import { BOOK, expect, test } from './fixtures';

useCamera();

async function reachBoardScreen(app: App): Promise<void> {
  await app.start();
  await app.languageScreen.choose();
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  await app.classScreen.shown();
}

test('on the first day a printed code leads to a lesson, and takes the place of the question for the class', async ({
  app,
  page,
  baseURL,
}) => {
  const camerasOn = await app.scanner.watchCameras();
  await reachBoardScreen(app);
  // Ends like a certificate's path but isn't a web address, and has to be turned down.
  await scan(app, 'javascript:alert(1)//certs/1');
  await app.scanner.dismiss('INVALID_QR');
  await scan(app, `${baseURL}/zorv/WA7E03`);
  await expect(app.scanResult.cards).toHaveCount(5);
  expect(await camerasOn()).toEqual([false, false]);

  await app.scanResult.play('The Journey of Water');
  await expect(app.player.frame.locator('canvas').first()).toBeVisible();
  await app.player.exit();
  await expect(page.locator('.content-rating-alert')).toBeVisible();
  // Closes the question for a rating, which must be gone before BACK is tapped on the page below
  // it.
  await page.keyboard.press('Escape');
  await expect(page.locator('.content-rating-alert')).toHaveCount(0);

  // The book has told board, medium and class.
  await expect(app.scanResult.button('SKIP')).toHaveCount(0);
  await app.scanResult.button('BACK').click();
  await app.districtScreen.submit();
  await app.library.shown();
});

for (const code of ['SC8E01', 'LESSON']) {
  test(`on the first day, the only lesson of the code ${code} leads on to the next question`, async ({ app }) => {
    await reachBoardScreen(app);
    await scan(app, code);
    await app.lesson.shown();
    await app.lesson.button('BACK').click();
    await app.districtScreen.submit();
    await app.library.shown();
  });
}

test('after a scanned course, back leads through each step of the first start once, also after a reload', async ({
  app,
  page,
}) => {
  await reachBoardScreen(app);
  await scan(app, 'COURSE');
  await app.course.shown();
  await page.reload();
  // The steps of the first start in reverse. Each Escape has to go back exactly one, since a
  // skipped or repeated screen fails the next shown().
  for (const screen of [app.course, app.classScreen, app.permissionScreen, app.roleScreen]) {
    await screen.shown();
    // With a loading overlay still up, the key might not reach the page.
    await expect(page.locator('ion-loading')).toHaveCount(0);
    await page.keyboard.press('Escape');
  }
  await app.languageScreen.shown();
});

test('without a connection, the very first scan opens a book that is on the device, and its lesson plays', async ({
  app,
}) => {
  await reachBoardScreen(app);
  // Has to come before going offline, as the book is fetched here.
  await app.withSdk(download, BOOK.id);
  await app.goOffline();
  await scan(app, 'SG8M00');
  await app.scanResult.shown();
  await app.scanResult.cards.first().getByRole('button', { name: 'Play', exact: true }).click();
  await expect(app.player.control('Menu')).toBeVisible();
});

test("a certificate's page opens beside the app, and closes on its way to the courses", async ({
  app,
  page,
  baseURL,
}) => {
  await reachBoardScreen(app);
  // Waited for from before the scan, because the window may open while the scan is still running.
  const opened = page.context().waitForEvent('page');
  // The browser may want a tap for the window, depending on how long the scan has taken.
  await scan(app, `${baseURL}/certs/storytelling`);
  const offer = app.scanner.button('OPEN_PAGE');
  // Whichever comes first decides. If the window opens by itself, the offer never shows and its
  // wait fails later; the second handler turns that into undefined, so it doesn't fail the test.
  if (
    (await Promise.race([
      opened,
      offer.waitFor().then(
        () => 'offered',
        () => undefined,
      ),
    ])) === 'offered'
  )
    await offer.click();

  const certificate = await opened;
  await certificate.waitForURL(/\/certs\/storytelling\?clientId=android&context=/);
  // Listens before the click, as the page may close at once.
  const closed = certificate.waitForEvent('close');
  // Calls the link's own click() inside the page, without a pointer or the checks that come before
  // one.
  await certificate.getByRole('link', { name: 'Explore more courses' }).evaluate((link: HTMLElement) => link.click());
  await closed;
  await app.classScreen.shown();
});
