import { oneOf } from '../db/conditions';
import { CourseAssessmentEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { singleFlight } from '../util/concurrency';
import { digest } from '../util/hash';
import type { BackOff } from './back-off';
import type { Assessment, CourseRequests } from './course-requests';
import { type CourseContext, type GenerateAttemptIdRequest, LearningStatus } from './types';

const table = CourseAssessmentEntry.TABLE_NAME;
const ASSESSMENTS_AT_ONCE = 25;

const OLDEST_ASSESSMENTS = `SELECT user_id AS userId, content_id AS contentId, course_id AS courseId, batch_id AS batchId,
    MIN(created_at) AS firstTs, group_concat(assessment_event, ',' ORDER BY _id) AS events, group_concat(_id) AS ids
  FROM ${table} WHERE user_id = ? GROUP BY content_id, course_id, batch_id ORDER BY firstTs LIMIT ?`;

type KeptAssessment = GenerateAttemptIdRequest & { firstTs: number; events: string; ids: string };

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

/** Sends the answers given in courses to the platform, and keeps those that it can't deliver. Nothing here fails. */
export class SyncAssessmentEventsHandler {
  /** Sends what earlier uploads left behind, user by user: one whose answers are refused holds up nobody else. */
  readonly uploadKept = singleFlight(async () => {
    try {
      const users = await this.db.execute<{ id: string }>(`SELECT DISTINCT user_id AS id FROM ${table}`);
      for (const { id } of users) await this.backOff.attempt(id, () => this.uploadKeptOf(id));
    } catch (error) {
      console.error('The kept answers could not be read', error);
    }
  });

  constructor(
    private readonly db: DbService,
    private readonly requests: CourseRequests,
    private readonly backOff: BackOff,
  ) {}

  /** Settles when the answers are delivered or kept. After a delivery the kept ones follow. */
  async uploadCaptured(captured: CapturedAnswers[]): Promise<void> {
    const assessments = captured.map(({ context, events }) =>
      toAssessment(idsOf(context, events[0]), Math.min(...events.map(({ ets }) => ets)), events),
    );
    try {
      if (assessments.length) await this.requests.uploadAssessments(assessments);
    } catch {
      return this.keep(captured).catch((error) => console.error('Answers could not be kept', error));
    }
    void this.uploadKept();
  }

  private async keep(captured: CapturedAnswers[]): Promise<void> {
    // Answers in a batch that has ended are offered once and not kept: the server may refuse them for good.
    const open = captured.filter(({ context }) => context.batchStatus !== LearningStatus.COMPLETED);
    const rows = open.flatMap(({ context, events }) =>
      events.map((event) => {
        const { userId, contentId, courseId, batchId } = idsOf(context, event);
        this.backOff.forget(userId);
        return [JSON.stringify(event), event.ets, userId, contentId, courseId, batchId];
      }),
    );
    await this.db.executeMany(
      `INSERT INTO ${table} (assessment_event, created_at, user_id, content_id, course_id, batch_id)
        VALUES (?, ?, ?, ?, ?, ?)`,
      rows,
    );
  }

  private async uploadKeptOf(userId: string): Promise<boolean> {
    for (;;) {
      const kept = await this.db.execute<KeptAssessment>(OLDEST_ASSESSMENTS, false, [userId, ASSESSMENTS_AT_ONCE]);
      if (!kept.length) return true;
      await this.requests.uploadAssessments(
        kept.map((each) => toAssessment(each, each.firstTs, JSON.parse(`[${each.events}]`))),
      );
      await this.db.delete({ table, selection: oneOf('_id'), selectionArgs: [`[${kept.map(({ ids }) => ids)}]`] });
    }
  }
}

function idsOf(context: CourseContext, event: QuorvelTelemetry.Telemetry): GenerateAttemptIdRequest {
  const { userId = '', courseId = '', batchId = '' } = context;
  return { userId, contentId: event.object?.id ?? '', courseId, batchId };
}

function toAssessment(ids: GenerateAttemptIdRequest, assessmentTs: number, events: Assessment['events']): Assessment {
  const { userId, contentId, courseId, batchId } = ids;
  return { assessmentTs, userId, contentId, courseId, batchId, attemptId: generateAttemptId(ids), events };
}
