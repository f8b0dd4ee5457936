/*
 * Plays PDFs, films, question lessons and web lessons in the app, and checks what a play leaves
 * behind: telemetry, ratings, the active user, memory and the browser's history. A test opens a
 * lesson's page or a textbook, starts the player, acts inside its frame, leaves it and then looks
 * at the app again. Tests that read the player's events begin recording before the play starts.
 * Steps back are part of what is tested, so the order in which pages and dialogs are opened
 * matters.
 */
import type { ProfileSource, ProfileType, QuorvelTelemetry } from '../sdk';
import type { App } from './app';
import { expect, test } from './fixtures';
import { LessonStage } from './screens/lesson-stage';

test.use({ viewport: { width: 844, height: 390 } });

/** Opens a lesson's page above the library. */
async function openLesson(app: App, identifier: string): Promise<void> {
  await app.lesson.open(identifier);
  await app.lesson.shown();
}

const activeUser = async (app: App) => (await app.ask((sdk) => sdk.profileService.getActiveProfileSession())).uid;
const firstPage = (app: App) => app.player.frame.locator('.page canvas').first();
/**
 * The key goes to whatever has the focus. Where that is inside the player's frame, tests dispatch
 * the event on the app's body instead.
 */
const pressBack = (app: App) => app.page.keyboard.press('Escape');

async function watchToTheEnd({ player }: App): Promise<void> {
  const film = player.frame.locator('video');
  // Once the film runs, its duration is known. Before that it is NaN, and setting currentTime to
  // NaN throws.
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0);
  await film.evaluate((video: HTMLVideoElement) => void (video.currentTime = video.duration));
  await expect(player.endPage).toBeVisible();
}

test('a PDF is read without a connection, left by the back button, and rated', async ({ app }) => {
  const { page, lesson, player } = await app.startAs({ downloaded: ['water-reader'] });
  await openLesson(app, 'water-reader');
  await app.goOffline();
  const events = await app.player.recordEvents();
  await lesson.play();
  await expect(firstPage(app)).toBeVisible();
  // Without exact, the label would also match longer ones that contain "page".
  const pageBox = player.frame.getByLabel('Page', { exact: true });
  for (const next of ['2', '3']) {
    await player.control('Next').click();
    // Waiting for the number before the next click makes sure that the page was really reached,
    // since the progress checked below depends on the pages seen.
    await expect(pageBox).toHaveValue(next);
  }

  // The first step back closes just the menu. The second asks whether to leave, and OKAY answers
  // it.
  await player.control('Menu').click();
  await pressBack(app);
  await expect(player.control('Exit')).toBeHidden();
  await pressBack(app);
  await player.button('OKAY').click();
  await player.closed();
  const played = { actor: { id: await activeUser(app) }, object: { id: 'water-reader' } };
  // An array given to toMatchObject has to agree in length too, so a second START would fail.
  await expect.poll(() => events('START')).toMatchObject([played]);
  // Pages 1 to 3 of twelve were seen, and 3 / 12 is 25 percent.
  await expect.poll(() => events('END')).toMatchObject([{ ...played, edata: { summary: [{ progress: 25 }] } }]);

  await page.getByRole('button', { name: '4 of 5 stars' }).click();
  await lesson.answer('BTN_SUBMIT').click();
  await app.expectToast(app.text('THANK_FOR_RATING'));
  await pressBack(app);
  await app.library.shown();
});

test('a PDF is streamed to its end and rated, and the platform learns of both', async ({ guest: app }) => {
  const { page, lesson, player } = app;
  await lesson.open('water-reader');
  await lesson.play();
  await expect(firstPage(app)).toBeVisible();
  // The jump from page 1 to page 12 skips the ten between: 2 / 12 is 16.7 percent, reported as 17.
  // From the last page, Next leads to the end page.
  await player.frame.getByLabel('Page', { exact: true }).fill('12');
  await page.keyboard.press('Enter');
  await player.control('Next').click();
  await player.endPage.getByRole('button', { name: 'Exit' }).click();
  await player.closed();

  await page.getByRole('button', { name: '4 of 5 stars' }).click();
  for (const name of ['The content', 'Something else']) await page.getByRole('checkbox', { name }).check();
  await page.getByLabel(app.text('TELL_US_MORE')).fill('Clear, and short');
  await lesson.answer('BTN_SUBMIT').click();
  await app.expectToast(app.text('THANK_FOR_RATING'));

  const device = await app.deviceId();
  // Each round first sends the events still waiting on the device, then reads what the test server
  // has for this device, so polling it also drives the sending.
  const received = async () => {
    await app.ask((sdk) => sdk.telemetryService.sync({ ignoreSyncThreshold: true, ignoreAutoSyncMode: true }));
    const reply = await page.request.get(`/_test/telemetry/${device}`);
    const packets: { events: QuorvelTelemetry.Telemetry[] }[] = await reply.json();
    const events = packets.flatMap(({ events }) => events).filter(({ object }) => object?.id === 'water-reader');
    // The pid tells the player's events from others about the same lesson. Feedback is taken from
    // the unfiltered list, because it is given outside the player.
    const played = events.filter(({ context }) => context.pdata?.pid?.endsWith('.contentplayer'));
    return {
      starts: played.filter(({ eid }) => eid === 'START').length,
      ends: played.filter(({ eid }) => eid === 'END').map(({ edata }) => edata),
      feedback: events.filter(({ eid }) => eid === 'FEEDBACK').map(({ edata }) => edata),
    };
  };
  // The numbers of starts and ends have to be exact, while arrayContaining accepts the feedback in
  // any order and with other entries beside it. One expected entry carries the rating with both
  // reasons joined, the other two a reason each.
  await expect.poll(received).toEqual({
    starts: 1,
    // Two of its twelve pages were seen.
    ends: [expect.objectContaining({ summary: [{ progress: 17 }] })],
    feedback: expect.arrayContaining([
      expect.objectContaining({ rating: 4, comments: 'content,OTHER,OTHER-Clear, and short' }),
      expect.objectContaining({ commentid: 'content' }),
      expect.objectContaining({ commentid: 'OTHER', commenttxt: 'Clear, and short' }),
    ]),
  });
});

test('"next" plays on through a textbook, up to a lesson that is not on the phone', async ({ guest: app }) => {
  const { page, lesson, player, textbook } = app;
  // Just these two lessons are put on the phone, so the one after them is the first that "next"
  // cannot play.
  await app.downloadPart('water7', ['water-reader', 'water-cycle']);
  const events = await app.player.recordEvents();
  await app.library.hit('A Year of Water').first().click();
  await textbook.play('water-reader');

  await expect(firstPage(app)).toBeVisible();
  await player.frame.getByLabel('Page', { exact: true }).fill('12');
  await page.keyboard.press('Enter');
  await player.control('Next').click();
  await player.control(/^Go to Next/).click();
  await watchToTheEnd(app);
  // Both lessons lie in the same unit, so the second START, caused by the player's own button, has
  // to name the same book and unit as the first.
  const rollup = { l1: 'water7', l2: 'water7-1' };
  await expect
    .poll(() => events('START'))
    .toMatchObject([{ object: { id: 'water-reader', rollup } }, { object: { id: 'water-cycle', rollup } }]);

  // Instead of playing, this leads to the page of the third lesson. One step back from there has
  // to reach the textbook, with no page of the lessons played in between.
  await player.control(/^Go to Next/).click();
  await expect(lesson.title).toHaveText('The Water Cycle: Check Yourself');
  await lesson.shown();
  await pressBack(app);
  await textbook.shown();
});

test('after "next" in the player, the lesson that was in front is rated', async ({ guest: app }) => {
  const { page, lesson, player } = app;
  await app.downloadPart('water7', ['water-reader', 'water-cycle']);
  // The path from the book down to the unit, handed over here because the page is opened directly
  // and not through the textbook.
  const hierarchyInfo = ['water7', 'water7-1'].map((identifier) => ({ identifier, contentType: 'textbook' }));
  await app.openAbove('/content-details', { content: { identifier: 'water-reader', hierarchyInfo } });
  await lesson.shown();
  const events = await player.recordEvents();
  await lesson.play();
  await expect(firstPage(app)).toBeVisible();
  await player.frame.getByLabel('Page', { exact: true }).fill('12');
  await page.keyboard.press('Enter');
  await player.control('Next').click();
  await player.control(/^Go to Next/).click();
  // The rating goes to the lesson in front at the exit, so the second one must have started before
  // the player is left.
  await expect.poll(() => events('START')).toHaveLength(2);
  await player.exit();

  await page.getByRole('button', { name: '4 of 5 stars' }).click();
  await lesson.answer('BTN_SUBMIT').click();
  await app.expectToast(app.text('THANK_FOR_RATING'));
  const ratings = ['water-reader', 'water-cycle'].map((contentId) =>
    app.ask((sdk, request) => sdk.contentFeedbackService.getFeedback(request), { contentId }),
  );
  // The first lesson has no rating and the second has the 4, although the page below the player is
  // still that of the first.
  expect(await Promise.all(ratings)).toMatchObject([[], [{ rating: 4 }]]);
  await expect(lesson.title).toHaveText(/^Water, from the Sea/);
});

test('back closes the verdict on an answer, and the lesson goes on', async ({ guest: app }) => {
  const { page, lesson, player } = app;
  const stage = new LessonStage(player);
  await lesson.open('water-welcome');
  await lesson.play();
  await stage.shown('story');
  await player.control('Next').click();
  await stage.tap('The rain');
  await player.control(/^Submit$/i).click();
  const verdict = player.frame.getByRole('dialog', { name: 'Good job' });
  await expect(verdict).toBeVisible();

  // As the phone's button does, it reaches the app although the focus is in the frame.
  await page.dispatchEvent('body', 'keydown', { key: 'Escape' });
  await expect(verdict).toBeHidden();
  // The step back was used up by the verdict and must not also ask whether to leave.
  await expect(player.exitQuestion).toBeHidden();
  // The answer outlived its verdict: it can be submitted again without a new tap, and counts as 1
  // of 1.
  await player.control(/^Submit$/i).click();
  await expect(player.endPage).toContainText(/SCORE\s*1 \/ 1/i);
});

test('the app belongs to the user who was picked for a replay', async ({ app }) => {
  const { lesson, player } = await app.startAs({ downloaded: ['drip'] });
  // The uid is passed empty. The one to compare with later is read from the profile that comes
  // back.
  const create = (handle: string) =>
    app.ask((sdk, profile) => sdk.profileService.createProfile(profile, profile.source), {
      ...{ uid: '', handle },
      ...{ profileType: 'student' as ProfileType, source: 'local' as ProfileSource },
    });
  await create('Asha');
  const bilal = await create('Bilal');
  const guest = await activeUser(app);
  await openLesson(app, 'drip');
  const events = await app.player.recordEvents();
  await lesson.play();
  await lesson.answer('YES').click();
  await watchToTheEnd(app);

  const switcher = player.frame.getByRole('dialog');
  // A step back closes the choice of users without starting a replay, which is why it can be asked
  // for again and just two STARTs are expected below.
  await player.control('Replay').click();
  await expect(switcher).toBeVisible();
  await pressBack(app);
  await expect(switcher).toBeHidden();
  await player.control('Replay').click();
  await switcher.getByRole('button', { name: 'Bilal' }).click();
  await switcher.getByRole('button', { name: 'Play' }).click();
  await expect.poll(() => events('START')).toMatchObject([{ actor: { id: guest } }, { actor: { id: bilal.uid } }]);
  await watchToTheEnd(app);
  await player.control('Replay').click();
  // A list of texts is matched in order: Bilal, who was picked last, now stands before Asha,
  // although he was created after her.
  await expect(switcher.getByRole('button', { name: /Asha|Bilal/ })).toContainText(['Bilal', 'Asha']);
  await pressBack(app);

  await player.control('Exit').click();
  await player.closed();
  await expect(app.shell.landmark).toBeVisible();
  // The change of user has to reach the app as well as the player: the session is Bilal's, and the
  // stored user type is that of his profile.
  await expect.poll(() => activeUser(app)).toBe(bilal.uid);
  await expect.poll(() => app.preference('quorvelselected_user_type')).toBe('student');
});

test('plays in a row leave nothing behind, in memory or in the history', async ({ app }) => {
  const { page, lesson, player } = await app.startAs({ downloaded: ['rain-gauge'] });
  const feedback = { contentId: 'rain-gauge', contentVersion: '1', rating: 5, comments: '' };
  // With a rating already given, the loop below can go from one exit to the next play without a
  // rating dialog to answer.
  await app.ask((sdk, rating) => sdk.contentFeedbackService.sendFeedback(rating), feedback);
  await openLesson(app, 'rain-gauge');
  const browser = await page.context().newCDPSession(page);
  // Counts the documents the browser still holds. Garbage is collected first, as frames already
  // let go would otherwise be counted too.
  const documents = async () => {
    await browser.send('HeapProfiler.collectGarbage');
    return (await browser.send('Memory.getDOMCounters')).documents;
  };

  // The count after the first play is the measure, since that play may load things that stay. It
  // is set once: ||= leaves it alone as soon as it is not 0.
  let afterFirst = 0;
  for (let play = 1; play <= 5; play++) {
    await lesson.play();
    const heading = player.webPage.getByRole('heading', { level: 1 });
    await heading.click();
    // A link inside the page adds a step to the browser's history.
    await heading.evaluate(() => void (location.hash = 'more'));
    await player.exit();
    afterFirst ||= await documents();
  }
  await expect.poll(documents).toBeLessThanOrEqual(afterFirst);
  // Five plays added a step each inside the lesson, yet a single step back has to reach the
  // library.
  await pressBack(app);
  await app.library.shown();
});

/** The browser keeps fewer steps. */
const MANY_PAGES = 60;

/** In a web lesson, as the links of its table of contents do. */
async function turnPages({ player }: App, pages: number): Promise<void> {
  const heading = player.webPage.getByRole('heading', { level: 1 });
  // The click counts as a user's gesture in the lesson. Chromium may pass over steps that a page
  // adds to the history without one.
  await heading.click();
  await heading.evaluate((_, pages) => {
    for (let page = 1; page <= pages; page++) location.hash = `page-${page}`;
  }, pages);
}

/** By the phone's button, which reaches the app although the focus is in the lesson. */
async function leaveUnrated({ lesson, page, player }: App): Promise<void> {
  await page.dispatchEvent('body', 'keydown', { key: 'Escape' });
  await player.button('OKAY').click();
  await player.closed();
  // The offered rating is declined and its dialog awaited to be gone, so that a following step
  // back acts on the page and not on the dialog.
  await lesson.answer('CLOSE').click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

test('who turns many pages in a web lesson, and in one above it, finds each page below again', async ({ app }) => {
  const { lesson, library, outside, page } = await app.startAs({ downloaded: ['rain-gauge', 'water-states'] });
  await openLesson(app, 'rain-gauge');
  await lesson.play();
  await turnPages(app, MANY_PAGES);
  // The first lesson is not left: the second opens above it, and 60 more steps pile up on those of
  // the first.
  await outside.openInSecondTab('/play/content/water-states');
  await lesson.play();
  await turnPages(app, MANY_PAGES);
  await leaveUnrated(app);
  await expect(lesson.title).toHaveText('Ice, Water, Vapour');
  // This has to return to the first lesson while it still plays, so its pages can be turned
  // without a new start.
  await page.goBack();
  await turnPages(app, MANY_PAGES);
  await leaveUnrated(app);
  await expect(lesson.title).toHaveText('Make a Rain Gauge');

  await lesson.play();
  await turnPages(app, MANY_PAGES);
  // A reload in the middle of a play ends it and shows the lesson's page. The turned pages must
  // not be left in the history: one step back reaches the library, and a further one raises a
  // dialog.
  await page.reload();
  await expect(lesson.title).toHaveText('Make a Rain Gauge');
  await page.goBack();
  await library.shown();
  await page.goBack();
  await expect(page.getByRole('dialog')).toBeVisible();
});

test("the pages of a book's web lesson are gone from the history with it", async ({ guest: app }) => {
  const { lesson, library, page, player, textbook } = app;
  await library.hit('A Year of Water').first().click();
  await textbook.unit('Measuring the Rain').click();
  await textbook.play('rain-gauge');
  await turnPages(app, 3);
  const heading = player.webPage.getByRole('heading', { level: 1 });
  // Inside the lesson, going back still works page by page: after page-1, page-2 and page-3 it
  // shows page-2. The play is then left with a step ahead as well as steps behind.
  await heading.evaluate(() => history.back());
  await expect.poll(() => heading.evaluate(() => location.hash)).toBe('#page-2');
  await leaveUnrated(app);
  await lesson.shown();
  // From here one step back is enough for each page of the app: lesson, textbook, library.
  await page.goBack();
  await textbook.shown();
  await page.goBack();
  await library.shown();
});
