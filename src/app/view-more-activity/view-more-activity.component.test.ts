/*
 * Tests the list screen as a user meets it: each test opens it with a navigation state, taps
 * buttons by their names and checks texts, routes, toasts and requests. The test server answers,
 * and can be made to fail or to hold a reply back until it is released. The tests deal with paging
 * through a section, with what a tap on a course leads to, and with the list of the user's own
 * courses. Those that tap a section's course start from tapAsKavita, which reads her courses
 * before it opens the section.
 */
import { EventTopics, PreferenceKey, RouterLinks, ViewMore } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { button, control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { expect, test } from 'vitest';

/**
 * A query narrows the section to the course whose name is given. The title must not be empty, as
 * the screen reads nothing without one and goes back.
 */
const section = (query?: string) => ({
  pageName: ViewMore.PAGE_COURSE_POPULAR,
  headerTitle: 'Popular courses',
  requestParams: { request: { query, filters: { contentType: ['Course'] }, sort_by: { name: 'asc' } } },
});
const names = () => [...document.querySelectorAll('qv-course-card')].map(({ textContent }) => textContent);

/** Her batches have ended in two courses; one of these has open ones. */
async function tapAsKavita(course: string): Promise<TestApp> {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'kavita.rao' });
  // The section doesn't read the user's courses by itself, so they are read first on another
  // screen; the tap then has her batches to go by.
  await app.inject(LocalCourseService).getEnrolledCourses(true);
  await app.openPage(RouterLinks.VIEW_MORE_ACTIVITY, section(course));
  await button(new RegExp(course)).click();
  return app;
}

test('a section comes ten courses at a time, and a tap that fails loses none', async () => {
  const app = await openScreen(RouterLinks.VIEW_MORE_ACTIVITY, { state: section() });
  await see('Showing 10');
  await app.expectAccessible();
  app.setOnline(false);
  await button('View more').click();
  app.setOnline(true);
  // Unlike the offline tap, this one does send a request, which is refused. The ten courses have
  // to stay, and the next tap has to bring the ten that were missed.
  const mend = server.fail('/api/content/v1/search');
  await button('View more').click();
  await app.expectToast('This could not be loaded. Please try again.');
  mend();
  await button('View more').click();
  await see('Showing 20');
  await button('View more').click();
  await see('Showing 26');
  await seeNo(button('View more'));
  expect(new Set(names()).size).toBe(26);
});

test('a course that has moved to the next ten, since a newer one came before it, is listed once', async () => {
  const answerFrom = (first: number) => {
    const content = Array.from({ length: 10 }, (_, i) => ({
      identifier: `c${first + i}`,
      name: `Course ${first + i}`,
    }));
    server.answer('/api/content/v1/search', { result: { content } });
  };
  answerFrom(0);
  await openScreen(RouterLinks.VIEW_MORE_ACTIVITY, { state: section() });
  await see('Showing 10');
  // c9 comes again, so of 10 + 10 courses 19 are listed. The next answer, c19 to c28, repeats none
  // and makes 29.
  answerFrom(9);
  await button('View more').click();
  await see('Showing 19');
  answerFrom(19);
  await button('View more').click();
  await see('Showing 29');
  // The offset goes on by the ten that were asked for and not by the 19 that are shown, so the
  // third request starts at 20.
  expect(server.requests('/api/content/v1/search').map(({ body }) => body.request.offset)).toEqual([0, 10, 20]);
});

test('a list that could not be loaded says so, and can be asked for again', async () => {
  const mend = server.fail('/api/content/v1/search');
  await openScreen(RouterLinks.VIEW_MORE_ACTIVITY, { state: section() });
  await see(control('heading', 'This could not be loaded. Please try again.'));
  mend();
  await button('Try again').click();
  await see('Showing 10');
  await seeNo(button('Try again'));
});

test('a user whose batch has ended is offered the open ones, and can join after a refusal', async () => {
  const app = await tapAsKavita('Teaching with Stories');
  const enrolments = app.listen(EventTopics.ENROL_COURSE_SUCCESS);
  await see(control('dialog', 'Batches'));
  await see(button('Join: Winter batch'));
  await app.expectAccessible();
  const mend = server.fail('/api/course/v1/enrol');
  await button('Join: Monsoon batch').click();
  await app.expectToast('Something went wrong. Please try again.');
  mend();
  // The reply is held back to the end of the test, so the heading below can only come from the
  // course that was passed along with the route.
  server.hold('/api/content/v1/read');
  await button('Join: Monsoon batch').click();
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content: { contentId: 'storytelling' } });
  // Until the course is read.
  await see(control('heading', 'Teaching with Stories'));
  // One event for two taps: the refused join must not announce an enrolment.
  expect(enrolments).toEqual([{ batchId: 'storytelling-now', courseId: 'storytelling' }]);
  await app.expectTelemetry({ subtype: 'enroll-failed' }, { subtype: 'enroll-success', pageId: 'course-batches' });
});

test('who closes the batches while she joins one is not led to the course', async () => {
  const app = await tapAsKavita('Teaching with Stories');
  const enrolments = app.listen(EventTopics.ENROL_COURSE_SUCCESS);
  const release = server.hold('/api/course/v1/enrol');
  await button('Join: Monsoon batch').click();
  // Back has to be pressed after the request has left; earlier, the dialog could close before
  // there is a join to finish.
  await expect.poll(() => server.requests('/api/course/v1/enrol')).toHaveLength(1);
  app.pressBack();
  await seeNo(control('dialog', 'Batches'));
  release();
  await expect.poll(() => enrolments).toHaveLength(1);
  await app.expectToast('You have joined the course');
  // Without this wait a navigation still under way could pass unnoticed, as the route would be
  // checked too early.
  await app.navigation.settled();
  await app.expectRoute(RouterLinks.VIEW_MORE_ACTIVITY);
});

test('an ended batch is resumed at its last lesson, once the course is on the device', async () => {
  const app = await tapAsKavita('Teaching with Stories');
  await button('Resume: Summer batch').click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, {
    content: { identifier: 'story-voice' },
    contentState: { courseId: 'storytelling', batchId: 'storytelling-past' },
  });
  expect(JSON.parse((await app.preference(PreferenceKey.CONTENT_CONTEXT))!)).toMatchObject({ batchStatus: 2 });
  // What is played later is no part of that batch.
  await app.goBack();
  await expect.poll(() => app.preference(PreferenceKey.CONTENT_CONTEXT)).toBeFalsy();
});

// Each row has the end of the test's title, the course to tap, the content that the route must
// carry, and the toasts. Only the course without an open batch gets one.
test.each([
  ['with the running batch', 'Assessment without Fear', { batch: { identifier: 'assessment-now' } }, []],
  [
    'when no batch is open',
    'A Phone in the Classroom',
    { identifier: 'phone-classroom' },
    ['No batch is open at present'],
  ],
  ['when it is complete', 'The First Week of School', { identifier: 'first-week' }, []],
])('the course opens at once %s', async (_, course, content, toasts) => {
  const app = await tapAsKavita(course);
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
  await expect.poll(() => app.toasts).toEqual(toasts);
});

test('a course that the user has left is gone from her list', async () => {
  const state = { pageName: ViewMore.PAGE_COURSE_ENROLLED, headerTitle: 'COURSES_IN_PROGRESS' };
  const app = await openScreen(RouterLinks.VIEW_MORE_ACTIVITY, { state, user: 'meera.joshi' });
  await see('Showing 2');
  await button(/Teaching with Stories/).click();
  await button('More').click();
  for (const name of ['Leave the course', 'Confirm']) await control('dialog').getByRole('button', { name }).click();
  await app.expectToast('You have left the course');
  await app.goBack();
  // Coming back makes the screen read the courses again, so the count falls from 2 to 1 without a
  // new list being opened.
  await see('Showing 1');
  await seeNo(button(/Teaching with Stories/));
});

test("a batch that was chosen before the sign-in is joined after its last step, and listed among the user's courses", async () => {
  const preferences = {
    [PreferenceKey.BATCH_DETAIL_KEY]: JSON.stringify({ id: 'ganit-khel-now', courseId: 'ganit-khel', status: 1 }),
    [PreferenceKey.COURSE_DATA_KEY]: JSON.stringify({ identifier: 'ganit-khel', createdBy: 'somebody else' }),
  };
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'kavita.rao', preferences });
  // Set before the check, since the batch is to be joined only after the last step of the sign-in.
  app.inject(AppGlobalService).isSignInOnboardingCompleted.set(true);
  await app.inject(LocalCourseService).checkCourseRedirect();
  await app.expectToast('You have joined the course');
  await expect.poll(() => app.preference(PreferenceKey.COURSE_DATA_KEY)).toBe('');

  const state = { pageName: ViewMore.PAGE_COURSE_ENROLLED, headerTitle: 'COURSES_IN_PROGRESS', userId: app.userId };
  await app.openPage(RouterLinks.VIEW_MORE_ACTIVITY, state);
  await see('Showing 5');
  await button(/खेल-खेल में गणित/).click();
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content: { batchId: 'ganit-khel-now' } });
});
