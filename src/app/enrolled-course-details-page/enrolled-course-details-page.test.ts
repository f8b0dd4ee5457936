/*
 * Runs the page of a course in a real browser against a test server, and checks what the user
 * sees, which routes open, what telemetry is recorded and for which batch lessons count. A test
 * opens the page in a given situation, bends single answers of the server with `answer`, `fail` or
 * `hold`, and then acts as the user, an organiser or another phone. The functions that these three
 * return lift the change again. Most checks wait for something visible before they look for what
 * must be absent, since an absence would also hold on a page that is still loading.
 */
import { getDebugNode } from '@angular/core';
import { type Content, ContentEventType, EventNamespace, type QuorvelSdk } from '@sdk';
import { CourseRequests } from '@sdk/course/course-requests';
import { toLocalIso } from '@sdk/util/dates';
import type { QvDownloadPopupComponent } from '@src/app/components/popups/qv-download-popup/qv-download-popup.component';
import { EventTopics, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { AppHeaderService } from '@src/services/app-header.service';
import { CourseUtilService } from '@src/services/course-util.service';
import { Events } from '@src/services/events.service';
import {
  button,
  control,
  heading,
  openScreen,
  organiser,
  see,
  seeNo,
  server,
  type Situation,
  type TestApp,
} from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { firstValueFrom } from 'rxjs';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { page } from 'vitest/browser';
import { publishVersion } from '../content-details/testing';
import type { EnrolledCourseDetailsPage } from './enrolled-course-details-page';
import type { EnrolledCourseDetailsNavState } from './nav-state';

const ROUTE = RouterLinks.ENROLLED_COURSE_DETAILS;
const API = '/api/course/v1';
const DEEPA = { user: 'deepa.menon' } as const;
/** The SDK waits two seconds after the user has joined or left. */

type State = Partial<EnrolledCourseDetailsNavState>;
/**
 * A `content` in the situation's state replaces the default one as a whole, it isn't merged with
 * it. A test that names its own content must give the identifier again.
 */
const open = (identifier: string, situation: Situation<State> = {}) =>
  openScreen(ROUTE, { ...situation, state: { content: { identifier }, ...situation.state } });

/**
 * The accessible name of the bar holds the figure, so 40 looks for a progress bar that is called
 * '40%'.
 */
const percent = (value: number) => control('progressbar', `${value}%`);
/**
 * The match is exact, so 'Close' doesn't find a button whose name merely contains that word.
 */
const answer = (name: string) => control('dialog').getByRole('button', { name, exact: true });
/**
 * A context that was never written and one that was cleared to an empty text both come out as
 * null.
 */
const contextOf = async (app: TestApp) => JSON.parse((await app.preference(PreferenceKey.CONTENT_CONTEXT)) || 'null');
/**
 * Serves as a check and as an `arrange` step: asking for the list beforehand makes it known to the
 * phone before the page opens.
 */
const ownCourses = async (sdk: QuorvelSdk) => {
  const { uid: userId } = await firstValueFrom(sdk.profileService.getActiveProfileSession());
  return firstValueFrom(sdk.courseService.getEnrolledCourses({ userId }));
};
/**
 * Polls, because a toast follows the answer of the server. The text may also be a matcher such as
 * `expect.stringMatching`.
 */
const toast = (app: TestApp, text: unknown) => expect.poll(() => app.toasts).toContainEqual(text);

/**
 * Reaches the instance behind an element for what a test can't do by a tap. The element has to be
 * on the page already: without it there is no debug node, and the access throws.
 */
const componentOf = <Component>(selector: string): Component =>
  getDebugNode(document.querySelector(selector))!.componentInstance;
const pageInFront = () => componentOf<EnrolledCourseDetailsPage>('app-enrolled-course-details-page');

/**
 * Ends with the confirmation and doesn't wait for the server. The caller has to look for the toast
 * that tells the outcome.
 */
async function leave(): Promise<void> {
  await button('More').click();
  await answer('Leave the course').click();
  await answer('Confirm').click();
}

describe('before joining', () => {
  it('tells of the course, shows its modules, and hands its batches to their list', async () => {
    // The opener's own correlation entry has to survive and stay in front of those that the page
    // adds.
    const app = await open('field-trip', { state: { corRelation: [{ id: 'x', type: 'Section' }] } });
    await see('3 batches are open');
    await see('Teachers’ Resource Centre, Department of Education, Vasantpur');
    await button('Credits and licence').click();
    await see('Open Pictures Project, Village Council of Amrapur, Science Teachers of Amrapur, Anita Rao');
    await app.expectAccessible();
    // The second entry has an empty id because the user is in no batch, and the last one names the
    // course itself.
    const correlation = [
      { id: 'x', type: 'Section' },
      { id: '', type: 'CourseBatch' },
      { id: 'field-trip', type: 'RootId' },
    ];
    await app.expectTelemetry(
      { eid: 'IMPRESSION', pageId: PageId.COURSE_DETAIL, correlation },
      { eid: 'START', pageId: PageId.COURSE_DETAIL },
      { subtype: 'fast-loading-initiated' },
      { id: 'license-card-cliked' },
    );

    await button('Modules').click();
    await see(button('How Deep Is Our Well?'));
    // The module stands open at first, so this tap closes it and its lesson has to vanish.
    await button('At the Well').click();
    await seeNo(button('How Deep Is Our Well?'));
    // The tap on a lesson leads a user without a batch to the prompt to join. As the course has
    // three batches, that ends at their list, parted into two that run and one that is to come.
    await button(/^Test Yourself/).click();
    await answer('Join course').click();
    await app.expectRoute(RouterLinks.COURSE_BATCHES, {
      ongoingBatches: [{ id: 'field-trip-now' }, { id: 'field-trip-endless' }],
      upcommingBatches: [{ id: 'field-trip-next' }],
    });
  });

  // Each row gives the batches that the server lists, the text that is expected, and whether
  // joining is offered. A batch without a last day to join counts as open. Only open ones are
  // counted: three batches with one closed give '2 batches are open', and if a single one is left,
  // its own date is shown.
  it.each([
    ['no batch', [], 'no batch that you can join', false],
    ['one whose last day to join is over', [{ enrollmentEndDate: '2020-03-05' }], 'no batch that you can join', false],
    ['one that is still open', [{ enrollmentEndDate: '2999-03-05' }], 'Last date to join: Mar 5, 2999', true],
    ['one without a last day to join', [{ endDate: '2999-06-01' }], 'The course ends on Jun 1, 2999', true],
    [
      'two that are open and one that is not',
      [{}, { enrollmentEndDate: '2020-03-05' }, {}],
      '2 batches are open',
      true,
    ],
    [
      'one that is open and one that is not',
      [{ enrollmentEndDate: '2020-03-05' }, { enrollmentEndDate: '2999-03-05' }],
      'Last date to join: Mar 5, 2999',
      true,
    ],
  ])('with %s', async (_, content, text, canJoin) => {
    server.answer(`${API}/batch/list`, { result: { response: { content } } });
    await open('quick-checks');
    await see(text);
    // Picks the helper by the row. The text has been seen by then, so a missing button isn't just
    // one that hasn't come yet.
    await (canJoin ? see : seeNo)(button('Join course'));
  });

  it('is not offered on the morning after the last day to join, in however many batches', async () => {
    // The index serves as the id, so the two batches are 0 and 1. Both days are long past, and
    // having more than one batch must not bring the button back.
    const content = ['2020-03-05', '2020-03-06'].map((enrollmentEndDate, id) => ({ id, enrollmentEndDate }));
    server.answer(`${API}/batch/list`, { result: { response: { content } } });
    await open('quick-checks');
    await see('no batch that you can join');
    await seeNo(button('Join course'));
  });

  it('can still be joined on the last day', async () => {
    // Moves the clock to the hour after noon, so that the day can't change between the making of
    // the batch and the check.
    vi.setSystemTime(new Date().setHours(12));
    // The first ten characters of the local time are today's date, which makes this the last day
    // to join.
    const content = [{ enrollmentEndDate: toLocalIso().slice(0, 10) }];
    server.answer(`${API}/batch/list`, { result: { response: { content } } });
    await open('quick-checks');
    await see(button('Join course'));
  });

  it('can be joined on a phone whose clock is ahead as soon as the platform has told the time', async () => {
    // The app starts on another page with the right time. The clock is put forward only
    // afterwards, and the course is opened under the wrong one.
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'suresh.pillai' });
    // Only `Date` is faked. With faked timers too, the waiting and polling of the test would stand
    // still.
    vi.useFakeTimers({ toFake: ['Date'] });
    // Forty days ahead, past the last day to join of the only batch.
    vi.setSystemTime(Date.now() + 40 * 24 * 60 * 60_000);
    await app.openPage(ROUTE, { content: { identifier: 'quick-checks' } });
    await see('no batch that you can join');
    // Forces a sync, whatever the settings and the number of events say. Its answer is what brings
    // the platform's time, and the button has to appear with no further step.
    await firstValueFrom(app.sdk.telemetryService.sync({ ignoreAutoSyncMode: true, ignoreSyncThreshold: true }));
    await see(button('Join course'));
    // The correction has to outlast the start of the app, while the phone's clock is still wrong.
    await app.reload();
    await see(button('Join course'));
  });

  it('is not offered to its own creator, who opens its lessons all the same', async () => {
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'suresh.pillai' });
    const identifier = 'quick-checks';
    // The real record is taken and given back with another creator, so that nothing else about the
    // course differs.
    const { contentData } = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: identifier }));
    // Without a package, or its record would take the place of this one.
    server.answer('/api/content/v1/search', { result: { content: [] } });
    server.answer('/api/content/v1/read', { result: { content: { ...contentData, createdBy: app.userId } } });
    await app.openPage(ROUTE, { content: { identifier } });
    await see(heading('Five-Minute Checks'));
    // The end of its only batch: the batches are known.
    await see('Last day of the course');
    await seeNo(button('Join course'));
    await button('Modules').click();
    await button(/^Test Yourself/).click();
    await app.expectRoute(RouterLinks.CONTENT_DETAILS);
    // A lesson that the creator opens belongs to no batch, so there must be no context for which
    // it would be counted.
    expect(await contextOf(app)).toBeNull();
  });

  it('keeps nothing of a guest who closes the prompt to sign in', async () => {
    const app = await open('quick-checks');
    await button('Join course').click();
    await answer('Close').click();
    await seeNo(control('dialog'));
    // The tap on the button is recorded before anyone asks who the user is, so it is there for a
    // guest too.
    await app.expectTelemetry({ subtype: 'enroll-clicked' }, { eid: 'IMPRESSION', pageId: PageId.SIGNIN_POPUP });
    // A batch that was kept here could be joined at some later sign-in, although the user has
    // closed the prompt.
    expect(await app.preference(PreferenceKey.BATCH_DETAIL_KEY)).toBeFalsy();
  });

  it('says that the phone is offline, and goes on by itself when the connection is back', async () => {
    // The course is on the phone, so the page itself opens. It is the search for batches that
    // fails.
    const app = await open('quick-checks', { offline: true, downloaded: ['quick-checks'] });
    await see(heading('You are offline'));
    await see(button('Try again'));
    // Nobody taps 'Try again' here: `CourseJoining` repeats a failed search when the network
    // reports a connection.
    app.setOnline(true);
    await see(button('Join course'));
  });

  it('is shown all the same when a broken server answers with a page, and offers another try', async () => {
    const fault = { path: `${API}/batch/list`, status: 502, body: '<html>Bad gateway</html>' };
    const arrange = ({ deviceInfo }: QuorvelSdk) => {
      // The device's id goes along, which ties the fault to the phone of this test.
      const body = JSON.stringify({ ...fault, device: deviceInfo.getDeviceID() });
      return fetch(`${platformUrl}/_test/faults`, { method: 'POST', body });
    };
    await open('quick-checks', { arrange });
    await see(heading('This could not be loaded. Please try again.'));
    await see(heading('Five-Minute Checks'));
    // The phone is online, so a fault of the server must not be told as a missing connection.
    await seeNo('You are offline');
    // No step lifts the fault before this tap, so the second request has to succeed by itself.
    await button('Try again').click();
    await see(button('Join course'));
  });

  it('asks for its batches again before it says that there are none', async () => {
    // The server is mended only after the page has shown the failure, so that the first search has
    // surely been lost.
    const mend = server.fail(`${API}/batch/list`);
    const app = await open('quick-checks');
    await see(heading('This could not be loaded. Please try again.'));
    mend();
    // Goes by way of a lesson and not by 'Try again'. The batches are still absent then, and
    // `navigateToBatchListPage` has to read them before it judges.
    await button('Modules').click();
    await button(/^Test Yourself/).click();
    await answer('Join course').click();
    // The prompt to sign in shows that an open batch was found, as the page would otherwise have
    // stopped with a toast.
    await see(control('dialog', 'Sign in'));
    expect(app.toasts).not.toContain('No batch is open at present');
  });

  it.each([{ courseName: 'As found' }, { name: 'As found' }])(
    'shows at once what its opener knew: %o',
    async (card) => {
      // With all answers held back, the heading can only come from what the opener has passed
      // along.
      server.hold('/api/');
      // The card names the course by `contentId` alone, which has to do in place of an identifier.
      await open('field-trip', { state: { content: { contentId: 'field-trip', ...card } } });
      await see(heading('As found'));
      await see(control('progressbar', 'Loading'));
    },
  );

  // The three rows take different ways out of the loader: the first course is read and turned away
  // for its status, while the other two can't be read, once with a connection and once without.
  // The text has to tell these apart.
  it.each<[string, string, Situation<State>, string]>([
    ['is retired', 'old-syllabus', {}, 'This course is not available'],
    ['is unknown', 'no-such-course', {}, 'This could not be loaded. Please try again.'],
    [
      'is not on the phone of a user who is offline',
      'kitchen',
      { offline: true },
      'You are offline. Connect to the internet and try again.',
    ],
  ])('goes back when the course %s', async (_, id, situation, text) => {
    const app = await open(id, situation);
    await app.expectToast(text);
    await app.expectRoute(RouterLinks.TABS);
  });
});

describe('joining and leaving', () => {
  it('leaves the only course for good, but not when the platform refuses', async () => {
    const app = await open('quick-checks', { user: 'suresh.pillai' });
    // Collects the events from here on, so that the test can show that a refusal publishes none
    // and a success exactly one.
    const left = app.listen(EventTopics.UNENROL_COURSE_SUCCESS);
    await button('Join course').click();
    await toast(app, 'You have joined the course');
    await see(button('Start now'));
    const context = { userId: app.userId, courseId: 'quick-checks', batchId: 'quick-checks-now', batchStatus: 1 };
    // Polled, since the context is written after the toast. `toEqual` also makes sure that no
    // other field is in it.
    await expect.poll(() => contextOf(app)).toEqual(context);

    // The first attempt to leave is refused. Toast, telemetry and progress bar have to show that
    // the user is still in the course.
    const mend = server.fail(`${API}/unenrol`);
    await leave();
    await toast(app, 'Something went wrong. Please try again.');
    await app.expectTelemetry({ subtype: 'unenrol-clicked' }, { subtype: 'unenrol-failure' });
    await see(percent(0));
    expect(left).toEqual([]);

    mend();
    await leave();
    await toast(app, 'You have left the course');
    await see(button('Join course'));
    // One event with an empty payload, and no context any more: what is played next counts for no
    // batch.
    expect([left, await contextOf(app)]).toEqual([[{}], null]);
    // After a reload the page starts from what is stored, so this shows that the course wasn't
    // left on the screen alone.
    await app.reload();
    await see(button('Join course'));
  });

  it('shows the course as joined when the list of courses lags behind', async () => {
    // The list stays empty for the whole test. The page has to rely on what the joining itself has
    // told it.
    server.answer(`${API}/user/enrollment/list`, { result: { courses: [] } });
    const app = await open('quick-checks', { user: 'suresh.pillai' });
    await button('Join course').click();
    await toast(app, 'You have joined the course');
    await see(percent(0));
    await expect.poll(() => contextOf(app)).toMatchObject({ userId: app.userId, batchStatus: 1 });
    // The button stands for a course that is on the phone. Without waiting for it, the reload
    // without a connection might find no course to show.
    await see(button('Remove'));
    app.setOnline(false);
    await app.reload();
    await see(percent(0));
  });

  it('is shown as joined soon after the platform has taken it, though the line then says nothing', async () => {
    const app = await open('quick-checks', { user: 'suresh.pillai' });
    await see(button('Join course'));
    // Held only after the page is ready. The list that is asked for after joining then hangs, and
    // the toast and the bar have to come without it.
    const release = server.hold(`${API}/user/enrollment/list`);
    await button('Join course').click();
    await toast(app, 'You have joined the course');
    await see(percent(0));
    // The check above is made while the list is still held. This only lets the request come to its
    // end.
    release();
  });

  it('counts what is played from then on, although the platform says nothing more', async () => {
    const app = await open('quick-checks', { user: 'suresh.pillai' });
    await see(button('Join course'));
    // Both ways to learn of the batch from the server fail from here on, so each field of the
    // context has to come from what the phone knew when it joined.
    for (const path of ['user/enrollment/list', 'batch/read']) server.fail(`${API}/${path}`);
    await button('Join course').click();
    await toast(app, 'You have joined the course');
    const context = { userId: app.userId, courseId: 'quick-checks', batchId: 'quick-checks-now', batchStatus: 1 };
    await expect.poll(() => contextOf(app)).toEqual(context);
    // Reads everything from storage again, still with both paths failing.
    await app.reload();
    await see(percent(0));
    await expect.poll(() => contextOf(app)).toEqual(context);
  });

  it('shows that the only batch has closed since it was read', async () => {
    const app = await open('quick-checks', { user: 'suresh.pillai' });
    await see(button('Join course'));
    // The answers change after the button was seen: the page still offers a batch that the server
    // no longer takes. The refusal makes `navigateToBatchListPage` read the batches again, and the
    // empty list replaces the old one.
    server.answer(`${API}/batch/list`, { result: { response: { content: [] } } });
    server.answer(`${API}/enrol`, { params: { err: 'COURSE_BATCH_ENROLLMENT_ENDED' } }, 400);
    await button('Join course').click();
    await toast(app, "You can't join at present");
    await see('no batch that you can join');
  });

  it('finds out that the user has joined on another phone', async () => {
    // An empty list makes the page take the user for somebody who hasn't joined.
    const mend = server.answer(`${API}/user/enrollment/list`, { result: { courses: [] } });
    const app = await open('outdoor-class', DEEPA);
    await see(button('Join course'));
    // Lifted before the tap, so the true list is there when the page asks again. The refused
    // joining then ends with the progress of the batch that she is in.
    mend();
    await button('Join course').click();
    await toast(app, 'You have joined this course already');
    await see(percent(0));
  });
});

describe('what was done on another phone', () => {
  const LIST = `${API}/user/enrollment/list`;

  it('is found out: a course was joined', async () => {
    const arrange = async ({ keyValueStore, profileService }: QuorvelSdk) => {
      const { uid } = await firstValueFrom(profileService.getActiveProfileSession());
      // Overwrites the list that the phone keeps for this user with an empty one. The key has to
      // be the one under which the SDK stores it.
      await keyValueStore.setValue(`enrolledCourses${uid}`, '{"courses":[]}');
    };
    // While the list is held, the page can go only by the phone, which knows of no course. The
    // release then has to turn the button into a progress bar.
    const release = server.hold(LIST);
    await open('outdoor-class', { ...DEEPA, arrange });
    await see(button('Join course'));
    release();
    await see(percent(0));
  });

  it('is found out: a course was left', async () => {
    server.answer(LIST, { result: { courses: [] } });
    await open('outdoor-class', { ...DEEPA, arrange: ownCourses });
    await see(button('Join course'));
  });

  it('is found out when the connection is back: a lesson was done', async () => {
    const arrange = async (sdk: QuorvelSdk) => {
      const [{ userId }] = await ownCourses(sdk);
      const update = { userId, courseId: 'field-trip', batchId: 'field-trip-now', contentId: 'why-stories', status: 2 };
      // A second client that talks to the server directly. Through this phone's own course service
      // the lesson would be known here at once, and there would be nothing to find out.
      const otherPhone = new CourseRequests(sdk.sdkConfig.courseServiceConfig, sdk.apiService);
      await otherPhone.updateContentStates(userId, [update]);
    };
    // The list of courses fails all through, so the new figure can't come from there and has to be
    // worked out from the states of the lessons.
    server.fail(LIST);
    const app = await open('field-trip', { ...DEEPA, offline: true, downloaded: ['field-trip'], arrange });
    await see(percent(40));
    app.setOnline(true);
    // The course has five lessons: two done make 40%, and the one from the other phone makes three
    // of five, 60%.
    await see(percent(60));
    await see(button('Done Before You Go'));
  });
});

describe('what an organiser changes', () => {
  const trip = { courseId: 'field-trip', batchId: 'field-trip-now', status: 2 };
  const withdrawn = { identifier: 'why-stories', name: 'Why Children Remember Stories', status: 'Retired' };
  // Reports a lesson as done without playing it. It names the batch in `trip` even when a test has
  // moved the user elsewhere.
  const learn = ({ sdk, userId }: TestApp, contentId: string) =>
    firstValueFrom(sdk.courseService.updateContentState({ ...trip, userId, contentId }));

  it('is followed: a lesson that was done is no longer in the course', async () => {
    const app = await open('field-trip', { ...DEEPA, downloaded: ['field-trip'] });
    await see(percent(40));
    // Other tests use the same course on the server. The way back to version 1 is registered
    // before the change, so that it is taken also when a later step fails.
    onTestFinished(() => publishVersion(app.sdk, 'field-trip', 1));
    await publishVersion(app.sdk, 'field-trip', 2);
    // The page stays below the settings. Going back to it is what makes it look for news.
    await app.openPage(RouterLinks.SETTINGS);
    await app.goBack();
    // One of the two lessons that were done has gone, and the course is one shorter: from two of
    // five, 40%, to one of four, 25%.
    await see(percent(25));
    await seeNo(button(/^How Deep/));
  });

  it('is followed on the open page: the course has been published anew', async () => {
    const app = await open('kitchen', { ...DEEPA, downloaded: ['kitchen'] });
    await see(button(/What We Cook/));
    onTestFinished(() => publishVersion(app.sdk, 'kitchen', 1));
    await publishVersion(app.sdk, 'kitchen', 2);
    // Here the page is never left. Bringing the app to the front again has to be enough for the
    // new version to be taken.
    app.comeBack();
    await see(button('At the Stove'));
  });

  it('is followed when the user comes back to the app: her batch is prolonged, has other lessons, and is deleted', async () => {
    const app = await open('kitchen', { ...DEEPA, downloaded: ['kitchen'] });
    await see(/^Your batch ended on/);
    // The last day moves ahead. The page has shown the end of the batch and now has to go back to
    // her progress.
    await organiser.changeBatch(app, 'kitchen-past', { end: 30 });
    app.comeBack();
    await see(percent(40));

    // One of the two that she has done is gone.
    onTestFinished(() => publishVersion(app.sdk, 'kitchen', 1));
    await publishVersion(app.sdk, 'kitchen', 2);
    await app.openPage(RouterLinks.SETTINGS);
    await app.goBack();
    await see(button('At the Stove'));
    await see(percent(20));
    // The region carries the name of the lesson with which she goes on, which in the new version
    // is another one.
    await see(control('region', 'How Long, How Heavy?'));

    // A deleted batch is worth as much as none, so the page has to offer the others.
    await organiser.changeBatch(app, 'kitchen-past', { isDeleted: true });
    app.comeBack();
    await see(button('Join course'));
  });

  it('is followed on the open page: the batch is closed, and takes what it has refused when it is open again', async () => {
    const app = await open('field-trip', DEEPA);
    await see(percent(40));
    // The last day is the same here and when the batch is opened again below. Only `isClosed`
    // differs, so that alone makes the server refuse the lesson and later take it.
    await organiser.changeBatch(app, trip.batchId, { end: -1, isClosed: true });
    app.comeBack();
    await see(/^Your batch ended on/);
    await learn(app, 'why-stories');
    // Tries to send what is waiting, and gives back what is still waiting after that. One entry
    // means that the closed batch has refused the lesson but the phone has kept it.
    const unsent = () => firstValueFrom(app.sdk.courseService.sendUnsent(app.userId));
    expect(await unsent()).toHaveLength(1);
    await seeNo(button('Done Before You Go'));
    await organiser.changeBatch(app, trip.batchId, { end: -1, isClosed: false });
    // Nothing waits any more: the same entry was taken without the lesson being done a second
    // time.
    expect(await unsent()).toEqual([]);
    await see(button('Done Before You Go'));
  });

  it('is followed: the batch, in which lessons were done, now starts later', async () => {
    const response = { status: 0, startDate: '2999-03-05' };
    server.answer(`${API}/batch/read`, { result: { response } });
    const app = await open('field-trip', DEEPA);
    // The button for leaving needs the server's own answer about the batch. Once it is there, the
    // new first day is known, and the tap on 'Continue' can't come too early.
    await see(button('More'));
    await button('Continue').click();
    await toast(app, 'This course opens on Mar 5, 2999');
    // The toast takes the place of the lesson: no other page has been opened.
    expect(app.routes.at(-1)?.path).toBe(ROUTE);
  });

  it('is followed: the user is also in a batch that is still to come', async () => {
    const arrange = async (sdk: QuorvelSdk) => {
      const [{ userId }] = await ownCourses(sdk);
      // The first move takes her from the running batch to the one that is to come. The second has
      // no batch to leave, and so adds the endless one. She is then in two, and lessons have to
      // count for the one that is running.
      for (const [from, to] of [
        ['field-trip-now', 'field-trip-next'],
        ['', 'field-trip-endless'],
      ])
        await organiser.move({ userId }, { from, to });
    };
    const app = await open('field-trip', { ...DEEPA, arrange });
    await expect.poll(() => contextOf(app)).toMatchObject({ batchId: 'field-trip-endless', batchStatus: 1 });
  });

  it('is followed: the next lesson is withdrawn, and the way on leads past it, also where the course has no package', async () => {
    // Without a search result there is no package, so the phone keeps no record of the lessons in
    // which a withdrawal could be noted.
    server.answer('/api/content/v1/search', { result: { count: 0, content: [] } });
    await open('field-trip', DEEPA);
    server.answer('/api/content/v1/read/why-stories', { result: { content: withdrawn } });
    await see(control('region', 'Why Children Remember Stories'));
    // The tap meets the notice that the lesson is gone. Closing it has to be enough for the page
    // to name the next lesson.
    await button('Continue').click();
    await answer('Close').click();
    await see(control('region', 'Tara and the Dry Well'));
  });

  it('is followed: a lesson is withdrawn, and the others complete the course', async () => {
    const app = await open('field-trip', DEEPA);
    // The course has to be on the phone first, because this test relies on the record that the
    // phone keeps of the lesson.
    await see(button('Remove'));
    server.answer('/api/content/v1/read/why-stories', { result: { content: withdrawn } });
    await button('Continue').click();
    await app.expectRoute(RouterLinks.CONTENT_DETAILS);
    // Asks for the record without an update, so that the polling only watches for the change that
    // opening the lesson brings.
    const known = () =>
      firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'why-stories', emitUpdateIfAny: false }));
    await expect.poll(async () => (await known()).contentData.status).toBe('Retired');
    await app.goBack();
    await see(control('region', 'Tara and the Dry Well'));
    // The lesson has to be passed over after a new start too, from what is stored and not from
    // memory.
    await app.reload();
    await see(control('region', 'Tara and the Dry Well'));
    // Two of the five lessons were done before and one is withdrawn. These are the remaining two,
    // so nothing is left to do.
    for (const lesson of ['drop-story', 'water-exam']) await learn(app, lesson);
    app.comeBack();
    await see('You have completed this course');
  });

  it('is followed: her batch ends, and the exam that she has passed there is only repeated', async () => {
    const app = await open('field-trip', DEEPA);
    await see(percent(40));
    // The exam is passed while the batch still runs. Only then does the batch end.
    await learn(app, 'water-exam');
    await organiser.changeBatch(app, 'field-trip-now', { end: -2 });
    app.comeBack();
    await see(/^Your batch ended on/);
    await button('At the Well').click();
    // The name ends in 'Done', so the end of the batch hasn't taken the mark away. The tap gets a
    // question, and 'Redo' leads to the lesson without any batch to join.
    await button(/^Test Yourself.* Done$/).click();
    await answer('Redo').click();
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'water-exam' } });
  });

  it('is followed: the user is in another batch, then in none, and is told what waits', async () => {
    const app = await open('field-trip', DEEPA);
    await see(percent(40));
    await organiser.move(app, { from: 'field-trip-now', to: 'field-trip-endless' });
    // The lesson is reported for the batch that she has left. The 20% are one of five lessons, in
    // the batch to which she was moved, where the two done earlier don't count.
    await learn(app, 'water-exam');
    await see(percent(20));
    await expect.poll(() => contextOf(app)).toMatchObject({ batchId: 'field-trip-endless', batchStatus: 1 });

    // Without a `to` she is taken out and put nowhere. What she does next can't be counted, and
    // she has to be told so.
    await organiser.move(app, { from: 'field-trip-endless' });
    await learn(app, 'why-stories');
    await see(button('Join course'));
    await toast(app, expect.stringMatching(/^You are no longer in “A Trip to the Village Well”/));
  });
});

describe('on a line that takes requests and says nothing', () => {
  it('shows the progress that the phone knows, and opens a lesson', async () => {
    // All requests about courses hang. Progress and the marks on the lessons have to come from the
    // phone, and a tap must not wait for the platform.
    const release = server.hold(API);
    const app = await open('field-trip', { ...DEEPA, arrange: ownCourses });
    await see(percent(40));
    await button('How Deep Is Our Well? Done').click();
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'well-depth' } });
    release();
  });

  it('says that it is loading when the phone knows nothing yet', async () => {
    const release = server.hold(API);
    // The same line, but nothing was put on the phone before. The page can't know yet whether the
    // user has joined, so a tap gets 'Loading' and not the prompt to join.
    const app = await open('field-trip', DEEPA);
    await button('Modules').click();
    await button('How Deep Is Our Well?').click();
    await app.expectToast('Loading');
    release();
    await see(percent(40));
  });
});

describe('in a batch', () => {
  // The two rows differ in when the answer about the batch arrives: before the book is opened, or
  // only when the exam is already in the player. The second would write the context of the course
  // again if `saveContentContext` didn't ask whether the page is shown.
  it.each(['at once', 'while the platform still tells of the batch'])(
    'counts its exam only when it is played from here, not in a book that a link has opened: %s',
    async (when) => {
      const release = server.hold(`${API}/batch/read`);
      const app = await open('field-trip', DEEPA);
      await see(percent(40));
      // The context has to be there first. Otherwise its absence at the end would show nothing.
      await expect.poll(() => contextOf(app)).toMatchObject({ courseId: 'field-trip' });
      if (when === 'at once') release();
      const content = { identifier: 'water7', name: 'Water', contentType: 'TextBook' };
      await app.openPage(RouterLinks.COLLECTION_DETAIL_QRX, { content });
      const { contentData } = await firstValueFrom(
        app.sdk.contentService.getContentDetails({ contentId: 'water-exam' }),
      );
      await see(button('Remove'));
      const exam = { identifier: 'water-exam', contentData } as Content;
      // Starts the exam from the book, which lies on top now, although the exam is a lesson of the
      // course below as well.
      app.inject(Events).publish(EventTopics.CONTENT_TO_PLAY, { content: exam });
      await app.expectRoute(RouterLinks.PLAYER);
      release();
      // The creator's name is asked for after the batch has been taken and the context considered.
      // Once this request is seen, a late answer has had its effect, and the check below comes
      // after it.
      await expect.poll(() => server.requests('/api/user/v2/read/user-rohan-das')).toHaveLength(1);
      expect(await contextOf(app)).toBeNull();
    },
  );

  it('marks what is done, follows a lesson that is counted late, and resumes', async () => {
    const app = await open('field-trip', DEEPA);
    await see(percent(40));
    await see(button('How Deep Is Our Well? Done'));
    await app.expectAccessible();
    await seeNo(button('Done Before You Go'));
    // One request, though the batch may be read more than once in a visit, would be too few or too
    // many only if the creator's name were skipped or asked for needlessly.
    await expect.poll(() => server.requests('/api/user/v2/read/user-rohan-das')).toHaveLength(1);

    const update = { userId: app.userId, courseId: 'field-trip', batchId: 'field-trip-now', status: 2 };
    await firstValueFrom(app.sdk.courseService.updateContentState({ ...update, contentId: 'why-stories' }));
    const event = { type: ContentEventType.COURSE_STATE_UPDATED, payload: { contentId: 'field-trip' } };
    // Announces that the states of the lessons have changed. The open page has to take the lesson
    // over without being left or reloaded.
    app.sdk.eventsBusService.emit({ namespace: EventNamespace.CONTENT, event });
    await see(percent(60));
    await see(button('Done Before You Go'));

    await button('Continue').click();
    // With 'why-stories' done as well, the way on leads to the lesson behind it. The batch goes
    // along, so that the lesson can be counted for it.
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, {
      content: { identifier: 'drop-story' },
      isResumedCourse: true,
      course: { batchId: 'field-trip-now' },
    });
  });

  it('marks what is done where the platform writes figures as texts, and promises no certificate where it names none', async () => {
    // The status is the text '2', where the code compares with numbers. The lesson is marked only
    // if the figure is converted on the way.
    const contentList = [{ contentId: 'why-stories', status: '2' }];
    server.answer(`${API}/content/state/read`, { result: { contentList } });
    server.answer(`${API}/batch/read`, { result: { response: { status: '1', cert_templates: {} } } });
    await open('field-trip', DEEPA);
    await see(button('Why Children Remember Stories Done'));
    // Waits for the server's answer about the batch. Before it, a missing certificate would say
    // nothing, and `cert_templates` is there but empty.
    await see(button('More'));
    await button('About the course').click();
    await see('Course details');
    await seeNo('Course with a certificate');
  });

  // The last column is the status in the context. For a batch that hasn't started
  // `saveContentContext` turns the falsy status into undefined, which the stored JSON leaves out.
  // A completed course has the status of its batch, which still runs.
  it.each([
    ['has ended', 'kitchen', /^Your batch ended on \w{3} \d+, \d{4}$/, 2],
    ['has not started', 'inclusive', '0% completed', undefined],
    ['is completed', 'water-lessons', 'You have completed this course', 1],
  ])('that %s is known without a connection too', async (_, id, text, status) => {
    const app = await open(id, { ...DEEPA, offline: true, downloaded: [id], arrange: ownCourses });
    await see(text);
    await expect.poll(() => contextOf(app)).toMatchObject({ courseId: id });
    expect((await contextOf(app)).batchStatus).toBe(status);
  });

  // Both batches have ended and neither shows a date: the first names none, and in the second the
  // last day still lies ahead, so `lastDay` is undefined.
  it.each([
    ['that names no last day', { status: 2 }],
    ['that was closed before its last day', { status: 2, endDate: '2999-03-05' }],
  ])('%s and has ended leads into the one that is open', async (_, response) => {
    const mend = server.answer(`${API}/batch/read`, { result: { response } });
    // Naming the batch keeps the page with the one that has ended. It still has to offer the open
    // one beside it.
    const content = { identifier: 'kitchen', batchId: 'kitchen-past' };
    const app = await open('kitchen', { ...DEEPA, state: { content } });
    await see('Your batch has ended');
    await see(/^Last date to join/);
    await app.expectAccessible();
    // The forced answer would hold for the new batch as well, and would show it as ended right
    // after joining.
    mend();
    await button('Join course').click();
    await see(percent(0));
    await seeNo(button('Join course'));
    await expect.poll(() => contextOf(app)).toMatchObject({ batchId: 'kitchen-now', batchStatus: 1 });
  });

  it('begins and ends on its days though the phone is offline by then, and keeps what is answered after them', async () => {
    const app = await open('inclusive', { ...DEEPA, downloaded: ['inclusive'] });
    await see(button('More'));
    app.setOnline(false);
    // Puts the clock forward and then says that the page is visible again, which is the moment to
    // look at the time anew. `Date` alone is faked, so polling goes on.
    const later = (days: number) => {
      vi.useFakeTimers({ toFake: ['Date'] });
      vi.setSystemTime(Date.now() + days * 24 * 60 * 60_000);
      document.dispatchEvent(new Event('visibilitychange'));
    };
    later(15);
    // Nobody could tell the phone that the batch has begun. The status comes from its first day
    // and the clock.
    await expect.poll(() => contextOf(app)).toMatchObject({ batchStatus: 1 });
    later(76);
    await see(/^Your batch ended on/);
    // The page shows the end, but the context keeps the status of a running batch. `batchExp` goes
    // by the clock while `batch` is left alone, so answers are still kept.
    expect(await contextOf(app)).toMatchObject({ batchStatus: 1 });
  });

  it.each([
    ['has ended', 'kitchen', { status: 2 }],
    ['is by invitation', 'assessment', { status: 1, enrollmentType: 'invite-only' }],
  ])('that %s cannot be left', async (_, id, batch) => {
    const response = { ...batch, cert_templates: { completion: {} } };
    server.answer(`${API}/batch/read`, { result: { response } });
    await open(id, DEEPA);
    await see(button('Share'));
    await button('About the course').click();
    // Only the server's answer about the batch says so.
    await see('Course with a certificate');
    // The certificate above shows that the answer about the batch is there, so the button is
    // missing because of its status or its kind, not because the page still waits.
    await seeNo(button('More'));
  });

  // The row is the start of a button's name: first the page's own button, then a lesson. Both have
  // to be held up in the same way.
  it.each([/^Start now/, /^Asha/])('that has not started answers a tap on %s with its first day', async (name) => {
    const app = await open('inclusive', DEEPA);
    await see(button('Download'));
    await button(name).click();
    await toast(app, expect.stringMatching(/^This course opens on \w{3} \d+, \d{4}$/));
    expect(app.routes.at(-1)?.path).toBe(ROUTE);
  });

  it('a lesson counts for its own course, though a link has opened another one above it', async () => {
    const app = await open('field-trip', DEEPA);
    await button('How Deep Is Our Well? Done').click();
    await see(button('Play'));
    // The second course lies above the lesson and writes its own context, which has to be replaced
    // when the user comes back and plays.
    await app.openPage(ROUTE, { content: { identifier: 'kitchen' } });
    await expect.poll(() => contextOf(app)).toMatchObject({ batchId: 'kitchen-past' });
    await app.goBack();
    await button('Play').click();
    await app.expectRoute(RouterLinks.PLAYER);
    expect(await contextOf(app)).toMatchObject({ batchId: 'field-trip-now', batchStatus: 1 });
  });

  it('downloads all but a lesson that the platform lacks', async () => {
    const app = await open('field-trip', DEEPA);
    await see(button('Remove'));
    const offered = ['measuring', 'well-depth', 'why-stories', 'water-exam'].map((identifier) => ({
      identifier,
      downloadUrl: `${platformUrl}/packages/${identifier}/1/${identifier}.vkar`,
    }));
    // Four of the five lessons have a package here. 'drop-story' is the one that the platform
    // lacks.
    server.answer('/api/content/v1/search', { result: { content: offered } });
    await button('Download').click();
    await see('5 items');
    await answer('Download').click();
    await seeNo(button('Download'));
    // The whole list is compared, so the missing lesson is told once and no failure is reported
    // beside it. The question before counted all five.
    expect(app.toasts).toEqual(['No longer offered: 1 of 5 items']);
  });

  it('stops a download with the popup of its progress, and is left', async () => {
    const app = await open('field-trip', DEEPA);
    await button('Download').click();
    await answer('Download').click();
    await see(/^\d \/ 5$/);
    // Calls the method of the popup itself, once the popup has shown how many of the five are
    // there.
    componentOf<QvDownloadPopupComponent>('app-qv-download-popup').cancelDownload();
    await app.expectRoute(RouterLinks.TABS);
    await app.expectTelemetry({ subtype: 'cancel-clicked', pageId: PageId.DOWNLOAD_SPINE });
    // Leaving the page isn't enough: no request may go on loading in the background.
    expect(await firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests())).toEqual([]);
  });

  it('answers the buttons of a header that has them', async () => {
    const app = await open('field-trip', DEEPA);
    await see(button('More'));
    const header = app.inject(AppHeaderService);
    // The header's event carries the tap, because the menu is placed at the icon that was tapped.
    header.sidebarEvent({ name: 'more', event: new MouseEvent('click') });
    await see(answer('Leave the course'));
    // The menu has to be gone before the next event, or the dialog that is seen might still be the
    // first one.
    app.pressBack();
    await seeNo(control('dialog'));
    header.sidebarEvent({ name: 'share' });
    await see(control('dialog', 'Share'));
  });

  it('counts lessons for the course after a reload, and no longer when it is removed', async () => {
    const app = await open('outdoor-class', { ...DEEPA, downloaded: ['outdoor-class'] });
    await see(button('More'));
    // The spy sits on the prototype, so it also records calls on an instance that the app makes
    // anew when it reloads.
    const writes = vi.spyOn(Object.getPrototypeOf(app.sdk.sharedPreferences), 'putString');
    onTestFinished(() => writes.mockRestore());
    await app.reload();
    await see(button('More'));
    // An empty text would clear the context. The value after the reload could look right even if
    // it had been cleared in between, so the writes are looked at as well.
    expect(writes).not.toHaveBeenCalledWith(PreferenceKey.CONTENT_CONTEXT, '');
    expect(await contextOf(app)).toMatchObject({ batchId: 'outdoor-class-now' });

    await button('Remove').click();
    await answer('Remove').click();
    await app.expectRoute(RouterLinks.TABS);
    // Removing the course closes its page, and with that the context has to go, a little after the
    // route has changed.
    await expect.poll(() => contextOf(app)).toBeNull();
  });
});

it('takes over the size that the server names, and knows what the course consists of', async () => {
  const app = await open('field-trip', { downloaded: ['field-trip'] });
  await see(button('Join course'));
  const payload = { contentId: 'field-trip', size: 123_456 };
  const event = { type: ContentEventType.SERVER_CONTENT_DATA, payload };
  app.sdk.eventsBusService.emit({ namespace: EventNamespace.CONTENT, event });
  // The brackets reach a member that isn't public. The size is checked without waiting, so the
  // event has to take effect at once.
  const { contentDetail, courseStructure } = pageInFront()['loader'];
  expect(contentDetail()?.contentData.size).toBe(123_456);
  // The counts come as `contentTypesCount`, and `courseStructure` gives them as numbers by content
  // type.
  expect(courseStructure()).toMatchObject({ CourseUnit: 4, SelfAssess: 1 });
});

describe('going back', () => {
  it('ends the course and then the scan that has led there', async () => {
    // The source is the page from which the scan was made. It is the page id that the last event
    // has to carry.
    const app = await open('quick-checks', { state: { shouldGenerateEndTelemetry: true, source: PageId.LIBRARY } });
    await see(button('Join course'));
    await see(heading('Five-Minute Checks'));
    app.pressBack();
    await app.expectTelemetry(
      { subtype: 'device-back-clicked' },
      { eid: 'END', pageId: PageId.COURSE_DETAIL },
      { eid: 'END', pageId: PageId.LIBRARY },
    );
  });

  // The same mark of a skipped onboarding leads to two places: 'suresh.pillai' gets to the
  // courses, while 'newcomer' is first sent to the profile settings.
  it.each<[Situation<State>, string]>([
    [{ state: { isFromChannelDeeplink: true } }, 'tabs/courses'],
    [{ state: { isOnboardingSkipped: true }, user: 'suresh.pillai' }, 'tabs/courses'],
    [{ state: { isOnboardingSkipped: true }, user: 'newcomer' }, 'profile-settings?reOnboard=true'],
  ])('from %j leads to %s', async (situation, route) => {
    const app = await open('quick-checks', situation);
    await see(button('Join course'));
    await button('Back').click();
    await expect.poll(() => app.routes.at(-1)?.path).toBe(route);
  });
});

it('has room for the words of its buttons on a small phone with large letters', async () => {
  // Kept for the way back, since window and letter size belong to the whole document and would
  // change the tests that follow.
  const { innerWidth, innerHeight } = window;
  await page.viewport(320, 568);
  document.documentElement.style.fontSize = '130%';
  onTestFinished(async () => {
    document.documentElement.style.fontSize = '';
    await page.viewport(innerWidth, innerHeight);
  });
  await open('field-trip', DEEPA);
  const tiles = ['Download', 'Remove', 'Share'].map((name) => button(name));
  for (const tile of tiles) await see(tile);
  // Content that is wider than its box is cut off. Comparing the texts and not a count makes a
  // failure name the buttons that are too narrow.
  const cut = tiles.filter((tile) => tile.element().scrollWidth > tile.element().clientWidth);
  expect(cut.map((tile) => tile.element().textContent)).toEqual([]);
});

it('shows the credits in a popup, without their empty entries', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // The empty text and the null among the creators have to disappear: 'A' and 'B' are joined first
  // and 'C' follows, which gives 'A,B, C'. There are no attributions, so their heading must be
  // missing too.
  const course = { identifier: 'c', creators: ['A', '', null, 'B'], creator: 'C', owner: 'D' };
  await app.inject(CourseUtilService).showCredits(course, PageId.COURSE_DETAIL);
  await see('A,B, C');
  await see('Contributors');
  await seeNo('Attributions');
  await app.expectTelemetry({ subtype: 'credits-clicked', pageId: PageId.COURSE_DETAIL });
  app.pressBack();
  await seeNo(control('dialog'));
});

it.each<[string, Situation<State>, string]>([
  ['a guest', {}, 'Sign in to use this'],
  ['a user', { user: 'suresh.pillai' }, 'Please try the content before you rate it'],
])('takes no rating from %s of a course that is not on the phone', async (_, situation, text) => {
  const app = await open('quick-checks', situation);
  await see(heading('Five-Minute Checks'));
  // The record belongs to another course than the open page, one that was never downloaded in this
  // test. The page only lends its `actions`.
  const course = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'kitchen' }));
  await pageInFront().actions.rateContent(course);
  await app.expectToast(text);
});
