import { firstValueFrom } from 'rxjs';
import { onTestFinished, vi } from 'vitest';
import { ContentKeys } from '../preference-keys';
import type { QuorvelSdk } from '../quorvel-sdk';
import type { CourseContext, UpdateContentStateRequest } from './types';
import type { Assessment } from './course-requests';

/** A running batch of the sample platform: a film, two more lessons and a quiz, and a certificate at the end. */
export const STORYTELLING = { courseId: 'storytelling', batchId: 'storytelling-now' };

/** What the course's screen does when it is shown. */
export function enterCourse({ sharedPreferences }: QuorvelSdk, context: CourseContext): Promise<undefined> {
  return firstValueFrom(sharedPreferences.putString(ContentKeys.COURSE_CONTEXT, JSON.stringify(context)));
}

/** The line to the platform, for one test: it can be cut, and it notes the updates that went through. */
export function watchLine() {
  const realFetch = window.fetch.bind(window);
  const line = {
    isCut: false,
    /** Updates wait for it. */
    held: Promise.resolve(),
    patches: [] as { contents?: UpdateContentStateRequest[]; assessments?: Assessment[] }[],
    states: () => line.patches.flatMap(({ contents = [] }) => contents.map((c) => `${c.contentId} ${c.status}`)),
    assessments: () => line.patches.flatMap(({ assessments = [] }) => assessments),
  };
  const spy = vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    if (init?.method === 'PATCH') await line.held;
    if (line.isCut) throw new TypeError('offline');
    if (init?.method === 'PATCH') line.patches.push((await new Response(init.body).json()).request);
    return realFetch(input, init);
  });
  onTestFinished(() => spy.mockRestore());
  return line;
}

/** Stores the events of one content as the player sends them from a course. */
export function playerOf({ telemetryService }: QuorvelSdk, contentId: string, uid?: string, attempt = 'attempt') {
  const save = (eid: string, edata: object) => {
    const context = { pdata: { pid: 'app.contentplayer' }, cdata: [{ type: 'AttemptId', id: attempt }] };
    const event = { eid, ets: Date.now(), actor: { id: uid }, context, object: { id: contentId }, edata };
    return firstValueFrom(telemetryService.saveTelemetry(JSON.stringify(event)));
  };
  return {
    start: () => save('START', {}),
    answer: (index: number, score: number) =>
      save('ASSESS', {
        item: { id: `q${index}`, title: `Question ${index}`, maxscore: 1 },
        ...{ index, score, pass: score ? 'Yes' : 'No', duration: 5, resvalues: [{ chosen: score }] },
      }),
    end: (progress = 100, duration = 30) => save('END', { duration, summary: [{ progress }] }),
  };
}
