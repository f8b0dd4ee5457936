import { type EnrolledCourse, LearningStatus } from './types';

const { IN_PROGRESS, COMPLETED } = LearningStatus;

type Place = Pick<EnrolledCourse, 'batch' | 'completionPercentage'>;

/**
 * Where somebody who is in several batches of a course learns: in one that is running, and best in one that she hasn't
 * finished, or else in one that hasn't ended.
 */
export function currentAmong<T extends Place>(places: readonly T[]): T | undefined {
  const running = places.filter(({ batch }) => batch?.status === IN_PROGRESS);
  const unfinished = running.filter(({ completionPercentage }) => completionPercentage !== 100);
  return (
    furthestAmong(unfinished) ??
    furthestAmong(running) ??
    furthestAmong(places.filter(({ batch }) => batch?.status !== COMPLETED))
  );
}

/** Where she has done most; of several, the last in her list. */
export const furthestAmong = <T extends Place>(places: readonly T[]): T | undefined =>
  places.toSorted((a, b) => percentOf(a) - percentOf(b)).at(-1);

const percentOf = ({ completionPercentage }: Place) => Number(completionPercentage) || 0;
