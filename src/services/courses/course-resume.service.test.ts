/*
 * Starts the resuming of a course in the running app and checks three ways in which it ends
 * without opening a lesson. The first two tests hold back one server answer, act while the resume
 * waits for it, and then release it; the third changes the answer to the search instead. Each ends
 * by looking at the download queue and the number of routes, which would grow if a lesson's page
 * were opened.
 */
import { RouterLinks } from '@src/app/constants';
import { button, openScreen, seeNo, server, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { firstValueFrom } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { ImportRequestService } from '../content/import-request.service';
import { CourseResumeService } from './course-resume.service';

const SEARCH = '/api/content/v1/search';
const COURSE = 'storytelling';
const RECORD = { identifier: COURSE, courseId: COURSE, contentId: COURSE, batchId: 'past', userId: 'kavita' };

const resume = (app: TestApp) => app.inject(CourseResumeService).resume(RECORD);
const queueOf = (app: TestApp) => firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests());

it('downloads nothing when it is cancelled before the platform has named the package', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const orders = vi.spyOn(app.inject(ImportRequestService), 'importContent');
  const release = server.hold(SEARCH);
  const resumed = resume(app);
  // The import is asked for only after the overlay is shown, so from this call on there is a
  // button to click.
  await expect.poll(() => orders).toHaveBeenCalled();
  await button('Cancel').click();
  await seeNo(button('Cancel'));
  release();
  // A cancelled resume doesn't wait for the import, so the import's own promise is awaited too.
  // Otherwise the queue could be read before a late answer has added to it.
  await Promise.all([orders.mock.results[0].value, resumed]);
  expect([await queueOf(app), app.routes.length]).toEqual([[], 1]);
});

it('does nothing over a page to which the user has gone meanwhile', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const release = server.hold(`/api/content/v1/read/${COURSE}`);
  const resumed = resume(app);
  await app.openPage(RouterLinks.STORAGE_SETTINGS);
  release();
  await resumed;
  // The two routes are the settings and the page opened above; a lesson would be the third.
  expect([await queueOf(app), app.routes.length, app.toasts]).toEqual([[], 2, []]);
});

it('closes its overlay and says so when the download fails', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const { contentData } = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: COURSE }));
  const lost = { ...contentData, variants: undefined, downloadUrl: `${platformUrl}/packages/lost/1/lost.vkar` };
  server.answer(SEARCH, { result: { content: [lost] } });
  await resume(app);
  await app.expectToast('This course is not available');
  await seeNo(button('Cancel'));
  expect([await queueOf(app), app.routes.length]).toEqual([[], 1]);
});
