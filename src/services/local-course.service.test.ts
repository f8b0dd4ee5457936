import { prefer } from '@sdk/testing/situations';
import { EventTopics, PreferenceKey, RouterLinks } from '@src/app/constants';
import { openScreen, server } from '@src/testing';
import { expect, it } from 'vitest';
import { AppGlobalService } from './app-global.service';
import { LocalCourseService } from './local-course.service';

const enrolment = { batchId: 'outdoor-class-now', courseId: 'outdoor-class' };

/** Deepa, who is in that batch already, has chosen it as a guest and has now passed the checks of a sign-in. */
async function completePending({ isCreator = false } = {}) {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'deepa.menon' });
  await expect.poll(app.inject(AppGlobalService).isSignInOnboardingCompleted).toBe(true);
  await prefer(app.sdk, {
    [PreferenceKey.BATCH_DETAIL_KEY]: JSON.stringify({ id: enrolment.batchId, courseId: enrolment.courseId }),
    [PreferenceKey.COURSE_DATA_KEY]: JSON.stringify({ createdBy: isCreator ? app.userId : 'somebody' }),
  });
  const [returns, successes] = [app.listen('return_course'), app.listen(EventTopics.ENROL_COURSE_SUCCESS)];
  await app.inject(LocalCourseService).checkCourseRedirect();
  expect(await app.preference(PreferenceKey.BATCH_DETAIL_KEY)).toBe('');
  return { app, returns, successes };
}

it('sends the creator of the course to the courses tab', async () => {
  expect((await completePending({ isCreator: true })).returns).toHaveLength(1);
});

it.each([
  ['is in the batch already', undefined, 'You have joined this course already', [enrolment]],
  ['is refused', 500, 'Something went wrong. Please try again.', []],
])('tells a user who %s, and only the truth to the screens', async (_, status, text, published) => {
  if (status) server.fail('/api/course/v1/enrol', status);
  const { app, successes } = await completePending();
  await app.expectToast(text);
  // The last step.
  await expect.poll(() => app.preference(PreferenceKey.COURSE_DATA_KEY)).toBe('');
  expect(successes).toEqual(published);
});
