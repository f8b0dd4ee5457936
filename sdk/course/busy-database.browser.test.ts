/*
 * Checks that what a learner finishes while an open transaction keeps the database busy is neither
 * lost nor delivered twice. Both tests enter a course, watch the requests through `watchLine`, and
 * open a transaction whose promise stays pending. The player is used meanwhile, and `release` then
 * lets the waiting work run. What reached the line and what still waits is compared afterwards.
 */
import { firstValueFrom } from 'rxjs';
import { expect, inject, test } from 'vitest';
import { ContentKeys } from '../preference-keys';
import { signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';
import { enterCourse, playerOf, STORYTELLING, watchLine } from './testing';

test.each([
  { contentType: 'selfassess', isBusyFrom: 'its end' },
  { contentType: 'resource', isBusyFrom: 'its end' },
  { contentType: 'selfassess', isBusyFrom: 'its start' },
])(
  'a finished $contentType counts once when the database is busy from $isBusyFrom, though others follow at once',
  async ({ contentType, isBusyFrom }) => {
    const sdk = await startSdk(inject('platformUrl'));
    const userId = await signIn(sdk, inject('platformUrl'), 'meera.joshi');
    await sdk.dbService.executeMany(
      `INSERT INTO content (identifier, mime_type, content_type, local_data) VALUES (?, ?, ?, '{}')`,
      [
        ['story-check', 'application/vnd.drovan.vkml-archive', contentType],
        ['grandmother', 'application/pdf', 'resource'],
      ],
    );
    const context = { userId, ...STORYTELLING, batchStatus: 1 };
    await enterCourse(sdk, context);
    const state = { userId, batchId: context.batchId, courseIds: [context.courseId] };
    await firstValueFrom(sdk.courseService.getContentState(state));
    const line = watchLine();

    const quiz = playerOf(sdk, 'story-check', userId, 'first');
    const replay = playerOf(sdk, 'story-check', userId, 'second');
    // Assigned only once the transaction's callback runs, which can be later than the call of
    // `hold`.
    let release!: () => void;
    const hold = () => {
      void sdk.dbService.transaction(() => new Promise<void>((resolve) => (release = resolve)));
    };
    if (isBusyFrom === 'its start') hold();
    void quiz.start();
    void quiz.answer(1, 1);
    if (isBusyFrom === 'its end') {
      // The state 1 must have gone out first, so that the transaction falls between the start and
      // the end of the play.
      await expect.poll(() => line.states()).toEqual(['story-check 1']);
      hold();
    }
    // None of these calls is awaited: one that needs the database could not finish before
    // `release`, which comes further down.
    void quiz.answer(2, 0);
    void quiz.end();
    void replay.start();
    void replay.answer(1, 0);
    void playerOf(sdk, 'grandmother', userId).start();
    await expect.poll(() => release).toBeDefined();
    release();

    await expect.poll(() => line.states()).toContain('story-check 2');
    // The two events are the answers of the first play. The second play has answered too but not
    // ended, and must not show up here.
    await expect.poll(() => line.assessments()).toMatchObject([{ attemptId: 'first', events: [{}, {}] }]);
    await expect.poll(() => sdk.dbService.read({ table: 'course_assessment' })).toEqual([]);
    await firstValueFrom(sdk.courseService.syncContentStates());
    const known = await firstValueFrom(
      sdk.courseService.getContentState({ ...state, returnRefreshedContentStates: true }),
    );
    expect(known!.contentList).toContainEqual(expect.objectContaining({ contentId: 'story-check', status: 2 }));
    // Counted again after the extra sync, which would reveal a second delivery.
    expect(line.assessments()).toHaveLength(1);
  },
);

test.each([
  ['nothing when the platform has taken it', false, []],
  ['the lesson when it has not', true, ['grandmother']],
])('of a sheet that was read to its end with a busy database, what is unsent is %s', async (_, isCut, unsent) => {
  const sdk = await startSdk(inject('platformUrl'));
  const userId = await signIn(sdk, inject('platformUrl'), 'meera.joshi');
  await enterCourse(sdk, { userId, ...STORYTELLING, batchStatus: 1 });
  const line = watchLine();
  const player = playerOf(sdk, 'grandmother', userId);
  await player.start();
  await expect.poll(() => line.states()).toEqual(['grandmother 1']);

  let release!: () => void;
  void sdk.dbService.transaction(() => new Promise<void>((resolve) => (release = resolve)));
  await expect.poll(() => release).toBeDefined();
  void player.end();
  // The end of the play shows up in the preferences while the database is still held, so this can
  // be awaited before `release`.
  await expect
    .poll(() => firstValueFrom(sdk.sharedPreferences.getString(ContentKeys.KEY_ENDED_PLAYS)))
    .toContain(userId);
  line.isCut = isCut;
  // Both questions are asked before the release and awaited after it; awaiting them here could
  // block the test for good.
  const lessons = firstValueFrom(sdk.courseService.sendUnsent(userId));
  const isWaiting = firstValueFrom(sdk.courseService.hasWaitingStates({ userId, courseId: STORYTELLING.courseId }));
  release();
  expect((await lessons).map(({ contentId }) => contentId)).toEqual(unsent);
  // Holds in both rows, even where the platform takes the lesson, as the question came before the
  // delivery.
  expect(await isWaiting).toBe(true);
});
