/*
 * Puts the course service together from what the container holds. The order of construction
 * follows the dependencies: the requests and the cache need only what the container gives, the
 * syncer of content states takes both, the known courses take the cache and that syncer, and the
 * service receives them all. The known courses hold the very syncer that the service uses, so the
 * updates they count as waiting are the ones that it has still to send.
 */
import { downloadManager } from '@platform/downloads';
import type { Container } from '../container';
import { ContentEventType } from '../content/events';
import { EventNamespace } from '../events/types';
import { ENDED_PLAYS } from '../summarizer/ended-plays';
import * as tokens from '../tokens';
import { BackOff } from './back-off';
import { BatchMoves } from './batch-moves';
import { CertificateDownload } from './certificate-download';
import { ContentStatesSyncer } from './content-states-syncer';
import { CourseCache } from './course-cache';
import { CourseRequests } from './course-requests';
import { CourseServiceImpl } from './course-service-impl';
import { KnownCourses } from './known-courses';
import { OutlineRenewal } from './outline-renewal';
import { SyncAssessmentEventsHandler } from './sync-assessment-events-handler';
import type { CourseService } from './types';

export function createCourseService(c: Container): CourseService {
  const db = c.get(tokens.DB_SERVICE);
  const store = c.get(tokens.KEY_VALUE_STORE);
  const auth = c.get(tokens.AUTH_SERVICE);
  const requests = new CourseRequests(c.get(tokens.SDK_CONFIG).courseServiceConfig, c.get(tokens.API_SERVICE));
  const clock = c.get(tokens.CLOCK_OFFSET);
  const cache = new CourseCache(db, store, clock);
  const eventsBus = c.get(tokens.EVENTS_BUS_SERVICE);
  // The syncer and the service get this same function, so news from either goes out as the same
  // kind of event.
  const tellOfNews = (contentId: string) => {
    const event = { type: ContentEventType.COURSE_STATE_UPDATED, payload: { contentId } };
    eventsBus.emit({ namespace: EventNamespace.CONTENT, event });
  };
  // The syncer and the assessments' handler each get a `BackOff` of their own; the two have only
  // the auth service in common.
  const updates = new ContentStatesSyncer(db, store, cache, requests, new BackOff(auth), tellOfNews);
  const known = new KnownCourses(db, cache, updates);
  const assessments = new SyncAssessmentEventsHandler(db, requests, new BackOff(auth));
  return new CourseServiceImpl(
    requests,
    cache,
    known,
    updates,
    assessments,
    new BatchMoves(db, known, updates, assessments),
    new OutlineRenewal(known, c.get(tokens.CONTENT_SERVICE), c.get(tokens.STORAGE_SERVICE)),
    new CertificateDownload(requests, downloadManager, c.get(tokens.APP_INFO)),
    c.get(tokens.PROFILE_SERVICE),
    c.get(tokens.SHARED_PREFERENCES),
    clock,
    c.get(ENDED_PLAYS),
    tellOfNews,
  );
}
