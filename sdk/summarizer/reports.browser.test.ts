/*
 * Plays lessons through a player and checks what the reports and their tables then hold. A newly
 * started SDK is shared through `sdk` in each test. `play` runs a whole lesson and waits for its
 * row, `leaveAfter` ends one without answers, and `report` reads the same result by two ways that
 * have to agree. Some tests replace the clock or functions of the database, and undo this when
 * they finish, as the later ones use the same globals.
 */
import { database } from '@platform/database';
import { FileError } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { beforeEach, expect, inject, onTestFinished, test, vi } from 'vitest';
import { State } from '../content/values';
import { enterCourse, playerOf } from '../course/testing';
import { ErrorEventType, EventNamespace } from '../events/types';
import { ContentKeys } from '../preference-keys';
import type { QuorvelSdk } from '../quorvel-sdk';
import { startSdk } from '../testing/start-sdk';

const contentId = 'story-check';
const PLANTS = '{"name":"<b>Plants</b>","totalScore":5}';
let sdk: QuorvelSdk;

beforeEach(async () => {
  sdk = await startSdk(inject('platformUrl'));
  await enterCourse(sdk, {});
});

/** The events come as fast as they can be stored. Settles when the play is in the reports. */
async function play(uid: string, content: string, answers: [question: number, score: number][], seconds: number) {
  const player = playerOf(sdk, content, uid);
  // The calls don't wait for one another; the order of the rows rests on the queue in `Plays`.
  await Promise.all([player.start(), ...answers.map((each) => player.answer(...each)), player.end(100, seconds)]);
  // The duration tells this play's row from that of an earlier one. Two plays of the same content
  // by the same learner therefore need different `seconds`, or the wait would end at once on the
  // old row.
  const summary = { selection: 'uid = ? AND content_id = ? AND total_ts = ?', selectionArgs: [uid, content, seconds] };
  await expect.poll(() => sdk.dbService.read({ table: 'learner_content_summary', ...summary })).toHaveLength(1);
}

test('what two learners played gives the reports by user and by question', async () => {
  const { summarizerService: reports, dbService } = sdk;
  await dbService.executeMany('INSERT INTO profiles (uid, handle) VALUES (?, ?)', [
    ['asha', 'Asha'],
    ['ravi', 'Ravi'],
  ]);
  await dbService.insert({
    table: 'content',
    modelJson: { identifier: 'on-device', mime_type: 'quiz', local_data: PLANTS },
  });
  // Her second play takes the place of the first; he corrects an answer.
  await play(
    'asha',
    contentId,
    [
      [1, 0],
      [9, 1],
    ],
    20,
  );
  await play(
    'asha',
    contentId,
    [
      [1, 1],
      [2, 0.33333],
      [3, 0],
    ],
    40,
  );
  // The first question is answered twice, and the second answer takes the row of the first, so he
  // ends with a score of 1 from three questions.
  await play(
    'ravi',
    contentId,
    [
      [1, 0],
      [2, 0],
      [3, 0],
      [1, 1],
    ],
    55,
  );
  await play('asha', 'on-device', [[1, 1]], 10);
  await play('asha', 'unknown', [[1, 0]], 15);
  await play('stranger', contentId, [[1, 1]], 5);
  const request = { uids: ['asha', 'ravi', 'absent'], contentId };

  // Her score is 1 + 0.33333 + 0, rounded to 1.33, and the time is that of the second play.
  // `absent` has no entry, and `stranger` was not asked for.
  expect(await firstValueFrom(reports.getReportsByUser(request))).toMatchObject([
    { userName: 'Asha', score: 1.33, totalTimespent: 40 },
    { userName: 'Ravi', score: 1, totalTimespent: 55 },
  ]);
  // Question 9 is missing because it was only in her replaced play. The first question has 1 mark
  // from each of the two learners, hence 2. A part of a mark is enough to count as correct, as the
  // second question shows.
  expect(await firstValueFrom(reports.getReportByQuestions(request))).toMatchObject([
    { qid: 'q1', qtitle: 'Question 1', marks: 2, occurenceCount: 2, sum_max_score: 2, correct_users_count: 2 },
    { qid: 'q2', marks: 0.33333, correct_users_count: 1 },
    { qid: 'q3', marks: 0, correct_users_count: 0 },
  ]);
  expect(await firstValueFrom(reports.getDetailsPerQuestion({ ...request, qId: 'q2' }))).toEqual([
    { uid: 'asha', time: 5, result: 0.3333, max_score: 1 },
    { uid: 'ravi', time: 5, result: 0, max_score: 1 },
  ]);
  const details = await firstValueFrom(reports.getLearnerAssessmentDetails(request));
  expect([...details.keys()]).toEqual(['asha', 'ravi']);
  expect(details.get('asha')).toMatchObject({
    ...{ totalScore: 1.33, maxTotalScore: 3, totalTime: 40 },
    reportDetailsList: [{ qindex: 1, correct: 1, res: '[{"chosen":1}]' }, { score: 0.33 }, { correct: 0 }],
  });
  // What she played online is named as soon as the server has told of it.
  const summary = () => firstValueFrom(reports.getSummary({ uids: ['asha'] }));
  // The time here is the sum of the questions, 3 × 5 = 15, and not the 40 seconds of the whole
  // play. The name and the total of `Plants` come from the content's stored data, with the tags
  // taken out of the name.
  await expect.poll(summary).toMatchObject([
    { name: 'unknown', totalQuestionsScore: 0 },
    { name: 'Plants', totalQuestionsScore: 5, noOfQuestions: 1 },
    { name: 'What Have You Learned?', noOfQuestions: 3, correctAnswers: 2, totalTimespent: 15, totalScore: 1.33 },
  ]);
  // Without users, everybody who has played the content counts: Asha, Ravi and also the stranger,
  // who has no profile.
  expect(await firstValueFrom(reports.getSummary({ contentId }))).toHaveLength(3);
  await expect(firstValueFrom(reports.getSummary({}))).rejects.toThrow('needs users or a content');
});

test.each([
  ['a book names it', 'content', { identifier: 'quiz', content_state: State.ONLY_SPINE, local_data: PLANTS }],
  ['somebody else has opened it here', 'content_marker', { uid: 'teacher', identifier: 'quiz', data: PLANTS }],
])('a quiz that was played on another phone has its name as soon as %s', async (_, table, modelJson) => {
  const { summarizerService: reports, dbService } = sdk;
  await dbService.insert({ table: 'profiles', modelJson: { uid: 'teacher' } });
  await dbService.insert({ table: 'learner_assessments', modelJson: { uid: 'asha', content_id: 'quiz', qid: 'q1' } });
  const summary = () => firstValueFrom(reports.getSummary({ uids: ['asha'] }));
  // As long as nothing describes the content, its identifier serves as the name and the total is
  // 0.
  expect(await summary()).toMatchObject([{ name: 'quiz', totalQuestionsScore: 0 }]);
  await dbService.insert({ table, modelJson });
  expect(await summary()).toMatchObject([{ name: 'Plants', totalQuestionsScore: 5 }]);
});

test('marks are rounded once, in their sum, and a later play without an answer changes nothing', async () => {
  const { summarizerService: reports, dbService } = sdk;
  // Three times 2/3 makes 2. Rounded one by one they would be 0.67 each, and 2.01 together.
  const thirds = [1, 2, 3].map((question): [number, number] => [question, 2 / 3]);
  await play('asha', contentId, thirds, 40);
  const stored = () => dbService.read({ table: 'learner_content_summary' });
  const answered = await stored();
  // The next lesson's end is stored after that of the empty plays.
  for (const seconds of [3, 600])
    await playerOf(sdk, contentId, 'asha')
      .start()
      .then(() => leaveAfter(seconds));
  // `play` can't be used for the empty plays themselves: they leave no row, and it would wait for
  // one in vain. Rows are written in turn, so once this one is there, those ends have been dealt
  // with.
  await play('asha', 'next', [], 1);
  expect(await stored()).toEqual([...answered, expect.objectContaining({ content_id: 'next' })]);
  expect(await report(reports)).toEqual([2, 2, 40, 40]);
});

test.each([
  ['an hour later', 3_600_000],
  ['after the clock was set back', -3_600_000],
])('of a play that was cut off, the time of its questions is reported, also after a look %s', async (_, passed) => {
  const { summarizerService: reports } = sdk;
  const player = playerOf(sdk, contentId, 'asha');
  await player.start();
  await player.answer(1, 1);
  await expect.poll(() => report(reports)).toEqual([1, 1, 5, 5]);
  // Only `Date` is replaced. The polling needs timers that go on running.
  vi.useFakeTimers({ now: Date.now() + passed, toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await player.start();
  await leaveAfter(3);
  await play('asha', 'next', [], 1);
  // Had the look of 3 seconds been stored as a play, its time would stand here instead of the 5 of
  // the answered question. It is left out because the table already holds an answer and the look
  // brought none.
  expect(await report(reports)).toEqual([1, 1, 5, 5]);
});

test("a play's first answer replaces the earlier results, also after another lesson that was opened meanwhile", async () => {
  const { summarizerService: reports } = sdk;
  await play(
    'asha',
    contentId,
    [
      [1, 1],
      [2, 1],
    ],
    40,
  );
  const player = playerOf(sdk, contentId, 'asha');
  // Starting removes nothing. The earlier result goes with the first answer, and this play is
  // still known then, because plays are kept by learner and content and `next` has its own place.
  await player.start();
  await play('asha', 'next', [[1, 1]], 1);
  await player.answer(1, 1);
  // The earlier play's end is gone together with its answers, so the time is the 5 seconds of the
  // one new question and no longer 40.
  await expect.poll(() => report(reports)).toEqual([1, 1, 5, 5]);
});

test.each([
  ['gives way to the whole new one when that has found room in the reserve', 1, [2, 2, 20, 20], 0],
  ['stays when there is none, and the loss is told', Infinity, [1, 1, 40, 40], 1],
])('on a full phone the earlier result %s', async (_, failures, reported, losses) => {
  const { summarizerService: reports, eventsBusService } = sdk;
  await play('asha', contentId, [[9, 1]], 40);
  const told = vi.fn();
  const subscription = eventsBusService
    .events(EventNamespace.ERROR)
    .subscribe(({ type }) => type === ErrorEventType.RESULT_NOT_STORED && told());
  const player = playerOf(sdk, contentId, 'asha');
  await player.start();
  const begin = database.beginTransaction.bind(database);
  // Counts the transactions that are still to fail. `Infinity` stays what it is when one is taken
  // off, so every attempt fails until another number is set.
  let left = Infinity;
  const spy = vi.spyOn(database, 'beginTransaction').mockImplementation(async () => {
    if (left-- > 0) throw new FileError('QUOTA', 'full');
    return begin();
  });
  onTestFinished(() => {
    spy.mockRestore();
    subscription.unsubscribe();
  });

  await player.answer(1, 1);
  await player.answer(2, 1);
  // Both answers must have been tried and turned away before room is made. They go on waiting in
  // memory, and the end stores them along with itself.
  await expect.poll(() => spy.mock.calls.length).toBeGreaterThanOrEqual(2);
  expect(await report(reports)).toEqual([1, 1, 40, 40]);
  // With 1, the first attempt fails and the next gets through: both answers are stored, which
  // makes 2 marks in 20 seconds. With `Infinity` the old result of 1 mark in 40 seconds remains,
  // and the loss is told once.
  left = failures;
  await player.end(100, 20);
  await expect.poll(() => report(reports)).toEqual(reported);
  await expect.poll(() => told.mock.calls.length).toBe(losses);
});

/**
 * A new player will do, since `Plays` finds the play by learner and content. Whether the end is
 * stored depends on the answers that are there already.
 */
const leaveAfter = (seconds: number) => playerOf(sdk, contentId, 'asha').end(0, seconds);

/** Asha's marks, and then her time, as the group's report and her own have them. */
async function report(reports: QuorvelSdk['summarizerService']) {
  const request = { uids: ['asha'], contentId };
  const [inGroup] = await firstValueFrom(reports.getReportsByUser(request));
  const own = (await firstValueFrom(reports.getLearnerAssessmentDetails(request))).get('asha');
  return [inGroup?.score, own?.totalScore, inGroup?.totalTimespent, own?.totalTime];
}

test('a play on a phone whose clock has begun anew is later than the one that it replaces', async () => {
  const times = async () => {
    const [answer] = await sdk.dbService.read({ table: 'learner_assessments' });
    const [summary] = await sdk.dbService.read({ table: 'learner_content_summary' });
    return [answer['timestamp'], summary['last_updated_on']].map(Number);
  };
  await play('asha', contentId, [[1, 0]], 20);
  // The later of the two tables' times counts, because the new rows are set after the latest time
  // of all that they replace.
  const former = Math.max(...(await times()));
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2015-01-01') });
  onTestFinished(() => void vi.useRealTimers());
  await play('asha', contentId, [[1, 1]], 30);
  // By the phone's clock these would be times of 2015. Each is raised to at least one millisecond
  // after the former result.
  for (const time of await times()) expect(time).toBeGreaterThan(former);
});

test('plays without answers are counted, and the content shows as played', async () => {
  const { uid } = await firstValueFrom(sdk.profileService.getActiveProfileSession());
  await play(uid, contentId, [], 30);
  await play(uid, contentId, [], 45);
  // The total is the time of the last play alone, while the average covers both: (30 + 45) / 2 =
  // 37.5.
  expect(await sdk.dbService.read({ table: 'learner_content_summary' })).toMatchObject([
    { sessions: 2, total_ts: 45, avg_ts: 37.5 },
  ]);
  const recent = sdk.contentService.getContents({ uid, recentlyViewed: true, contentTypes: [] });
  await expect.poll(() => firstValueFrom(recent)).toMatchObject([{ identifier: contentId }]);
});

test("an answer to no question and the app's own events leave no results; the end of a course clears its context", async () => {
  const save = (eid: string, pid: string, type: string, edata: object) => {
    const event = { eid, ets: 1, context: { pdata: { pid } }, object: { id: 'other', type }, edata };
    return firstValueFrom(sdk.telemetryService.saveTelemetry(JSON.stringify(event)));
  };
  // This one comes from the player but names no question, and the next two come from the app
  // itself. All three are about `other`, so a row of theirs would show beside that of the play
  // below.
  await save('ASSESS', 'contentplayer', 'Content', { score: 1 });
  await save('ASSESS', 'app', 'Content', { item: { id: 'q1' } });
  await save('END', 'app', 'Content', { duration: 3 });
  await play('asha', contentId, [], 1);
  expect(await sdk.dbService.read({ table: 'learner_assessments' })).toEqual([]);
  expect(await sdk.dbService.read({ table: 'learner_content_summary' })).toHaveLength(1);

  const context = () => firstValueFrom(sdk.sharedPreferences.getString(ContentKeys.COURSE_CONTEXT));
  expect(await context()).toBe('{}');
  await save('END', 'app', 'Course', {});
  await expect.poll(context).toBe('');
});

test('the reports of 60 learners with 100 answers each take six queries', async () => {
  const uids = Array.from({ length: 60 }, (_, i) => `learner-${i}`);
  await sdk.dbService.executeMany(
    'INSERT INTO learner_assessments (uid, content_id, qid, qindex, score) VALUES (?, ?, ?, ?, 1)',
    uids.flatMap((uid) => Array.from({ length: 100 }, (_, i) => [uid, contentId, `q${i}`, i])),
  );
  // Set up after the rows were inserted, so that only the queries of the reports are counted.
  const spies = [vi.spyOn(database, 'execute'), vi.spyOn(database, 'read')];
  onTestFinished(() => spies.forEach((spy) => spy.mockRestore()));
  const { summarizerService: reports } = sdk;
  const request = { uids, contentId, qId: 'q7' };
  const answers = await Promise.all([
    firstValueFrom(reports.getReportsByUser(request)),
    firstValueFrom(reports.getReportByQuestions(request)),
    firstValueFrom(reports.getDetailsPerQuestion(request)),
    firstValueFrom(reports.getLearnerAssessmentDetails(request)),
    firstValueFrom(reports.getSummary(request)),
  ]);
  // Spreading works for the lists and for the map of details alike: 60 learners, 100 questions,
  // and a single entry in the summary.
  expect(answers.map((each) => [...each].length)).toEqual([60, 100, 60, 60, 1]);
  // Work that goes on after the start names neither learners nor this content.
  const queries = spies.flatMap(({ mock }) => mock.calls.map((call) => JSON.stringify(call)));
  // Five reports share six queries. One query for each learner would already make 60, so this
  // fails as soon as a report begins to read in a loop.
  expect(queries.filter((query) => /learner|story-check/.test(query))).toHaveLength(6);
});
