/*
 * Runs details, trees, searches, downloads and textbook pages through real handlers over one
 * shared database, with a platform behind them. `readers` wires the handlers from a single set of
 * services, so a search, its preferences and the events it leads to can be observed together.
 * Tests that need known answers start a scripted platform instead, and `downloadsOf` puts
 * recording stubs where packages would be fetched. Rows stored by a test stand for what is on the
 * device; a spy on `fetch` then shows whether the network was needed. Since rows and spies outlive
 * a test, both are cleared around each one.
 */
import { EMPTY, firstValueFrom, of, throwError } from 'rxjs';
import { afterEach, beforeAll, beforeEach, describe, expect, inject, it, test, vi } from 'vitest';
import { createServices, startScripted } from '../api/testing/scripted-platform';
import { NetworkError } from '../api/types';
import type { DbService } from '../db/types';
import type { DownloadRequest, DownloadService } from '../download/types';
import type { ContentFeedbackService } from '../feedback/types';
import { memoryCache } from '../framework/testing/memory-cache';
import { serviceSettings } from '../service-settings';
import type { SdkTelemetryService, TelemetryInteractRequest } from '../telemetry/types';
import { ContentDecorator } from './content-decorator';
import { ContentDownloads } from './content-downloads';
import { ContentList } from './content-list';
import { ContentMarkerHandler } from './content-marker-handler';
import { ContentSearch } from './content-search';
import { GetContentDetailsHandler } from './get-content-details-handler';
import { GetContentHeirarchyHandler } from './get-content-heirarchy-handler';
import { GetContentsHandler } from './get-contents-handler';
import { QueuedParts } from './queued-parts';
import { SearchContentHandler } from './search-content-handler';
import { contentRow, openDatabase, profilesOf, store } from './testing';
import { TextbookPage } from './textbook-page';
import { MimeType, SearchType, SortOrder, State } from './values';

const { appConfig, contentServiceConfig } = serviceSettings();

/**
 * Set in `beforeAll`, so `readers` and `downloadsOf`, which hand it on by value, may be called
 * only from within a test.
 */
let db: DbService;
beforeAll(async () => {
  db = await openDatabase();
});
// A row left behind would change the next test: a stored "magnets" would be answered from the
// device where the server's answer is expected.
beforeEach(() => db.execute('DELETE FROM content'));
// Gives `fetch` back after `goOffline`; otherwise later tests would stay offline.
afterEach(() => vi.restoreAllMocks());

/**
 * `textbooks` searches through the same `search` that is returned, and its cache uses the same
 * preferences. The feedback service is an empty object, so a call to one of its methods would
 * throw.
 */
function readers({ api, eventsBus, events, preferences }: ReturnType<typeof createServices>) {
  const profiles = profilesOf('asha');
  const decorator = new ContentDecorator(profiles, {} as ContentFeedbackService, new ContentMarkerHandler(db));
  const search = new ContentSearch(contentServiceConfig, api, preferences, new SearchContentHandler(appConfig));
  const list = new ContentList(db, new GetContentsHandler(), decorator);
  return {
    details: new GetContentDetailsHandler(contentServiceConfig, db, api, decorator, eventsBus),
    hierarchy: new GetContentHeirarchyHandler(contentServiceConfig, api),
    search,
    textbooks: new TextbookPage(list, search, memoryCache(3_600_000, preferences)),
    events,
  };
}
/**
 * Take the handlers and `events` from the same call: each call wires its own set of services.
 */
const onPlatform = () => readers(createServices(inject('platformUrl')));
/**
 * Rejects with a TypeError, as `fetch` does when a connection fails. The spy is returned so that a
 * test can check whether a request was tried at all.
 */
const goOffline = () => vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));

describe('the details of a content', () => {
  it('on the device are answered at once, and then come the news of the server', async () => {
    const { details, events } = onPlatform();
    // An update is only seen between two versions above 0, so the local one is 0.5: low enough for
    // the server's to be higher, yet not 0.
    await store(db, 'content', [contentRow({ identifier: 'magnets', name: 'Old magnets', pkgVersion: 0.5 })]);
    const content = await details.handle({ contentId: 'magnets' });
    expect(content).toMatchObject({ contentData: { name: 'Old magnets' }, isAvailableLocally: true });
    // Still empty here, which shows that `handle` didn't wait for the server before it answered.
    expect(events).toEqual([]);

    // The request goes on after `handle` has resolved, so the events have to be waited for, here
    // up to 10 seconds.
    await vi.waitFor(() => expect(events).toHaveLength(2), 10_000);
    const size = expect.any(Number);
    // The order counts: the update is announced before the server's data. An extra event would
    // fail the comparison too.
    expect(events).toEqual([
      { type: 'UPDATE', payload: { contentId: 'magnets', size } },
      {
        type: 'SERVER_CONTENT_DATA',
        payload: {
          ...{ contentId: 'magnets', size, streamingUrl: expect.stringContaining('/magnets') },
          licenseDetails: expect.objectContaining({ name: 'CC BY 4.0' }),
        },
      },
    ]);
    // With `emitUpdateIfAny: false` no request is made, so the rating must come from what the
    // first call kept. The name stays that of the device, as the server's data don't replace the
    // local ones.
    expect(await details.handle({ contentId: 'magnets', emitUpdateIfAny: false })).toMatchObject({
      contentData: { name: 'Old magnets', me_averageRating: expect.any(Number) },
      isUpdateAvailable: true,
    });
  });

  it('that is not on the device come from the server', async () => {
    // A content without markers gets an empty list when markers are asked for. `contentType` is in
    // lower case here, unlike the "TextBook" within `contentData` in the tree below.
    expect(await onPlatform().details.handle({ contentId: 'magnets', attachContentMarker: true })).toMatchObject({
      ...{ identifier: 'magnets', isAvailableLocally: false, contentType: 'resource', contentMarkers: [] },
      contentData: { name: 'Magnets All Around' },
    });
  });

  it('are there offline, but only of contents on the device', async () => {
    const { details, events } = onPlatform();
    await store(db, 'content', [contentRow({ identifier: 'magnets' })]);
    const network = goOffline();
    expect((await details.handle({ contentId: 'magnets' })).identifier).toBe('magnets');
    // "compass" has no row to fall back on, so here the failed request reaches the caller, while
    // for "magnets" it stays unnoticed.
    await expect(details.handle({ contentId: 'compass' })).rejects.toThrow(NetworkError);
    expect(network).toHaveBeenCalled();
    expect(events).toEqual([]);
  });

  // The first case turns the refresh off by the request, the second by the row alone: a collection
  // with visibility "Parent" is a unit, and its request is left at the defaults.
  test.each([
    ['an explicit wish', {}, { emitUpdateIfAny: false }],
    ['a chapter', { mimeType: MimeType.COLLECTION, visibility: 'Parent' }, {}],
  ])('do not reach for the server for %s', async (_, data, request) => {
    await store(db, 'content', [contentRow({ identifier: 'x', ...data })]);
    const network = goOffline();
    await onPlatform().details.handle({ contentId: 'x', ...request });
    expect(network).not.toHaveBeenCalled();
  });

  it('ask for no news while the phone knows that it has no connection', async () => {
    await store(db, 'content', [contentRow({ identifier: 'magnets' })]);
    const network = goOffline();
    const { details } = onPlatform();
    // Holds for one reading only, which the call for "magnets" uses up. The call for "compass"
    // then sees the browser's real value.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValueOnce(false);
    await details.handle({ contentId: 'magnets' });
    await expect(details.handle({ contentId: 'compass' })).rejects.toThrow(NetworkError);
    // The one request is for "compass", which can't be answered otherwise. Had "magnets" asked for
    // news as well, there would be two.
    expect(network).toHaveBeenCalledOnce();
  });
});

it('reads the tree of a book, each node with its metadata', async () => {
  const book = await onPlatform().hierarchy.handle({ contentId: 'science6' });
  const [food] = book.children!;
  expect(book.contentData).toMatchObject({ name: 'Exploring Science', contentType: 'TextBook' });
  expect(food).toMatchObject({ identifier: 'science6-1', contentData: { name: 'Where Our Food Comes From' } });
  // Read from `contentData` rather than from the nodes, so that nodes two levels below the book
  // are shown to carry metadata too. Their order is checked as well.
  expect(food.children?.map(({ contentData }) => contentData.identifier)).toEqual(['field-to-plate', 'food-groups']);
});

describe('a search', () => {
  const lessons = { searchType: SearchType.SEARCH, facets: ['medium'], contentTypes: ['Resource'] };

  it('can be refined and repeated', async () => {
    const { search } = onPlatform();
    const first = await search.searchContent(lessons);
    const [medium] = first.filterCriteria.facetFilters!;
    const hindi = medium.values.find(({ name }) => name === 'hindi')!;
    // Makes sure that the filter has something to remove; otherwise the refined search below would
    // prove nothing.
    expect(first.contentDataList.length).toBeGreaterThan(Number(hindi.count));

    // `hindi` is compared by identity, which works because it was taken from this same list. The
    // other values are sent back with `apply` false.
    const ticked = { ...medium, values: medium.values.map((value) => ({ ...value, apply: value === hindi })) };
    const refined = await search.searchContent({ ...first.filterCriteria, facetFilters: [ticked] });
    // The count shown beside a filter value has to be the number of results that ticking it gives.
    expect(refined.contentDataList).toHaveLength(Number(hindi.count));
    // Passing on the `request` of an earlier answer has to give the same contents in the same
    // order.
    const again = await search.searchContent(lessons, { request: first.request });
    expect(again.contentDataList).toEqual(first.contentDataList);
  });

  it('names framework and language when both are known', async () => {
    const answer = { id: '', params: {}, result: { content: [] } };
    const scripted = startScripted(() => [200, answer]);
    const { search } = readers(scripted);
    await search.searchContent({ ...lessons, languageCode: 'hi' });
    // The search reads the preferences anew each time, so the same instance picks this up. Before
    // it, the language alone added nothing to the path; now both appear, and the space is sent as
    // "+".
    scripted.preferences.values.set('quorvelcurrent_framework_id', 'state board');
    await search.searchContent({ ...lessons, languageCode: 'hi' });
    expect(scripted.calls.map(({ path }) => path)).toEqual([
      '/api/content/v1/search',
      '/api/content/v1/search?framework=state+board&lang=hi&orgdetails=orgName',
    ]);
  });
});

describe('downloads', () => {
  const target = { destinationFolder: 'file:///device/internal/files/', isChildContent: false };

  // The stubs write to `orders`, `cancelled` and `events`, which a test reads once the service is
  // done. `importVkar` can be replaced to let the import of a package fail.
  function downloadsOf(search: ContentSearch, importVkar = async () => []) {
    const orders: DownloadRequest[] = [];
    const cancelled: unknown[][] = [];
    const events: string[] = [];
    const downloads = {
      download: () => of(undefined),
      endLookUp: (_, found) => of(void orders.push(...found)),
      cancel: ({ identifier }, telemetry) => of(void cancelled.push([identifier, telemetry])),
    } as Partial<DownloadService> as DownloadService;
    const telemetry = {
      interact: ({ objId, subType }: TelemetryInteractRequest) => {
        // Noted before the outcome is chosen, so the failing call for "magnets" appears in
        // `events` as well.
        events.push(`${objId} ${subType}`);
        // Telemetry fails for one content on purpose: its download must be ordered all the same.
        return objId === 'magnets' ? throwError(() => new Error('full')) : of(true);
      },
    } as Partial<SdkTelemetryService> as SdkTelemetryService;
    const queuedParts = new QueuedParts(db, downloads);
    // Completes without a value, so no change of the network sets anything going during a test.
    const network = { networkStatus$: EMPTY };
    const service = new ContentDownloads(
      search,
      downloads,
      { importVkar, finishOutlines: async () => undefined },
      telemetry,
      queuedParts,
      network,
    );
    return { orders, cancelled, events, service };
  }

  it('are ordered for what the server has, outlines of books first', async () => {
    const { orders, events, service } = downloadsOf(onPlatform().search);
    // "magnets" is asked for twice, at places 0 and 3, and "unknown" isn't on the server. Five ids
    // therefore give three responses, and "magnets" keeps the rollup of its first mention.
    const ids = ['magnets', 'science6', 'unknown', 'magnets', 'storytelling'];
    const responses = await service.importContent({
      contentImportArray: ids.map((contentId, i) => ({ contentId, ...target, rollUp: { l1: `place ${i}` } })),
      contentStatusArray: ['Live'],
      fields: ['name'],
    });
    const status = 0;
    expect(responses).toEqual([
      { identifier: 'magnets', status },
      { identifier: 'science6', status },
      { identifier: 'storytelling', status },
    ]);
    // The orders keep the sequence of the request. Outlines come first by their `withPriority` of
    // 1 against 0 for a whole package, not by their place in the list.
    expect(orders).toMatchObject([
      {
        ...{ identifier: 'magnets', filename: 'magnets.vkar', mimeType: 'application/vkar', withPriority: 0 },
        ...{ ...target, rollUp: { l1: 'place 0' }, contentMeta: { name: 'Magnets All Around' } },
        downloadUrl: expect.stringMatching(/^http.*\/magnets\.vkar$/),
      },
      { downloadUrl: expect.stringMatching(/science6-outline\.vkar$/), withPriority: 1 },
      { downloadUrl: expect.stringMatching(/storytelling-outline\.vkar$/), withPriority: 1 },
    ]);
    expect(events).toEqual(['magnets full', 'science6 spine', 'storytelling online']);
  });

  it('are looked up in portions, and refused for what is no package', async () => {
    const scripted = startScripted(({ body }) => {
      const { identifier } = JSON.parse(body).request.filters as { identifier: string[] };
      // The answer is built from the ids asked for. Each address but that of "7" ends in a blank,
      // which must be gone from the order.
      const content = identifier.map((id) => ({
        ...{ identifier: id, name: id, mimeType: 'video/mp4' },
        downloadUrl: id === '7' ? 'https://x/7.zip' : `https://x/${id}.vkar `,
      }));
      return [200, { result: { content } }];
    });
    const { orders, service } = downloadsOf(readers(scripted).search);
    // 250 ids: one that would lead out of its folder, and "0" to "248".
    const ids = ['../../databases/x', ...Array.from({ length: 249 }, (_, i) => String(i))];
    const responses = await service.importContent({
      ...{ contentImportArray: ids.map((contentId) => ({ contentId, ...target })), contentStatusArray: ['Live'] },
      withPriority: 2,
    });
    // Portions of 125 or more would need just two calls for 250 ids.
    expect(scripted.calls).toHaveLength(3);
    // The first id is refused for its slashes although its address ends like a package; "7" is
    // refused because its address names a zip file.
    expect(responses.filter(({ status }) => status < 0).map(({ identifier }) => identifier)).toEqual([ids[0], '7']);
    expect(orders).toHaveLength(248);
    // The first order is for "0", as the id before it was refused. The priority given with the
    // request is used.
    expect(orders[0]).toMatchObject({ downloadUrl: 'https://x/0.vkar', withPriority: 2 });
  });

  it('make room for the next one, whatever becomes of the package', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const broken = async () => Promise.reject(new Error('broken'));
    const { cancelled, service } = downloadsOf(onPlatform().search, broken);
    const request = { ...target, identifier: 'magnets', downloadUrl: '', mimeType: '', filename: '' };
    // `firstValueFrom` rejects on an error and also when no value comes, so the broken import must
    // neither fail the stream nor leave it empty.
    await firstValueFrom(service.onDownloadCompletion(request));
    // The finished download is taken off the queue even though its import failed, and without
    // telemetry.
    expect(cancelled).toEqual([['magnets', false]]);
  });
});

describe('the textbooks by subject', () => {
  const criteria = {
    ...{ searchType: SearchType.SEARCH, mode: 'hard', contentTypes: ['TextBook'], facets: ['subject'] },
    ...{ board: ['Vasantpur State Board'], medium: ['English'], grade: ['Class 8'] },
    sortCriteria: [{ sortAttribute: 'name', sortOrder: SortOrder.ASC }],
  };
  // Turns each section into one line, such as "Craft: Lab Book", so that grouping and order are
  // compared at once. `more` replaces single criteria.
  const outline = async (textbooks: TextbookPage, more = {}) =>
    (await textbooks.load({ ...criteria, ...more })).sections.map(
      ({ name, contents }) => `${name}: ${contents.map((content) => content.name).join(', ')}`,
    );

  it('come from the device and the server, and offline from what was kept', async () => {
    const { textbooks } = onPlatform();
    // Must come before `goOffline`: this load fills the cache from which the later ones are
    // answered.
    const online = await outline(textbooks);
    expect(online).toEqual([
      'English: New Voices',
      'Mathematics: Numbers and Shapes',
      'Science: Exploring Science Further',
    ]);

    const book = { mimeType: MimeType.COLLECTION, contentType: 'TextBook', gradeLevel: ['Class 8'] };
    const own = { ...book, board: criteria.board, medium: criteria.medium };
    // Stored after the first load, so they show up below only if the device's rows are read anew
    // each time. "gone" has only its outline and must not be listed.
    await store(db, 'content', [
      contentRow({ ...own, identifier: 'science8', name: 'My Science', subject: ['Science'], appIcon: 'a/cover.svg' }),
      contentRow({ ...own, identifier: 'lab', name: 'Lab Book', subject: [' science', 'Craft'] }),
      contentRow({ ...own, identifier: 'maps', name: 'Map Book' }),
      contentRow({ ...own, identifier: 'gone', subject: ['Craft'] }, { content_state: State.ONLY_SPINE }),
    ]);
    const network = goOffline();
    // " science" joins "Science" despite its blank and small letter, so "Lab Book" stands in two
    // sections. "Map Book" has no subject and comes first under an empty name. English and
    // Mathematics remain as the server gave them.
    const merged = [': Map Book', 'Craft: Lab Book', online[0], online[1], 'Science: Lab Book, My Science'];
    expect(await outline(textbooks)).toEqual(merged);
    expect(network).not.toHaveBeenCalled();
    const { sections } = await textbooks.load(criteria);
    // The last section is Science, and its second book is "science8". Its icon, relative in the
    // metadata, is completed with the folder of that content.
    expect(sections.at(-1)!.contents[1].appIcon).toBe('/device/internal/files/content/science8/a/cover.svg');

    vi.spyOn(console, 'warn').mockReturnValue();
    // Another channel makes it a different search, for which nothing was kept. The request fails,
    // and the sections of the device are still shown.
    expect(await outline(textbooks, { channel: ['another'] })).toEqual([
      ': Map Book',
      'Craft: Lab Book',
      'Science: Lab Book, My Science',
    ]);
  });

  // 7 is taken as the text "7", while null and an object name no section. If no usable name is
  // left, the book goes under the empty one instead of vanishing.
  it.each([
    [[7, null, {}], '7: odd'],
    [[null, {}], ': odd'],
  ])('are listed whatever one of them names as its subject: %j', async (names, expected) => {
    const { textbooks } = onPlatform();
    const book = { mimeType: MimeType.COLLECTION, contentType: 'TextBook', gradeLevel: ['Class 13'] };
    // The cast lets values through that the type forbids but stored metadata may still hold.
    const subject = names as never;
    await store(db, 'content', [contentRow({ ...book, identifier: 'odd', subject })]);
    // The row has neither board nor medium, so these filters are emptied. The result must be this
    // single section, so the grade has to be one for which the server adds no books.
    expect(await outline(textbooks, { board: [], medium: [], grade: book.gradeLevel })).toEqual([expected]);
  });
});
