import { CourseAssessmentEntry, KeyValueStoreEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { ContentStatesSyncer, Update } from './content-states-syncer';
import { currentAmong } from './current-batch';
import type { KnownCourses } from './known-courses';
import type { SyncAssessmentEventsHandler } from './sync-assessment-events-handler';
import { type EnrolledCourse, LearningStatus, type UnsentLesson } from './types';

type Waiting = Pick<UnsentLesson, 'courseId' | 'batchId'> & { isRefused?: boolean };

/**
 * What waits for a batch that its user has left, or that has ended and refused it, counts in the batch of that course in
 * which she is now.
 */
export class BatchMoves {
  constructor(
    private readonly db: DbService,
    private readonly known: KnownCourses,
    private readonly updates: ContentStatesSyncer,
    private readonly assessments: SyncAssessmentEventsHandler,
  ) {}

  /** Answers whether anything belongs to another batch now. What belongs to none waits until its user is in one again. */
  async follow(userId: string, courses: EnrolledCourse[]): Promise<boolean> {
    const states = (await this.updates.waiting()).filter((update) => update.userId === userId);
    const answers = await this.assessments.waitingOf(userId);
    const [movedStates, movedAnswers] = [moves(states, courses), moves(answers, courses)];
    for (const [update, batchId] of movedStates) await this.moveState(update, batchId);
    for (const [lesson, batchId] of movedAnswers) await this.moveAnswers(lesson, batchId);
    return movedStates.length + movedAnswers.length > 0;
  }

  /** The new one is stored first: when the app is closed between the two steps, the next list has it done again. */
  private async moveState(old: Update, batchId: string) {
    const update = { ...old, batchId, isRefused: undefined };
    const known = await this.known.states(update);
    // Who was in both batches may have done more there.
    const isFurther = known.some(({ contentId, status }) => contentId === old.contentId && status > (old.status ?? 0));
    if (!isFurther) await this.updates.add(update);
    await this.db.delete({
      table: KeyValueStoreEntry.TABLE_NAME,
      selection: 'key GLOB ? AND value = ?',
      selectionArgs: ['updateContentState*', JSON.stringify(old)],
    });
  }

  private moveAnswers({ userId, contentId, courseId, batchId: old }: UnsentLesson, batchId: string): Promise<number> {
    return this.db.update({
      table: CourseAssessmentEntry.TABLE_NAME,
      selection: 'user_id = ? AND content_id = ? AND course_id = ? AND batch_id = ?',
      selectionArgs: [userId, contentId, courseId, old],
      modelJson: { batch_id: batchId },
    });
  }
}

/** Those that no batch of the user's will take, each with the batch of its course in which she learns now. */
function moves<T extends Waiting>(waiting: T[], courses: EnrolledCourse[]): [T, string][] {
  return waiting.flatMap((each): [T, string][] => {
    const own = courses.filter(({ courseId }) => courseId === each.courseId);
    const old = own.find(({ batchId }) => batchId === each.batchId);
    const isLost = !old || (each.isRefused && old.batch?.status === LearningStatus.COMPLETED);
    const next = isLost && currentAmong(own);
    return next ? [[each, next.batchId]] : [];
  });
}
