/*
 * Wires the content service from the container: settings and platform services are fetched by
 * token, and the handlers made from them go to ContentServiceImpl. The order of the statements
 * follows the dependencies: the markers go into the decorator, the decorator into the list, and
 * list and search into the textbook page. Nothing is kept here between calls, so a second call
 * makes a second set of handlers.
 */
import type { Container } from '../container';
import { createContentPackages } from '../content-package/create-content-packages';
import * as tokens from '../tokens';
import { ChildContentsHandler } from './child-contents-handler';
import { ContentDecorator } from './content-decorator';
import { ContentDownloads } from './content-downloads';
import { ContentList } from './content-list';
import { ContentMarkerHandler } from './content-marker-handler';
import { ContentSearch } from './content-search';
import { ContentServiceImpl } from './content-service-impl';
import { GetContentDetailsHandler } from './get-content-details-handler';
import { GetContentHeirarchyHandler } from './get-content-heirarchy-handler';
import { GetContentsHandler } from './get-contents-handler';
import { QueuedParts } from './queued-parts';
import { SearchContentHandler } from './search-content-handler';
import { TextbookPage } from './textbook-page';
import type { ContentService } from './types';

/** Puts the content service together. */
export function createContentService(c: Container): ContentService {
  const { contentServiceConfig, appConfig } = c.get(tokens.SDK_CONFIG);
  const db = c.get(tokens.DB_SERVICE);
  const api = c.get(tokens.API_SERVICE);
  const downloads = c.get(tokens.DOWNLOAD_SERVICE);
  const telemetry = c.get(tokens.TELEMETRY_SERVICE);

  // These six are made elsewhere from the same container and are only handed on to the service
  // below.
  const { importer, previewer, exporter, deletion, deleteQueue, sizes } = createContentPackages(c);

  // One instance serves both the decorator and the service itself, so both go through the same
  // handler.
  const markers = new ContentMarkerHandler(db);
  const decorator = new ContentDecorator(
    c.get(tokens.PROFILE_SERVICE),
    c.get(tokens.CONTENT_FEEDBACK_SERVICE),
    markers,
  );
  const list = new ContentList(db, new GetContentsHandler(), decorator);
  // The textbook page and the downloads get this same search, so its settings are given in one
  // place.
  const search = new ContentSearch(
    contentServiceConfig,
    api,
    c.get(tokens.SHARED_PREFERENCES),
    new SearchContentHandler(appConfig),
  );
  // The arguments go by position; a new one must take the same place here and in the constructor.
  return new ContentServiceImpl(
    new GetContentDetailsHandler(contentServiceConfig, db, api, decorator, c.get(tokens.EVENTS_BUS_SERVICE)),
    new GetContentHeirarchyHandler(contentServiceConfig, api),
    list,
    new ChildContentsHandler(db),
    search,
    new TextbookPage(list, search, c.get(tokens.CACHED_ITEM_STORE)),
    markers,
    new ContentDownloads(
      search,
      downloads,
      importer,
      telemetry,
      new QueuedParts(db, downloads),
      c.get(tokens.NETWORKINFO_SERVICE),
    ),
    previewer,
    exporter,
    deletion,
    deleteQueue,
    sizes,
  );
}
