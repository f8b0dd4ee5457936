/*
 * Builds the page service from the container. One default handler loads pages for the course
 * handler, the handler of printed codes and the service itself, so all of them go through the same
 * cache store.
 */
import type { Container } from '../container';
import { CodeContents } from '../content/code-contents';
import * as tokens from '../tokens';
import { CoursePageHandler } from './course-page-handler';
import { DefaultPageHandler } from './default-page-handler';
import { PageAssembleServiceImpl } from './page-assemble-service-impl';
import type { PageAssembleService } from './types';
import { ZorvPageHandler } from './zorv-page-handler';

/** Puts the service of assembled pages together. */
export function createPageAssembleService(c: Container): PageAssembleService {
  // The service writes the followed organisation here and the course handler reads it, so both
  // must get the same preferences.
  const preferences = c.get(tokens.SHARED_PREFERENCES);
  const pages = new DefaultPageHandler(
    c.get(tokens.SDK_CONFIG).pageServiceConfig,
    c.get(tokens.API_SERVICE),
    c.get(tokens.CACHED_ITEM_STORE),
  );
  const coursePages = new CoursePageHandler(
    pages,
    c.get(tokens.AUTH_SERVICE),
    c.get(tokens.PROFILE_SERVICE),
    c.get(tokens.FRAMEWORK_SERVICE),
    c.get(tokens.SYSTEM_SETTINGS_SERVICE),
    preferences,
  );
  const zorvPages = new ZorvPageHandler(pages, new CodeContents(c.get(tokens.DB_SERVICE)));
  return new PageAssembleServiceImpl(pages, coursePages, zorvPages, preferences);
}
