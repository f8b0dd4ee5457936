import { firstValueFrom } from 'rxjs';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import type { OAuthSession } from '../auth/types';
import type { QuorvelSdk } from '../quorvel-sdk';
import { signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';
import type { Assessment } from './course-requests';
import { enterCourse, playerOf, STORYTELLING } from './testing';
import type { ContentState, CourseContext } from './types';

const [SEED, STEPS] = [31, 100];
const LESSONS = Array.from({ length: 12 }, (_, i) => `lesson-${i}`);
const BATCHES = [STORYTELLING, { courseId: 'phone-classroom', batchId: 'phone-past' }];

const FATES = ['arrives', 'is cut', 'says nothing', 'loses the reply', 'is answered on the way'] as const;
type Fate = (typeof FATES)[number];
/** What something on the way answers with status 200. */
const RUBBISH = ['busy', '{"message":"no route"}', '{"params":{"status":"failed"},"result":{}}', '{}'];

/** Numbers below `sides` that look thrown, the same ones for each seed. */
function dice(seed: number) {
  return (sides: number) => {
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) >>> 0;
    return Math.floor((seed / 2 ** 32) * sides);
  };
}

/** The way to the platform, and what the platform has taken. */
class Line {
  readonly attempts = new Map<string, Assessment>();
  readonly done = new Set<string>();
  private fate: Fate = 'arrives';
  private waiting: (() => void)[] = [];
  private answeredOnTheWay = 0;

  constructor() {
    const realFetch = window.fetch.bind(window);
    const spy = vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
      const { fate } = this;
      if (fate === 'is cut') throw new TypeError('cut');
      if (fate === 'says nothing') await this.silence(init?.signal);
      if (fate === 'is answered on the way') return new Response(RUBBISH[this.answeredOnTheWay++ % RUBBISH.length]);
      const reply = await realFetch(input, init);
      if (init?.method === 'PATCH' && reply.ok) await this.note(init.body, reply.clone());
      if (fate === 'loses the reply') throw new TypeError('lost');
      return reply;
    });
    onTestFinished(() => spy.mockRestore());
  }

  /** Another line: what hung on the old one is broken off. */
  become(fate: Fate): void {
    this.fate = fate;
    this.waiting.splice(0).forEach((breakOff) => breakOff());
  }

  private silence(signal?: AbortSignal | null): Promise<never> {
    return new Promise((_, reject) => {
      const breakOff = () => reject(new TypeError('broken off'));
      this.waiting.push(breakOff);
      signal?.addEventListener('abort', breakOff);
    });
  }

  private async note(body: BodyInit | null | undefined, reply: Response): Promise<void> {
    const { request } = await new Response(body).json();
    const { result } = await reply.json();
    for (const attempt of (request.assessments ?? []) as Assessment[]) {
      const before = this.attempts.get(attempt.attemptId);
      // Sent again, it is the same.
      if (before) expect(attempt).toEqual(before);
      this.attempts.set(attempt.attemptId, attempt);
    }
    for (const { contentId, batchId, status } of request.contents ?? []) {
      if (status === 2 && result[contentId] === 'SUCCESS')
        this.done.add([request.userId, batchId, contentId].join(' '));
    }
  }
}

test('whatever happens to the line, the app and the phone, all that was done arrives once, for its user and batch', async () => {
  const throwDice = dice(SEED);
  const pick = <T>(list: readonly T[]): T => list[throwDice(list.length)];
  const phones = [1, 2].map((phone) => `phone-${phone}-${crypto.randomUUID()}.db`);
  const line = new Line();
  const done = new Set<string>();
  const answers = new Map<string, object>();
  let phone = phones[0];
  let sdk!: QuorvelSdk;

  /** Opens the app on a phone that has the lessons. */
  const open = async () => {
    sdk = await startSdk(inject('platformUrl'), phone);
    if ((await sdk.dbService.read({ table: 'content' })).length) return;
    await sdk.dbService.executeMany(
      `INSERT INTO content (identifier, mime_type, content_type, local_data) VALUES (?, 'video/mp4', 'resource', '{}')`,
      LESSONS.map((id) => [id]),
    );
  };

  await open();
  const users: OAuthSession[] = [];
  for (const like of ['meera.joshi', 'meera.joshi']) {
    await signIn(sdk, inject('platformUrl'), like);
    users.push((await firstValueFrom(sdk.authService.getSession()))!);
  }
  let user = users[0];
  const become = async (next: OAuthSession) => {
    user = next;
    await firstValueFrom(sdk.authService.setSession({ provide: async () => next }));
  };
  await become(user);

  const send = () =>
    Promise.all([
      firstValueFrom(sdk.courseService.syncAssessmentEvents({ persistedOnly: true })),
      firstValueFrom(sdk.courseService.syncContentStates()),
    ]);
  /** The app may be closed at any time after this. */
  const isSafe = async (lesson: string, attempt: string, context: CourseContext) => {
    const [userId, batchId] = [context.userId!, context.batchId!];
    const queued = await sdk.dbService.read<{ value: string }>({ table: 'no_sql', selection: "key LIKE 'update%'" });
    const states = queued.map(({ value }) => JSON.parse(value) as ContentState & { userId: string });
    const isQueued = states.some(
      (state) =>
        state.userId === userId && state.batchId === batchId && state.contentId === lesson && state.status === 2,
    );
    const rows = await sdk.dbService.read<{ assessment_event: string }>({ table: 'course_assessment' });
    const hasAnswers = line.attempts.has(attempt) || rows.some((row) => row.assessment_event.includes(attempt));
    return hasAnswers && (isQueued || line.done.has([userId, batchId, lesson].join(' ')));
  };

  const play = async () => {
    const [lesson, attempt, batch] = [pick(LESSONS), `attempt-${answers.size}-`, pick(BATCHES)];
    const context = { userId: user.userToken, ...batch, batchStatus: 1 };
    await enterCourse(sdk, context);
    const player = playerOf(sdk, lesson, user.userToken, attempt);
    await player.start();
    const scores = Array.from({ length: 1 + throwDice(3) }, () => throwDice(2));
    for (const [index, score] of scores.entries()) await player.answer(index, score);
    void firstValueFrom(sdk.courseService.syncAssessmentEvents());
    await player.end();
    done.add([user.userToken, batch.batchId, lesson].join(' '));
    answers.set(attempt, { userId: user.userToken, ...batch, contentId: lesson, scores });
    await expect.poll(() => isSafe(lesson, attempt, context), { interval: 10 }).toBe(true);
  };
  const steps = [
    play,
    play,
    play,
    async () => line.become(pick(FATES)),
    async () => void send(),
    open,
    () => become(pick(users)),
    () => {
      phone = pick(phones);
      return open();
    },
  ];
  for (let step = 0; step < STEPS; step++) await pick(steps)();

  line.become('arrives');
  for (phone of phones) {
    await open();
    for (const each of users) {
      await become(each);
      await send();
    }
    expect(await sdk.dbService.read({ table: 'course_assessment' })).toEqual([]);
    expect(await sdk.dbService.read({ table: 'no_sql', selection: "key LIKE 'update%'" })).toEqual([]);
  }
  const arrived = [...line.attempts].map(([id, { userId, courseId, batchId, contentId, events }]) => {
    return [id, { userId, courseId, batchId, contentId, scores: events.map(({ edata }) => edata['score']) }];
  });
  expect(Object.fromEntries(arrived)).toEqual(Object.fromEntries(answers));
  expect(line.done).toEqual(done);
});
