/*
 * Starts the SDK twice on one database and checks that the second start stores what the first has
 * only noted in the preferences. The cases in the table go through `finish`, which fills the
 * reports, writes the note itself, starts again and reads both tables. The last test has a player
 * write the note instead, by holding the database while the play ends, and follows that play into
 * its course. In both, the second start has to come after the note.
 */
import { finalize, firstValueFrom } from 'rxjs';
import { expect, inject, test } from 'vitest';
import { enterCourse, playerOf, STORYTELLING, watchLine } from '../course/testing';
import { ContentKeys } from '../preference-keys';
import type { QuorvelTelemetry } from '../telemetry/types';
import { signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';

const platformUrl = inject('platformUrl');
const MINUTE = 60_000;
const now = Date.now();

type Telemetry = QuorvelTelemetry.Telemetry;

const event = (eid: string, ets: number, edata: object) =>
  ({ eid, ets, actor: { id: 'asha' }, object: { id: 'quiz' }, edata }) as unknown as Telemetry;
/**
 * The duration depends on the question alone: 1.25 for the first, 2.25 for the second. A stored
 * row is recognised by question, response and duration, so `answer(1, …)` with an equal score
 * passes for the same answer even when its time differs.
 */
const answer = (question: number, ets: number, score = 1) =>
  event('ASSESS', ets, { item: { id: `q${question}` }, score, duration: question + 0.25, resvalues: [score] });
const end = (ets: number) => event('END', ets, { duration: 30 });

/** The time and the marks of each answer, and how often she has played, when a start has finished what was `left`. */
async function finish(stored: Telemetry[], left: Telemetry[]) {
  const dbName = `sdk-${crypto.randomUUID()}.db`;
  const { sharedPreferences, summarizerService: reports } = await startSdk(platformUrl, dbName);
  for (const each of stored) {
    if (each.eid === 'END') await firstValueFrom(reports.saveLearnerContentSummaryDetails(each));
    else await firstValueFrom(reports.saveLearnerAssessmentDetails(each));
  }
  // Takes the place of the whole note, in the form that `EndedPlays` reads. Without a course the
  // play belongs to the reports.
  const note = JSON.stringify([{ events: left }]);
  await firstValueFrom(sharedPreferences.putString(ContentKeys.KEY_ENDED_PLAYS, note));
  const sdk = await startSdk(platformUrl, dbName);
  // The list is empty only when its play was stored or given up. Tables read before that could
  // still show the old rows.
  await expect.poll(() => firstValueFrom(sdk.sharedPreferences.getString(ContentKeys.KEY_ENDED_PLAYS))).toBe('[]');
  const answers = await sdk.dbService.read({ table: 'learner_assessments', orderBy: 'qid' });
  const plays = await sdk.dbService.read({ table: 'learner_content_summary' });
  return [answers.map(({ timestamp, score }) => [timestamp, score]), plays.map(({ sessions }) => sessions)];
}

/**
 * Twenty minutes back leaves room for a later play that is not in the future, since a time after
 * the present does not make a play outdated.
 */
const t = now - 20 * MINUTE;
const longAgo = Date.parse('2015-01-01');
const play = [answer(1, t), answer(2, t + 1000), answer(3, t + 2000), end(t + 3000)];
const own = [t, t + 1000, t + 2000].map((time) => [time, 1]);

// Where the clock had begun anew, `t` is more than a year after 2015 and so doesn't outdate the
// play: the old rows go, and the new answer gets `t + 1`. Where it was set back, the stored answer
// is the play's own but bears `now - 1`, so all three answers move up to `now`.
test.each([
  ['completes what was stored of it, each answer with its time', play.slice(0, 2), play, own, [1]],
  ['replaces an earlier one', [answer(9, t - MINUTE), end(t - MINUTE)], play, own, [1]],
  ['leaves a later one', [answer(1, t + MINUTE, 0), end(t + MINUTE)], play, [[t + MINUTE, 0]], [1]],
  ['leaves a later one that was broken off', [answer(1, t + MINUTE, 0)], play, [[t + MINUTE, 0]], []],
  ['counts once when it is there already', [end(t)], [end(t)], [], [1]],
  [
    'counts when the clock had begun anew',
    [answer(1, t, 0), end(t)],
    [answer(1, longAgo), end(longAgo)],
    [[t + 1, 1]],
    [1],
  ],
  ['is completed when the clock was set back', [answer(1, now - 1)], play, [now, now, now].map((at) => [at, 1]), [1]],
])('a play that the last session had no time to store %s', async (_, stored, left, answers, plays) => {
  expect(await finish(stored, left)).toEqual([answers, plays]);
});

test("a course's quiz counts, though the next start has neither its outline nor a connection", async () => {
  const dbName = `sdk-${crypto.randomUUID()}.db`;
  const sdk = await startSdk(platformUrl, dbName);
  const context = { userId: await signIn(sdk, platformUrl, 'meera.joshi'), ...STORYTELLING, batchStatus: 1 };
  await enterCourse(sdk, context);
  const line = watchLine();
  const { contentService } = sdk;
  const getContentDetails = contentService.getContentDetails.bind(contentService);
  let read = 0;
  contentService.getContentDetails = (request) => getContentDetails(request).pipe(finalize(() => read++));
  const player = playerOf(sdk, 'story-check', context.userId);
  await player.start();
  // For the course, and as played.
  await expect.poll(() => read).toBe(2);

  let release!: () => void;
  void sdk.dbService.transaction(() => new Promise<void>((resolve) => (release = resolve)));
  // `release` is set inside the transaction, so once it is defined the database is held. An answer
  // given earlier might still get in.
  await expect.poll(() => release).toBeDefined();
  void player.answer(1, 1);
  void player.end();
  const noted = () => firstValueFrom(sdk.sharedPreferences.getString(ContentKeys.KEY_ENDED_PLAYS));
  await expect.poll(noted).toContain(context.courseId);
  line.isCut = true;
  const nextStart = startSdk(platformUrl, dbName);
  release();
  const { courseService } = await nextStart;

  const known = async () => (await firstValueFrom(courseService.getKnownContentState(context))).contentList;
  await expect.poll(known).toContainEqual(expect.objectContaining({ contentId: 'story-check', status: 2 }));
  line.isCut = false;
  expect(await firstValueFrom(courseService.sendUnsent(context.userId))).toEqual([]);
  expect(line.states()).toContain('story-check 2');
  // Lengths must match too: one assessment with one event.
  expect(line.assessments()).toMatchObject([{ contentId: 'story-check', events: [{}] }]);
});
