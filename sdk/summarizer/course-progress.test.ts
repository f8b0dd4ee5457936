/*
 * Plays contents through CourseProgress and compares what comes of it: states sent to the course
 * service, submitted quiz answers and the content read last. `setUp` builds it over fakes that
 * answer at once and note what they are told in plain lists, with the course context stored in the
 * preferences. A test calls `start` and `end` in the order the player would; `settle` then runs
 * the fake timers and hands back the results.
 */
import { type Observable, of, throwError } from 'rxjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import { MimeType } from '../content/types';
import type { CourseContext, UpdateContentStateRequest } from '../course/types';
import { ContentKeys } from '../preference-keys';
import type { QuorvelTelemetry } from '../telemetry/types';
import { CourseProgress } from './course-progress';
import { EndedPlays } from './ended-plays';

const COURSE = { userId: 'u', courseId: 'c', batchId: 'b', batchStatus: 1 };
const QUIZ = { mimeType: MimeType.VKML, contentType: 'SelfAssess' };
const answer = (id: string) =>
  ({
    eid: 'ASSESS',
    context: { cdata: [{ type: 'AttemptId' }] },
    edata: { id },
  }) as unknown as QuorvelTelemetry.Telemetry;
/**
 * The summary is looked for in the last event of a play, so this one has to close the list given
 * to `end`.
 */
const ending = (summary: unknown) => ({ eid: 'END', edata: { summary } }) as unknown as QuorvelTelemetry.Telemetry;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function setUp({ context = COURSE as CourseContext, status = 0, content = {} }) {
  const [updates, submitted] = [[] as string[], [] as unknown[]];
  let captured: unknown[] = [];
  const preferences = new MemoryPreferences();
  preferences.putString(ContentKeys.COURSE_CONTEXT, JSON.stringify(context)).subscribe();
  const courses = {
    getContentState: () => of({ contentList: [{ contentId: 'a', status }] }),
    updateContentState: (u: UpdateContentStateRequest) => of(updates.push(`${u.contentId} ${u.status} ${u.progress}`)),
    getKnownContentState: () => of({ contentList: [{ contentId: 'a', status }] }),
    captureAssessmentEvent: ({ event }: { event: QuorvelTelemetry.Telemetry }) => captured.push(event.edata['id']),
    resetCapturedAssessmentEvents: () => (captured = []),
    // Submitting empties the captured answers, so a second call sends nothing twice.
    syncAssessmentEvents: () => of(submitted.push(...captured.splice(0))),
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
    new EndedPlays(preferences),
  );
  let lastRead: string | undefined;
  const settle = async () => {
    await vi.runAllTimersAsync();
    preferences.getString('lastReadContentId_u_c_b').subscribe((value) => (lastRead = value));
    await vi.runAllTimersAsync();
    return { updates, lastRead: lastRead || undefined };
  };
  return { progress, courses, submitted, contents, settle };
}

// A film needs 20, HTML and H5P need 0, a PDF 100. An entry without a number counts as -1, so the
// H5P summary doesn't even reach 0. One entry that suffices is enough, like the 100 that follows
// `length`. A summary that is no list completes nothing.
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
  // Without a `start` there is nothing to build on: `end` reads the course and the content itself,
  // and no "a 1 5" is sent.
  void progress.end('a', [ending(summary)]);
  expect((await settle()).updates).toEqual(isDone ? ['a 2 100'] : []);
});

// A status of 0 makes `start` send "a 1 5"; 1 and 2 don't. A complete content is still noted as
// last read, but outside of a running batch nothing is noted at all. The enrolment's context lacks
// a course and a batch id, so it counts as no course.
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
  void progress.end('a', [ending([{ progress: 100 }])]);
  expect(await settle()).toEqual({ updates, lastRead });
});

test.each([
  ['finished', 100, ['q1', 'q2'], ['a 2 100', 'next 1 5']],
  ['broken off', 99, [], ['next 1 5']],
])('a quiz that was %s, with the next play at once', async (_, percent, answers, updates) => {
  // The status of 1 belongs to "a", which is why its start sends nothing. "next" is missing from
  // the list of states and counts as new.
  const { progress, courses, submitted, settle } = setUp({ status: 1, content: QUIZ });
  await progress.start('a');
  void progress.end('a', [answer('q1'), answer('q2'), ending([{ progress: percent }])]);
  void progress.start('next');
  const { updates: sent, lastRead } = await settle();
  // Sorted, since the end of one play and the start of the other run side by side.
  expect([sent.sort(), lastRead]).toEqual([updates, 'next']);
  expect(submitted).toEqual(answers);
  // The player asks for it when the end page has come all the same, as after a stage that couldn't be shown.
  courses.syncAssessmentEvents();
  expect(submitted).toEqual(['q1', 'q2']);
});

test('what was broken off never goes with the answers of another play', async () => {
  const { progress, submitted, settle } = setUp({ content: QUIZ });
  await progress.start('a');
  await progress.start('above');
  void progress.end('above', [answer('of above'), ending([{ progress: 50 }])]);
  await settle();
  // `end` first drops what is still captured, here "of above", which 50 percent left unsubmitted.
  // "a" is still known as a play of its own, although another began and ended in between.
  void progress.end('a', [answer('q1'), ending([{ progress: 100 }])]);
  expect((await settle()).updates).toContain('a 2 100');
  expect(submitted).toEqual(['q1']);
});

test('a film counts at once, also when the line went while it was played', async () => {
  const { progress, contents, settle } = setUp({ content: { mimeType: MimeType.VIDEO } });
  await progress.start('a');
  // The content was read at the start, so its end doesn't need this call any more.
  contents.getContentDetails = () => throwError(() => new Error('offline'));
  await progress.end('a', [ending([{ progress: 100 }])]);
  // Nothing is left waiting for a later try.
  expect(vi.getTimerCount()).toBe(0);
  expect((await settle()).updates).toEqual(['a 1 5', 'a 2 100']);
});
