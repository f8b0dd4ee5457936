import { App } from './app';
import { expect, test } from './fixtures';
import { LoginWindow } from './screens/sign-in';

const bookTitle = ({ page }: App, name: string) =>
  page.locator('app-collection-detail-qrx:not(.ion-page-hidden)').getByRole('heading', { name });

async function goBack({ page }: App): Promise<void> {
  await expect(page.locator('.ion-page-invisible')).toHaveCount(0);
  await page.keyboard.press('Escape');
}

test("a textbook's link waits for the first start, also over a reload", async ({ app }) => {
  await app.start('/play/collection/evs3');
  await app.languageScreen.choose();
  await app.roleScreen.shown();
  // The link is looked up in the background, and kept only then.
  await expect.poll(() => app.page.evaluate(() => localStorage.getItem('launch-kept-link'))).toContain('evs3');
  await app.page.reload();
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  await app.classScreen.choose('Vasantpur State Board');
  await app.districtScreen.submit();
  await expect(bookTitle(app, 'My World Around Me')).toBeVisible();
  await goBack(app);
  await app.library.shown();
});

test('links from a second tab open in the first: a book over a lesson, and in place of a book', async ({
  guest: app,
}) => {
  const { outside, lesson, textbook } = app;
  await outside.openInSecondTab('/play/collection/water7');
  await expect(bookTitle(app, 'A Year of Water')).toBeVisible();
  await textbook.lesson('water-welcome').getByRole('button').first().click();
  await lesson.shown();

  await outside.openInSecondTab('/play/collection/evs3');
  await expect(bookTitle(app, 'My World Around Me')).toBeVisible();
  await goBack(app);
  await lesson.shown();
  await goBack(app);
  await expect(bookTitle(app, 'A Year of Water')).toBeVisible();

  await outside.openInSecondTab('/play/collection/science6');
  await expect(bookTitle(app, 'Exploring Science')).toBeVisible();
  await goBack(app);
  await app.library.shown();
});

test('a link that one phone shares opens the lesson on another', async ({ guest: app, browser, baseURL }) => {
  await app.lesson.open('food-groups');
  await app.lesson.shown();
  await app.lesson.button('SHARE').click();
  await app.lesson.answer('SHARE').click();
  const message = await app.page.getByText(/\?referrer=/).innerText();

  const context = await browser.newContext({ baseURL });
  const other = await new App(await context.newPage()).startAs({});
  await other.start(/http\S+/.exec(message)![0]);
  await expect(other.lesson.title).toHaveText('What Is in My Lunch?');
  await context.close();
});

test("a quiz's link leads a newcomer through the sign-in into the quiz", async ({ app }) => {
  const userName = await app.signInCard.newAccount('meera.joshi');
  await app.start('/play/quiz/quiz-week');
  const opened = app.page.waitForEvent('popup');
  await app.lesson.answer('OVERLAY_SIGN_IN').click();
  const events = await app.player.recordEvents();
  await new LoginWindow(await opened).submit(userName);
  const played = { object: { id: 'quiz-week' }, actor: { id: expect.stringMatching(/^user-meera/) } };
  await expect.poll(() => events('START'), { timeout: 60_000 }).toMatchObject([played]);
});

test("a channel's link takes the place of the first start; back leads to the courses", async ({ app }) => {
  await app.start('/explore-course/course/storytelling?channel=vasantpur&role=student');
  await expect(app.course.title).toHaveText('Teaching with Stories');
  await expect(app.page.locator('ion-loading')).toHaveCount(0);
  await goBack(app);
  await app.courses.shown();
});

test('without a connection a shared package is loaded and plays, a broken one is not, and no copy stays', async ({
  guest: app,
}) => {
  const { outside, lesson, player } = app;
  const [whole, truncated] = await Promise.all([outside.sample('lesson.vkar'), outside.sample('truncated.vkar')]);
  await outside.install();
  await app.goOffline();
  await outside.drop('lunch.vkar', truncated);
  await outside.load();
  await app.expectToast(app.text('CONTENT_IMPORTED_FAILED'));
  await expect(outside.landmark).toHaveCount(0);

  await outside.share('lunch.vkar', whole);
  await outside.load();
  await lesson.play();
  await expect(player.frame.locator('.page canvas').first()).toBeVisible();
  await expect.poll(() => outside.copies()).toEqual([]);
});

test('files that wait behind an open question are offered again after a restart, whoever uses the phone then', async ({
  signedIn: app,
}) => {
  const { outside, lesson } = app;
  await outside.drop('first.vkar', await outside.sample('truncated.vkar'));
  await outside.drop('SECOND.VKAR', await outside.sample('lesson.vkar'));
  await expect(outside.landmark).toContainText('first.vkar');
  const owner = await app.withSdk(async (sdk) => {
    let user = '';
    await sdk.authService.getSession().forEach((session) => void (user = session!.userToken));
    return user;
  });
  await app.page.request.post('/_test/revoke', { data: { kind: 'refresh', owner } });
  await app.ask((sdk) => sdk.authService.refreshSession()).catch(() => undefined);
  await app.expectToast(app.text('SESSION_ENDED'));
  await app.restart();
  await expect(outside.landmark).toContainText('first.vkar');
  await outside.landmark.getByRole('button', { name: app.text('CLOSE') }).click();
  await expect(outside.landmark).toContainText('SECOND.vkar');
  await outside.load();
  await lesson.shown();
  await expect.poll(() => outside.copies()).toEqual([]);
  await app.restart();
  await app.library.shown();
  await expect(outside.landmark).toHaveCount(0);
});

test('the browser reads the manifest without a complaint, and its icons are what it says', async ({
  app,
  page,
  context,
}) => {
  await app.start();
  const browser = await context.newCDPSession(page);
  const { errors, data = '' } = await browser.send('Page.getAppManifest');
  expect(errors).toEqual([]);
  for (const { src, sizes } of JSON.parse(data).icons) {
    const measured = await page.evaluate(async (src) => {
      const { width, height } = await createImageBitmap(await (await fetch(src)).blob());
      return `${width}x${height}`;
    }, src);
    expect(measured).toBe(sizes);
  }
});
