import { oneOf } from '../db/conditions';
import { CourseAssessmentEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { singleFlight } from '../util/concurrency';
import { digest } from '../util/hash';
import { soon } from '../util/soon';
import type { BackOff } from './back-off';
import { type CourseRequests, FAILED } from './course-requests';
import { sendApart } from './send-apart';
import { type CourseContext, type GenerateAttemptIdRequest, LearningStatus, type UnsentLesson } from './types';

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
export function generateAttemptId(request: GenerateAttemptIdRequest): string {
  lastAttemptTime = Math.max(Date.now(), lastAttemptTime + 1);
  return attemptIdAt(lastAttemptTime, request);
}

const attemptIdAt = (time: number, { courseId, batchId, contentId, userId }: GenerateAttemptIdRequest) =>
  digest([courseId, batchId, contentId, userId, time].join('-'));

/** Stores the answers given in courses, and sends them to the platform until it has taken them. Nothing here fails. */
export class SyncAssessmentEventsHandler {
  /** Sends what is stored for the user who is signed in. */
  readonly uploadKept = singleFlight(() => this.backOff.attempt((userId) => this.uploadOf(userId)));

  /** The ids of the stored events that the platform has refused since the start of the app. */
  private readonly refused = new Set<string>();

  constructor(
    private readonly db: DbService,
    private readonly requests: CourseRequests,
    private readonly backOff: BackOff,
  ) {}

  /** The same whatever pause holds: for what the user asks for. */
  uploadNow(): Promise<void> {
    this.backOff.endPause();
    return this.uploadKept();
  }

  /** The contents of which this user's answers haven't all been taken yet. */
  async waitingOf(userId: string): Promise<UnsentLesson[]> {
    const rows = await this.db.execute<Omit<UnsentLesson, 'isRefused'> & { ids: string }>(
      `SELECT user_id AS userId, content_id AS contentId, course_id AS courseId, batch_id AS batchId,
          group_concat(_id) AS ids
        FROM ${table} WHERE user_id = ? GROUP BY content_id, course_id, batch_id`,
      false,
      [userId],
    );
    return rows.map(({ ids, ...lesson }) => ({ ...lesson, isRefused: idsIn(ids).every((id) => this.refused.has(id)) }));
  }

  /** Answers in a batch that has ended are offered once and not stored: the server may refuse them for good. */
  async submit(captured: CapturedAnswers[]): Promise<void> {
    const open = captured.filter(({ context }) => context.batchStatus !== LearningStatus.COMPLETED);
    const areStored = await this.store(open).then(
      () => true,
      (error) => console.error('Answers could not be stored', error),
    );
    const others = captured.filter((each) => !areStored || !open.includes(each));
    // What is stored can wait for a silent line by itself.
    await Promise.all([soon(this.uploadKept()), ...others.map((each) => this.offer(each))]);
  }

  private async store(captured: CapturedAnswers[]): Promise<void> {
    const rows = captured.flatMap(({ context, events }) =>
      events.map((event) => {
        const { userId, contentId, courseId, batchId } = idsOf(context, event);
        return [JSON.stringify(event), event.ets, userId, contentId, courseId, batchId];
      }),
    );
    // They may be here already: the app can be closed before it has noted that.
    await this.db.executeMany(
      `INSERT INTO ${table} (assessment_event, created_at, user_id, content_id, course_id, batch_id)
        SELECT ?1, ?2, ?3, ?4, ?5, ?6 WHERE NOT EXISTS (SELECT 1 FROM ${table} WHERE assessment_event = ?1)`,
      rows,
    );
    if (rows.length) this.backOff.endPause();
  }

  private async offer({ context, events }: CapturedAnswers): Promise<void> {
    const ids = idsOf(context, events[0]);
    const attemptId = events[0].context.cdata?.find(({ type }) => type === 'AttemptId')?.id ?? generateAttemptId(ids);
    const assessment = { assessmentTs: Math.min(...events.map(({ ets }) => ets)), ...ids, attemptId, events };
    await this.requests.uploadAssessments(ids.userId, [assessment]).catch(() => undefined);
  }

  /** Answers how many the platform refused: these stay, and hold up no others. */
  private async uploadOf(userId: string): Promise<number> {
    let refused = 0;
    for (;;) {
      const attempts = await this.db.execute<StoredAttempt>(OLDEST_ATTEMPTS, false, [
        userId,
        ATTEMPTS_AT_ONCE,
        refused,
      ]);
      if (!attempts.length) return refused;
      const left = await sendApart(portionOf(attempts), (portion) => this.upload(userId, portion));
      for (const { ids } of left) for (const id of idsIn(ids)) this.refused.add(id);
      refused += left.length;
    }
  }

  private async upload(userId: string, attempts: StoredAttempt[]): Promise<StoredAttempt[]> {
    const verdicts = await this.requests.uploadAssessments(userId, attempts.map(toAssessment));
    const isTaken = ({ contentId }: StoredAttempt) => verdicts[contentId] !== FAILED;
    const taken = attempts.filter(isTaken).map(({ ids }) => ids);
    await this.db.delete({ table, selection: oneOf('_id'), selectionArgs: [`[${taken}]`] });
    return attempts.filter((attempt) => !isTaken(attempt));
  }
}

/** From a list that SQLite has put together. */
const idsIn = (text: string) => text.split(',');

function idsOf(context: CourseContext, event: QuorvelTelemetry.Telemetry): GenerateAttemptIdRequest {
  const { userId = '', courseId = '', batchId = '' } = context;
  return { userId, contentId: event.object?.id ?? '', courseId, batchId };
}

/**
 * The first ones, as many as are few enough for a slow line. The server's verdicts name nothing but contents, so a quiz that
 * was done in two batches waits for the next request.
 */
function portionOf(attempts: StoredAttempt[]): StoredAttempt[] {
  const batches = new Map<string, string>();
  let size = 0;
  const end = attempts.findIndex(({ events, contentId, batchId }, index) => {
    const isOfOther = (batches.get(contentId) ?? batchId) !== batchId;
    batches.set(contentId, batchId);
    size += events.length;
    return index > 0 && (isOfOther || size > LARGEST_PORTION);
  });
  return end < 0 ? attempts : attempts.slice(0, end);
}

/** The attempt keeps its id however often it is sent, so that the platform knows it again when an answer was lost. */
function toAssessment({ firstTs, attemptId, events, ids: _, ...ids }: StoredAttempt) {
  return {
    assessmentTs: firstTs,
    ...ids,
    attemptId: attemptId ?? attemptIdAt(firstTs, ids),
    events: JSON.parse(`[${events}]`),
  };
}
