/*
 * Tests the library's search page against a fake HTTP backend, with stubs for the services around
 * it. A test sets `navParams` or the storage, calls `enter`, takes the sent searches with
 * `requests`, replies through `answer` and reads the rendered text. Timers are fake, so the delay
 * before a search passes only when `pause` moves the clock. `networkInfo`, `navParams` and the
 * mocks are shared by the tests and reset before each one.
 */
import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting, type TestRequest } from '@angular/common/http/testing';
import { signal } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { webStorage } from '@platform/preferences';
import type { TelemetryImpressionRequest, TelemetryInteractRequest } from '@sdk';
import { MimeType } from '@src/app/constants';
import { SHARED_PREFERENCES, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { LinksService } from '@src/services/quorvel-splashscreen/links.service';
import { ToastService } from '@src/services/toast.service';
import { EMPTY, NEVER, of } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ExploreBooksPage } from './explore-books.page';

const BOOK = { identifier: 'science6', mimeType: MimeType.COLLECTION, name: 'Science 6' };
/**
 * Its `contentId` differs from its `identifier`, so that the last but one test can tell which of
 * the two telemetry reports.
 */
const FILM = { identifier: 'birds', contentId: 'birds-1', mimeType: 'video/mp4', name: 'Birds' };

/**
 * A signal, so that a test can cut the connection while the page is open.
 */
const networkInfo = signal({ isNetworkAvailable: true });
const [open, showToast] = [vi.fn(), vi.fn()];
const telemetry = {
  interact: vi.fn((_: TelemetryInteractRequest) => EMPTY),
  impression: vi.fn((_: TelemetryImpressionRequest) => EMPTY),
};
let fixture: ComponentFixture<ExploreBooksPage>;
let navParams: object;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  networkInfo.set({ isNetworkAvailable: true });
  // The stub's `state` reads this variable when it is called, so a test can still replace it
  // before `enter`.
  navParams = {};
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(),
      provideHttpClientTesting(),
      provideTranslateService({ lang: 'hi' }),
      {
        provide: AppGlobalService,
        useValue: {
          isUserLoggedIn: () => false,
          getGuestUserType: () => 'student',
          findTermInFramework: () => undefined,
        },
      },
      { provide: AppHeaderService, useValue: { headerEventEmitted$: NEVER, showHeaderWithHomeButton: vi.fn() } },
      {
        provide: NetworkService,
        useValue: { networkInfo, networkAvailability$: NEVER },
      },
      { provide: ToastService, useValue: { showToast } },
      { provide: SHARED_PREFERENCES, useValue: { getString: () => of(undefined) } },
      { provide: NavigationService, useValue: { state: () => navParams, open } },
      { provide: LinksService, useValue: { libraryEntered: vi.fn() } },
      { provide: TELEMETRY_SERVICE, useValue: telemetry },
    ],
  });
});
afterEach(async () => {
  vi.useRealTimers();
  // The storage outlives the test, and organisations left in it would narrow the searches of the
  // next.
  await webStorage.removeItem('subOrgIds');
});

async function enter(): Promise<void> {
  // Created here and not in `beforeEach`, so that a test can set its state first.
  fixture ??= TestBed.createComponent(ExploreBooksPage);
  // No Ionic outlet runs in these tests, so the event that it would send on entering is sent by
  // hand.
  fixture.nativeElement.dispatchEvent(new Event('ionViewWillEnter'));
  // Behind the page's own read.
  await webStorage.getItem('subOrgIds');
  await pause();
}
/** Long enough for a search to begin. */
async function pause(): Promise<void> {
  // The async form also lets pending promises go on between the timers.
  await vi.advanceTimersByTimeAsync(200);
  fixture.detectChanges();
}
// Without this, the `??=` in `enter` would keep the page of the test before.
afterEach(() => (fixture = undefined as never));

/**
 * `match` also takes the requests out of the queue, so a later call finds only those sent since.
 */
const requests = () => TestBed.inject(HttpTestingController).match(() => true);
/**
 * The first `body` is that of the HTTP request, the second a field of the payload itself.
 */
const searched = ({ request }: TestRequest) => request.body.body.request;
const text = () => fixture.nativeElement.textContent as string;
const tap = (label: string) =>
  [...fixture.nativeElement.querySelectorAll('button')].find((button) => button.textContent.includes(label)).click();

function answer(request: TestRequest, content?: object[] | null): void {
  request.flush({ result: { result: { content, facets: [] } } });
  fixture.detectChanges();
}

it('searches for what the user may see, and says nothing before the answer', async () => {
  // Stored before the page is entered, because it is read on entering. It comes back below as
  // `createdFor`.
  await webStorage.setItem('subOrgIds', '["org-1"]');
  navParams = { selectedGrade: ['Class 6'], selectedMedium: ['Hindi'] };
  await enter();
  const [request, ...others] = requests();
  expect(others).toEqual([]);
  expect(searched(request)).toMatchObject({
    ...{ grade: ['Class 6'], medium: ['Hindi'], query: '', audience: ['learner'], languageCode: 'hi', source: 'app' },
    filters: { createdFor: ['org-1'], mimeType: [] },
  });
  // The search is still unanswered here, and an empty list must not yet count as nothing found.
  expect(text()).not.toContain('EMPTY_SEARCH_RESULTS');
  answer(request, []);
  expect(text()).toContain('EMPTY_SEARCH_RESULTS');
});

it.each([null, undefined])(
  'says that nothing was found also where the platform answers %s for no contents',
  async (none) => {
    await enter();
    answer(requests()[0], none);
    expect(text()).toContain('EMPTY_SEARCH_RESULTS');
  },
);

// `toEqual` passes over undefined properties, so the guest's entries may carry an `id` as long as
// it is undefined.
it.each([
  [{}, undefined],
  [{ loginMode: 'guest' }, [{ type: 'Grade' }, { type: 'Medium' }]],
  [
    { selectedGrade: ['Class 6'], selectedMedium: ['Hindi'] },
    [
      { id: ['Class 6'], type: 'Grade' },
      { id: ['Hindi'], type: 'Medium' },
    ],
  ],
])('tells with which class and medium it was opened: %o', async (state, correlation) => {
  navParams = state;
  await enter();
  expect(telemetry.impression.mock.lastCall![0].correlationData).toEqual(correlation);
});

it('shows the books of the last tap, whatever came before it', async () => {
  await enter();
  const [first] = requests();
  tap('VIDEOS');
  tap('DOCS');
  await pause();
  const [last, ...others] = requests();
  // Two taps within one pause make a single request, that of the second. The search sent on
  // entering is cancelled, so a late answer can't replace the newer books.
  expect(others).toEqual([]);
  expect(first.cancelled).toBe(true);
  expect(searched(last).mimeType).toEqual(['application/pdf', 'application/epub']);
  answer(last, [BOOK]);
  expect(text()).toContain('Science 6');
});

it('takes the typed words along, also when another kind is tapped before they were sent', async () => {
  await enter();
  const form = fixture.nativeElement.querySelector('form');
  form.requestSubmit();
  await pause();
  // Counts the search on entering and the submit together: submitting unchanged words sends
  // nothing new. It also empties the queue for the last check.
  expect(requests()).toHaveLength(1);
  const field = form.querySelector('input');
  field.value = 'magnets';
  field.dispatchEvent(new Event('input'));
  // No pause after the typing, so the tap comes before the words were sent. One request has to
  // carry both.
  tap('VIDEOS');
  await pause();
  expect(requests().map((request) => searched(request).query)).toEqual(['magnets']);
});

it.each([
  ['without a connection', false, 'NO_INTERNET_TITLE', 1],
  ['when the server fails', true, 'SEARCH_FAILED', 0],
])(
  'says so when nothing could be loaded %s, and searches again after the next tap',
  async (_, isOnline, words, toasts) => {
    await enter();
    // Set before the request fails, so that the page finds the connection in this state when it
    // handles the error.
    networkInfo.set({ isNetworkAvailable: isOnline });
    requests()[0].error(new ProgressEvent('error'));
    fixture.detectChanges();
    expect(text()).toContain(words);
    expect(text()).not.toContain('EMPTY_SEARCH_RESULTS');
    expect(showToast).toHaveBeenCalledTimes(toasts);
    tap('ALL');
    // The failed search must not end the page's handling of later taps, so one more request has to
    // go out.
    await pause();
    expect(requests()).toHaveLength(1);
  },
);

it.each([
  [BOOK, 'collection-detail-qrx', 'science6'],
  [FILM, 'content-details', 'birds-1'],
])('opens a hit on the screen for its kind', async (content, route, identifier) => {
  await enter();
  answer(requests()[0], [content]);
  tap(content.name);
  expect(open).toHaveBeenCalledWith(route, { content, corRelation: [{ id: 'explore', type: 'Source' }] });
  expect(telemetry.interact.mock.lastCall![0].valueMap).toEqual({ identifier });
});

it('asks for nothing once the page was left', async () => {
  // Not awaited yet: `enter` has created the page and is waiting for the storage when the leaving
  // event arrives, before any search could begin.
  const entering = enter();
  fixture.nativeElement.dispatchEvent(new Event('ionViewWillLeave'));
  await entering;
  expect(requests()).toEqual([]);
});
