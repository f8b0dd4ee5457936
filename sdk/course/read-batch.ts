import { toLocalIso } from '../util/dates';
import type { CourseBatch, EnrolledCourse } from './types';

const BEGINS_WITH_DAY = /^\d{4}-\d{2}-\d{2}/;
const DAY_LENGTH = 10;

/** Brings a batch, as the platform has written it, into the form that all readers rely on: days, and a status in figures. */
export function readBatch<Batch extends Partial<CourseBatch>>(written: Batch): Batch {
  const { status, startDate, endDate, enrollmentEndDate } = written;
  return {
    ...written,
    status: figureOf(status),
    startDate: dayOf(startDate),
    endDate: dayOf(endDate),
    enrollmentEndDate: dayOf(enrollmentEndDate),
  };
}

/** The same for the batches in a user's list. An entry that names no course can't be shown, and is left out. */
export const readEnrolments = (written: readonly EnrolledCourse[]): EnrolledCourse[] =>
  written
    .filter((each) => each?.courseId)
    .map((course) => ({
      ...course,
      contentId: course.contentId ?? course.courseId,
      status: figureOf(course.status),
      contentStatus: textOf(course.contentStatus),
      batch: course.batch ? readBatch(course.batch) : undefined,
    }));

const figureOf = (status: unknown) => (status === undefined || status === null ? undefined : Number(status));

/** Some platforms write the record itself in the place of its text. */
const textOf = (record?: string | object | null) =>
  record && typeof record === 'object' ? JSON.stringify(record) : (record ?? undefined);

/** Some platforms write a time, in words or in milliseconds. Nothing for what may be another day than it looks like. */
function dayOf(date: unknown): string | undefined {
  if (typeof date !== 'number' && !BEGINS_WITH_DAY.test(String(date))) return undefined;
  if (typeof date === 'string' && date.length === DAY_LENGTH) return date;
  const time = new Date(date as string | number);
  return isNaN(time.getTime()) ? undefined : toLocalIso(time).slice(0, DAY_LENGTH);
}
