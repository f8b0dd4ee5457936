/*
 * Checks the handler in both directions: criteria become the request for the server, and a kept
 * request or an answer becomes criteria again. The last test goes the whole way round: it builds a
 * request, maps an answer to it, and builds the next request from the criteria that come back. No
 * server is involved; the answers are written out here.
 */
import { describe, expect, it, test } from 'vitest';
import { SearchContentHandler } from './search-content-handler';
import { SearchType, SortOrder } from './values';

const handler = new SearchContentHandler({ minCompatibilityLevel: 2, maxCompatibilityLevel: 4 });
/**
 * The expected lower bound is 1, though the handler is given 2; the upper bound is the one it is
 * given.
 */
const compatibilityLevel = { min: 1, max: 4 };
/**
 * Compares what JSON would carry: keys that are undefined drop out.
 */
const sent = (value: unknown) => JSON.parse(JSON.stringify(value));

describe('a request', () => {
  it('to search carries the lists that callers give', () => {
    const request = handler.getSearchContentRequest({
      searchType: SearchType.SEARCH,
      query: 'light',
      contentTypes: ['Resource'],
      contentStatusArray: ['Live'],
      board: ['State'],
      grade: [],
      zorvCodes: ['SC6E01'],
      sortCriteria: [{ sortAttribute: 'name', sortOrder: SortOrder.ASC }],
    });
    // Lists that the caller leaves out are sent empty, whereas the empty `grade` that is given
    // leaves no filter at all.
    const none: string[] = [];
    expect(sent(request)).toEqual({
      query: 'light',
      exists: [],
      facets: [],
      sort_by: { name: 'asc' },
      filters: {
        ...{ compatibilityLevel, status: ['Live'], objectType: ['Content'], contentType: ['Resource'] },
        ...{ zorvcodes: ['SC6E01'], board: ['State'], medium: none, language: none, topic: none, purpose: none },
        ...{ channel: none, mimeType: none, subject: none },
      },
    });
  });

  it('to filter carries the values that are ticked', () => {
    const { filters } = handler.getSearchContentRequest({
      searchType: SearchType.FILTER,
      facetFilters: [
        { name: 'medium', values: [{ name: 'hindi', apply: false }] },
        {
          name: 'board',
          values: [
            { name: 'state', apply: true },
            { name: 'open', apply: false },
          ],
        },
      ],
      impliedFilters: [{ name: 'status', values: [{ name: 'Live', apply: true }] }],
      impliedFiltersMap: [{ channel: 'main' }],
    });
    // Medium has no ticked value and is absent, and of board only 'state' is left. A value from
    // `impliedFiltersMap` goes in as it is, so channel is a text and not a list.
    expect(filters).toEqual({
      ...{ compatibilityLevel, contentType: [], board: ['state'], status: ['Live'], channel: 'main' },
    });
  });

  it('kept by a page becomes criteria that ask for the same', () => {
    // `batches` stands for a filter that has no criterion of its own and must still survive the
    // way there and back. `toMatchObject` looks only at the keys it names, so nothing is asserted
    // about `empty`.
    const filters = { contentType: ['Course'], status: ['Live'], batches: { createdFor: 'x' }, empty: '' };
    const request = { filters, sort_by: { name: 'desc', size: 'asc' }, searchType: 'filter', facets: ['subject'] };
    const criteria = handler.getSearchCriteria({ request });
    expect(criteria).toMatchObject({ searchType: 'filter', offset: 0, limit: 100, contentTypes: ['Course'] });
    expect(handler.getSearchContentRequest(criteria)).toMatchObject({
      sort_by: { name: 'desc', size: 'asc' },
      facets: ['subject'],
      filters: { compatibilityLevel, contentType: ['Course'], status: ['Live'], batches: { createdFor: 'x' } },
    });
  });
});

test('a hit whose origin is JSON text has it as a record', () => {
  const criteria = { searchType: SearchType.SEARCH };
  // The cast is needed because the type of `originData` allows only a record, while the answer
  // carries text.
  const hit = {
    identifier: 'do_1',
    name: 'Light',
    mimeType: 'application/pdf',
    originData: '{"name":"Rays"}' as never,
  };
  const answer = { id: 'api', params: { resmsgid: 'm1' }, result: { content: [hit] } };
  const { contentDataList } = handler.mapSearchResponse(criteria, answer, handler.getSearchContentRequest(criteria));
  expect(contentDataList[0].originData).toEqual({ name: 'Rays' });
});

test('an answer can be refined by its facets and goes on with all other filters', () => {
  const criteria = { searchType: SearchType.SEARCH, query: 'light', board: ['State'], contentStatusArray: ['Live'] };
  const request = handler.getSearchContentRequest(criteria);
  // One count is text and one a number; both must come out as numbers.
  const values = [
    { name: 'state', count: '3' },
    { name: 'open', count: 1 },
  ];
  const answer = {
    id: 'api',
    params: { resmsgid: 'm1' },
    result: { content: [], facets: [{ name: 'board', values }] },
  };
  const result = handler.mapSearchResponse(criteria, answer, request);
  // 'state' is ticked because the criteria asked for board 'State': upper and lower case don't
  // matter here.
  expect(result.filterCriteria.facetFilters).toEqual([
    {
      name: 'board',
      values: [
        { name: 'state', count: 3, apply: true },
        { name: 'open', count: 1, apply: false },
      ],
    },
  ]);
  // Board is now carried by the ticked facet. If it also stayed among the other filters, unticking
  // it would not lift it.
  expect(result.request.filters).not.toHaveProperty('board');

  // Query, status and object type must come through from the first request, while board is rebuilt
  // from the ticks, now as 'state'.
  const refined = { ...result.filterCriteria, searchType: SearchType.FILTER };
  expect(handler.getSearchContentRequest(refined)).toMatchObject({
    query: 'light',
    filters: { compatibilityLevel, status: ['Live'], objectType: ['Content'], board: ['state'] },
  });
});
