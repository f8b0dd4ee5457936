import { downloadManager } from '@platform/downloads';
import type { Container } from '../container';
import * as tokens from '../tokens';
import { BackOff } from './back-off';
import { CertificateDownload } from './certificate-download';
import { ContentStatesSyncer } from './content-states-syncer';
import { CourseCache } from './course-cache';
import { CourseRequests } from './course-requests';
import { CourseServiceImpl } from './course-service-impl';
import { SyncAssessmentEventsHandler } from './sync-assessment-events-handler';
import type { CourseService } from './types';

export function createCourseService(c: Container): CourseService {
  const db = c.get(tokens.DB_SERVICE);
  const store = c.get(tokens.KEY_VALUE_STORE);
  const auth = c.get(tokens.AUTH_SERVICE);
  const requests = new CourseRequests(c.get(tokens.SDK_CONFIG).courseServiceConfig, c.get(tokens.API_SERVICE));
  return new CourseServiceImpl(
    requests,
    new CourseCache(store),
    new ContentStatesSyncer(db, store, requests, new BackOff(auth)),
    new SyncAssessmentEventsHandler(db, requests, new BackOff(auth)),
    new CertificateDownload(requests, downloadManager, c.get(tokens.APP_INFO)),
    c.get(tokens.PROFILE_SERVICE),
    c.get(tokens.SHARED_PREFERENCES),
  );
}
