/*
 * Opens the popover with one open batch and lets the server refuse the enrolment because the user
 * is in the course already. This has to count as a success: a toast, the course's page, and
 * isEnrolled for the opener.
 */
import { RouterLinks } from '@src/app/constants';
import { button, control, openScreen, seeNo, server } from '@src/testing';
import { expect, test } from 'vitest';
import { EnrollmentDetailsComponent } from './enrollment-details.component';

test('a user who has joined on another phone is led into the course', async () => {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'kavita.rao' });
  const ongoingBatches = [
    { id: 'storytelling-now', courseId: 'storytelling', name: 'Monsoon batch', startDate: '2020-03-05', status: 1 },
  ];
  // Not awaited yet: the promise settles when the popover closes, which the tap below brings
  // about.
  const answer = app.popups.openPopover(EnrollmentDetailsComponent, { ongoingBatches, courseId: 'storytelling' });
  server.answer('/api/course/v1/enrol', { params: { err: 'USER_ALREADY_ENROLLED_COURSE' } }, 400);
  await button('Join: Monsoon batch').click();
  await app.expectToast('You have joined this course already');
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content: { contentId: 'storytelling' } });
  expect(await answer).toEqual({ isEnrolled: true });
  await seeNo(control('dialog'));
});
