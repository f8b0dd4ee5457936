/*
 * Drives the course service through a real SDK in the browser, against a test platform that can be
 * told to misbehave. Before each test a user signs in and the line is watched; tests then cut or
 * hold that line, or order a faulty answer, and compare three views: what the service reports,
 * what still waits in the database, and what was sent. The helpers read `sdk`, `userId` and `line`
 * at the moment of the call, so a test that assigns another user or SDK redirects them all. Fake
 * clocks are undone after each test.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, inject, test, vi } from 'vitest';
import { NetworkError } from '../api/types';
import { ContentKeys } from '../preference-keys';
import type { QuorvelSdk } from '../quorvel-sdk';
import type { QuorvelTelemetry } from '../telemetry/types';
import { signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';
import { enterCourse, playerOf, STORYTELLING, watchLine } from './testing';
import { CertificateDownloadError, type CourseContext, lastReadContentKey } from './types';

const { courseId, batchId } = STORYTELLING;
let sdk: QuorvelSdk;
let userId: string;
let line: ReturnType<typeof watchLine>;

// Meera has done two of the four lessons, and took part in a second course.
beforeEach(async () => {
  sdk = await startSdk(inject('platformUrl'));
  userId = await signIn(sdk, inject('platformUrl'), 'meera.joshi');
  line = watchLine();
});
afterEach(() => vi.useRealTimers());

/**
 * Without the flag a stored list is returned as it is. With it, what waits is sent first and the
 * server's list is read, with the stored one as the fallback.
 */
const courses = (returnFreshCourses = false) =>
  firstValueFrom(sdk.courseService.getEnrolledCourses({ userId, returnFreshCourses }));
/**
 * `others` is spread last, so a test can replace the course or the batch. The result is false when
 * the device already knew this status for the lesson.
 */
const update = (contentId: string, status: number, others = {}) =>
  firstValueFrom(sdk.courseService.updateContentState({ userId, courseId, batchId, contentId, status, ...others }));
const sync = () => firstValueFrom(sdk.courseService.syncContentStates());
const syncAnswers = (persistedOnly = false) =>
  firstValueFrom(sdk.courseService.syncAssessmentEvents({ persistedOnly }));

/**
 * The platform is asked if a refresh is wanted or if nothing is stored for this batch yet. A
 * failed request is not reported: the result is then what the device knows, possibly an empty
 * list.
 */
async function states(returnRefreshedContentStates = false, batch = batchId) {
  const request = { userId, batchId: batch, courseIds: [courseId], returnRefreshedContentStates };
  const { contentList } = (await firstValueFrom(sdk.courseService.getContentState(request)))!;
  return contentList.map(({ contentId, status }) => `${contentId} ${status}`);
}

/**
 * Updates that the platform hasn't taken are rows of the general key-value table, told apart by
 * the beginning of their key.
 */
const queued = () => sdk.dbService.read({ table: 'no_sql', selection: "key LIKE 'updateContentState%'" });

const fault = (settings: object) =>
  fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body: JSON.stringify(settings) });
/** What the platform does with this phone's next update. */
const updateFault = (settings: object) =>
  fault({ path: '/api/course/v1/content/state/update', device: sdk.deviceInfo.getDeviceID(), ...settings });

/**
 * The attempt's id stands second in `cdata`, so it has to be found by its type and not by its
 * place. Unless a test names an attempt, it is called like the lesson. A different `context` gives
 * a different key in the service's map, and so a separate group of answers.
 */
function capture(contentId: string, times: number[], context: CourseContext = {}, attempt = contentId) {
  for (const ets of times) {
    const cdata = [{ type: 'Other' }, { type: 'AttemptId', id: attempt }];
    const event = { ets, object: { id: contentId }, context: { cdata } } as QuorvelTelemetry.Telemetry;
    const courseContext = { userId, courseId, batchId, batchStatus: 1, ...context };
    sdk.courseService.captureAssessmentEvent({ event, courseContext });
  }
}

test('offline the courses are those last read, and without any the read fails', async () => {
  line.isCut = true;
  // Nothing is stored yet, so there is no list to fall back to and the network error reaches the
  // caller. The states in the next check differ: their read swallows the error and gives an empty
  // list.
  await expect(courses()).rejects.toThrow(NetworkError);
  expect(await states()).toEqual([]);
  line.isCut = false;
  const list = await courses();
  expect(list).toMatchObject([{ courseId, completionPercentage: 50 }, { batchId: 'phone-past' }]);
  const lastRead = sdk.sharedPreferences.getString(lastReadContentKey({ userId, courseId, batchId }));
  // The service stores the last read lessons without waiting for it, so the value may arrive after
  // the list has been returned.
  await expect.poll(() => firstValueFrom(lastRead)).toBe('story-voice');
  line.isCut = true;
  expect(await courses(true)).toEqual(list);
});

test('the page of a public network replaces nothing that is stored and counts as no delivery', async () => {
  await courses();
  const [before, list] = [await states(), await courses()];
  // The status is 200 and only the body is wrong, so a check of the status alone would take this
  // page for an answer. A new Response is made for each call because a body can be read once.
  vi.mocked(fetch).mockImplementation(() => Promise.resolve(new Response('<html>Please sign in</html>')));
  expect([await courses(true), await states(true)]).toEqual([list, before]);
  await update('grandmother', 2);
  capture('story-check', [1]);
  await syncAnswers();
  expect(await queued()).toHaveLength(1);
  expect(await sdk.dbService.read({ table: 'course_assessment' })).toHaveLength(1);
});

test.each([
  ['nothing', 429, {}],
  ['nothing', 200, ''],
  ['a text', 200, 'Service temporarily busy'],
  ["a gateway's JSON", 200, { message: 'no route matched' }],
  ['its own no', 200, { params: { status: 'failed', err: 'DB_ERROR' }, responseCode: 'SERVER_ERROR', result: {} }],
])('what the platform answers with %s, status %i, counts here all the same, and waits', async (_, status, body) => {
  await Promise.all([courses(), states()]);
  // The fault has to outlast the first sending of the lesson and of the answers, and also the
  // second round that `courses(true)` starts before it reads the list.
  await updateFault({ status, body, times: 4 });
  await update('grandmother', 2);
  capture('story-check', [1]);
  await syncAnswers();
  // Two lessons were done before, and the waiting one counts on top of the platform's list: 3 of 4
  // is 75 percent.
  expect((await courses(true))[0]).toMatchObject({ progress: 3, completionPercentage: 75 });
  expect(await sdk.dbService.read({ table: 'course_assessment' })).toHaveLength(1);
  expect(await queued()).toHaveLength(1);
});

// The last two numbers are the shortest and longest pause allowed, in minutes. A Retry-After of
// 600 seconds is followed as 10 minutes, while 86400 seconds, a whole day, is cut down to about an
// hour.
test.each([
  [{ status: 503, body: '<html>Busy</html>' }, 1, 4],
  [{ status: 503, body: {}, headers: { 'Retry-After': '600' } }, 10, 11],
  [{ status: 429, body: '', headers: { 'Retry-After': '86400' } }, 60, 61],
])(
  'a server that answers %o is left alone for %i to %i minutes, however long it was busy',
  async (reply, least, most) => {
    await updateFault({ ...reply, times: 8 });
    await update('grandmother', 2);
    // Only the date is faked. Real timers keep running, so requests and database work can finish
    // while the test moves the clock by hand.
    vi.useFakeTimers({ toFake: ['Date'] });
    const triedAt: number[] = [];
    // Looks every half minute until seven tries are seen, which gives six pauses between them. The
    // bound of 600 minutes leaves room for seven pauses of 61 minutes, 427 in all, and ends the
    // loop if the tries stop.
    for (let minute = 0; triedAt.length < 7 && minute < 600; minute += 0.5) {
      line.patches = [];
      await sync();
      if (line.patches.length) triedAt.push(minute);
      vi.setSystemTime(Date.now() + 30_000);
    }
    // Pairs each try with the one before it: tries at minutes 0, 10 and 20.5 give pauses of 10 and
    // 10.5.
    const pauses = triedAt.slice(1).map((minute, i) => minute - triedAt[i]);
    expect(pauses).toHaveLength(6);
    expect(Math.min(...pauses)).toBeGreaterThanOrEqual(least);
    expect(Math.max(...pauses)).toBeLessThanOrEqual(most);
  },
);

test('whoever asks for the courses has what waits sent at once, though the server was busy or refused it', async () => {
  // The user is in no batch of that course, so the platform refuses it.
  await update('lesson', 2, { courseId: 'not-joined', batchId: 'not-joined' });
  await updateFault({ status: 503, body: {}, times: 3 });
  await update('grandmother', 2);
  capture('story-check', [1]);
  await Promise.all([syncAnswers(), sync()]);
  line.patches = [];
  // The background way of sending respects the pause after a failure, so nothing may leave here.
  // Reading the fresh courses below takes the other way, which waits for no pause.
  await Promise.all([syncAnswers(true), sync()]);
  expect(line.patches).toEqual([]);
  expect((await courses(true))[0].progress).toBe(3);
  // The refused lesson goes out again together with the new one, and the answers go once. That
  // refusal does not keep the platform from counting the new lesson, hence progress 3.
  expect([line.states(), line.assessments().length]).toEqual([['lesson 2', 'grandmother 2'], 1]);
});

test.each(['when she asks', 'while it is sent'])(
  'who signs out is not told that her progress stays here because the database is busy %s',
  async (time) => {
    line.isCut = true;
    await update('grandmother', 2);
    line.isCut = false;
    // `setTimeout` stays real, so that `vi.waitFor` and the database go on working while the faked
    // interval and date are moved forward.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
    let release!: () => void;
    let busy!: Promise<void>;
    // Opens a transaction that stays open until `release` is called, so other work on the database
    // has to queue behind it.
    const hold = () => {
      busy = sdk.dbService.transaction(() => new Promise<void>((resolve) => (release = resolve)));
    };
    // In the first case the database is blocked before the question is asked. In the other one a
    // getter blocks it at the moment the line looks at `held`, that is, while a request is under
    // way.
    if (time === 'when she asks') hold();
    else Object.defineProperty(line, 'held', { get: hold });
    const unsent = firstValueFrom(sdk.courseService.sendUnsent(userId));
    await vi.waitFor(() => expect(release).toBeDefined());
    // Twenty seconds are more than the eight that `sendUnsent` gives a bad line. They must not
    // count against the user here, since the wait is for the database: the method counts its
    // rounds, and each of them reads the database again.
    vi.advanceTimersByTime(20_000);
    release();
    await busy;
    expect(await unsent).toEqual([]);
    expect(line.states()).toEqual(['grandmother 2']);
  },
);

test('a lesson that makes the platform refuse all holds up no others', async () => {
  line.isCut = true;
  for (const lesson of ['why-stories', 'grandmother', 'story-check']) await update(lesson, 2);
  line.isCut = false;
  const err = 'INVALID_CONTENT';
  // Two refusals are used up by the request with the three lessons together and by the first
  // lesson on its own. The other two then pass one by one, and only `why-stories` is left.
  await updateFault({ status: 404, body: { params: { err } }, times: 2 });
  await sync();
  expect(await queued()).toMatchObject([{ key: expect.stringContaining('why-stories') }]);
});

test('a lesson that the platform has taken waits for no answers of another one on a silent line', async () => {
  // This promise never settles, so a request that waits for it gets no answer and no error either.
  line.held = new Promise(() => undefined);
  capture('story-check', [1]);
  void syncAnswers();
  // The line may be freed only after the request with the answers has left, or that request would
  // go through and nothing would hang.
  await expect.poll(() => vi.mocked(fetch).mock.calls.some(([, init]) => init?.method === 'PATCH')).toBe(true);
  line.held = Promise.resolve();
  await enterCourse(sdk, { userId, courseId, batchId, batchStatus: 1 });
  const player = playerOf(sdk, 'grandmother', userId);
  await player.start();
  await player.end();
  await expect.poll(() => line.states()).toContain('grandmother 2');
  // Covers both the queue and plays that have ended but haven't reached it. The hanging answers
  // don't count, as this question is about lessons.
  await expect.poll(() => firstValueFrom(sdk.courseService.hasWaitingStates({ userId, courseId }))).toBe(false);
});

test('who wants to sign out learns what stays behind, and what of it the platform refuses', async () => {
  const unsent = async () => {
    const lessons = await firstValueFrom(sdk.courseService.sendUnsent(userId));
    return lessons.map(({ contentId, isRefused }) => `${contentId}${isRefused ? ' refused' : ''}`);
  };
  line.isCut = true;
  await update('grandmother', 2);
  await update('story-check', 2);
  capture('story-check', [1]);
  await syncAnswers();
  // `story-check` appears twice because the finished lesson and the answers given in it are kept,
  // sent and reported separately.
  expect(await unsent()).toEqual(['grandmother', 'story-check', 'story-check']);
  line.isCut = false;
  // The lessons together and one by one, and the answers.
  await updateFault({ status: 400, body: {}, times: 4 });
  // By now the four refusals are used up, yet the lessons stay. After a refusal the service reads
  // the list of courses and sends again in the background way, which leaves alone what has just
  // been refused and belongs to the same batch.
  expect(await unsent()).toEqual(['grandmother refused', 'story-check refused', 'story-check refused']);
  line.patches = [];
  // Asking again counts as a wish of the user and skips the pause, so everything arrives this
  // time.
  expect(await unsent()).toEqual([]);
  expect([line.states(), line.assessments().length]).toEqual([['grandmother 2', 'story-check 2'], 1]);
  line.isCut = true;
  expect(await states()).toEqual(expect.arrayContaining(['grandmother 2', 'story-check 2']));
});

test('a list that a server writes as null, or leaves out, is empty', async () => {
  await courses();
  const answer = (path: string, result: object) =>
    fault({ path, device: sdk.deviceInfo.getDeviceID(), status: 200, body: { result } });
  await answer('/api/course/v1/user/enrollment/list', { courses: null });
  expect(await courses(true)).toEqual([]);
  await answer('/api/course/v1/batch/list', { response: { count: 0, content: null } });
  expect(await firstValueFrom(sdk.courseService.getCourseBatches({ filters: { courseId } }))).toEqual([]);

  // Fills the stored list again. Otherwise it would still be empty from the first half, and the
  // next check would pass even if a missing list made the refresh fail and fall back to what is
  // stored.
  await courses(true);
  await answer('/api/course/v1/user/enrollment/list', {});
  expect(await courses(true)).toEqual([]);
  await answer('/api/course/v1/batch/list', {});
  expect(await firstValueFrom(sdk.courseService.getCourseBatches({ filters: { courseId } }))).toEqual([]);
});

// The platform may tell the states of the lessons as an object or as JSON in a text. Lesson `a` is
// already part of its progress of 1, so completing it here again leaves 1 of 4, 25 percent, while
// `b` makes it 2 of 4, 50 percent.
test.each([{ a: 2 }, '{"a":2}'])('a lesson that the platform has counted counts once: %j', async (contentStatus) => {
  const course = { courseId: 'unknown', batchId: 'b' };
  const told = { ...course, userId, progress: 1, leafNodesCount: 4, contentStatus };
  const body = { result: { courses: [told] } };
  await fault({ path: '/api/course/v1/user/enrollment/list', device: sdk.deviceInfo.getDeviceID(), status: 200, body });
  await courses(true);
  line.isCut = true;
  await update('a', 2, course);
  expect(await courses()).toMatchObject([{ progress: 1, completionPercentage: 25 }]);
  await update('b', 2, course);
  expect(await courses()).toMatchObject([{ progress: 2, completionPercentage: 50 }]);
});

// Each row has a way to write a day and the days expected after reading. A text such as 01-12-2999
// could mean January or December, so no date is taken from that form at all. Without a zone
// `T00:00` is local midnight, which keeps the expected day the same wherever the test runs.
test.each([
  ['milliseconds', (day: string) => Date.parse(`${day}T00:00`), { startDate: '2020-01-31', endDate: '2999-12-01' }],
  [
    'milliseconds in a text',
    (day: string) => `${Date.parse(`${day}T00:00`)}`,
    { startDate: '2020-01-31', endDate: '2999-12-01' },
  ],
  ['a time', (day: string) => `${day} 00:00:00:000`, { startDate: '2020-01-31', endDate: '2999-12-01' }],
  ['what could be another day', (day: string) => day.split('-').reverse().join('-'), {}],
])('a platform may write the days of a batch as %s, and its status as a text', async (_, write, days) => {
  const batch = { status: '2', startDate: write('2020-01-31'), endDate: write('2999-12-01') };
  const course = { userId, courseId, batchId, batch };
  // One entry is null and another has no course id. The expected list has a single element, so
  // both must be dropped without spoiling the good one.
  const body = { result: { courses: [null, { ...course, courseId: null }, course] } };
  await fault({ path: '/api/course/v1/user/enrollment/list', device: sdk.deviceInfo.getDeviceID(), status: 200, body });
  // The undefined dates come first and are overwritten by `days`. In the row with the ambiguous
  // form nothing overwrites them, so the test insists that they are absent.
  const read = { startDate: undefined, endDate: undefined, ...days, status: 2 };
  expect(await courses(true)).toMatchObject([{ batchId, batch: read }]);
  expect(await courses()).toMatchObject([{ batchId, batch: read }]);
});

test('each completed lesson counts once, also when updates overlap', async () => {
  await courses();
  await states();
  line.isCut = true;
  // `why-stories` was complete before, so its update tells nothing new. The other two are news,
  // but statuses 1 and 0 don't complete a lesson, so progress stays at 2 below.
  expect([await update('why-stories', 2), await update('grandmother', 1), await update('story-check', 0)]).toEqual([
    false,
    true,
    true,
  ]);
  expect((await courses())[0]).toMatchObject({ progress: 2, completionPercentage: 50 });
  // `grandmother` is completed twice at the same time and may add just one: 2 + 2 = 4 lessons. The
  // second course keeps its own progress of 1.
  await Promise.all([update('grandmother', 2), update('story-check', 2), update('grandmother', 2)]);
  expect(await courses()).toMatchObject([{ progress: 4, completionPercentage: 100 }, { progress: 1 }]);
  expect(await states()).toEqual(['why-stories 2', 'story-voice 2', 'grandmother 2', 'story-check 2']);
});

test('offline each user and each batch of a course keep their own progress', async () => {
  const meera = { userId, done: await states() };
  userId = await signIn(sdk, inject('platformUrl'), 'kavita.rao');
  const past = 'storytelling-past';
  await firstValueFrom(sdk.courseService.enrollCourse({ userId, courseId, batchId }));
  await states(true);
  // The earlier batch has to be read while there is a connection. Offline, the check after the
  // next one would otherwise find nothing of it on the device.
  expect(await states(true, past)).toEqual(['why-stories 2', 'story-voice 2']);
  line.isCut = true;
  expect(await states(true)).toEqual([]);
  await update('why-stories', 2);
  await update('grandmother', 2);
  await update('grandmother', 2, { batchId: past });
  expect([await states(), await states(false, past)]).toEqual([
    ['why-stories 2', 'grandmother 2'],
    ['why-stories 2', 'story-voice 2', 'grandmother 2'],
  ]);
  const progress = (await courses()).map((course) => `${course.batchId} ${course.progress}`);
  // The new batch has two lessons done here. The past one has the two from the platform and
  // `grandmother`, which makes 3.
  expect(progress).toEqual(expect.arrayContaining([`${batchId} 2`, `${past} 3`]));
  // Goes back to the first user without signing her in: the states are stored by user, so hers
  // must be untouched by what the other one did.
  userId = meera.userId;
  expect(await states()).toEqual(meera.done);
});

test('a batch that begins while there is no connection is a running one', async () => {
  userId = await signIn(sdk, inject('platformUrl'), 'deepa.menon');
  await courses();
  line.isCut = true;
  // Asks for a fresh list, but the line is cut, so the stored one answers. The change from 0 to 1
  // can therefore come only from comparing the batch's dates with the clock.
  const status = async () => (await courses(true)).find((course) => course.batchId === 'inclusive-next')?.batch?.status;
  expect(await status()).toBe(0);
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(Date.now() + 20 * 24 * 60 * 60_000);
  expect(await status()).toBe(1);
});

test('on a line that hangs progress shows at once, outlasts a fresh read and is sent once, in order', async () => {
  await states();
  let release!: () => void;
  line.held = new Promise((resolve) => (release = resolve));
  const sending = [update('grandmother', 1)];
  await expect.poll(states).toContain('grandmother 1');
  // The first update must be on its way before the second is made. If both were still waiting,
  // they could be sent together and the order would prove nothing.
  await vi.waitFor(() => expect(vi.mocked(fetch).mock.lastCall![1]!.method).toBe('PATCH'));
  const synced = sync();
  sending.push(update('grandmother', 2));
  await expect.poll(states).toContain('grandmother 2');
  // The platform has not taken the update yet, so its answer lacks it. What waits on the device
  // has to win over that answer.
  expect(await states(true)).toContain('grandmother 2');
  release();
  await Promise.all([...sending, synced]);
  await sync();
  expect(line.states()).toEqual(['grandmother 1', 'grandmother 2']);
});

test('what the platform takes while it tells the states counts, though they were read before', async () => {
  line.isCut = true;
  await update('grandmother', 2);
  line.isCut = false;
  let release!: () => void;
  const held = new Promise<void>((resolve) => (release = resolve));
  const isRead = vi.fn();
  const send = vi.mocked(fetch).getMockImplementation()!;
  vi.mocked(fetch).mockImplementation(async (input, init) => {
    // The reply is fetched first and held afterwards, so it carries the states from before the
    // update. By the time it is delivered the platform has taken the lesson and the queue is
    // empty, so merging the reply with the queue alone would lose it.
    const reply = await send(input, init);
    if (!String(input).endsWith('/state/read')) return reply;
    isRead();
    await held;
    return reply;
  });
  const reading = states(true);
  await vi.waitFor(() => expect(isRead).toHaveBeenCalled());
  await sync();
  expect(await queued()).toEqual([]);
  release();
  expect(await reading).toContain('grandmother 2');
  expect(await states()).toContain('grandmother 2');
});

test('refused updates are tried less and less often, and hold back neither new ones nor a returning connection', async () => {
  await update('lesson', 2, { courseId: 'not-joined', batchId: 'not-joined' });
  vi.useFakeTimers({ toFake: ['Date'] });
  const triedAt: number[] = [];
  for (let minute = 0; minute < 20; minute++) {
    line.patches = [];
    await sync();
    if (line.patches.length) triedAt.push(minute);
    vi.setSystemTime(Date.now() + 60_000);
  }
  // The pauses between tries double: 1, 2, 4 and 8 minutes.
  expect(triedAt).toEqual([0, 1, 3, 7, 15]);

  line.isCut = true;
  await update('grandmother', 2);
  await sync();
  line.isCut = false;
  await sync();
  // After the try at minute 15 the refused lesson would not be due by minute 20. It goes along all
  // the same once there is a new update and the connection is back, and that update doesn't wait
  // either.
  expect(line.states()).toEqual(['lesson 2', 'grandmother 2']);
  expect((await courses(true))[0].progress).toBe(3);
});

test("what one user left behind waits for her, and doesn't hold up the next one", async () => {
  const [meera, herSession] = [userId, (await firstValueFrom(sdk.authService.getSession()))!];
  line.isCut = true;
  await update('grandmother', 2);
  capture('story-check', [1]);
  await syncAnswers();
  line.isCut = false;
  // Signing in under the same name gives another user id here, so two users with the same starting
  // progress share the device.
  userId = await signIn(sdk, inject('platformUrl'), 'meera.joshi');
  line.isCut = true;
  capture('story-check', [2]);
  await syncAnswers();
  line.isCut = false;
  const keptFor = () => sdk.dbService.read({ table: 'course_assessment', columns: ['user_id'] });
  expect((await courses())[0].progress).toBe(2);
  // Reading the courses has sent the answers of the user who is signed in. Those of the first user
  // stay, as does her lesson, which isn't counted for the next one.
  expect(await keptFor()).toEqual([{ user_id: meera }]);
  const next = userId;
  userId = meera;
  await update('story-check', 1);
  expect(line.patches).toMatchObject([{ assessments: [{ userId: next }] }]);

  await firstValueFrom(sdk.authService.setSession({ provide: () => Promise.resolve(herSession) }));
  // With her session back, `grandmother` is sent and makes 2 + 1 = 3. `story-check` was only
  // begun, with status 1, and adds nothing.
  expect((await courses())[0].progress).toBe(3);
  expect(await keptFor()).toEqual([]);
});

test('a stored document whose key only mentions updates is no update', async () => {
  const planted = { userId, courseId, batchId, contentId: 'grandmother', status: 2 };
  // The content is a valid update, so nothing but the beginning of the key can tell that it isn't
  // one. The second document has the right beginning but broken JSON, which must not make the sync
  // fail.
  await sdk.keyValueStore.setValue('form--updateContentState', JSON.stringify(planted));
  await sdk.keyValueStore.setValue('updateContentState-broken', '{');
  await sync();
  expect(line.patches).toEqual([]);
});

test('a course that is left is gone, also when the list can not be read again', async () => {
  await courses();
  const leave = (batchId: string) => firstValueFrom(sdk.courseService.unenrollCourse({ userId, courseId, batchId }));
  const left = leave(batchId);
  // The course leaves the device as soon as the platform agrees, before the pause that precedes
  // reading the list again. Cutting the line inside that pause makes the reading fail, and leaving
  // must still succeed.
  await expect.poll(courses).toHaveLength(1);
  line.isCut = true;
  expect(await left).toBe(true);
  expect(await courses()).toMatchObject([{ batchId: 'phone-past' }]);
});

test('a course that is joined stays so when the list can not be read; a refused enrolment fails', async () => {
  userId = await signIn(sdk, inject('platformUrl'), 'arjun.verma');
  const entry = { courseName: 'Teaching with Stories', leafNodesCount: 4 };
  const join = (batchId: string) =>
    firstValueFrom(sdk.courseService.enrollCourse({ userId, courseId, batchId, batchStatus: 1, entry }));
  await expect(join('no-batch')).rejects.toMatchObject({ code: 'HTTP_CLIENT_ERROR' });
  const joined = join(batchId);
  const context = sdk.sharedPreferences.getString(ContentKeys.COURSE_CONTEXT);
  // The context is the last thing that joining stores. Once it is there, the course is on the
  // device too, and the line can be cut before the list is read again.
  await expect.poll(() => firstValueFrom(context)).toContain(userId);
  line.isCut = true;
  expect(await joined).toBe(true);
  await update('grandmother', 2);
  // The lesson count comes from the given entry, as no list of the server has told it: 1 of 4 is
  // 25 percent.
  expect(await courses()).toMatchObject([{ ...entry, batchId, batch: { status: 1 }, completionPercentage: 25 }]);
});

test('captured answers go as one assessment for each context', async () => {
  capture('story-check', [30, 10, 20]);
  capture('phone-video', [40], { batchId: 'phone-past' });
  // This flag sends only answers that are already in the database. Those just captured are still
  // in memory, so nothing may leave.
  await syncAnswers(true);
  expect(line.patches).toEqual([]);
  // The first call empties the memory before it submits, so the second finds nothing and no answer
  // is sent twice.
  await Promise.all([syncAnswers(), syncAnswers()]);
  expect(line.patches).toHaveLength(1);
  // The assessment bears the earliest time of its events, here 10, although the events themselves
  // stay in the order of capture.
  expect(line.assessments()).toMatchObject([
    { assessmentTs: 10, contentId: 'story-check', batchId, events: [{ ets: 30 }, { ets: 10 }, { ets: 20 }] },
    { assessmentTs: 40, contentId: 'phone-video', batchId: 'phone-past' },
  ]);
});

test('answers that could not be sent follow in portions, once, but not those of an ended batch', async () => {
  line.isCut = true;
  // The status 2 marks a batch that has ended. Its answers are captured like the others but must
  // not turn up among those sent later.
  capture('phone-video', [1], { batchId: 'phone-past', batchStatus: 2 });
  const quizzes = Array.from({ length: 30 }, (_, i) => `quiz-${i}`);
  // Each quiz has its later event first: `quiz-3` gets 35 and 30, so its assessment must bear the
  // time 30.
  quizzes.forEach((quiz, i) => capture(quiz, [10 * i + 5, 10 * i]));
  await syncAnswers();
  line.isCut = false;
  await Promise.all([syncAnswers(true), syncAnswers(true), courses()]);
  await syncAnswers(true);
  expect(line.patches).toHaveLength(2);
  expect(line.assessments()).toMatchObject(
    quizzes.map((contentId, i) => ({
      contentId,
      assessmentTs: 10 * i,
      events: [{ ets: 10 * i + 5 }, { ets: 10 * i }],
    })),
  );
});

test('answers and lessons on a line that says nothing outlast the app, and arrive once', async () => {
  const dbName = `silent-${crypto.randomUUID()}.db`;
  sdk = await startSdk(inject('platformUrl'), dbName);
  line.held = new Promise(() => undefined);
  await update('grandmother', 2);
  capture('story-check', [1, 2]);
  void syncAnswers();
  // One row for each event. Both must be stored before the second SDK starts, since that one has
  // nothing but the database to go by.
  await expect.poll(() => sdk.dbService.read({ table: 'course_assessment' })).toHaveLength(2);

  sdk = await startSdk(inject('platformUrl'), dbName);
  line.held = Promise.resolve();
  // The second round would send again whatever the first had delivered but not removed.
  for (let i = 0; i < 2; i++) await Promise.all([syncAnswers(true), sync()]);
  expect(line.states()).toEqual(['grandmother 2']);
  expect(line.assessments()).toMatchObject([{ contentId: 'story-check', events: [{ ets: 1 }, { ets: 2 }] }]);
});

test('each attempt arrives as one, and keeps its id when the platform took it but its reply was lost', async () => {
  line.isCut = true;
  for (const [time, attempt] of ['first', 'second'].entries()) {
    capture('story-check', [10 * time, 10 * time + 1], {}, attempt);
    await syncAnswers();
  }
  line.isCut = false;
  await updateFault({ method: 'PATCH', cutAfter: 5 });
  await syncAnswers(true);
  await syncAnswers(true);
  const attempts = [
    { attemptId: 'first', assessmentTs: 0, events: [{ ets: 0 }, { ets: 1 }] },
    { attemptId: 'second', assessmentTs: 10, events: [{ ets: 10 }, { ets: 11 }] },
  ];
  // The first sending arrived although its reply was lost, so the same two attempts are sent
  // again. Their ids and times have to be the same both times.
  expect(line.assessments()).toMatchObject([...attempts, ...attempts]);
});

test('long attempts go one by one, and one that is refused, by whomever, holds up no others', async () => {
  line.isCut = true;
  const attempts = ['refused', 'second', 'third'];
  attempts.forEach((attempt, i) => capture('story-check', [i], {}, attempt));
  // This id alone has 40,000 characters, which makes the attempt too long to share a request with
  // the others.
  capture('story-check', [3], {}, 'long'.repeat(10_000));
  await syncAnswers();
  line.isCut = false;
  await updateFault({ status: 413, body: '<html>Too large</html>', times: 2 });
  await syncAnswers(true);
  const sent = line.patches.map(({ assessments }) => assessments!.map(({ attemptId }) => attemptId.slice(0, 8)).join());
  // The three short ones go together and are refused, then one by one, where the second refusal
  // hits the first of them. The long one follows alone, its id shortened to eight characters for
  // the comparison.
  expect(sent).toEqual([attempts.join(), ...attempts, 'longlong']);
  const left = await sdk.dbService.read<{ assessment_event: string }>({ table: 'course_assessment' });
  expect(left.map(({ assessment_event: event }) => JSON.parse(event).ets)).toEqual([0]);
});

test('a lesson that is refused in one batch stays queued, though another batch has taken it', async () => {
  line.isCut = true;
  await update('grandmother', 2, { batchId: 'not-joined' });
  await update('grandmother', 2);
  line.isCut = false;
  await sync();
  // Both updates name the same lesson, so the one that was taken must be removed by its batch as
  // well and not by the lesson alone.
  expect(await queued()).toMatchObject([{ key: expect.stringContaining('not-joined') }]);
});

test('answers that are refused in one course stay, though another course has taken the same quiz', async () => {
  line.isCut = true;
  capture('story-check', [1], { courseId: 'not-joined', batchId: 'not-joined' }, 'first');
  capture('story-check', [2], {}, 'second');
  await syncAnswers();
  line.isCut = false;
  await syncAnswers(true);
  expect(line.assessments()).toHaveLength(2);
  const left = await sdk.dbService.read<{ batch_id: string }>({ table: 'course_assessment' });
  // The quiz is the same in both courses. Removing delivered answers by the quiz alone would also
  // delete the refused ones.
  expect(left.map((row) => row.batch_id)).toEqual(['not-joined']);
});

test('a certificate that the server does not hand out fails instead of waiting for ever', async () => {
  // These are the two lessons she hasn't done. Without them the course isn't completed, and the
  // search would fail with another error before any download.
  await Promise.all([update('grandmother', 2), update('story-check', 2)]);
  await fault({ path: `/certificates/${userId}`, status: 404, times: 10 });
  const download = sdk.courseService.downloadCurrentProfileCourseCertificate({ courseId });
  await expect(firstValueFrom(download)).rejects.toThrow(CertificateDownloadError);
});

test('of the certificates for a course, each batch has its own', async () => {
  const completed = [[], [{ token: 'spring', url: 'spring.pdf' }], [{ token: 'autumn', url: 'autumn.pdf' }]];
  const courses = completed.map((certificates, batch) => ({ courseId, batchId: `${batch}`, status: 2, certificates }));
  // Written straight into the store, where the service finds the list without asking the server.
  // The first batch is completed without a certificate and must be passed over.
  await sdk.keyValueStore.setValue(`enrolledCourses${userId}`, JSON.stringify({ courses }));
  const asked = async (certificateToken?: string) => {
    const download = sdk.courseService.downloadCurrentProfileCourseCertificate({ courseId, certificateToken });
    // The platform has never issued them.
    await expect(firstValueFrom(download)).rejects.toThrow();
    const [, init] = vi.mocked(window.fetch).mock.calls.findLast(([url]) => String(url).includes('/certs/'))!;
    return (await new Response(init!.body).json()).request.pdfUrl;
  };
  // The token picks the batch. Without one, the first certificate that has an address is taken,
  // which is the spring one.
  expect([await asked('autumn'), await asked('spring'), await asked()]).toEqual([
    'autumn.pdf',
    'spring.pdf',
    'spring.pdf',
  ]);
});
