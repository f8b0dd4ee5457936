import { isRefusedForGood } from '../api/refused-for-good';
import { oneOf } from '../db/conditions';
import { CourseAssessmentEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { singleFlight } from '../util/concurrency';
import { digest } from '../util/hash';
import type { BackOff } from './back-off';
import type { CourseRequests } from './course-requests';
import { type CourseContext, type GenerateAttemptIdRequest, LearningStatus } from './types';

const table = CourseAssessmentEntry.TABLE_NAME;
const ATTEMPTS_AT_ONCE = 25;
/** Characters. What a request has carried over a slow line isn't sent again when the next one fails. */
const LARGEST_PORTION = 30_000;

const OLDEST_ATTEMPTS = `SELECT user_id AS userId, content_id AS contentId, course_id AS courseId, batch_id AS batchId,
    (SELECT value ->> 'id' FROM json_each(assessment_event, '$.context.cdata') WHERE value ->> 'type' = 'AttemptId')
      AS attemptId,
    MIN(created_at) AS firstTs, group_concat(assessment_event, ',' ORDER BY _id) AS events, group_concat(_id) AS ids
  FROM ${table} WHERE user_id = ?
  GROUP BY content_id, course_id, batch_id, attemptId ORDER BY firstTs, MIN(_id) LIMIT ? OFFSET ?`;

type StoredAttempt = GenerateAttemptIdRequest & {
  attemptId: string | null;
  firstTs: number;
  events: string;
  ids: string;
};

/** The answers that were given under one course context, in their order; never none. */
export interface CapturedAnswers {
  context: CourseContext;
  events: QuorvelTelemetry.Telemetry[];
}

let lastAttemptTime = 0;

/** A new id at each call, also within one millisecond. */
export function generateAttemptId({ courseId, batchId, contentId, userId }: GenerateAttemptIdRequest): string {
  lastAttemptTime = Math.max(Date.now(), lastAttemptTime + 1);
  return digest([courseId, batchId, contentId, userId, lastAttemptTime].join('-'));
}

/** Stores the answers given in courses, and sends them to the platform until it has taken them. Nothing here fails. */
export class SyncAssessmentEventsHandler {
  /** Sends what is stored for the user who is signed in. */
  readonly uploadKept = singleFlight(() => this.backOff.attempt((userId) => this.uploadOf(userId)));

  constructor(
    private readonly db: DbService,
    private readonly requests: CourseRequests,
    private readonly backOff: BackOff,
  ) {}

  /** Answers in a batch that has ended are offered once and not stored: the server may refuse them for good. */
  async submit(captured: CapturedAnswers[]): Promise<void> {
    const open = captured.filter(({ context }) => context.batchStatus !== LearningStatus.COMPLETED);
    const areStored = await this.store(open).then(
      () => true,
      (error) => console.error('Answers could not be stored', error),
    );
    const others = captured.filter((each) => !areStored || !open.includes(each));
    await Promise.all([this.uploadKept(), ...others.map((each) => this.offer(each))]);
  }

  private async store(captured: CapturedAnswers[]): Promise<void> {
    const rows = captured.flatMap(({ context, events }) =>
      events.map((event) => {
        const { userId, contentId, courseId, batchId } = idsOf(context, event);
        return [JSON.stringify(event), event.ets, userId, contentId, courseId, batchId];
      }),
    );
    await this.db.executeMany(
      `INSERT INTO ${table} (assessment_event, created_at, user_id, content_id, course_id, batch_id)
        VALUES (?, ?, ?, ?, ?, ?)`,
      rows,
    );
    for (const { context } of captured) this.backOff.forget(context.userId ?? '');
  }

  private async offer({ context, events }: CapturedAnswers): Promise<void> {
    const ids = idsOf(context, events[0]);
    const attemptId = events[0].context.cdata?.find(({ type }) => type === 'AttemptId')?.id ?? generateAttemptId(ids);
    const assessment = { assessmentTs: Math.min(...events.map(({ ets }) => ets)), ...ids, attemptId, events };
    await this.requests.uploadAssessments(ids.userId, [assessment]).catch(() => undefined);
  }

  /** False when the platform refused some: these stay, and hold up no others. */
  private async uploadOf(userId: string): Promise<boolean> {
    let [refused, atOnce] = [0, ATTEMPTS_AT_ONCE];
    for (;;) {
      const attempts = await this.db.execute<StoredAttempt>(OLDEST_ATTEMPTS, false, [userId, atOnce, refused]);
      if (!attempts.length) return !refused;
      const portion = portionOf(attempts);
      try {
        await this.requests.uploadAssessments(userId, portion.map(toAssessment));
        await this.db.delete({ table, selection: oneOf('_id'), selectionArgs: [`[${portion.map(({ ids }) => ids)}]`] });
      } catch (error) {
        if (!isRefusedForGood(error)) throw error;
        // From here on one by one, to find those that are meant.
        if (portion.length === 1) refused++;
        atOnce = 1;
      }
    }
  }
}

function idsOf(context: CourseContext, event: QuorvelTelemetry.Telemetry): GenerateAttemptIdRequest {
  const { userId = '', courseId = '', batchId = '' } = context;
  return { userId, contentId: event.object?.id ?? '', courseId, batchId };
}

/** The first ones, as many as are few enough for a slow line. */
function portionOf(attempts: StoredAttempt[]): StoredAttempt[] {
  let size = 0;
  return attempts.filter(({ events }, index) => (size += events.length) <= LARGEST_PORTION || index === 0);
}

/** The attempt keeps its id however often it is sent, so that the platform knows it again when an answer was lost. */
function toAssessment({ firstTs, attemptId, events, ids: _, ...ids }: StoredAttempt) {
  return {
    assessmentTs: firstTs,
    ...ids,
    attemptId: attemptId ?? generateAttemptId(ids),
    events: JSON.parse(`[${events}]`),
  };
}
