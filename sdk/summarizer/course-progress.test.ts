import { type Observable, of, Subject, throwError } from 'rxjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import { MimeType } from '../content/types';
import type { CourseContext, UpdateContentStateRequest } from '../course/types';
import { ContentKeys } from '../preference-keys';
import type { QuorvelTelemetry } from '../telemetry/types';
import { CourseProgress } from './course-progress';

const COURSE = { userId: 'u', courseId: 'c', batchId: 'b', batchStatus: 1 };
const QUIZ = { mimeType: MimeType.VKML, contentType: 'SelfAssess' };
const answer = { context: { cdata: [{ type: 'AttemptId' }] } } as QuorvelTelemetry.Telemetry;
const ending = (summary: unknown) => ({ edata: { summary } }) as unknown as QuorvelTelemetry.Telemetry;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function setUp({ context = COURSE as CourseContext, status = 0, content = {} }) {
  const [updates, captured, stopped$] = [[] as string[], [] as unknown[], new Subject<void>()];
  const preferences = new MemoryPreferences();
  preferences.putString(ContentKeys.COURSE_CONTEXT, JSON.stringify(context)).subscribe();
  const courses = {
    getContentState: () => of({ contentList: [{ contentId: 'a', status }] }),
    updateContentState: (u: UpdateContentStateRequest) => of(updates.push(`${u.contentId} ${u.status} ${u.progress}`)),
    captureAssessmentEvent: (capture: unknown) => captured.push(capture),
    hasCapturedAssessmentEvent: () => captured.length > 0,
    resetCapturedAssessmentEvents: () => captured.splice(0),
  };
  const contents = {
    getContentDetails: (): Observable<object> =>
      of({ contentType: 'Resource', mimeType: 'application/pdf', ...content }),
  };
  const progress = new CourseProgress(
    courses as never,
    contents as never,
    preferences,
    { emit() {} } as never,
    stopped$,
  );
  let lastRead: string | undefined;
  const settle = async () => {
    await vi.runAllTimersAsync();
    preferences.getString('lastReadContentId_u_c_b').subscribe((value) => (lastRead = value));
    await vi.runAllTimersAsync();
    return { updates, lastRead: lastRead || undefined };
  };
  return { progress, captured, contents, stopped$, settle };
}

test.each([
  [MimeType.VIDEO, [{ progress: 20 }], true],
  [MimeType.WEBM, [{ progress: 19 }], false],
  [MimeType.HTML, [{ progress: 0 }], true],
  [MimeType.H5P, [{ length: 3 }, { progress: null }, null], false],
  ['application/pdf', [{ progress: 99 }], false],
  ['application/pdf', [{ length: 3 }, { progress: 100 }], true],
  [MimeType.HTML, undefined, false],
])('the end of %s with the summary %j completes it: %s', async (mimeType, summary, isDone) => {
  const { progress, settle } = setUp({ content: { mimeType } });
  void progress.end('a', ending(summary));
  expect((await settle()).updates).toEqual(isDone ? ['a 2 100'] : []);
});

test.each([
  ['a new content', {}, ['a 1 5', 'a 2 100'], 'a'],
  ['one that was begun', { status: 1 }, ['a 2 100'], 'a'],
  ['one that is complete', { status: 2 }, [], 'a'],
  ['a content of an ended batch', { context: { ...COURSE, batchStatus: 2 } }, [], undefined],
  ['a content outside of courses', { context: {} }, [], undefined],
  ['any content right after an enrolment', { context: { userId: 'u', batchStatus: 1 } }, [], undefined],
])('playing %s', async (_, options, updates, lastRead) => {
  const { progress, settle } = setUp(options);
  await progress.start('a');
  void progress.end('a', ending([{ progress: 100 }]));
  expect(await settle()).toEqual({ updates, lastRead });
});

test.each([
  { isSubmitted: true, goesOn: false },
  { isSubmitted: false, goesOn: false },
  { isSubmitted: true, goesOn: true },
  { isSubmitted: false, goesOn: true },
])('a quiz is complete once submitted, and the next one keeps its answers: %o', async ({ isSubmitted, goesOn }) => {
  const { progress, captured, settle } = setUp({ status: 1, content: QUIZ });
  await progress.start('a');
  await progress.answer('a', answer);
  void progress.end('a', ending([{ progress: 100 }]));
  await vi.advanceTimersByTimeAsync(1000);
  if (isSubmitted) captured.splice(0);
  if (goesOn) {
    await progress.start('next');
    await progress.answer('next', answer);
  }
  const { updates, lastRead } = await settle();
  expect(updates.includes('a 2 100')).toBe(isSubmitted);
  expect([captured.length, lastRead]).toEqual(goesOn ? [1, 'next'] : [0, 'a']);
});

test.each([
  { other: 'above', isAbove: true },
  { other: 'below', isAbove: false },
])('a quiz keeps its answers when the lesson $other it is left', async ({ other, isAbove }) => {
  const { progress, captured, settle } = setUp({ content: QUIZ });
  if (!isAbove) await progress.start(other);
  await progress.start('a');
  await progress.answer('a', answer);
  if (isAbove) await progress.start(other);
  void progress.end(other, ending([{ progress: 50 }]));
  await settle();
  await progress.answer('a', answer);
  void progress.end('a', ending([{ progress: 100 }]));
  await vi.advanceTimersByTimeAsync(500);
  expect(captured.splice(0)).toHaveLength(2);
  expect((await settle()).updates).toContain('a 2 100');
});

test('a film counts at once, also when the line went while it was played', async () => {
  const { progress, contents, settle } = setUp({ content: { mimeType: MimeType.VIDEO } });
  await progress.start('a');
  contents.getContentDetails = () => throwError(() => new Error('offline'));
  await progress.end('a', ending([{ progress: 100 }]));
  expect(vi.getTimerCount()).toBe(0);
  expect((await settle()).updates).toEqual(['a 1 5', 'a 2 100']);
});

test('a stopped SDK leaves no timer and completes nothing', async () => {
  const { progress, stopped$, settle } = setUp({ content: QUIZ });
  await progress.start('a');
  await progress.answer('a', answer);
  void progress.end('a', ending([{ progress: 100 }]));
  await vi.advanceTimersByTimeAsync(1000);
  stopped$.next();
  expect(vi.getTimerCount()).toBe(0);
  expect((await settle()).updates).toEqual(['a 1 5']);
});
