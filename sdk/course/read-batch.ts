import { toLocalIso } from '../util/dates';
import type { CourseBatch, EnrolledCourse } from './types';

const BEGINS_WITH_DAY = /^\d{4}-\d{2}-\d{2}/;
const DAY_LENGTH = 10;
const MILLISECONDS = /^\d{12,}$/;

/** Brings a batch, as the platform has written it, into the form that all readers rely on: days, and a status in figures. */
export function readBatch<Batch extends Partial<CourseBatch>>(written: Batch): Batch {
  const { status, startDate, endDate, enrollmentEndDate, cert_templates: certificates } = written;
  return {
    ...written,
    status: figureOf(status),
    startDate: dayOf(startDate),
    endDate: dayOf(endDate),
    enrollmentEndDate: dayOf(enrollmentEndDate),
    cert_templates: Object.keys(certificates ?? {}).length ? certificates : undefined,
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
  const text = String(date);
  const isCount = MILLISECONDS.test(text);
  if (!isCount && !BEGINS_WITH_DAY.test(text)) return undefined;
  if (text.length === DAY_LENGTH) return text;
  const time = new Date(isCount ? Number(text) : text);
  return isNaN(time.getTime()) ? undefined : toLocalIso(time).slice(0, DAY_LENGTH);
}
