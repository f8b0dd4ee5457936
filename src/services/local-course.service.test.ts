/*
 * Drives the enrolment service through opened screens and a test server whose requests can be
 * failed, held or counted. The tests about a waiting enrolment store a batch and a course as a
 * guest would have left them, let the redirect after sign-in work through them, then look at
 * toasts, published events and emptied preferences. Listeners have to be attached before the
 * events they collect. The remaining tests cover the dates on course cards and a course list that
 * arrives after sign-out.
 */
import type { QuorvelSdk } from '@sdk';
import { prefer } from '@sdk/testing/situations';
import { toLocalIso } from '@sdk/util/dates';
import { EventTopics, PreferenceKey, RouterLinks } from '@src/app/constants';
import { openScreen, organiser, server } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, it } from 'vitest';
import { AppGlobalService } from './app-global.service';
import { LogoutHandlerService } from './handlers/logout-handler.service';
import { LocalCourseService } from './local-course.service';

/**
 * Shaped like the payload of the success event, so a test can compare it with what was published
 * as it stands.
 */
const enrolment = { batchId: 'outdoor-class-now', courseId: 'outdoor-class' };
const otherCourse = { batchId: 'quick-checks-now', courseId: 'quick-checks' };

/** Deepa, who is in the first of these batches already, has chosen one as a guest and has now passed the checks of a sign-in. */
async function completePending({ isCreator = false, chosen = enrolment } = {}) {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'deepa.menon' });
  // Until this is true, `checkCourseRedirect` only sets a flag for a signed-in user and returns,
  // leaving the stored batch untouched.
  await expect.poll(app.inject(AppGlobalService).isSignInOnboardingCompleted).toBe(true);
  // Both records are needed: if either is absent, the redirect stops early. `createdBy` picks the
  // branch, as a creator is sent back instead of being enrolled.
  await prefer(app.sdk, {
    [PreferenceKey.BATCH_DETAIL_KEY]: JSON.stringify({ id: chosen.batchId, courseId: chosen.courseId }),
    [PreferenceKey.COURSE_DATA_KEY]: JSON.stringify({ createdBy: isCreator ? app.userId : 'somebody' }),
  });
  const [returns, successes] = [app.listen('return_course'), app.listen(EventTopics.ENROL_COURSE_SUCCESS)];
  await app.inject(LocalCourseService).checkCourseRedirect();
  // Emptied only once the attempt to join has succeeded or failed, or at once for a creator.
  await expect.poll(() => app.preference(PreferenceKey.BATCH_DETAIL_KEY)).toBe('');
  return { app, returns, successes };
}

it('sends the creator of the course to the courses tab', async () => {
  expect((await completePending({ isCreator: true })).returns).toHaveLength(1);
});

it.each([
  ['is in the batch already', enrolment, 'You have joined this course already', [enrolment]],
  ['is refused', otherCourse, 'Something went wrong. Please try again.', []],
])('tells a user who %s, and only the truth to the screens', async (_, chosen, text, published) => {
  // Matters to the second row only. In the first, the place found in the user's own list ends the
  // matter before any enrolment is requested.
  server.fail('/api/course/v1/enrol', 500);
  const { app, successes } = await completePending({ chosen });
  await app.expectToast(text);
  // The last step.
  await expect.poll(() => app.preference(PreferenceKey.COURSE_DATA_KEY)).toBe('');
  // Checked after the final preference is cleared, so an empty list means that no event came, not
  // that it was still due.
  expect(successes).toEqual(published);
});

it('shows a teacher who has signed in to join a course the batch of it in which she learns already', async () => {
  const preferences = {
    batch_detail: JSON.stringify({ id: 'field-trip-endless', courseId: 'field-trip', status: 1 }),
    course_data: JSON.stringify({ identifier: 'field-trip' }),
  };
  const app = await openScreen(RouterLinks.TABS, { user: 'deepa.menon', preferences });
  const successes = app.listen(EventTopics.ENROL_COURSE_SUCCESS);
  await app.expectToast('You have joined this course already');
  // The event names the batch she is in, not the one stored as her choice.
  expect(successes).toEqual([{ batchId: 'field-trip-now', courseId: 'field-trip' }]);
  expect(server.requests('/api/course/v1/enrol')).toEqual([]);
});

it('lets a teacher join the running batch that she has chosen, though she waits for another one to begin', async () => {
  const preferences = {
    batch_detail: JSON.stringify({ id: 'field-trip-endless', courseId: 'field-trip', status: 1 }),
    course_data: JSON.stringify({ identifier: 'field-trip' }),
  };
  // Being in a batch that hasn't started is the one case where `placeBeside` ignores an existing
  // place, provided the chosen batch is running.
  const arrange = async ({ profileService }: QuorvelSdk) => {
    const { uid: userId } = await firstValueFrom(profileService.getActiveProfileSession());
    await organiser.move({ userId }, { to: 'field-trip-next' });
  };
  const app = await openScreen(RouterLinks.TABS, { user: 'suresh.pillai', preferences, arrange });
  const successes = app.listen(EventTopics.ENROL_COURSE_SUCCESS);
  await app.expectToast('You have joined the course');
  await expect.poll(() => successes).toEqual([{ batchId: 'field-trip-endless', courseId: 'field-trip' }]);
});

it('says until when a course can be joined or finished, with the last day as a whole', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const service = app.inject(LocalCourseService);
  // A local calendar day without a time: 0 is today, -1 yesterday. Cutting a UTC string instead
  // could give the neighbouring day around midnight.
  const day = (shift: number) => toLocalIso(new Date(Date.now() + shift * 86_400_000)).slice(0, 10);
  const toJoin = (enrollmentEndDate: string) =>
    service.getCourseSectionHTMLData({ batches: [{ enrollmentEndDate }] } as never);
  // 40 percent counts as under way; at 0 or 100 there would be no note about finishing.
  const toFinish = (endDate: string, status = 1) =>
    service.getEnrolledCourseSectionHTMLData({ batch: { status, endDate }, completionPercentage: 40 } as never);
  expect(toJoin(day(0))).toContain('Last date to join');
  expect(toJoin(day(-1))).toContain("You can't join at present");
  // The first of December, or the twelfth of January.
  expect(toJoin('01-12-2999')).toContain('card-section-invisible');
  expect(toFinish(day(0))).toContain('Complete by');
  // The end date is still 30 days ahead, so only the batch's status can produce this text.
  expect(toFinish(day(30), 2)).toContain('Your batch has ended');
  // A full timestamp is over as soon as its moment has passed, whereas today's bare date above
  // still counts as open.
  expect(toFinish(new Date(Date.now() - 1000).toISOString())).toContain('Ended on');
});

it('drops the courses of a user who has signed out meanwhile', async () => {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi' });
  const release = server.hold('/api/course/v1/user/enrollment/list');
  const late = app.inject(LocalCourseService).getEnrolledCourses(true);
  await app.inject(LogoutHandlerService).onLogout();
  release();
  // The caller still gets the courses; only the shared list is spared. An empty answer would mean
  // that the call had found nobody signed in.
  expect(await late).not.toEqual([]);
  expect(app.inject(AppGlobalService).getEnrolledCourseList()).toEqual([]);
});

it('joins the course that a guest has chosen before signing in, also when the app is closed meanwhile', async () => {
  const preferences = {
    batch_detail: JSON.stringify({ id: 'ganit-khel-now', courseId: 'ganit-khel', status: 1 }),
    course_data: JSON.stringify({ identifier: 'ganit-khel' }),
  };
  const release = server.hold('/api/course/v1/enrol');
  const app = await openScreen(RouterLinks.TABS, { user: 'suresh.pillai', preferences });
  const attempts = () => server.requests('/api/course/v1/enrol').length;
  // The request must be on its way before the reload, so that the app closes in the middle of an
  // enrolment. The stored batch is still there then, which is why the next start sends a second
  // one.
  await expect.poll(attempts).toBe(1);
  await app.reload();
  await expect.poll(attempts).toBe(2);
  release();
  await expect.poll(() => app.preference('batch_detail')).toBe('');
});
