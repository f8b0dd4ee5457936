/*
 * Takes one teacher through a whole course against a running test platform: find a batch, sign in,
 * import the lessons, enrol, play, and collect the certificate. The middle part runs with the line
 * cut, so progress there can come only from the device's own database. A second SDK is then
 * started on the same database name, and what the first one left waiting has to reach the platform
 * from there. The order matters: importing and enrolling need the line, and the certificate exists
 * only after the completed lessons have arrived.
 */
import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { expect, inject, test, vi } from 'vitest';
import { ContentEventType } from '../content/types';
import { EventNamespace } from '../events/types';
import { signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';
import { enterCourse, playerOf, STORYTELLING, watchLine } from './testing';
import { CourseBatchStatus, NoCertificateFound } from './types';

const LESSONS = ['why-stories', 'story-voice', 'grandmother', 'story-check'];

test('a teacher joins a course, works through it offline and gets her certificate', async () => {
  const dbName = `course-${crypto.randomUUID()}.db`;
  let sdk = await startSdk(inject('platformUrl'), dbName);
  const { courseId } = STORYTELLING;
  const filters = { courseId, status: [CourseBatchStatus.IN_PROGRESS] };
  const [{ id: batchId }] = await firstValueFrom(sdk.courseService.getCourseBatches({ filters }));
  const userId = await signIn(sdk, inject('platformUrl'), 'arjun.verma');
  const { status: batchStatus } = await firstValueFrom(sdk.courseService.getBatchDetails({ batchId }));
  const context = { userId, courseId, batchId, batchStatus };
  // With `true` the list is read from the server, and offline it falls back to the one stored on
  // the device, which is what the loop below relies on.
  const course = async (returnFreshCourses = false) =>
    (await firstValueFrom(sdk.courseService.getEnrolledCourses({ userId, returnFreshCourses })))[0];
  const certificate = () => firstValueFrom(sdk.courseService.downloadCurrentProfileCourseCertificate({ courseId }));

  const events: string[] = [];
  sdk.eventsBusService.events(EventNamespace.CONTENT).subscribe(({ type }) => events.push(type));
  const count = (type: ContentEventType) => events.filter((each) => each === type).length;
  const { nativeURL } = await files.getDirectory(files.externalDataDirectory, crypto.randomUUID(), { create: true });
  const contentImportArray = LESSONS.map((contentId) => ({
    contentId,
    isChildContent: false,
    destinationFolder: nativeURL,
  }));
  await firstValueFrom(sdk.contentService.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
  await firstValueFrom(sdk.courseService.enrollCourse(context));
  await enterCourse(sdk, context);
  await vi.waitFor(() => expect(count(ContentEventType.IMPORT_COMPLETED)).toBe(4), 40_000);
  // No lesson is done yet, so no enrolment has the status completed and the search for a
  // certificate ends before any download.
  await expect(certificate()).rejects.toThrow(NoCertificateFound);

  const line = watchLine();
  line.isCut = true;
  for (const [index, lesson] of LESSONS.entries()) {
    const player = playerOf(sdk, lesson);
    await player.start();
    if (lesson === 'story-check') {
      await player.answer(1, 1);
      await player.answer(2, 0);
      await firstValueFrom(sdk.courseService.syncAssessmentEvents());
    }
    await player.end();
    await vi.waitFor(() => expect(count(ContentEventType.COURSE_STATE_UPDATED)).toBe(index + 1));
    // After the second lesson, for example, index is 1: progress 2 and 25 * 2 = 50 percent,
    // counted without the server.
    expect(await course(true)).toMatchObject({ progress: index + 1, completionPercentage: 25 * (index + 1) });
  }
  // Looking at a lesson again takes nothing back.
  await playerOf(sdk, LESSONS[0]).start();
  const states = await firstValueFrom(sdk.courseService.getContentState({ userId, batchId, courseIds: [courseId] }));
  expect(states!.contentList.map(({ status }) => status)).toEqual([2, 2, 2, 2]);

  // The new SDK shares nothing with the old one but the stored data, so whatever was held in
  // memory alone would be missing from the requests below.
  sdk = await startSdk(inject('platformUrl'), dbName);
  line.isCut = false;
  const ticks = sdk.telemetryService.autoSync.start(20).subscribe();
  sdk.telemetryService.autoSync.pause();
  await vi.waitFor(() => expect(line.patches).toHaveLength(2));
  expect(await course(true)).toMatchObject({ status: 2, completionPercentage: 100 });
  ticks.unsubscribe();
  expect(line.states()).toEqual(LESSONS.map((lesson) => `${lesson} 2`));
  expect(line.assessments()).toMatchObject([
    { userId, courseId, batchId, contentId: 'story-check', events: [{ edata: { index: 1 } }, { edata: { index: 2 } }] },
  ]);

  const { path } = await certificate();
  expect(path).toMatch(/\/Download\/.+\/storytelling-now\.pdf$/);
  // `[^]*` also matches line breaks, which a dot would not, so the name may stand anywhere after
  // the PDF header.
  expect(await files.readAsText(path)).toMatch(/^%PDF[^]*Arjun Verma/);
});
