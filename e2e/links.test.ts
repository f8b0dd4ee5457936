/*
 * Opens the app through links and shared files in the situations a phone can be in: first start,
 * guest, signed in, in the middle of a lesson, offline, or facing a server that hangs. Most checks
 * ask two things: which screen comes to the front, and where going back leads from there. SCREENS
 * pairs links with the screens they open, and several tests loop over it within one running app,
 * so each link opens on top of whatever the last one left. The closing tests cover lesson packages
 * handed to the app and its web manifest.
 */
import { passFirstStart, prefer } from '../sdk/testing/situations';
import { App, isInitialised } from './app';
import { expect, test } from './fixtures';
import { LoginWindow } from './screens/sign-in';
import { until } from './until';

const LESSON = '/play/content/food-groups';
const BOOK = '/play/collection/evs3';
const CODE = '/zorv/WA7E03';
/** As it stands at the end of a sentence. */
const TYPED_CODE = `${CODE}।`;
const COURSE = '/explore-course/course/storytelling';
const COURSE_OF_CHANNEL = `${COURSE}?channel=vasantpur`;
const COURSES_OF_CHANNEL = '/explore-course?channel=vasantpur';
/**
 * Not part of SCREENS, because a guest is asked to sign in before the quiz opens.
 */
const QUIZ = '/play/quiz/quiz-week';

/** What each kind of link opens for everybody. */
const SCREENS = {
  [LESSON]: 'app-content-details',
  [BOOK]: 'app-collection-detail-qrx',
  [TYPED_CODE]: 'app-qrcoderesult',
  [COURSE]: 'app-enrolled-course-details-page',
  [COURSE_OF_CHANNEL]: 'app-enrolled-course-details-page',
  [COURSES_OF_CHANNEL]: 'app-courses',
};

/**
 * Pages further down the stack stay in the document, marked as hidden. If several of one kind are
 * left, the last is taken.
 */
const inFront = ({ page }: App, screen: string) => page.locator(`${screen}:not(.ion-page-hidden)`).last();
const signInQuestion = (app: App) => app.page.getByRole('dialog', { name: app.text('OVERLAY_SIGN_IN') });
const keptLink = ({ page }: App) => page.evaluate(() => localStorage.getItem('launch-kept-link'));

/** Ends the first start with "Not now" as the answer to the last question. */
async function withholdPlace(app: App): Promise<void> {
  await app.start();
  await until(app.page, isInitialised);
  await app.withSdk(passFirstStart, 'student');
  // Takes back part of what passFirstStart has set. The app is started again afterwards so that it
  // reads these values and asks for the district.
  await app.withSdk(prefer, { device_location_new: '', quorvelis_onboarding_settings_completed: '' });
  await app.start();
  await app.districtScreen.shown();
  await app.districtScreen.button('NOT_NOW').click();
  await app.library.shown();
}

/** From now on the server takes each request of this phone and doesn't answer. */
async function silenceServer(app: App): Promise<void> {
  const device = await app.deviceId();
  // The request names this phone's device id, so that the fault is tied to it rather than to
  // everyone who uses the test server.
  await app.page.request.post('/_test/faults', { data: { path: '/api/', device, times: 1000, delay: 200_000 } });
}

const bookTitle = ({ page }: App, name: string) =>
  page.locator('app-collection-detail-qrx:not(.ion-page-hidden)').getByRole('heading', { name });

async function goBack({ page }: App): Promise<void> {
  // Ionic keeps an entering page invisible until its transition begins. Pressing Escape before
  // that could act on the page that is being left.
  await expect(page.locator('.ion-page-invisible')).toHaveCount(0);
  await page.keyboard.press('Escape');
}

const PEOPLE: Record<string, (app: App) => Promise<unknown>> = {
  'a guest': (app) => app.startAs({}),
  'a signed-in user': (app) => app.startAs({ account: 'meera.joshi' }),
  'a guest who keeps her place to herself': withholdPlace,
};

// Makes one test for each entry of PEOPLE. The entries are functions, so the app is started inside
// the test and not while the tests are being collected.
for (const [person, begin] of Object.entries(PEOPLE)) {
  test(`each kind of link opens for ${person}`, async ({ app }) => {
    await begin(app);
    for (const [link, screen] of Object.entries(SCREENS)) {
      await app.outside.openInSecondTab(link);
      await expect(inFront(app, screen), link).toBeVisible();
    }
  });
}

test('the app can be opened by a link, and then asks again where the user lives', async ({ app }) => {
  await withholdPlace(app);
  await app.start(LESSON);
  await expect(inFront(app, SCREENS[LESSON])).toBeVisible();
  await goBack(app);
  await app.districtScreen.shown();
});

test('a link opens above a lesson that is being played, which goes on afterwards', async ({ guest: app }) => {
  const { lesson, player, outside } = app;
  await lesson.open('leaf-quiz');
  await lesson.play();
  const play = player.frame.locator('html');
  // The id is set on the document that is playing. A reloaded player would have a new document
  // without it, so finding it later proves that the lesson was not restarted.
  await play.evaluate((page) => (page.id = 'begun'));
  for (const [link, screen] of Object.entries(SCREENS)) {
    await outside.openInSecondTab(link);
    await expect(inFront(app, screen), link).toBeVisible();
    await goBack(app);
    await expect(player.landmark, link).toBeVisible();
    await expect(play, link).toHaveId('begun');
  }
  await outside.openInSecondTab(QUIZ);
  await expect(signInQuestion(app)).toBeVisible();
  await goBack(app);
  // The question has to be gone before the next Escape, or that one could still be taken by the
  // dialog.
  await expect(signInQuestion(app)).toHaveCount(0);
  await goBack(app);
  await expect(play).toHaveId('begun');
});

test('on the first screen, links wait for the library, but for a quiz and courses', async ({ app }) => {
  await app.start();
  await app.languageScreen.shown();
  for (const link of [LESSON, BOOK, CODE]) {
    await app.outside.openInSecondTab(link);
    // The link is stored some time after the tab opens, hence the poll. There is one key for it,
    // so each pass expects the newest link in place of the one before.
    await expect.poll(() => keptLink(app), link).toContain(link);
    await expect(app.languageScreen.landmark).toBeVisible();
  }
  await app.outside.openInSecondTab(QUIZ);
  await expect(signInQuestion(app)).toBeVisible();
  for (const link of [COURSE, COURSE_OF_CHANNEL, COURSES_OF_CHANNEL] as const) {
    await app.outside.openInSecondTab(link);
    await expect(inFront(app, SCREENS[link]), link).toBeVisible();
  }
});

test('without a connection, and on a line that hangs, what is on the phone opens; for the rest one learns why, or goes back', async ({
  app,
}) => {
  await app.startAs({ downloaded: ['food-groups'] });
  const { page, outside } = app;
  // Everything that needs the server. LESSON is missing since it is downloaded, and CODE is added
  // in the loops because it is met with a different message and screen.
  const others = [BOOK, COURSE, COURSE_OF_CHANNEL, COURSES_OF_CHANNEL, QUIZ];
  const openLesson = async () => {
    await outside.openInSecondTab(LESSON);
    await expect(inFront(app, SCREENS[LESSON])).toBeVisible();
    await goBack(app);
    await expect(app.library.landmark).toBeVisible();
  };

  await app.goOffline();
  for (const link of [...others, CODE]) {
    // Empties the page's list of toasts. Four of the links expect the same text, so a message left
    // by the previous link would otherwise satisfy the check for the next.
    await page.evaluate('toasts.length = 0');
    await outside.openInSecondTab(link);
    await app.expectToast(app.text(link === CODE ? 'ERROR_OFFLINE_MODE' : 'NEED_INTERNET_FOR_DEEPLINK_CONTENT'));
    await expect(app.library.landmark, link).toBeVisible();
  }
  await openLesson();

  // The server is silenced while the phone is still offline, so no request can be answered between
  // the two steps.
  await silenceServer(app);
  await app.goOnline();
  for (const link of [...others, CODE]) {
    // A code shows the search screen while it waits, the other links a loading indicator. Going
    // back must end either wait and uncover the library.
    const wait = link === CODE ? inFront(app, 'app-search') : page.locator('ion-loading');
    await outside.openInSecondTab(link);
    await expect(wait, link).toBeVisible();
    await goBack(app);
    await expect(wait, link).toHaveCount(0);
    await expect(app.library.landmark, link).toBeVisible();
  }
  await openLesson();
});

test("a textbook's link waits for the first start, also over a reload", async ({ app }) => {
  await app.start('/play/collection/evs3');
  await app.languageScreen.choose();
  await app.roleScreen.shown();
  // The link is looked up in the background, and kept only then.
  await expect.poll(() => app.page.evaluate(() => localStorage.getItem('launch-kept-link'))).toContain('evs3');
  // The reload has to come after the poll: before the link is in localStorage, nothing would carry
  // it over.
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

  // The book opens above the lesson, so the way back runs through the lesson to the first book.
  await outside.openInSecondTab('/play/collection/evs3');
  await expect(bookTitle(app, 'My World Around Me')).toBeVisible();
  await goBack(app);
  await lesson.shown();
  await goBack(app);
  await expect(bookTitle(app, 'A Year of Water')).toBeVisible();

  // Here a book is already in front, and the new one replaces it: a single step back reaches the
  // library, not "A Year of Water".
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

  // A new context has its own storage, which makes it a second phone that knows nothing of the
  // first.
  const context = await browser.newContext({ baseURL });
  const other = await new App(await context.newPage()).startAs({});
  // Takes the address out of the shared message, from "http" up to the next white space.
  await other.start(/http\S+/.exec(message)![0]);
  await expect(other.lesson.title).toHaveText('What Is in My Lunch?');
  await context.close();
});

test("a quiz's link leads a newcomer through the sign-in into the quiz", async ({ app }) => {
  const userName = await app.signInCard.newAccount('meera.joshi');
  await app.start('/play/quiz/quiz-week');
  const login = await LoginWindow.openedBy(app.lesson.answer('OVERLAY_SIGN_IN'));
  // Recording starts before the name is submitted, as the quiz begins by itself once the sign-in
  // is through.
  const events = await app.player.recordEvents();
  await login.submit(userName);
  const played = { object: { id: 'quiz-week' }, actor: { id: expect.stringMatching(/^user-meera/) } };
  await expect.poll(() => events('START'), { timeout: 60_000 }).toMatchObject([played]);
});

test("a channel's link takes the place of the first start; back leads to the courses", async ({ app }) => {
  await app.start('/explore-course/course/storytelling?channel=vasantpur&role=student');
  await expect(app.course.title).toHaveText('Teaching with Stories');
  // While the loading indicator is up, going back would dismiss that instead of leaving the
  // course.
  await expect(app.page.locator('ion-loading')).toHaveCount(0);
  await goBack(app);
  await app.courses.shown();
});

test('without a connection a shared package is loaded and plays, a broken one is not, and no copy stays', async ({
  guest: app,
}) => {
  const { outside, lesson, player } = app;
  // Both samples are fetched while there is still a connection. The whole package later arrives
  // under the same name as the broken one, so a leftover of the first would get in its way.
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
    // The callback runs in the page and can't reach the test's variables, so the token is
    // collected inside and returned. forEach resolves when the session's stream completes.
    let user = '';
    await sdk.authService.getSession().forEach((session) => void (user = session!.userToken));
    return user;
  });
  await app.page.request.post('/_test/revoke', { data: { kind: 'refresh', owner } });
  // The refresh is bound to fail, since the token has just been revoked. Its error is dropped
  // because the toast is what shows that the session ended.
  await app.ask((sdk) => sdk.authService.refreshSession()).catch(() => undefined);
  await app.expectToast(app.text('SESSION_ENDED'));
  await app.restart();
  await expect(outside.landmark).toContainText('first.vkar');
  await outside.landmark.getByRole('button', { name: app.text('CLOSE') }).click();
  // Closing the first question brings up the second file. Its name keeps its capitals, but the
  // ending has become lower case.
  await expect(outside.landmark).toContainText('SECOND.vkar');
  await outside.load();
  await lesson.shown();
  await expect.poll(() => outside.copies()).toEqual([]);
  // Neither the file that was declined nor the one that was loaded may be offered again.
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
  // A DevTools session exists in Chromium only, so this test depends on that browser.
  const browser = await context.newCDPSession(page);
  const { errors, data = '' } = await browser.send('Page.getAppManifest');
  expect(errors).toEqual([]);
  for (const { src, sizes } of JSON.parse(data).icons) {
    // The icon is fetched and decoded in the page, so its real size is measured: a bitmap 192 wide
    // and 192 high gives "192x192". The comparison is exact, so an entry has to name a single
    // size.
    const measured = await page.evaluate(async (src) => {
      const { width, height } = await createImageBitmap(await (await fetch(src)).blob());
      return `${width}x${height}`;
    }, src);
    expect(measured).toBe(sizes);
  }
});
