/*
 * Runs the courses tab in a browser against the test server, from its rows and titles to taps,
 * lost connections and changes of user. `rows` reads the tab as plain data, and polling it waits
 * until the tab has settled. `answerSections` and `server.answer` replace what the platform sends,
 * `server.hold` keeps requests waiting until they are released, and `server.fail` lets them fail
 * until mended. Enrolments are changed through `organiser` or the SDK, outside the screens of the
 * app, and the tests then check what makes the tab notice.
 */
import { ApplicationRef } from '@angular/core';
import { webStorage } from '@platform/preferences';
import type { QuorvelSdk } from '@sdk';
import { toLocalIso } from '@sdk/util/dates';
import { EventTopics, MimeType, PreferenceKey, RouterLinks, ViewMore } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { LogoutHandlerService } from '@src/services/handlers/logout-handler.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { QRScannerResultHandler } from '@src/services/qrscanresulthandler.service';
import {
  button,
  control,
  heading,
  located,
  openScreen,
  organiser,
  see,
  seeNo,
  server,
  type TestApp,
} from '@src/testing';
import { firstValueFrom, switchMap } from 'rxjs';
import { describe, expect, test, vi } from 'vitest';
import { type Locator, page } from 'vitest/browser';

const ASSEMBLE = '/api/data/v1/page/assemble';

/**
 * A row is a group labelled with its title. Cards and buttons are looked up inside it, since the
 * same course can stand in the user's own row and in a section.
 */
const row = (title: string) => control('group', title);
const viewAll = (title: string) => row(title).getByRole('button', { name: 'View all' });
const card = (title: string, name: string) => row(title).getByRole('button', { name });
/** The title of each row, how many cards it shows, and whether it offers more. */
const rows = () =>
  [...document.querySelectorAll('app-courses .layout-course')].map((each) => [
    each.ariaLabel,
    each.querySelectorAll('.qv--card').length,
    !!each.querySelector('.header button'),
  ]);
/**
 * Counts for loads that start afterwards, so it has to be called before the tab is opened or
 * pulled down.
 */
const answerSections = (sections: object[]) =>
  server.answer(ASSEMBLE, { result: { result: { response: { sections } } } });
/**
 * `display` holds no titles, so the row is called by its `name`. There is no `searchQuery` either,
 * and so no "View all".
 */
const section = (name: string, ...contents: object[]) => ({ id: name, name, display: '{}', contents });

/**
 * Draws the screenshot on a canvas, because the bytes of a PNG can't be compared pixel by pixel.
 * The result has four values for each pixel: red, green, blue and opacity.
 */
async function pixelsOf(element: Locator): Promise<Uint8ClampedArray> {
  const png = await page.screenshot({ element, save: false });
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob());
  const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  canvas.drawImage(picture, 0, 0);
  return canvas.getImageData(0, 0, picture.width, picture.height).data;
}

/** A stroke of the first letter reaches beyond the side of its line: it must be there as if nothing were ever cut. */
async function expectWholeLetters(selector: string): Promise<void> {
  // Until the Urdu font is there, another one is drawn, whose strokes may not reach beyond the
  // line, and the check would prove nothing.
  await expect.poll(() => document.fonts.check('700 16px "Noto Nastaliq Urdu"', 'ک')).toBe(true);
  const box = document.querySelector(selector)!;
  // Only elements with a line clamp cut their text; the others need no comparison.
  const lines = [...box.querySelectorAll<HTMLElement>('*')].filter(
    (element) => getComputedStyle(element).webkitLineClamp !== 'none',
  );
  // Takes one picture as the user sees it and one with nothing cut, and counts the values that
  // differ by more than 50 of 255, so that slight differences in the smoothing don't count. The
  // inline styles are emptied before it returns: left in place, they would make the next poll
  // compare two uncut pictures and pass whatever the stylesheet does.
  const lostPixels = async () => {
    const shown = await pixelsOf(located(box));
    for (const { style } of lines) Object.assign(style, { overflow: 'visible', clipPath: 'none' });
    const whole = await pixelsOf(located(box));
    for (const { style } of lines) Object.assign(style, { overflow: '', clipPath: '' });
    return whole.filter((value, i) => Math.abs(value - shown[i]) > 50).length;
  };
  // A picture may still be on its way.
  await expect.poll(lostPixels).toBe(0);
}

/** Once the profile is read, nothing but the user loads the tab again. */
async function openAfterStart(user?: 'suresh.pillai'): Promise<TestApp> {
  // Starts on the settings, so that the tab is not there yet while the profile is read. The
  // listener has to be in place before the refresh is published, or the answer could be missed.
  const app = await openScreen(RouterLinks.SETTINGS, { user });
  const profileReads = app.listen('app-global:profile-obj-changed');
  app.inject(Events).publish('refresh:profile');
  await expect.poll(() => profileReads).not.toEqual([]);
  await app.openPage(RouterLinks.COURSE_TAB);
  return app;
}

/**
 * The usual rows of the test server, in the form that `rows` gives. A row with a search is cut to
 * nine cards and then offers more, so "New courses", with nine cards and no button, is shown
 * whole.
 */
const SECTIONS = [
  ['Popular courses', 9, true],
  ['New courses', 9, false],
  ['Tests and marks', 4, false],
];

// The row of the user's own courses stops at ten cards, so it takes an eleventh course to bring
// "View all". The card that asks to sign in is for the guest teacher; the guest student and the
// signed-in user don't get it.
test.each([
  ['a guest teacher', 'guest', SECTIONS, true],
  ['a guest student', 'guest student', SECTIONS, false],
  ['a user with eleven courses', 'deepa.menon', [['My courses', 10, true], ...SECTIONS], false],
] as const)('shows %s the rows that have courses', async (_, user, expected, hasSignInCard) => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user });
  await expect.poll(rows).toEqual(expected);
  await expect.poll(() => !!document.querySelector('app-courses app-sign-in-card')).toBe(hasSignInCard);
  await app.expectAccessible();
});

test('titles are in the language of the user where the platform has them', async () => {
  await openScreen(RouterLinks.COURSE_TAB, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'hi' } });
  // The third section has no Hindi title and falls back to its plain name.
  await expect.poll(() => rows().map(([title]) => title)).toEqual(['लोकप्रिय कोर्स', 'नए कोर्स', 'Tests and marks']);
});

// Both cards lead to the same page with different records: the own one hands on the enrolment with
// its `batchId`, the one in a section a course with its `batch`. The last two columns are
// telemetry: a section's card gives the course's name as `sectionName`, and position 1 is the
// second card, as counting starts at 0.
test.each([
  ['My courses', 'Science in the Kitchen', { batchId: 'kitchen-past' }, 'My Courses', 1],
  ['New courses', 'A Trip to the Village Well', { batch: { id: 'field-trip-now' } }, 'A Trip to the Village Well', 1],
])('a card of "%s" opens its course with the batch of the user', async (title, name, content, sectionName, place) => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'deepa.menon' });
  await see(row('My courses'));
  await card(title, name).click();
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
  const values = { sectionName, positionClicked: place };
  await app.expectTelemetry({ subtype: 'content-clicked', pageId: 'course', values });
});

describe('a user in two running batches of a course', () => {
  // Both enrolments are made before the tab opens, and both cards have to be there before a test
  // goes on, so that no test starts with half of the batches.
  const open = async () => {
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'suresh.pillai' });
    for (const to of ['field-trip-now', 'field-trip-endless']) await organiser.move(app, { to });
    await app.openPage(RouterLinks.COURSE_TAB);
    for (const batch of ['Morning batch', 'Evening batch']) await see(row('My courses').getByText(batch));
    return app;
  };
  // Reporting status 2 for each of these completes the course in the batch that is named.
  const LESSONS = ['measuring', 'well-depth', 'why-stories', 'drop-story', 'water-exam'];
  // Reports progress straight through the SDK, so no lesson has to be played.
  const learn = ({ sdk, userId }: TestApp, batchId: string, contentId: string) =>
    firstValueFrom(
      sdk.courseService.updateContentState({ userId, courseId: 'field-trip', batchId, contentId, status: 2 }),
    );
  // Reads which batch the course page has chosen from the context that it stores. With nothing
  // stored, "null" is parsed and the result is undefined, so a poll keeps waiting instead of
  // failing on empty text.
  const batchInFront = async (app: TestApp) =>
    JSON.parse((await app.preference(PreferenceKey.CONTENT_CONTEXT)) || 'null')?.batchId;

  test('tells her cards apart by their batches', async () => {
    const app = await open();
    const all = { pageName: ViewMore.PAGE_COURSE_ENROLLED, headerTitle: 'COURSES_IN_PROGRESS' };
    await app.openPage(RouterLinks.VIEW_MORE_ACTIVITY, all);
    // One course, but two enrolments: the list counts and shows each of them.
    await see('Showing 2');
    for (const batch of ['Morning batch', 'Evening batch']) await see(batch);
  });

  test('comes to the same one by a link and by each list, and stays there when she has finished the course', async () => {
    const app = await open();
    await card('New courses', 'A Trip to the Village Well').click();
    await expect.poll(() => batchInFront(app)).toBe('field-trip-endless');
    await app.goBack();
    const content = { identifier: 'field-trip' };
    // A link gives no more than the identifier. The batch has to come out the same as by the card,
    // which brought the whole course.
    await app.openPage(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
    await expect.poll(() => batchInFront(app)).toBe('field-trip-endless');

    // The course is finished while its page is open. The page has to stay with the completed batch
    // and not change over to the one that still has lessons to do.
    for (const contentId of LESSONS) await learn(app, 'field-trip-endless', contentId);
    await app.inject(LocalCourseService).getEnrolledCourses();
    await see('You have completed this course');
    // Who comes anew goes on where there is something to do.
    await app.goBack();
    await app.openPage(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
    await expect.poll(() => batchInFront(app)).toBe('field-trip-now');
  });

  test('comes to the one in which she has completed the course when all have ended', async () => {
    const app = await open();
    // While both batches run, it is `field-trip-endless` that is put in front, as the test above
    // shows. Completing the other one makes sure that the completion decides here, and not the
    // usual order.
    for (const contentId of LESSONS) await learn(app, 'field-trip-now', contentId);
    for (const id of ['field-trip-now', 'field-trip-endless']) await organiser.changeBatch(app, id, { end: -1 });
    await app.inject(LocalCourseService).getEnrolledCourses(true);
    await card('New courses', 'A Trip to the Village Well').click();
    await see('You have completed this course');
  });
});

test('the bar of a course turns red when the last day of its batch is over, by the time of the platform', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  // Noon keeps the test clear of midnight: a change of day halfway through would end the batch
  // that runs until today.
  vi.setSystemTime(new Date().setHours(12));
  // One text serves as course, batch and name, which is enough to tell the two bars apart.
  const inBatch = (courseId: string, endDate: string) => ({
    ...{ courseId, batchId: courseId, courseName: courseId, completionPercentage: 40 },
    batch: { status: 1, endDate },
  });
  const today = toLocalIso().slice(0, 10);
  const courses = [inBatch('Until today', today), inBatch('Until long ago', '2020-01-01')];
  server.answer('/api/course/v1/user/enrollment/list', { result: { courses } });
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'suresh.pillai' });
  const colours = () =>
    [...document.querySelectorAll<HTMLElement>('app-courses .qv--card__progressbar div')].map(
      ({ style }) => style.backgroundColor,
    );
  const [BLUE, RED] = ['rgb(2, 79, 157)', 'rgb(255, 69, 88)'];
  await expect.poll(colours).toEqual([BLUE, RED]);
  // The phone's clock is now 40 days ahead. Until the platform is heard from, the app has no other
  // time to go by, and the batch that ends today looks finished as well.
  vi.setSystemTime(Date.now() + 40 * 24 * 60 * 60_000);
  app.comeBack();
  await expect.poll(colours).toEqual([RED, RED]);
  // The sync brings the platform's time, by which the first batch still runs. Its bar turns blue
  // again without a new visit to the tab.
  await firstValueFrom(app.sdk.telemetryService.sync({ ignoreAutoSyncMode: true, ignoreSyncThreshold: true }));
  await expect.poll(colours).toEqual([BLUE, RED]);
});

test("without a connection, all of the user's own courses can be seen, but not those of a section", async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'deepa.menon' });
  await see(row('My courses'));
  await see(row('Popular courses'));
  app.setOnline(false);
  await viewAll('Popular courses').click();
  await app.expectToast('You are offline');
  // The own list comes from what is on the phone, and holds all eleven courses, not just the ten
  // cards of the row.
  await viewAll('My courses').click();
  await see('Showing 11');
});

test('the first letter of an Urdu name is whole, in the row of its course and on its page', async () => {
  const mimeType = MimeType.COLLECTION;
  // Title and course have the same name, so the letter is checked in the heading of the row and on
  // the card at once.
  answerSections([section('کہانی', { identifier: 'story', name: 'کہانی', contentType: 'Course', mimeType })]);
  const app = await openScreen(RouterLinks.COURSE_TAB, {
    preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ur' },
  });
  await see(card('کہانی', 'کہانی'));
  await expectWholeLetters('app-courses .layout-course');
  // With all requests held, no answer can change the head of the page between the two pictures
  // that are compared.
  server.hold('/api/');
  await card('کہانی', 'کہانی').click();
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS);
  await expectWholeLetters('app-enrolled-course-details-page .head');
});

test("the rows follow the user's organisation, whose own section lists only its batches", async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'meera.joshi' });
  await see(row('New courses'));
  // Stored after the first load, so the tab can't know of it until the event below makes it load
  // again.
  await webStorage.setItem('subOrgIds', '["vasantpur-channel"]');
  app.inject(Events).publish('subOrgIds:update');
  await viewAll('Courses of my state').click();
  // The section of the user's own state is searched by the channel of its batches, a condition
  // that other sections don't get.
  await app.expectRoute(RouterLinks.VIEW_MORE_ACTIVITY, {
    pageName: ViewMore.PAGE_COURSE_POPULAR,
    requestParams: { request: { filters: { 'batches.createdFor': [app.sdk.frameworkService.activeChannelId] } } },
  });
  // Only the last request counts, as the tab had loaded once without the organisation. The exact
  // comparison also makes sure that no empty filter is sent along.
  expect(server.requests(ASSEMBLE).at(-1)?.body.request).toEqual({
    name: 'Course',
    source: 'app',
    filters: { createdFor: ['vasantpur-channel'], compatibilityLevel: { min: 1, max: 4 } },
  });
});

test("the whole of a section shows only courses of the user's organisations, also with a filter", async () => {
  // Twelve courses are more than the nine cards of a row with a search, so "View all" is there to
  // be tapped.
  const courses = Array.from({ length: 12 }, (_, place) => ({ identifier: `c${place}`, name: `Course ${place}` }));
  answerSections([{ ...section('Found', ...courses), searchQuery: '{"request":{"filters":{"status":["Live"]}}}' }]);
  await webStorage.setItem('subOrgIds', '["vasantpur-channel"]');
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'meera.joshi' });
  await see(row('Found'));
  await button('filter').click();
  await button(/^medium/i).click();
  await control('checkbox', 'English').click();
  await button('Choose').click();
  await button('Apply').click();
  // The server answers with the same section whether or not there is a filter, so only the request
  // shows that the filter has been applied.
  await expect.poll(() => server.requests(ASSEMBLE).at(-1)?.body.request.filters.medium).toEqual(['English']);
  await viewAll('Found').click();
  // Three sources meet in one search: `status` from the section's own query, `medium` from the
  // user's filter and `createdFor` from the organisations. None may push out another.
  const filters = { status: ['Live'], medium: ['English'], createdFor: ['vasantpur-channel'] };
  await app.expectRoute(RouterLinks.VIEW_MORE_ACTIVITY, { requestParams: { request: { filters } } });
});

test("a channel's link brings the rows of that channel", async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB);
  await expect.poll(rows).toEqual(SECTIONS);
  // The link has the short name of the channel, while the request must carry the identifier that
  // belongs to it.
  await app.inject(QRScannerResultHandler).switchChannel('vasantpur');
  await expect.poll(() => rows().map(([title]) => title)).toEqual(['Courses of my state', 'New courses']);
  expect(server.requests(ASSEMBLE).at(-1)?.body.request.organisationId).toBe('vasantpur-channel');
});

test("a user's courses are there at once on a line that takes requests and says nothing", async () => {
  const arrange = ({ courseService, profileService }: QuorvelSdk) =>
    firstValueFrom(
      profileService
        .getActiveProfileSession()
        .pipe(switchMap(({ uid: userId }) => courseService.getEnrolledCourses({ userId }))),
    );
  // Requests for courses are accepted and stay unanswered until `release`. The card has to be seen
  // before that, and so without any help from them.
  const release = server.hold('/api/course');
  await openScreen(RouterLinks.COURSE_TAB, { user: 'deepa.menon', arrange });
  await see(card('My courses', 'Science in the Kitchen'));
  release();
});

test('a course in which an organiser has enrolled the user is there when she comes back, for one look a minute', async () => {
  // The start reads the enrolments for reasons of its own. Having it behind us keeps those reads
  // out of the count below.
  const app = await openAfterStart('suresh.pillai');
  await see(row('Popular courses'));
  await organiser.move(app, { to: 'kitchen-now' });
  const looks = vi.spyOn(app.inject(LocalCourseService), 'getEnrolledCourses');
  app.comeBack();
  // A second sign of the same return, right after the first: it must not cause another look.
  document.dispatchEvent(new Event('visibilitychange'));
  // At once: the start may still read the profile, and look again for that.
  expect(looks).toHaveBeenCalledTimes(1);
  await see(card('My courses', 'Science in the Kitchen'));

  // This time the app comes back while the library is in front. The new course has to be there
  // once the user returns to the courses tab.
  await organiser.move(app, { to: 'quick-checks-now' });
  await control('tab', 'Library').click();
  await seeNo(row('My courses'));
  app.comeBack();
  await control('tab', 'Courses').click();
  await see(card('My courses', 'Five-Minute Checks'));

  // What was read before the line was cut says nothing of the time since.
  await organiser.move(app, { to: 'field-trip-now' });
  app.setOnline(false);
  app.setOnline(true);
  await see(card('My courses', 'A Trip to the Village Well'));
});

test('the only course that is left goes from the tab', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'suresh.pillai' });
  const enrolment = { userId: app.userId!, courseId: 'ganit-khel', batchId: 'ganit-khel-now' };
  await firstValueFrom(app.sdk.courseService.enrollCourse(enrolment));
  // The SDK was called directly, so the event that joining in the app would publish is sent by
  // hand.
  app.inject(Events).publish(EventTopics.ENROL_COURSE_SUCCESS, enrolment);
  await see(card('My courses', 'खेल-खेल में गणित'));
  await firstValueFrom(app.sdk.courseService.unenrollCourse(enrolment));
  app.inject(Events).publish(EventTopics.UNENROL_COURSE_SUCCESS, {});
  // An empty list is an answer, too: the row has to go, and not keep the last known course.
  await seeNo(row('My courses'));
});

test("a user's courses that arrive after the sign-out are not shown to the next one", async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'meera.joshi' });
  await see(row('My courses'));
  // Collects the promises of the reads, so that the test can wait below until each of them has
  // ended.
  const reads = vi.spyOn(app.inject(LocalCourseService), 'getEnrolledCourses');
  const release = server.hold('/api/course/v1/user/enrollment/list');
  // Starts a read for the user who is about to sign out; its answer is held back until the next
  // one has the tab.
  app.inject(Events).publish(EventTopics.REFRESH_ENROLL_COURSE_LIST, undefined);
  await app.inject(LogoutHandlerService).onLogout();
  await app.openPage(RouterLinks.COURSE_TAB);
  await expect.poll(rows).toEqual(SECTIONS);
  release();
  // The late answer must have arrived and been drawn before the check, which would otherwise pass
  // too early. For the same reason the rows are compared once at the end and not polled: a poll
  // would be content with the moment before the damage.
  await Promise.all(reads.mock.results.map(({ value }) => value));
  await app.inject(ApplicationRef).whenStable();
  expect(rows()).toEqual(SECTIONS);
});

test('pulling down brings what has changed on the platform', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { user: 'deepa.menon' });
  await expect.poll(rows).toEqual([['My courses', 10, true], ...SECTIONS]);
  // Both answers are replaced after the first load, so the new rows can only come from the pull.
  server.answer('/api/course/v1/user/enrollment/list', { result: { courses: [{ courseId: 'a', courseName: 'A' }] } });
  answerSections([section('Fresh', { identifier: 'b', name: 'B' })]);
  // Sends the event by which Ionic's refresher reports a pull, without a gesture.
  document.querySelector('app-courses ion-refresher')!.dispatchEvent(new CustomEvent('ionRefresh'));
  await expect.poll(rows).toEqual([
    ['My courses', 1, false],
    ['Fresh', 1, false],
  ]);
  await app.expectTelemetry({ subtype: 'pull-to-refresh', pageId: 'courses' });
});

test('offline it says so, and fills itself when the connection is back', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, { offline: true });
  await see(heading('You are offline'));
  await app.expectToast('You are offline. Connect to the internet and try again.');
  // Trying again while still offline brings the short warning, not the longer text of a failed
  // load.
  await button('Try again').click();
  await app.expectToast('You are offline');
  // Nothing is tapped after this: the return of the connection alone has to fill the rows.
  app.setOnline(true);
  await expect.poll(rows).toEqual(SECTIONS);
});

test('a failure of the server is told, and can be tried again', async () => {
  const mend = server.fail(ASSEMBLE);
  // Opened after the start, so that no reload of the start can fill the rows in place of the
  // user's tap.
  const app = await openAfterStart();
  await app.expectToast('This could not be loaded. Please try again.');
  mend();
  await button('Try again').click();
  await expect.poll(rows).toEqual(SECTIONS);
});

test('an odd section spoils no other, and a lesson among the courses opens as a lesson', async () => {
  const lesson = { identifier: 'food-groups', name: 'Food Groups', contentType: 'Resource' };
  // Three kinds of careless data: a section with neither `contents` nor `display`, a course with a
  // list for its icon and null for its type, and a `display` that isn't JSON. The other rows must
  // still be drawn and be open to taps.
  answerSections([
    { id: 'bare', name: 'Bare' },
    section('Careless', { identifier: 'careless', name: 'Careless', appIcon: ['leaf.png'], contentType: null }),
    { ...section('Odd', lesson), display: 'no JSON' },
  ]);
  const app = await openScreen(RouterLinks.COURSE_TAB);
  await see(card('Careless', 'Careless'));
  await card('Odd', 'Food Groups').click();
  // The type "Resource" leads to the page of a lesson, with the flag that it was found among
  // courses.
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: lesson, isCourse: true });
});

test('a long row without a search shows all of its courses, as there is no list to lead to', async () => {
  const courses = Array.from({ length: 12 }, (_, place) => ({ identifier: `c${place}`, name: `Course ${place}` }));
  // Even an empty query counts as a search: the second row is cut to nine cards and gets its
  // button, while the first, with the same twelve courses, shows them all.
  answerSections([section('Chosen by hand', ...courses), { ...section('Found', ...courses), searchQuery: '{}' }]);
  await openScreen(RouterLinks.COURSE_TAB);
  await expect.poll(rows).toEqual([
    ['Chosen by hand', 12, false],
    ['Found', 9, true],
  ]);
});

test('a page without any course says so', async () => {
  answerSections([section('Empty')]);
  const app = await openScreen(RouterLinks.COURSE_TAB);
  await app.expectToast('No course was found.');
  // A section without courses gives no row, not even its title.
  expect(rows()).toEqual([]);
});
