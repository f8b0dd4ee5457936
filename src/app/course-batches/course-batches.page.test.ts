/*
 * Runs the list of a course's open batches in a browser against the test server: which batches can
 * be joined, how a name is laid out, and where a success, a refusal or a guest's tap leads. All
 * tests but the first open the page through `openBatches`, on top of the settings, so that a step
 * back shows in the route. Where an enrolment is refused, `server.answer` replaces the server's
 * reply, and the function it returns brings the usual one back.
 */
import type { CourseBatch } from '@sdk';
import { EventTopics, MimeType, PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { placeOf } from '@src/testing/place-of';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';

const course = { identifier: 'field-trip', name: 'A Trip to the Village Well', mimeType: MimeType.COLLECTION };
/**
 * What `rest` gives wins over the defaults. Without it, a batch has no end and no last day to
 * join.
 */
const batch = (name: string, rest?: Partial<CourseBatch>): CourseBatch => ({
  ...{ id: 'field-trip-now', courseId: 'field-trip', status: 1, name, startDate: '2020-03-05' },
  ...rest,
});

/**
 * `ongoingBatches` must not be empty: the last step waits for a heading that is there only when a
 * batch is running.
 */
async function openBatches(user: 'guest' | 'suresh.pillai', ongoingBatches: CourseBatch[]): Promise<TestApp> {
  const app = await openScreen(RouterLinks.SETTINGS, { user });
  await app.openPage(RouterLinks.COURSE_BATCHES, { course, ongoingBatches, upcommingBatches: [] });
  await app.expectRoute(RouterLinks.COURSE_BATCHES);
  await see(heading('Running batches'));
  return app;
}

test('a batch can be joined up to and on its last day', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // Months count from 0, so this is 10 April, half an hour before midnight. "Today" can be joined
  // until the 10th and is still open, "Yesterday" closed with the 9th. Only `Date` is replaced, so
  // the timers that the page and the polling need keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2020, 3, 10, 23, 30), shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await app.openPage(RouterLinks.COURSE_BATCHES, {
    course,
    ongoingBatches: [],
    upcommingBatches: [
      batch('Today', { endDate: '2020-06-01', enrollmentEndDate: '2020-04-10', creatorDetails: { firstName: 'Asha' } }),
      batch('Yesterday', { enrollmentEndDate: '2020-04-09', creatorDetails: { lastName: 'Das' } }),
      batch('Always'),
    ],
  });
  await expect.element(button('Join: Today')).toBeEnabled();
  await expect.element(button('Join: Yesterday')).toBeDisabled();
  await expect.element(button('Join: Always')).toBeEnabled();
  for (const text of ['Mar 5, 2020 - Jun 1, 2020', 'Apr 10, 2020', 'Asha']) await see(text);
  // A creator with no first name isn't named at all.
  await seeNo('Das');
  await seeNo(heading('Running batches'));
  await app.expectAccessible();
});

test('an Urdu name keeps its closing mark on its own side', async () => {
  await openBatches('guest', [batch('گروپ!')]);
  const name = page.getByText('گروپ!', { exact: true }).element().firstChild!;
  // Urdu runs from right to left, so the mark that ends the name has to be the leftmost. Laid out
  // from left to right, it would jump to the other end.
  expect(placeOf('!', name).left).toBeLessThan(placeOf('گروپ', name).left);
});

test('a refusal keeps the list; joining leads one step back', async () => {
  const app = await openBatches('suresh.pillai', [batch('Morning')]);
  const enrolments = app.listen(EventTopics.ENROL_COURSE_SUCCESS);
  const mend = server.answer('/api/course/v1/enrol', { params: { err: 'COURSE_BATCH_ENROLLMENT_ENDED' } }, 400);
  await button('Join: Morning').click();
  await app.expectTelemetry({ subtype: 'enroll-clicked', pageId: 'course-batches' }, { subtype: 'enroll-failed' });
  mend();
  await button('Join: Morning').click();
  await app.expectToast('You have joined the course');
  await seeNo(heading('Running batches'));
  expect(app.navigation.url).toContain(RouterLinks.SETTINGS);
  // Two taps, one event: the refused attempt must not publish any.
  expect(enrolments).toEqual([{ batchId: 'field-trip-now', courseId: 'field-trip' }]);
});

test('a user who has joined on another phone is led back to the course as well', async () => {
  const app = await openBatches('suresh.pillai', [batch('Morning')]);
  const enrolments = app.listen(EventTopics.ENROL_COURSE_SUCCESS);
  // Being enrolled already counts as a success: the event is the same as after a fresh enrolment.
  server.answer('/api/course/v1/enrol', { params: { err: 'USER_ALREADY_ENROLLED_COURSE' } }, 400);
  await button('Join: Morning').click();
  await app.expectToast('You have joined this course already');
  await expect.poll(() => app.navigation.url).toContain(RouterLinks.SETTINGS);
  expect(enrolments).toEqual([{ batchId: 'field-trip-now', courseId: 'field-trip' }]);
});

test('a guest is asked to sign in; back closes the question, then the page, and nothing is kept', async () => {
  const app = await openBatches('guest', [batch('Morning')]);
  await button('Join: Morning').click();
  await see(control('dialog', 'Sign in'));
  app.pressBack();
  await seeNo(control('dialog', 'Sign in'));
  await see(heading('Running batches'));
  app.pressBack();
  await seeNo(heading('Running batches'));
  // The question was dismissed, so no batch may be left behind for a later sign-in, and no request
  // may have gone out.
  expect(await app.preference(PreferenceKey.BATCH_DETAIL_KEY)).toBeFalsy();
  expect(server.requests('/api/course/v1/enrol')).toEqual([]);
});
