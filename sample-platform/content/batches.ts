/*
 * Turns a batch, whose start, end and enrolment end are offsets in days from the given time, into
 * a record with calendar dates and a status. The dates therefore move along with the time that is
 * passed in.
 */
import { channelOf, STATE_TENANT } from '../data/organisations';
import type { Json } from '../http';
import { collections, type Batch } from './library';

const DAY = 24 * 60 * 60 * 1000;
const STATUS = { notStarted: 0, running: 1, ended: 2 };

/**
 * Gives the UTC date. An infinite offset would make toISOString throw, so batchRecord puts null
 * for an open end.
 */
const day = (now: number, offset: number) => new Date(now + offset * DAY).toISOString().slice(0, 10);

/** A batch as it stands at the given time. */
export function batchRecord(batch: Batch, now: number): Json {
  // A batch with an end of 0 is still running. Creation lies 20 days before the earlier of start
  // and now: a start of -30 gives -50.
  const { id, courseId, name, start, end, enrolmentEnd, enrolmentType, hasCertificate, hasCreator } = batch;
  const { framework, title } = collections.get(courseId)!;
  return {
    id,
    identifier: id,
    batchId: id,
    courseId,
    name,
    description: title,
    enrollmentType: enrolmentType,
    status: start > 0 ? STATUS.notStarted : end < 0 ? STATUS.ended : STATUS.running,
    startDate: day(now, start),
    endDate: end < Infinity ? day(now, end) : null,
    enrollmentEndDate: enrolmentEnd < Infinity ? day(now, enrolmentEnd) : null,
    createdDate: day(now, Math.min(start, 0) - 20),
    createdBy: 'user-rohan-das',
    ...(hasCreator && { creatorDetails: { firstName: 'Rohan', lastName: 'Das' } }),
    createdFor: [channelOf(framework), STATE_TENANT],
    hashTagId: channelOf(framework),
    ...(hasCertificate && {
      cert_templates: { completion: { name: 'Certificate of completion', identifier: 'completion' } },
    }),
  };
}
