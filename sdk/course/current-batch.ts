import { type EnrolledCourse, LearningStatus } from './types';

/** Where somebody who is in several batches of a course learns: in one that is running, or else in one that hasn't ended. */
export const currentAmong = <T extends Pick<EnrolledCourse, 'batch'>>(places: readonly T[]): T | undefined =>
  places.find(({ batch }) => batch?.status === LearningStatus.IN_PROGRESS) ??
  places.find(({ batch }) => batch?.status !== LearningStatus.COMPLETED);
