/*
 * Builds the request for the batches of a course that are open to join, and sorts a list of
 * batches into running ones and the rest.
 */
import {
  type CourseBatch,
  type CourseBatchesRequest,
  CourseBatchStatus,
  CourseEnrollmentType,
  LearningStatus,
} from '@sdk';
import { BatchConstants } from '@src/app/constants';

/** The batches that anybody may join, the newest first. */
export const openBatchesOf = (courseId: string): CourseBatchesRequest => ({
  filters: {
    courseId,
    enrollmentType: CourseEnrollmentType.OPEN,
    status: [CourseBatchStatus.NOT_STARTED, CourseBatchStatus.IN_PROGRESS],
  },
  sort_by: { createdDate: 'desc' },
  fields: [...BatchConstants.REQUIRED_FIELDS],
});

/**
 * Each batch lands in exactly one list and keeps its order; any status other than IN_PROGRESS
 * counts as upcoming.
 */
export const splitBatches = (batches: readonly CourseBatch[]) => ({
  ongoingBatches: batches.filter(({ status }) => status === LearningStatus.IN_PROGRESS),
  upcommingBatches: batches.filter(({ status }) => status !== LearningStatus.IN_PROGRESS),
});
