/*
 * Sends the queries of a search page and brings the answers of two different sources into one
 * shape, `Found`. Keyword searches and completions are posted directly over HTTP, while a search
 * by ticked filters goes through the SDK's content service. The navigation state is read once for
 * each instance, and its content types go into every request to the partner. Those requests wait
 * for the sub-organisation ids, and nothing of them starts before somebody subscribes.
 */
import { HttpClient } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type ContentData, type ContentSearchCriteria, type ContentSearchResult, SearchType } from '@sdk';
import { readFacets, readRecords } from '@sdk/content/read-record';
import { createFilterCriteria } from '@sdk/content/search-content-handler';
import { PageId, Search } from '@src/app/constants';
import { AppConfig } from '@src/config/app-config';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { NavigationService } from '@src/services/navigation.service';
import { subOrgIds } from '@src/util/sub-org-ids';
import { defer, map, type Observable, switchMap } from 'rxjs';
import { audienceOf } from '../resources/explore-books/explore-search';
import { withAnsweredFacets } from './filters/facets';
import type { SearchNavState } from './nav-state';

/** What a search has found, whoever was asked. */
export interface Found {
  contents: ContentData[];
  messageId: string;
  /** What was asked, as telemetry reports it. */
  request: unknown;
  /** Asks the same again, and offers the facets to narrow it by. */
  filterCriteria?: ContentSearchCriteria;
  /** What the partner has searched in place of a misspelt query. */
  didYouMean?: string;
}

/**
 * The type argument of `post` checks nothing at run time, so every field is optional and
 * `foundByPartner` has to test before it reads.
 */
interface PartnerAnswer {
  /**
   * Part of the body, not the HTTP status: `post` hands over the body alone.
   */
  status?: number;
  request?: unknown;
  filterCriteria?: ContentSearchCriteria;
  result?: {
    data?: { params?: { resmsgid?: string }; result?: { content?: ContentData[]; facets?: unknown } };
    did_you_mean?: string;
  };
}

/**
 * Counted as `length` counts: "ab" is refused and "abc" passes. A shorter text passes only through
 * `SHORT_WORD`, as the two letters of "जल" do.
 */
const SHORTEST_QUERY = 3;
/** Outside the Latin script, many a word has no more than two signs. */
const SHORT_WORD = /(?!\p{Script=Latin})\p{L}[\p{L}\p{M}]/u;

/** Whether a text is long enough to be searched. */
export const isSearchable = (text: string): boolean => text.length >= SHORTEST_QUERY || SHORT_WORD.test(text);

const { apiBaseUrl, apiConstants, baseUrls, environment, rootOrgId } = AppConfig;
const PARTNER = apiBaseUrl + baseUrls.quorvel;

/** The requests of one search page. Typed words go to the partner, who corrects and completes them; the rest to the platform. */
@Injectable()
export class Searches {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly http = inject(HttpClient);
  private readonly translate = inject(TranslateService);
  private readonly state = inject(NavigationService).state<SearchNavState>();
  /**
   * A copy of the page's list, or an empty one when the state has none. All requests of this
   * instance share it, so it must not be changed in place.
   */
  private readonly contentTypes = [...(this.state.contentType ?? [])];

  /**
   * `defer` makes each subscription look up the ids and build the envelope anew. An answer that
   * `foundByPartner` refuses reaches the subscriber as an error.
   */
  byKeywords(query: string, skipAutoCorrect: 0 | 1): Observable<Found> {
    const address = `${PARTNER}${apiConstants.search}?skipAutoCorrect=${skipAutoCorrect}`;
    return defer(subOrgIds).pipe(
      switchMap((createdFor) => this.http.post<PartnerAnswer>(address, this.envelope(query, createdFor))),
      map((answer) => foundByPartner(answer, this.criteria(query))),
    );
  }

  byFilter(ticked: ContentSearchCriteria): Observable<Found> {
    // The two fixed keys follow the spread, so they win over whatever `ticked` carries, and the
    // caller's object stays unchanged.
    const criteria = { ...ticked, mode: 'hard', searchType: SearchType.FILTER };
    return this.contents.searchContent(criteria).pipe(
      map((answer) => ({
        ...foundByPlatform(answer),
        request: answer.filterCriteria,
        filterCriteria: withAnsweredFacets(criteria, answer.filterCriteria.facetFilters),
      })),
    );
  }

  /**
   * An answer without suggestions becomes an empty list, but a failed request stays an error;
   * `Suggestions` catches it.
   */
  getAutoComplete(query: string): Observable<string[]> {
    const boards = this.appGlobal.getCurrentUser()?.board;
    // A function, because `createdFor` is known only once `subOrgIds` has answered. `isACourse` is
    // true for every source but the library, even when the state names none.
    const request = (createdFor: string[] | null) => ({
      filters: {
        board: boards?.length ? boards : null,
        contentType: this.contentTypes,
        createdFor,
        isACourse: this.state.source !== PageId.LIBRARY,
      },
      limit: 20,
      query,
      sort_by: {},
      softConstraints: { badgeAssertions: 98, board: 99 },
      mode: 'soft',
      facets: Search.FACETS,
      offset: 0,
    });
    const address = PARTNER + apiConstants.searchAutoComplete;
    return defer(subOrgIds).pipe(
      switchMap((ids) => this.http.post<{ result?: { suggestions?: string[] } }>(address, { request: request(ids) })),
      map(({ result }) => result?.suggestions ?? []),
    );
  }

  /**
   * Used twice for a keyword search: in the envelope, and again when the answer arrives. The
   * facets are copied to keep the shared constant out of reach of later changes.
   */
  private criteria(query: string): ContentSearchCriteria {
    return {
      searchType: SearchType.SEARCH,
      query,
      contentTypes: this.contentTypes,
      facets: [...Search.FACETS],
      mode: 'soft',
      languageCode: this.translate.getCurrentLang() ?? '',
    };
  }

  /**
   * Describes a whole request to the platform as plain data. The headers built here travel inside
   * the posted body and are not those of the post itself.
   */
  private envelope(query: string, createdFor: string[] | null): object {
    const request = {
      ...this.criteria(query),
      audience: audienceOf(this.appGlobal.isUserLoggedIn(), this.appGlobal.getGuestUserType()),
      framework: '',
      limit: 100,
      offset: 0,
      exists: [],
      filters: {
        compatibilityLevel: { min: 1, max: 4 },
        objectType: ['Content'],
        contentType: this.contentTypes,
        ...{ medium: [], board: [], language: [], topic: [], purpose: [], channel: [], mimeType: [], subject: [] },
        createdFor,
      },
    };
    // `ts` is taken after the ids have arrived, in UTC, so a repeated subscription carries a new
    // time.
    const headers = {
      'X-Channel-Id': rootOrgId,
      ts: new Date().toISOString(),
      'X-App-Id': 'production.production.mobile',
      'Content-Type': 'application/json',
      Accept: 'application/json',
      'X-Source': 'mobile',
    };
    return { url: environment + apiConstants.veskSearch, headers, body: { request } };
  }
}

/** The partner reports a failure inside an answer that has arrived well. */
function foundByPartner(answer: PartnerAnswer, asked: ContentSearchCriteria): Found {
  // The default steps in only for `undefined`; a `null` request would be passed on as it is.
  const { status, result, request = asked, filterCriteria: told } = answer;
  if (status !== 200 || !result?.data?.result) throw new Error(`The partner's search has no result (status ${status})`);
  const { content, facets } = result.data.result;
  // The facets belong to the words really searched: asked "sciense" and corrected to "science",
  // the criteria carry "science".
  const searched = { ...asked, query: result.did_you_mean || asked.query };
  // Only a fallback: criteria from the partner that hold facet filters take precedence below.
  const { filterCriteria } = createFilterCriteria(searched, facets);
  return {
    contents: readRecords(content),
    messageId: result.data.params?.resmsgid ?? '',
    request,
    filterCriteria: told?.facetFilters ? { ...told, facetFilters: readFacets(told.facetFilters) } : filterCriteria,
    didYouMean: result.did_you_mean,
  };
}

/**
 * `byFilter`, the one caller, replaces `request` and `filterCriteria` with its own values.
 * `didYouMean` stays unset.
 */
function foundByPlatform({ contentDataList, responseMessageId, request, filterCriteria }: ContentSearchResult): Found {
  return { contents: contentDataList, messageId: responseMessageId, request, filterCriteria };
}
