/*
 * Drives the search and filter pages as a user would, from ticking values to the request sent and
 * the results shown. `openFilters`, `flip` and `apply` are steps that build on each other in this
 * order, and each waits for its route or popover to settle before the next may start. The tests
 * then look at hits, requests, telemetry and toasts. One test leaves search aside and opens two
 * popups from the settings, to check translated values.
 */
import type { QuorvelSdk } from '@sdk';
import { FilteroptionComponent } from '@src/app/components/filteroption/filteroption.component';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { ExploreBooksSortComponent } from '@src/app/resources/explore-books-sort/explore-books-sort.component';
import { button, control, failLater, openScreen, see, seeNo, select, server, type TestApp } from '@src/testing';
import { activeProfile } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { find, FROM_LIBRARY, hits, input, openSearch, SEARCH } from '../testing';

const box = (name: string) => control('checkbox', name);
/**
 * The mode tells these requests from the search for the typed word, which goes to the same address
 * and must not be counted.
 */
const filterSearches = () => server.requests(SEARCH).filter(({ body }) => body.request.mode === 'hard');

async function openFilters(app: TestApp): Promise<void> {
  await button('Filter').click();
  await app.expectRoute(RouterLinks.FILTERS);
}

/**
 * Clicking a box reverses it, so a second call with the same name takes the tick away again.
 */
async function flip(facet: string, ...names: string[]): Promise<void> {
  await select(facet).click();
  for (const name of names) await box(name).click();
  await button('Confirm').click();
  // The popover has to be out of the document, or the next click could meet it while it is still
  // closing.
  await expect.poll(() => document.querySelector('ion-popover')).toBeNull();
}

async function apply(app: TestApp): Promise<void> {
  await button('Apply filter').click();
  await app.expectRoute(RouterLinks.SEARCH);
  await see(input());
  // Read any earlier, `hits()` could still give the results of the search before.
  await seeNo(control('progressbar'));
}

it('narrows the results to the ticked values, and shows them ticked again', async () => {
  const app = await openSearch();
  await find('class');
  await openFilters(app);
  // Clicked in the reverse of the order expected in the request below: the ticks are sent as the
  // values are sorted, not as they were clicked.
  await flip('Medium', 'urdu', 'hindi');
  await see(button('Medium 2 Added'));
  await app.expectAccessible();
  await apply(app);
  expect(filterSearches()).toMatchObject([
    { body: { request: { query: 'class', filters: { medium: ['hindi', 'urdu'] } } } },
  ]);
  expect(hits()).toContain('मीठे बोल');
  expect(hits()).not.toContain('A Year of Water');
  await app.expectTelemetry(
    { subtype: 'filter-button-clicked', pageId: 'library' },
    { subtype: 'filter-clicked', values: { facetsClicked: 'medium' } },
    { subtype: 'apply-filter-clicked', values: { option: 'medium', selectedFilter: ['hindi', 'urdu'] } },
    { subtype: 'apply-filter-clicked', pageId: 'library-search-filter' },
    { subtype: 'extra-info', values: { searchCount: hits().length } },
  );

  await openFilters(app);
  await select('Medium').click();
  await expect.element(box('hindi')).toBeChecked();
  await expect.element(box('urdu')).toBeChecked();
  await app.expectAccessible();
});

it('lets the user loosen a filter that finds nothing', async () => {
  const app = await openSearch();
  await find('class');
  await openFilters(app);
  await flip('Medium', 'urdu');
  await flip('Resource type', 'other');
  await apply(app);
  await see('Nothing fits these filters');
  await openFilters(app);
  // Unticks the value. That works only because a ticked value stays on offer even when the last
  // answer had no hits.
  await flip('Medium', 'urdu');
  await apply(app);
  await see(/^Results for/);
  // Index 1 is the second filter search, sent after the untick. A facet without ticks must be left
  // out of the request altogether, not sent as an empty list.
  expect(filterSearches()[1].body.request.filters).not.toHaveProperty('medium');
});

it('keeps the ticks but searches nothing when it is left by the back button, and says why offline nothing changes', async () => {
  const app = await openSearch();
  await find('class');
  await openFilters(app);
  await select('Class').click();
  await box('class 2').click();
  // Pressed without "Confirm": the first press closes just the popover and keeps the tick, and the
  // second leaves the page.
  app.pressBack();
  await expect.poll(() => document.querySelector('ion-popover')).toBeNull();
  await see(button('Class 1 Added'));
  app.pressBack();
  await app.expectRoute(RouterLinks.SEARCH);

  await openFilters(app);
  await see(button('Class 1 Added'));
  app.setOnline(false);
  await apply(app);
  await app.expectToast('You are offline. Connect to the internet and try again.');
  // The hits of the word search are still shown, since the offline attempt has replaced nothing.
  expect(hits()).toHaveLength(100);
  expect(filterSearches()).toEqual([]);
});

it('filters the corrected word, and only on the page that has opened it', async () => {
  const app = await openSearch();
  await find('water');
  // Puts a second search page over the one that has found "water". If the first one reacted to the
  // filter too, "water" would turn up among the queries at the end.
  await app.openPage(RouterLinks.SEARCH, FROM_LIBRARY);
  // Both pages share this route, so it alone doesn't show that the new one is there; hence the
  // wait for the focus as well.
  await app.expectRoute(RouterLinks.SEARCH);
  await expect.element(input()).toHaveFocus();
  await find('magnits');
  await openFilters(app);
  await apply(app);
  await see('Results for “magnets”: 1');
  // The filter search must carry the corrected word, not "magnits" as it was typed.
  expect(filterSearches().map(({ body }) => body.request.query)).toEqual(['magnets']);
});

it('offers boards, classes and mediums in the language of the app, also those that the user has not chosen from', async () => {
  const preferences = { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ur' };
  // The schools of Neelkot have eight classes, and don't teach in English.
  const arrange = async ({ profileService }: QuorvelSdk) => {
    const profile = await activeProfile(profileService);
    const own = { syllabus: ['neelkot-board'], board: ['neelkotstateboard'], medium: ['hindi'] };
    await firstValueFrom(profileService.updateProfile({ ...profile, ...own }));
  };
  const app = await openScreen(RouterLinks.SETTINGS, { preferences, arrange });
  const onChange = vi.fn();
  // "class 10" lies beyond the eight classes of the user's own board and must be translated all
  // the same. "Any class" is expected under its own name.
  const facet = { name: 'gradeLevel', values: [{ name: 'class 6' }, { name: 'Any class' }, { name: 'class 10' }] };
  const { dismiss } = await app.popups.showPopover(FilteroptionComponent, { facet, onChange });
  await see(box('Any class'));
  await see(box('جماعت 10'));
  await box('جماعت 6').click();
  // The callback gets "class 6", the name that a search understands, although the box was labelled
  // in Urdu.
  expect(onChange).toHaveBeenLastCalledWith({
    ...facet,
    values: [{ name: 'class 6', apply: true }, ...facet.values.slice(1)],
  });
  await dismiss();

  // Neither this board nor English is among the user's own choices, yet both must appear
  // translated.
  const searchForm = { board: ['suryagarh state board'], medium: ['hindi', 'english'] };
  await app.popups.showModal(ExploreBooksSortComponent, { searchForm, boardList: [], mediumList: [] });
  await see(button(/سوریہ گڑھ ریاستی بورڈ/));
  await see(button(/ہندی.*انگریزی/));
});

it('tells of a filter that failed only when the user is back from the result that she has opened meanwhile', async () => {
  const app = await openSearch();
  await find('class');
  await openFilters(app);
  // Set up before the filter is applied, so that the search stays pending until `fail()` is called
  // and the user has time to open a result.
  const fail = failLater(app.sdk.contentService, 'searchContent');
  await button('Apply filter').click();
  await app.expectRoute(RouterLinks.SEARCH);
  // The earlier results can still be tapped while the filter search is pending.
  await button(/A Year of Water/).click();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX);
  fail();
  await see(control('heading', 'A Year of Water'));
  // Checked after `fail()` and with the other page in view. The message is kept back, not dropped,
  // as going back must bring it up.
  expect(app.toasts).toEqual([]);
  await app.goBack();
  await app.expectToast('Something went wrong. Please try again.');
});
