/*
 * Drives the search page in a real browser against a fake server and checks what the user sees,
 * what is requested and which telemetry goes out. Most tests open the page with a user and a
 * navigation state, act through buttons and the input, then wait for the result. Requests can be
 * held or made to fail, which is how cancelling, offline use and late answers are tested. Groups
 * cover searching, suggestions, history, tapped results and going back, with one last test for a
 * code that opens by itself.
 */
import { webStorage } from '@platform/preferences';
import { ProfileSource, ProfileType, type QuorvelSdk } from '@sdk';
import { ContentType, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { button, control, openScreen, see, seeNo, select, server } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { find, FROM_LIBRARY, hits, input, openSearch, SEARCH, submit } from './testing';

const AUTOCOMPLETE = '/quorvel/api/v1/vesk/search/autocomplete';
const MAGNETS = 'Magnets All Around';
const NOTHING = 'Nothing was found';
/**
 * The state that the course tab hands over; `FROM_LIBRARY` is its counterpart.
 */
const FROM_COURSES = { contentType: ContentType.FOR_COURSE_TAB, source: PageId.COURSES };
/**
 * The entry that a tap adds to the end of the correlation data.
 */
const TAPPED = { id: 'SearchResult', type: 'Section' };

/**
 * The search texts that reached the server under a path, in the order of the requests.
 */
const queries = (path: string) => server.requests(path).map(({ body }) => body.request.query);
/**
 * Reads the list as it stands, without waiting, and gives an empty array when there is none. Wrap
 * it in `expect.poll` where rows are still to come.
 */
const rows = (list: string) =>
  control('list', list)
    .getByRole('listitem')
    .elements()
    .map((row) => row.textContent?.trim());
const recent = () => rows('Recent searches');

/** Lets the requests of a path wait. Answers their signals, which tell whether the app has given them up. */
function holdRequests(path: string, endpoint: string) {
  // The spy lets the calls through to the real `fetch`; it is there to read the abort signal that
  // the app passes along.
  const fetches = vi.spyOn(window, 'fetch');
  // Without this the spy would carry its calls into the next test.
  onTestFinished(() => fetches.mockRestore());
  // Evaluated anew at each call, with one entry per matching request: `[true, false]` means that
  // the first was given up and the second still runs.
  const signals = () =>
    fetches.mock.calls.filter(([url]) => String(url).includes(endpoint)).map(([, init]) => init?.signal?.aborted);
  return { release: server.hold(path), aborted: signals };
}

describe('searching', () => {
  it('asks the partner for what the user may see, and reports it', async () => {
    const app = await openSearch({
      user: 'guest student',
      state: { ...FROM_LIBRARY, corRelation: [{ id: 'menu', type: 'Source' }] },
      // These ids come back as `createdFor` in the request checked below.
      arrange: () => webStorage.setItem('subOrgIds', '["vasantpur-channel"]'),
    });
    await see('Type a topic or a title to find it in Quorvel.');
    await find('magnets');
    expect(hits()).toEqual([MAGNETS]);
    // An array has to match in length as well, so this also shows that a single search went out.
    expect(server.requests(SEARCH).map(({ body }) => body.request)).toMatchObject([
      {
        ...{ query: 'magnets', audience: ['learner'], languageCode: 'en', limit: 100 },
        filters: { contentType: ContentType.FOR_LIBRARY_TAB, createdFor: ['vasantpur-channel'] },
      },
    ]);
    // The impression carries the correlation data that opened the page; the count of 1 is the
    // single hit above.
    await app.expectTelemetry(
      { eid: 'IMPRESSION', type: 'search', pageId: 'library', correlation: [{ id: 'menu', type: 'Source' }] },
      { eid: 'LOG', type: 'search' },
      { subtype: 'extra-info', pageId: 'search', values: { from: 'library', searchCount: 1 } },
    );
    await app.expectAccessible();

    // Clearing has three effects, checked in turn: the start panel returns with the new history
    // entry, the input is empty, and it has the focus.
    await button('Clear the search').click();
    await expect.poll(recent).toEqual(['magnets']);
    await expect.element(input()).toHaveValue('');
    await expect.element(input()).toHaveFocus();
  });

  it('searches words of three letters, or of two outside the Latin script, and offers no search for less', async () => {
    await openSearch();
    // Two Latin letters, one Devanagari letter, and that letter with a space, which must not count
    // as a second one.
    for (const text of ['ma', 'ज', 'ज ']) {
      await input().fill(text);
      await seeNo(button(/^See all results/));
      await seeNo(button('Search'));
      // Enter reaches the search handler although no button is offered, so the handler has to
      // refuse by itself.
      await userEvent.type(input(), '{Enter}');
    }
    // Three words of two characters in other scripts, and one of three Latin letters.
    const words = ['जल', 'গো', 'آب', 'map'];
    for (const word of words) {
      await input().fill(word);
      await button(/^See all results/).click();
      await expect.poll(() => queries(SEARCH).at(-1)).toBe(word);
    }
    // Compared as a whole list, so a request for one of the short texts above would show up here.
    expect(queries(SEARCH)).toEqual(words);
  });

  it('names a corrected word, searches the typed one instead, and goes on suggesting after finding nothing', async () => {
    const app = await openSearch();
    await find('magnits');
    // The heading names the corrected word, not the one in the input.
    await see('Results for “magnets”: 1');
    // Searches the same text again with correction switched off, and the misspelt word finds
    // nothing.
    await button('Search instead for “magnits”').click();
    await see(NOTHING);
    expect(hits()).toEqual([]);
    // With no hits and no filter applied there is nothing to narrow or loosen.
    await seeNo(button('Filter'));
    await app.expectAccessible();

    // Editing drops the empty result, which makes room for suggestions again.
    await input().fill('magn');
    await button(MAGNETS).click();
    await see(`Results for “${MAGNETS}”: 1`);
    await seeNo(NOTHING);
  });

  it('offers the typed words when the corrected ones find nothing either', async () => {
    await openSearch();
    // The first word can be corrected and the second matches nothing, so even the corrected search
    // stays empty.
    await submit('magnits zzqqxx');
    await see('“magnets zzqqxx”');
    await see(NOTHING);
    await button('Search instead for “magnits zzqqxx”').click();
    await see('“magnits zzqqxx”');
    // The search without correction brings no corrected text, so there is nothing left to offer.
    await seeNo(button(/^Search instead/));
  });

  it('gives up a slow search when the text changes', async () => {
    await openSearch();
    // The server path and the part of the address to look for are given separately, as they differ
    // for a search.
    const slow = holdRequests(SEARCH, 'search/middleware');
    await submit('water');
    await see(control('progressbar', 'Loading'));
    await expect.poll(slow.aborted).toEqual([false]);
    await submit('magnets');
    // The first search is aborted, and the second waits at the server like the first did.
    await expect.poll(slow.aborted).toEqual([true, false]);
    // From here answers may arrive, but just the newer search may fill the list.
    slow.release();
    await expect.poll(hits).toEqual([MAGNETS]);
    // Cancelling the first search switches the loader off before the second switches it on, so
    // none is left over.
    await seeNo(control('progressbar'));
  });

  // A failure can lie in the HTTP status, in the status within the body, or in a body without
  // data. The row without a function takes the phone offline and expects a message of its own.
  it.each([
    ['a broken server', () => server.fail(SEARCH), 'Something went wrong'],
    ['a failure inside the answer', () => server.answer(SEARCH, { status: 500 }), 'Something went wrong'],
    ['an answer without data', () => server.answer(SEARCH, { status: 200, result: {} }), 'Something went wrong'],
    ['no connection', undefined, 'You are offline. Connect to the internet'],
  ])('keeps the results and tells of %s', async (_, breakServer, message) => {
    const app = await openSearch();
    // The good search comes first, so that there are results to lose.
    await find('magnits');
    if (breakServer) breakServer();
    else app.setOnline(false);
    // Enter repeats the search without an edit; an edit would clear the results by design.
    await userEvent.type(input(), '{Enter}');
    await expect.poll(() => app.toasts).toContainEqual(expect.stringContaining(message));
    await seeNo(control('progressbar'));
    // The heading is still the corrected one, since a failed search changes neither the results
    // nor the corrected text.
    await see('Results for “magnets”: 1');
  });
});

describe('suggestions', () => {
  // The last column is the filter that separates the tabs: the library asks for contents that are
  // no courses, the course tab for courses.
  it.each([
    [FROM_LIBRARY, 'magn', MAGNETS, false],
    [FROM_COURSES, 'kitch', 'Science in the Kitchen', true],
  ])('fit the tab that has opened the page: $source', async (state, typed, title, isACourse) => {
    const app = await openSearch({ state });
    await input().fill(typed);
    await expect.poll(() => rows('Suggestions')).toEqual([title]);
    await app.expectAccessible();
    // Takes the suggestion into the input for further editing, without searching for it.
    await button(`Edit “${title}”`).click();
    await expect.element(input()).toHaveValue(title);
    await expect.element(input()).toHaveFocus();
    // One request for the typed letters and a second for the whole title, as new suggestions
    // follow the edited text.
    await expect.poll(() => queries(AUTOCOMPLETE)).toEqual([typed, title]);
    const { filters } = server.requests(AUTOCOMPLETE)[0].body.request;
    expect(filters).toMatchObject({ board: ['vasantpurstateboard'], createdFor: null, isACourse });
    // Neither typing nor editing a suggestion may start a search.
    expect(queries(SEARCH)).toEqual([]);
  });

  it('are given up when a search starts', async () => {
    await openSearch();
    // The suggestions must still be on their way when the search begins, or there would be nothing
    // to give up.
    const slow = holdRequests(AUTOCOMPLETE, AUTOCOMPLETE);
    await input().fill('magnets');
    await expect.poll(slow.aborted).toEqual([false]);
    await button('See all results for “magnets”').click();
    await expect.poll(hits).toEqual([MAGNETS]);
    // Checked without polling: by the time the hits are on screen the request has long been
    // dropped.
    expect(slow.aborted()).toEqual([true]);
  });
});

describe('the history', () => {
  // One entry for the course tab, which must stay out of the library's list, and three for the
  // library. They are added one after another because their order decides which is the newest.
  async function searchedBefore({ searchHistoryService }: QuorvelSdk): Promise<void> {
    await firstValueFrom(searchHistoryService.addEntry({ query: 'kitchen', namespace: 'COURSE' }));
    for (const query of ['magnets', 'water', 'maths'])
      await firstValueFrom(searchHistoryService.addEntry({ query, namespace: 'LIBRARY' }));
  }

  it("lists the tab's own searches, narrows them, and searches a tapped one again", async () => {
    const app = await openSearch({ arrange: searchedBefore });
    // Newest first, and without “kitchen” from the other tab.
    await expect.poll(recent).toEqual(['maths', 'water', 'magnets']);
    // Two letters are too few for a search but enough to narrow the history: “water” does not
    // contain “ma”.
    await input().fill('ma');
    await expect.poll(recent).toEqual(['maths', 'magnets']);
    // Suggestions push the rows down.
    await see(control('list', 'Suggestions'));
    await button('magnets').click();
    await expect.poll(hits).toEqual([MAGNETS]);
    await app.expectTelemetry({ subtype: 'search-history-clicked', values: { selectedSearchHistory: 'magnets' } });
    await button('Clear the search').click();
    // Searching “magnets” again moves it to the top and leaves no second entry.
    await expect.poll(recent).toEqual(['magnets', 'maths', 'water']);
  });

  // The last one has more hits than a page, and their order decides which are shown.
  it.each(['magnits', 'wter', 'class'])('finds for “%s” what it has found before', async (words) => {
    await openSearch();
    await find(words);
    const found = hits();
    // The heading holds the searched words and the number of hits, so the second search has to
    // match in both.
    const heading = control('status').element().textContent!;
    await button('Clear the search').click();
    // A tap on the history searches with correction on, as the first search did. That is why
    // “magnits” leads to “magnets” again.
    await button(words).click();
    await see(heading);
    // Compares the order too, not just the set of titles.
    expect(hits()).toEqual(found);
  });

  it("is not shown to the phone's other users", async () => {
    await openSearch({
      async arrange(sdk) {
        // These entries belong to the profile that is active now; the switch to another one
        // follows.
        await searchedBefore(sdk);
        const other = { uid: '', handle: 'Zoya', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
        const { uid } = await firstValueFrom(sdk.profileService.createProfile(other, ProfileSource.LOCAL));
        await firstValueFrom(sdk.profileService.setActiveSessionForProfile(uid));
      },
    });
    await see('Type a topic or a title');
    // None of the library entries may appear, although tab and phone are the same.
    expect(recent()).toEqual([]);
  });
});

describe('a tapped result', () => {
  const ENROLMENTS = '/api/course/v1/user/enrollment/list';

  it.each([
    ['magnets', MAGNETS, RouterLinks.CONTENT_DETAILS, 'magnets'],
    ['year of water', 'A Year of Water', RouterLinks.COLLECTION_DETAIL_QRX, 'water7'],
  ])('%s opens its page without waiting for the enrolments', async (words, title, route, identifier) => {
    const app = await openSearch({ user: 'meera.joshi' });
    await find(words);
    // Held and not released: if opening waited for the enrolments, the route below would not be
    // reached.
    server.hold(ENROLMENTS);
    await button(new RegExp(`^${title}`)).click();
    // The search answer gives the first entry and the tap adds the second, in this order.
    await app.expectRoute(route, { content: { identifier }, corRelation: [{ type: 'API' }, TAPPED] });
    await app.expectTelemetry({
      subtype: 'content-clicked',
      pageId: 'library',
      values: { SearchPhrase: words, PositionClicked: 0, source: 'library' },
    });
  });

  // Someone enrolled gets the enrolment, which names course and batch. A guest has none, so the
  // content itself is handed over.
  it.each([
    ['deepa.menon', 'A Trip to the Village Well', { courseId: 'field-trip', batchId: 'field-trip-now' }],
    ['guest', 'Science in the Kitchen', { identifier: 'kitchen' }],
  ] as const)('that is a course opens for %s', async (user, title, content) => {
    const app = await openSearch({ user, state: FROM_COURSES });
    // Fills the courses that the phone knows before the tap, because opening a result looks up the
    // enrolment there.
    await app.inject(LocalCourseService).getEnrolledCourses(true);
    await find(title);
    await button(new RegExp(`^${title}`)).click();
    await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
  });

  it('that is a course opens from what the phone knows, while the line says nothing', async () => {
    const app = await openSearch({ user: 'deepa.menon', state: FROM_COURSES });
    await app.inject(LocalCourseService).getEnrolledCourses(true);
    await find('A Trip to the Village Well');
    // Holds the whole course API, but only after the enrolments were loaded and the result was
    // found.
    server.hold('/api/course');
    await button(/^A Trip to the Village Well/).click();
    const content = { courseId: 'field-trip', batchId: 'field-trip-now' };
    await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
  });

  // The user is enrolled in this course, but in a batch that is over, so the choice of batches
  // comes before the details.
  it('offers the open batches of a course whose own has ended', async () => {
    const app = await openSearch({ user: 'deepa.menon', state: FROM_COURSES });
    await app.inject(LocalCourseService).getEnrolledCourses(true);
    await find('kitchen');
    await button(/^Science in the Kitchen/).click();
    await see('New Year batch');
    await app.expectTelemetry({ subtype: 'ongoing-batch-popup', pageId: 'search' });
    // The offer leaves the search page in place; no details open until the user has chosen.
    await app.expectRoute(RouterLinks.SEARCH);
  });
});

describe('going back', () => {
  const { PERMISSION, ONBOARDING_PROFILE_PREFERENCES: SETTINGS } = PageId;
  const NO_PLACE = { [PreferenceKey.DEVICE_LOCATION]: '' };

  // Each row gives the user, the page that opened the search, stored preferences to overwrite, and
  // then the route and state expected after going back.
  it.each([
    ['in the library', 'guest', PageId.LIBRARY, {}, RouterLinks.TABS, {}],
    [
      'with a class but no place',
      'guest',
      PERMISSION,
      NO_PLACE,
      RouterLinks.DISTRICT_MAPPING,
      { isShowBackButton: false },
    ],
    [
      'who is choosing one',
      'newcomer',
      SETTINGS,
      {},
      RouterLinks.PROFILE_SETTINGS,
      { showFrameworkCategoriesMenu: true },
    ],
  ] as const)('leads a guest %s to what is due', async (_, user, source, preferences, route, state) => {
    const app = await openSearch({ user, state: { source } });
    // Not before: the start itself would ask for a missing place, sooner or later than the test goes back.
    for (const [key, value] of Object.entries(preferences)) {
      await firstValueFrom(app.sdk.sharedPreferences.putString(key, value));
    }
    // The back button of the device, as opposed to the one in the page that a later test taps.
    app.pressBack();
    await app.expectRoute(route, state);
    await app.expectTelemetry({ subtype: 'device-back-clicked', pageId: 'search' });
  });

  it('asks for the class when a code has ended the first start without one', async () => {
    // Opens the settings first, so that they really lie below the search page.
    const app = await openScreen(RouterLinks.PROFILE_SETTINGS, { user: 'newcomer' });
    await app.openPage(RouterLinks.SEARCH, { source: SETTINGS });
    await see(input());
    await app.expectRoute(RouterLinks.SEARCH);
    // Completes the onboarding while the search is open, without the class having been chosen.
    await app.inject(AppGlobalService).setOnBoardingCompleted();
    await button('Back').click();
    await app.expectRoute(RouterLinks.PROFILE_SETTINGS);
    await see(select('Medium'));
    // Two would mean that a second settings page was put on top of the first.
    expect(document.querySelectorAll('app-profile-settings')).toHaveLength(1);
    await app.expectTelemetry({ subtype: 'nav-back-clicked', pageId: 'search' });
  });
});

// The answer arrives while the search page is still being brought to the front. It must not be
// taken for one that the user has already left.
it('opens the single item of a code although the answer is quicker than the change of pages', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const outlet = document.querySelector('ion-router-outlet')!;
  // Bound before the spy replaces it, as the method needs the outlet as its `this`.
  const commit = outlet.commit.bind(outlet);
  // As on a slow phone.
  vi.spyOn(outlet, 'commit').mockImplementationOnce(async (...pages) => {
    // Delays just the first change of pages, which is the one to the search; the one to the
    // details runs at normal speed.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    return commit(...pages);
  });
  await app.openPage(RouterLinks.SEARCH, { zorvCode: 'LESSON', source: PageId.LIBRARY });
  await app.expectRoute(RouterLinks.CONTENT_DETAILS);
});
