import { downloadManager } from '@platform/downloads';
import type { Container } from '../container';
import * as tokens from '../tokens';
import { BackOff } from './back-off';
import { BatchMoves } from './batch-moves';
import { CertificateDownload } from './certificate-download';
import { ContentStatesSyncer } from './content-states-syncer';
import { CourseCache } from './course-cache';
import { CourseRequests } from './course-requests';
import { CourseServiceImpl } from './course-service-impl';
import { KnownCourses } from './known-courses';
import { SyncAssessmentEventsHandler } from './sync-assessment-events-handler';
import type { CourseService } from './types';

export function createCourseService(c: Container): CourseService {
  const db = c.get(tokens.DB_SERVICE);
  const store = c.get(tokens.KEY_VALUE_STORE);
  const auth = c.get(tokens.AUTH_SERVICE);
  const requests = new CourseRequests(c.get(tokens.SDK_CONFIG).courseServiceConfig, c.get(tokens.API_SERVICE));
  const clock = c.get(tokens.CLOCK_OFFSET);
  const cache = new CourseCache(db, store, clock);
  const updates = new ContentStatesSyncer(db, store, cache, requests, new BackOff(auth));
  const known = new KnownCourses(db, cache, updates);
  return new CourseServiceImpl(
    requests,
    cache,
    known,
    updates,
    new SyncAssessmentEventsHandler(db, requests, new BackOff(auth)),
    new BatchMoves(db, known, updates),
    new CertificateDownload(requests, downloadManager, c.get(tokens.APP_INFO)),
    c.get(tokens.PROFILE_SERVICE),
    c.get(tokens.SHARED_PREFERENCES),
    c.get(tokens.EVENTS_BUS_SERVICE),
    clock,
  );
}
