/*
 * Follows a lesson's page through downloading, cancelling, playing, deleting and printing, with
 * and without a connection, and through a sign-in that a quiz asks for. The test server is told
 * beforehand which version to offer and how slowly to send it, so that a download can be caught
 * halfway.
 */
import { readFile } from 'node:fs/promises';
import type { App } from './app';
import { expect, test } from './fixtures';
import { LoginWindow } from './screens/sign-in';

/** Offers this device a version of its own, whose package nobody else downloads. */
async function publishVersion(app: App, id: string, pkgVersion: number): Promise<void> {
  const device = await app.deviceId();
  await app.page.request.post('/_test/versions', { data: { device, id, pkgVersion } });
}

test('a lesson is downloaded at the second try, played and deleted offline, and streams again', async ({
  guest: app,
}) => {
  const { page, lesson, player } = app;
  await publishVersion(app, 'water-reader', 1301);
  // At 2000 bytes a second the download lasts long enough to be cancelled. The path names this
  // version's package, so other downloads keep their speed.
  await page.request.post('/_test/faults', { data: { path: '/packages/water-reader/1301/', bytesPerSecond: 2000 } });
  await lesson.open('water-reader');
  await lesson.download();
  // A digit other than 0 shows that data has arrived, so the cancelling meets a download under
  // way.
  await expect(lesson.progress).toHaveText(/[1-9]/);
  await lesson.button('CANCEL').click();
  await lesson.download();
  await expect(lesson.button('DELETE')).toBeVisible();

  await app.goOffline();
  await lesson.play();
  await expect(player.frame.locator('.page canvas').first()).toBeVisible();
  await player.exit();
  await lesson.answer('CLOSE').click();
  // Once deleted, the lesson needs the connection again, hence the message below.
  await lesson.delete();
  await expect(page.getByText(app.text('YOU_ARE_NOT_CONNECTED_TO_THE_INTERNET'))).toBeVisible();

  await app.goOnline();
  await lesson.play();
  await expect(player.frame.locator('.page canvas').first()).toBeVisible();
});

test("a downloaded lesson's sheet is printed offline", async ({ app }) => {
  const { page, lesson } = await app.startAs({ downloaded: ['light-check'] });
  await lesson.open('light-check');
  await lesson.shown();
  await app.goOffline();
  // A phone's browser shows no PDF, and passes it on.
  await page.evaluate(() => void Object.defineProperty(navigator, 'pdfViewerEnabled', { value: false }));
  // The wait begins before the click, or the download could start unnoticed.
  const passedOn = page.waitForEvent('download');
  await lesson.button('PRINT').click();
  // A PDF begins with these five characters, and latin1 keeps each byte as one character.
  expect(await readFile(await (await passedOn).path(), 'latin1')).toMatch(/^%PDF-/);
});

test('a guest signs in for an unlisted quiz, which then plays by itself, once', async ({ guest: app }) => {
  const { lesson, player } = app;
  const userName = await app.signInCard.newAccount('meera.joshi');
  await lesson.open('quiz-week');
  const login = await LoginWindow.openedBy(lesson.answer('OVERLAY_SIGN_IN'));
  await login.submit(userName);

  // Nothing here has pressed play, so the exit works only if the quiz began by itself after the
  // sign-in. A second start would keep BACK from reaching the library.
  await player.exit();
  await lesson.answer('CLOSE').click();
  await expect(lesson.button('SHARE')).toBeHidden();
  await lesson.button('BACK').click();
  await app.library.shown();
});
