/*
 * Loads a page through the cache store, which is given a callback for asking the server. The
 * criteria go out whole as the request, while `toPageId` derives from them the id the page is kept
 * under. Requests with the same id share one kept page.
 */
import { appRequest, askForResult } from '../api/ask-platform';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import type { CachedItemStore } from '../store/types';
import { digest } from '../util/hash';
import { readPage } from './read-page';
import { type PageAssemble, type PageAssembleCriteria, PageName } from './types';

const ITEM_KEY = 'page_assemble-';

/** Reads pages from the server, and keeps them. */
export class DefaultPageHandler {
  constructor(
    private readonly config: SdkConfig['pageServiceConfig'],
    private readonly api: ApiService,
    private readonly cachedItems: CachedItemStore,
  ) {}

  handle(criteria: PageAssembleCriteria): Promise<PageAssemble> {
    return this.cachedItems.getFrom(criteria.from, {
      id: toPageId(criteria),
      itemKey: ITEM_KEY,
      fromServer: () => this.fromServer(criteria),
    });
  }

  private async fromServer(criteria: PageAssembleCriteria): Promise<PageAssemble> {
    const operation = criteria.name === PageName.ZORV_CODE ? 'zorv/assemble' : 'page/assemble?orgdetails=orgName';
    const request = appRequest(HttpRequestType.POST, `${this.config.apiPath}/${operation}`)
      .withHost(this.config.host)
      .withBody({ request: criteria })
      .build();
    return readPage((await askForResult<{ response: PageAssemble }>(this.api, request)).response);
  }
}

/** Tells the cached pages apart. */
function toPageId({ name, organisationId = '', source, mode = '', filters, sections }: PageAssembleCriteria): string {
  // `JSON.stringify` follows the order of members, so the same filters written in another order
  // make another id.
  const digests = [filters, sections].map((each) => (each ? digest(JSON.stringify(each)) : ''));
  // A bare name 'Resource' gives 'Resource--app--', and so does the same with source 'app'. `from`
  // is left out, so a page is found again whichever way it was first loaded.
  return [name, organisationId, source || 'app', mode, digests.join('')].join('-');
}
