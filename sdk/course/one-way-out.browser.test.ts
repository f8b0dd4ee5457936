/*
 * Takes the app through a random but repeatable walk of plays, restarts and changes of line, user,
 * phone and courses, and checks after each step that the phone claims no more progress than was
 * made. A `Line` replaces `window.fetch`, decides by its fate what becomes of a request, and
 * records what the platform has taken. The test keeps its own record of the plays in `done` and
 * `answers`. At the end the line works again, both phones send what they hold for both users, and
 * the two records have to agree, as do the percentages of phone and platform.
 */
import { firstValueFrom } from 'rxjs';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import type { OAuthSession } from '../auth/types';
import { type Content, MimeType } from '../content/types';
import type { QuorvelSdk } from '../quorvel-sdk';
import { signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';
import { completionPercentage } from './completion-percentage';
import { type Assessment, CourseRequests } from './course-requests';
import { enterCourse, playerOf, STORYTELLING } from './testing';
import type { ContentState, CourseContext, EnrolledCourse } from './types';

const DAY = inject('day');
/**
 * The seed fixes the order of the steps and what they pick, so a walk can be repeated by running
 * it with the same one.
 */
const [SEED, STEPS] = [DAY.seed, 5 * DAY.steps];
const TRIP = { courseId: 'field-trip', batchId: 'field-trip-now' };
const TRIPS = [TRIP.batchId, 'field-trip-endless'];
/** Those of the trip: the first one only until the organiser publishes it anew. */
const TRIP_LESSONS = ['well-depth', 'measuring', 'why-stories', 'drop-story', 'water-exam'];
/**
 * No play picks `why-stories`, so with the five lessons of the first outline the trip gets no
 * further than four of five.
 */
const LESSONS = [
  ...TRIP_LESSONS.filter((lesson) => lesson !== 'why-stories'),
  ...Array.from({ length: 7 }, (_, i) => `lesson-${i}`),
];
const BATCHES = [STORYTELLING, TRIP, { courseId: 'phone-classroom', batchId: 'phone-past' }];

const FATES = ['arrives', 'is cut', 'says nothing', 'loses the reply', 'is answered on the way'] as const;
type Fate = (typeof FATES)[number];
/** What something on the way answers with status 200. */
const RUBBISH = ['busy', '{"message":"no route"}', '{"params":{"status":"failed"},"result":{}}', '{}'];

/** Numbers below `sides` that look thrown, the same ones for each seed. */
function dice(seed: number) {
  return (sides: number) => {
    // `Math.imul` keeps the low 32 bits of the product exactly, where a plain multiplication could
    // exceed what a number holds precisely. `>>> 0` makes the result unsigned, so the quotient
    // below lies from 0 up to but not including 1.
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) >>> 0;
    return Math.floor((seed / 2 ** 32) * sides);
  };
}

/**
 * A collection counts only through what lies in it, so an empty one adds no lesson.
 */
const leavesOf = ({ identifier, children = [], mimeType }: Content): string[] =>
  mimeType === MimeType.COLLECTION ? children.flatMap(leavesOf) : [identifier];

/** What the people who run the courses do. It never meets the phone's line. */
const realFetch = window.fetch.bind(window);
const control = (name: string, settings: object) =>
  realFetch(`${inject('platformUrl')}/_test/${name}`, { method: 'POST', body: JSON.stringify(settings) });

/** The way to the platform, and what the platform has taken. */
class Line {
  readonly attempts = new Map<string, Assessment>();
  readonly done = new Set<string>();
  private fate: Fate = 'arrives';
  private waiting: (() => void)[] = [];
  private answeredOnTheWay = 0;

  constructor() {
    const spy = vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
      // Read once at the start: a request that set out under `loses the reply` loses it even if
      // the line has changed by the time the platform answers.
      const { fate } = this;
      if (fate === 'is cut') throw new TypeError('cut');
      if (fate === 'says nothing') await this.silence(init?.signal);
      // The app sees status 200 although the request never got to the platform. The bodies take
      // turns, so each of the four comes up in four such answers.
      if (fate === 'is answered on the way') return new Response(RUBBISH[this.answeredOnTheWay++ % RUBBISH.length]);
      const reply = await realFetch(input, init);
      // Noted before the reply may be lost, since the platform has taken the request either way.
      // The clone is needed because a body can be read only once and the app still has to read the
      // original.
      if (init?.method === 'PATCH' && reply.ok) await this.note(init.body, reply.clone());
      if (fate === 'loses the reply') throw new TypeError('lost');
      return reply;
    });
    onTestFinished(() => spy.mockRestore());
  }

  /** Another line: what hung on the old one is broken off. */
  become(fate: Fate): void {
    this.fate = fate;
    // `splice(0)` empties the list as it hands it over, so no request is broken off a second time
    // by the next change.
    this.waiting.splice(0).forEach((breakOff) => breakOff());
  }

  private silence(signal?: AbortSignal | null): Promise<never> {
    return new Promise((_, reject) => {
      const breakOff = () => reject(new TypeError('broken off'));
      this.waiting.push(breakOff);
      // The app's own abort ends the wait too. Whichever comes second does nothing, as a promise
      // settles only once.
      signal?.addEventListener('abort', breakOff);
    });
  }

  private async note(body: BodyInit | null | undefined, reply: Response): Promise<void> {
    const { request } = await new Response(body).json();
    const { result } = await reply.json();
    for (const attempt of (request.assessments ?? []) as Assessment[]) {
      const before = this.attempts.get(attempt.attemptId);
      // Sent again, it is the same, but for a batch that its user has left meanwhile.
      if (before) expect({ ...attempt, batchId: '' }).toEqual({ ...before, batchId: '' });
      this.attempts.set(attempt.attemptId, attempt);
    }
    for (const { contentId, courseId, status } of request.contents ?? []) {
      // Counts only what the platform confirms for this very content. The key leaves out the
      // batch, because the organiser may move a user to another one between play and sending.
      if (status === 2 && result[contentId] === 'SUCCESS')
        this.done.add([request.userId, courseId, contentId].join(' '));
    }
  }
}

test('whatever happens to the line, the app, the phone and the courses, all that was done arrives once, for its user and course', async () => {
  const throwDice = dice(SEED);
  const pick = <T>(list: readonly T[]): T => list[throwDice(list.length)];
  const phones = [1, 2].map((phone) => `phone-${phone}-${crypto.randomUUID()}.db`);
  const line = new Line();
  const done = new Set<string>();
  const answers = new Map<string, object>();
  let phone = phones[0];
  let sdk!: QuorvelSdk;

  /** Opens the app on a phone that has the lessons, and the trip's outline. */
  const open = async () => {
    sdk = await startSdk(inject('platformUrl'), phone);
    // A phone that was opened before keeps its lessons, its outline and whatever waits there to be
    // sent.
    if ((await sdk.dbService.read({ table: 'content' })).length) return;
    await sdk.dbService.executeMany(
      `INSERT INTO content (identifier, mime_type, content_type, local_data) VALUES (?, ?, ?, ?)`,
      [...new Set([...LESSONS, ...TRIP_LESSONS])].map((id) => [id, 'video/mp4', 'resource', '{}']),
    );
    const children = TRIP_LESSONS.map((identifier) => ({ identifier }));
    const outline = JSON.stringify({ identifier: TRIP.courseId, pkgVersion: 1, children });
    await sdk.dbService.executeMany(
      `INSERT INTO content (identifier, mime_type, content_type, local_data) VALUES (?, ?, 'course', ?)`,
      [[TRIP.courseId, MimeType.COLLECTION, outline]],
    );
  };

  await open();
  const users: OAuthSession[] = [];
  for (const like of ['meera.joshi', 'meera.joshi']) {
    await signIn(sdk, inject('platformUrl'), like);
    users.push((await firstValueFrom(sdk.authService.getSession()))!);
    await control('enrolments', { userId: users.at(-1)!.userToken, to: TRIP.batchId });
  }
  let user = users[0];
  const become = async (next: OAuthSession) => {
    // The helpers below read `user` when they are called, so it has to change along with the
    // session.
    user = next;
    await firstValueFrom(sdk.authService.setSession({ provide: async () => next }));
  };
  await become(user);

  const courses = (returnFreshCourses = false) =>
    firstValueFrom(sdk.courseService.getEnrolledCourses({ userId: user.userToken, returnFreshCourses }));
  const knownCourses = () => firstValueFrom(sdk.courseService.getKnownCourses(user.userToken));
  /** As the course's page does, which knows what the phone does. */
  const batchOf = async ({ courseId, batchId }: typeof TRIP) => {
    const known = await knownCourses();
    // If the organiser has moved her and the phone has learnt of it, the play goes to
    // `field-trip-endless`; without a known list it goes to the batch that was passed in.
    return { courseId, batchId: known?.find((course) => course.courseId === courseId)?.batchId ?? batchId };
  };
  let version = 1;
  const publish = (pkgVersion: number) =>
    control('versions', { device: sdk.deviceInfo.getDeviceID(), id: TRIP.courseId, pkgVersion });
  // The version is set on the platform and would outlast the test, so it goes back to 1.
  onTestFinished(async () => void (await publish(1)));
  const organise = async () => {
    const [from, to] = throwDice(2) ? TRIPS : [...TRIPS].reverse();
    await control('enrolments', { userId: pick(users).userToken, from, to });
    // Adds 0 or 1, so a version never falls, and about half of the moves come without a new
    // outline.
    await publish((version += throwDice(2)));
  };
  const send = () =>
    Promise.all([
      firstValueFrom(sdk.courseService.syncAssessmentEvents({ persistedOnly: true })),
      firstValueFrom(sdk.courseService.syncContentStates()),
    ]);
  /** The app may be closed at any time after this. */
  const isSafe = async (lesson: string, attempt: string, context: CourseContext) => {
    const [userId, courseId] = [context.userId!, context.courseId!];
    const queued = await sdk.dbService.read<{ value: string }>({ table: 'no_sql', selection: "key LIKE 'update%'" });
    const states = queued.map(({ value }) => JSON.parse(value) as ContentState & { userId: string });
    const isQueued = states.some(
      (state) =>
        state.userId === userId && state.courseId === courseId && state.contentId === lesson && state.status === 2,
    );
    const rows = await sdk.dbService.read<{ assessment_event: string }>({ table: 'course_assessment' });
    const hasAnswers = line.attempts.has(attempt) || rows.some((row) => row.assessment_event.includes(attempt));
    // The line notes what was taken before the app gets the reply, and it is looked up here after
    // the queue and the table were read. So what was taken and removed just before those reads is
    // still found.
    return hasAnswers && (isQueued || line.done.has([userId, courseId, lesson].join(' ')));
  };

  const play = async () => {
    // The closing hyphen matters to the text search in `isSafe`: without it `attempt-1` would also
    // be found in `attempt-10`.
    const [lesson, attempt, batch] = [pick(LESSONS), `attempt-${answers.size}-`, await batchOf(pick(BATCHES))];
    const context = { userId: user.userToken, ...batch, batchStatus: 1 };
    await enterCourse(sdk, context);
    const player = playerOf(sdk, lesson, user.userToken, attempt);
    await player.start();
    const scores = Array.from({ length: 1 + throwDice(3) }, () => throwDice(2));
    for (const [index, score] of scores.entries()) await player.answer(index, score);
    // Not awaited, so that the sending overlaps with the end of the play.
    void firstValueFrom(sdk.courseService.syncAssessmentEvents());
    await player.end();
    done.add([user.userToken, batch.courseId, lesson].join(' '));
    answers.set(attempt, { userId: user.userToken, courseId: batch.courseId, contentId: lesson, scores });
    // The next step may open the app anew or change the user, so the play isn't over until its
    // answers and its state are stored or have arrived.
    await expect.poll(() => isSafe(lesson, attempt, context), { interval: 10 }).toBe(true);
  };
  // Plays are three of the ten entries, so there is usually something to send. Sending and
  // refreshing aren't awaited: on a silent line they could hang until a later step changes it, and
  // the other steps are meant to fall in between.
  const steps = [
    play,
    play,
    play,
    async () => line.become(pick(FATES)),
    async () => void send(),
    async () => void courses(true).catch(() => undefined),
    organise,
    open,
    () => become(pick(users)),
    () => {
      phone = pick(phones);
      return open();
    },
  ];
  /** What the phone says by itself, with whatever line: never more than what is done of the lessons that it shows. */
  const expectNoMoreThanDone = async () => {
    const shown = leavesOf(await firstValueFrom(sdk.contentService.getChildContents({ contentId: TRIP.courseId })));
    const isDone = (lesson: string) => done.has([user.userToken, TRIP.courseId, lesson].join(' '));
    // `done` covers both phones, so this is an upper bound: with two of five shown lessons done,
    // the phone may say 40 or less, as it may not know yet what was done on the other one.
    const most = completionPercentage(shown.length, shown.filter(isDone).length);
    for (const { courseId, completionPercentage: said } of (await knownCourses()) ?? [])
      if (courseId === TRIP.courseId) expect(said).toBeLessThanOrEqual(most);
  };
  for (let step = 0; step < STEPS; step++) {
    await pick(steps)();
    await expectNoMoreThanDone();
  }

  line.become('arrives');
  // Assigns the outer `phone`, which `open` reads; a new loop variable would leave the app on the
  // same phone.
  for (phone of phones) {
    await open();
    for (const each of users) {
      await become(each);
      await courses(true);
      await send();
    }
    await expect.poll(() => sdk.dbService.read({ table: 'course_assessment' })).toEqual([]);
    await expect.poll(() => sdk.dbService.read({ table: 'no_sql', selection: "key LIKE 'update%'" })).toEqual([]);
  }
  const arrived = [...line.attempts].map(([id, { userId, courseId, contentId, events }]) => {
    return [id, { userId, courseId, contentId, scores: events.map(({ edata }) => edata['score']) }];
  });
  // Compared by attempt, so a lost one, an additional one, or one under another user, course or
  // lesson fails. The batch is left out because it may have changed on the way.
  expect(Object.fromEntries(arrived)).toEqual(Object.fromEntries(answers));
  expect(line.done).toEqual(done);

  // With the batch in the text, a right percentage in the wrong batch doesn't pass.
  const percents = (list: EnrolledCourse[]) => list.map((each) => `${each.batchId} ${each.completionPercentage}`);
  for (phone of phones) {
    await open();
    for (const each of users) {
      await become(each);
      // As on the course's page.
      for (const { userId, courseId, batchId } of await courses(true)) {
        const place = { userId, batchId, courseIds: [courseId], returnRefreshedContentStates: true };
        await firstValueFrom(sdk.courseService.getContentState(place));
      }
      // Asks the platform directly, so that the phone's figures aren't compared with something out
      // of its own cache.
      const platform = new CourseRequests(sdk.sdkConfig.courseServiceConfig, sdk.apiService);
      const told = await platform.listEnrolments(each.userToken);
      // The phone may still be fetching the newest outline.
      await expect.poll(async () => percents(await courses())).toEqual(percents(told.result.courses));
    }
  }
});
