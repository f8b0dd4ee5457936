/*
 * Drives the library page in a real browser against a test server and checks what the user sees,
 * which search requests go out and which telemetry follows. A test opens a screen, acts on it
 * through its accessible names, and then polls, since searches wait 200 ms and answer later.
 * Answers can be held, failed and released by a test, which fixes the order in which the page
 * meets them. The newest request body shows what was searched, and the rows in the document show
 * what came of it.
 */
import { signIn } from '@sdk/testing/situations';
import { EventTopics, PreferenceKey, RouterLinks } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import {
  button,
  choose,
  control,
  heading,
  openScreen,
  openSelect,
  pick,
  see,
  seeNo,
  select,
  server,
} from '@src/testing';
import { expect, inject, test } from 'vitest';
import { userEvent } from 'vitest/browser';

const SEARCH = '/api/content/v1/search';
/**
 * Reads the recorded requests anew at each call, so it can be polled; it gives undefined as long
 * as no search was sent.
 */
const lastSearch = () => server.requests(SEARCH).at(-1)?.body.request;
/**
 * Only the start of the name is matched, because the chosen names are appended to it, as in
 * "Narrow the search hindi".
 */
const narrow = () => button(/^Narrow the search/);
const rows = () => [...document.querySelectorAll<HTMLElement>('app-explore-books .hit')];

test('back from a lesson, the list is as it was left, also while it is searched for again', async () => {
  const app = await openScreen(RouterLinks.TABS);
  await narrow().click();
  await choose('Medium', 'hindi');
  await button('Save').click();
  await see(button('Narrow the search hindi'));
  // The narrowed search has to be finished before the rows are measured, or its answer would
  // replace them in between.
  await app.expectTelemetry({ subtype: 'sort-by-filter-set' }, { subtype: 'search-completed' });
  // Typed, and not sent.
  await control('searchbox').fill('magnets');
  // Leaving the field ends the typing, during which the narrowing button is out of the way.
  await userEvent.tab();
  await see(narrow());
  const last = rows().at(-1)!;
  last.scrollIntoView({ block: 'end' });
  // The number of rows is compared along with the position, so that a list that was emptied or cut
  // short is noticed too.
  const place = () => [rows().length, last.getBoundingClientRect().bottom];
  const before = place();
  expect(before[1]).toBeLessThanOrEqual(Math.ceil(narrow().element().getBoundingClientRect().top));

  last.click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS);
  // With the answer held back, the first comparison is made while the search still runs, and the
  // second one after it was answered.
  const release = server.hold(SEARCH);
  const searches = server.requests(SEARCH).length;
  await button('Back').click();
  await expect.poll(() => server.requests(SEARCH)).toHaveLength(searches + 1);
  // "magnets" stood in the field but was never submitted, so the criteria equal those of the last
  // search and the page keeps its hits.
  expect(lastSearch()).toMatchObject({ medium: ['hindi'], query: '' });
  await expect.poll(place).toEqual(before);
  release();
  await app.expectTelemetry({ subtype: 'content-clicked' }, { subtype: 'search-completed' });
  await expect.poll(place).toEqual(before);
});

test('who types while the first books come keeps the keyboard until the search is sent off', async () => {
  const release = server.hold(SEARCH);
  await openScreen(RouterLinks.TABS);
  const field = control('searchbox');
  await field.fill('mag');
  release();
  await expect.poll(rows).not.toEqual([]);
  await expect.element(field).toHaveFocus();
  // The keys go to whatever has the focus: "nets" completes "mag" to "magnets" only if the field
  // has kept it.
  await userEvent.keyboard('nets{Enter}');
  await expect.element(field).not.toHaveFocus();
  await expect.poll(() => lastSearch().query).toBe('magnets');
});

test('a screen reader hears what was found', async () => {
  await openScreen(RouterLinks.TABS);
  const heard = control('main').getByRole('status');
  await expect.element(heard).toHaveTextContent(/^Results for “All”: \d+$/);
  await control('searchbox').fill('magnets');
  await userEvent.keyboard('{Enter}');
  // The words now stand where the name of the pill stood, as the sentence is made anew when the
  // hits change.
  await expect.element(heard).toHaveTextContent('Results for “magnets”: 1');
});

test('a class and a medium that came along can be seen, changed and dropped, also where nothing was found', async () => {
  const state = { selectedGrade: ['Class 9'], selectedMedium: ['English'] };
  const app = await openScreen(RouterLinks.EXPLORE_BOOK, { state });
  await see('Nothing was found');
  // The choices are there without any hit, since a narrowed search is followed by one for
  // everything that reads them.
  await button('Narrow the search English, Class 9').click();
  await app.expectAccessible();
  await expect.element(select('Medium')).toHaveAccessibleName(/english/i);
  await openSelect('Medium');
  await expect.element(control('checkbox', 'english\u200e')).toBeChecked();
  await pick('hindi');
  // Picking toggles: "Class 9" is dropped and "class 6" added, which leaves just "class 6" in the
  // request.
  await choose('Class', 'Class 9', 'class 6');
  await button('Save').click();
  await see(button('Narrow the search english, hindi, class 6'));
  await expect.poll(rows).not.toEqual([]);
  expect(lastSearch()).toMatchObject({ medium: ['english', 'hindi'], grade: ['class 6'] });
});

test('in Hindi, the boards to choose from have the names that the first start shows', async () => {
  await openScreen(RouterLinks.TABS, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'hi' } });
  await button('फ़िल्टर करें').click();
  await openSelect('बोर्ड');
  for (const state of ['वसंतपुर', 'सूर्यगढ़', 'नीलकोट']) await see(control('checkbox', `${state} राज्य बोर्ड\u200e`));
});

test('the narrowing opens once for a double tap, and can be closed without a change', async () => {
  const app = await openScreen(RouterLinks.TABS);
  await narrow().dblClick();
  await see(control('dialog', 'Narrow the search'));
  await app.expectAccessible();
  await choose('Medium', 'hindi');
  await button('Close').click();
  // A second dialog from the double tap would still be there after the first was closed.
  await seeNo(control('dialog'));
  await app.expectTelemetry({ subtype: 'device-back-clicked' }, { subtype: 'sort-by-clicked' });
  await see(button('Narrow the search'));
  await app.expectAccessible();
});

test("the hits follow the user's organisation at a sign-in and a sign-out", async () => {
  const app = await openScreen(RouterLinks.TABS);
  await see(narrow());
  // Holds back the answer about the organisation, so that the page searches once without it.
  const allow = server.hold('/quorvel/api/v1/vesk/kelmira/userIsAllowed');
  await signIn(app.sdk, inject('platformUrl'), 'meera.joshi');
  app.inject(Events).publish(EventTopics.SIGN_IN_RELOAD);
  // The new library asks before the partner has named the organisation.
  await app.expectTelemetry({ subtype: 'search-completed' }, { subtype: 'search-completed' });
  allow();
  await expect.poll(() => lastSearch().filters.createdFor).toEqual(['vasantpur-channel']);

  await button('burger menu').click();
  await button(/log ?out|sign out/i).click();
  // An empty list of organisations is left out of the filters altogether, hence the check for the
  // property and not for an empty value.
  await expect.poll(() => lastSearch().filters).not.toHaveProperty('createdFor');
});

test('a search that failed can be tried again', async () => {
  const mend = server.fail(SEARCH);
  await openScreen(RouterLinks.TABS);
  await see('The books could not be loaded');
  mend();
  await button('Try again').click();
  await expect.poll(rows).not.toEqual([]);
  await seeNo('The books could not be loaded');
});

test('the lack of a connection is told once, and the books come by themselves when it is back', async () => {
  const app = await openScreen(RouterLinks.TABS, { offline: true });
  await see(heading('You are offline'));
  await app.expectToast('You are offline. Connect to the internet and try again.');
  await app.openPage(RouterLinks.SETTINGS);
  await app.goBack();
  // A failed search is reported as completed as well, so two of these events mean that the second
  // visit has searched too.
  await app.expectTelemetry({ subtype: 'search-completed' }, { subtype: 'search-completed' });
  // The second search has the same criteria as the first, and its failure therefore shows no
  // further toast.
  expect(app.toasts).toHaveLength(1);
  app.setOnline(true);
  await expect.poll(rows).not.toEqual([]);
});
