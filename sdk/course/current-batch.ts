import { type EnrolledCourse, LearningStatus } from './types';

const { IN_PROGRESS, COMPLETED } = LearningStatus;

/**
 * Where somebody who is in several batches of a course learns: in one that is running, and best in one that she hasn't
 * finished, or else in one that hasn't ended. Of several, the last in her list.
 */
export function currentAmong<T extends Pick<EnrolledCourse, 'batch' | 'completionPercentage'>>(
  places: readonly T[],
): T | undefined {
  const running = places.filter(({ batch }) => batch?.status === IN_PROGRESS);
  const unfinished = running.filter(({ completionPercentage }) => completionPercentage !== 100);
  return unfinished.at(-1) ?? running.at(-1) ?? places.findLast(({ batch }) => batch?.status !== COMPLETED);
}
