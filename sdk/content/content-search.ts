import { firstValueFrom } from 'rxjs';
import { appRequest, askForAnswer } from '../api/ask-platform';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import { FrameworkKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { readRecords } from './read-record';
import type { ContentData } from './records';
import type { SearchContentHandler, SearchResponse } from './search-content-handler';
import type { ContentSearchCriteria, ContentSearchResult, SearchRequest, StoredSearchRequest } from './search-types';

/** The server answers at most so many contents where a search names no limit. */
const IDS_PER_SEARCH = 100;

/** Searches the platform's contents. */
export class ContentSearch {
  constructor(
    private readonly config: SdkConfig['contentServiceConfig'],
    private readonly api: ApiService,
    private readonly preferences: SharedPreferences,
    private readonly handler: SearchContentHandler,
  ) {}

  async searchContent(
    criteria: ContentSearchCriteria,
    storedRequest?: StoredSearchRequest,
  ): Promise<ContentSearchResult> {
    const { languageCode } = criteria;
    const complete = storedRequest
      ? { ...this.handler.getSearchCriteria(storedRequest), languageCode }
      : { ...criteria, limit: criteria.limit || 100, offset: criteria.offset ?? 0 };
    const request = this.handler.getSearchContentRequest(complete);
    const response = await this.post(request, await this.languageParameters(languageCode));
    return this.handler.mapSearchResponse(complete, response, request);
  }

  /** The contents of these ids that have one of the statuses, with what a download needs to know. */
  async findByIds(identifiers: string[], statuses: string[], fields?: string[]): Promise<ContentData[]> {
    const found: ContentData[] = [];
    for (let i = 0; i < identifiers.length; i += IDS_PER_SEARCH) {
      const portion = identifiers.slice(i, i + IDS_PER_SEARCH);
      const { result } = await this.post(this.handler.getContentSearchFilter(portion, statuses, fields));
      found.push(...readRecords<ContentData>(result.content));
    }
    return found;
  }

  private async languageParameters(languageCode?: string): Promise<Record<string, string> | undefined> {
    const framework = await firstValueFrom(
      this.preferences.getString(FrameworkKeys.KEY_ACTIVE_CHANNEL_ACTIVE_FRAMEWORK_ID),
    );
    return framework && languageCode ? { framework, lang: languageCode, orgdetails: 'orgName' } : undefined;
  }

  private async post(request: SearchRequest, parameters?: Record<string, string>): Promise<SearchResponse> {
    const query = parameters ? `?${new URLSearchParams(parameters)}` : '';
    const post = appRequest(HttpRequestType.POST, `${this.config.searchApiPath}/search${query}`)
      .withHost(this.config.host)
      .withBody({ request })
      .build();
    return askForAnswer(this.api, post);
  }
}
