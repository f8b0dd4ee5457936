/*
 * Drives the filter sheet in the running app and checks what reaches the server or the opener.
 * Some tests start from the course tab, where `lastFilters` reads the filters of the newest
 * request for the page. Others open `PageFilterPage` directly as a popover and compare the result
 * it closes with. `tick` makes most of the choices, and it leaves the sheet of facets open for the
 * next step.
 */
import { FrameworkKeys } from '@sdk/preference-keys';
import { PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo, server } from '@src/testing';
import { expect, test } from 'vitest';
import { PageFilterPage } from './page-filter.page';

const ASSEMBLE = '/api/data/v1/page/assemble';

const box = (name: string) => control('checkbox', name);
/**
 * Matches only the start of the name, because the button's text grows with the choice:
 * `facet('Medium')` finds both "Medium" and "Medium 1 Added". The name goes into the expression
 * unescaped.
 */
const facet = (name: string) => button(new RegExp(`^${name}`, 'i'));
const sheet = () => control('dialog', 'Available filters');
const topics = () => control('dialog', 'Topics');
/**
 * Undefined until a first request was sent, which lets a test poll it without an error.
 */
const lastFilters = () => server.requests(ASSEMBLE).at(-1)?.body.request.filters;
const courses = () => [...document.querySelectorAll('app-courses qv-course-card')].map((card) => card.textContent);

/** Opens a facet, taps these boxes and confirms. */
async function tick(name: string, ...boxes: string[]): Promise<void> {
  await facet(name).click();
  for (const each of boxes) await box(each).click();
  await button('Choose').click();
  // The options have to be gone before the next step, which taps in the sheet beneath them.
  await seeNo(control('dialog', 'Choose from the following'));
}

test('in Hindi, topics and boxes are worded in Hindi, and find what is tagged in English', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB, {
    preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'hi' },
  });
  await button('फ़िल्टर').click();
  await facet('माध्यम').click();
  await box('हिन्दी').click();
  await button('चुनें').click();
  await seeNo(box('हिन्दी'));
  await facet('विषय-वस्तु').click();
  // The search text is Hindi and matches the label. The value of the same topic is English, as the
  // request below shows.
  await control('searchbox').fill('समूह');
  await box('समूह में काम').click();
  await app.expectAccessible();
  await control('dialog', 'विषय-वस्तु').getByRole('button', { name: 'लागू करें' }).click();
  await seeNo(control('searchbox'));
  await button('लागू करें').click();
  await expect.poll(courses).toEqual([expect.stringContaining('खेल-खेल में गणित')]);
  // A partial match, since a request carries `compatibilityLevel` even when nothing is chosen.
  expect(lastFilters()).toMatchObject({ medium: ['Hindi'], topic: ['Group Work'] });
  // Later searches name the active framework.
  expect(await app.preference(FrameworkKeys.KEY_ACTIVE_CHANNEL_ACTIVE_FRAMEWORK_ID)).not.toBe('teacher-training');
});

test('only what was applied counts, goes on to "View all", and ends with a change of tabs', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB);
  await button('filter').click();
  await tick('Medium', 'English');
  await app.expectAccessible();
  await button('Apply').click();
  await expect.poll(() => lastFilters()?.medium).toEqual(['English']);

  // Neither way of closing applies anything. Each round starts at "Medium 1 Added", goes to 2 with
  // Urdu, and the next opening has to show 1 again.
  for (const close of [() => app.pressBack(), () => button('Cancel').click()]) {
    // Waits for the sheet of the step before to go, since the button that opens the next one is on
    // the page below.
    await seeNo(sheet());
    await button('filter').click();
    await see(facet('Medium 1 Added'));
    await tick('Medium', 'Urdu');
    await see(facet('Medium 2 Added'));
    await close();
  }
  await seeNo(sheet());
  await button('View all').click();
  // English alone goes along, though Urdu was ticked twice in sheets that were not applied.
  await app.expectRoute(RouterLinks.VIEW_MORE_ACTIVITY, {
    requestParams: { request: { searchType: 'filter', filters: { medium: ['English'] } } },
  });
  await see('Showing 10');
  await app.goBack();
  await button('filter').click();
  await see(facet('Medium 1 Added'));
  await button('Cancel').click();
  await seeNo(sheet());

  await control('tab', 'Downloads').click();
  await app.expectRoute(RouterLinks.DOWNLOAD_TAB);
  await control('tab', 'Courses').click();
  // An exact match this time: `medium` has to be gone from the request, not merely changed.
  await expect.poll(lastFilters).toEqual({ compatibilityLevel: { min: 1, max: 4 } });
});

test('topics open one group at a time; Cancel takes back what back keeps', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB);
  await button('filter').click();
  await facet('Topic').click();
  await button('Assessment').click();
  await box('Observation').click();
  // Opening a second group closes the first, so the box for Observation disappears. Its choice
  // stays, which is why two are counted.
  await button('Digital Skills').click();
  await box('Smartphone Basics').click();
  await seeNo(box('Observation'));
  await see('Selected: 2');
  app.pressBack();
  await seeNo(topics());

  await facet('Topic 2 Added').click();
  // As a regular expression this would find every topic. The search compares plain text, so
  // nothing is found, and the groups give way to the empty result.
  await control('searchbox').fill('.*');
  await seeNo(button('Assessment'));
  expect(control('checkbox').elements()).toEqual([]);
  // Capitals find "Storytelling" because both sides are put in lower case.
  await control('searchbox').fill('TELL');
  await box('Storytelling').click();
  await see('Selected: 3');
  // Looked up within the topics, since the sheet beneath has a Cancel of its own. It returns to
  // the two topics that were chosen when this sheet opened, so the third is dropped.
  await topics().getByRole('button', { name: 'Cancel' }).click();
  await see(facet('Topic 2 Added'));
});

test('a facet that the framework lacks is left out; organisations and types are handed over by their codes', async () => {
  const app = await openScreen(RouterLinks.COURSE_TAB);
  // One field that the framework doesn't know, one whose translations are not valid JSON, and one
  // that brings its own values. Only the first may be missing from the sheet.
  const filter = [
    { code: 'unknown', name: 'Unknown', frameworkCategory: true },
    { code: 'channel', name: 'Publisher', translations: '{broken' },
    {
      code: 'contentType',
      name: 'Type',
      values: ['Story', 'Game', 'Course'].map((code) => ({ code, name: `A ${code}` })),
    },
  ];
  const answer = app.popups.openPopover(PageFilterPage, { filter, pageId: PageId.COURSES });
  await tick('Type', 'A Course', 'A Story');
  await tick('Publisher', 'Department of Education, Vasantpur');
  await seeNo(facet('Unknown'));
  // The framework was read all the same.
  await seeNo(control('alert'));
  await button('Apply').click();
  // Course was ticked before Story, yet the list follows the order of the field's values. The
  // publisher is handed over by its code, not by the name on the box.
  expect(await answer).toEqual({
    apply: true,
    filters: { channel: ['vasantpur-channel'], contentType: ['Story', 'Course'] },
  });
});

test('says so when the framework of the courses cannot be read, and keeps what was applied', async () => {
  // One that the app has no copy of.
  server.answer('/api/data/v1/system/settings/get/courseFrameworkId', { result: { response: { value: 'newer' } } });
  server.fail('/api/framework/v1/read/newer');
  const app = await openScreen(RouterLinks.COURSE_TAB);
  await button('filter').click();
  await see(sheet().getByText('This could not be loaded. Please try again.'));
  await seeNo(facet('Medium'));
  await button('Cancel').click();
  await seeNo(sheet());

  // The same failure with a filter already applied. Medium can't be shown, so its value has to
  // come through `applied` untouched.
  const filter = [{ code: 'medium', name: 'Medium', frameworkCategory: true }];
  const applied = { medium: ['Hindi'] };
  const answer = app.popups.openPopover(PageFilterPage, { filter, applied, pageId: PageId.COURSES });
  await see(control('alert'));
  await button('Apply').click();
  expect(await answer).toEqual({ apply: true, filters: applied });
});

test.each([
  ['a guest holds one board', 'guest', ['Vasantpur State Board']],
  ['a signed-in user holds several', 'meera.joshi', ['Open School', 'Vasantpur State Board']],
] as const)('%s, and an emptied facet is handed over empty', async (_, user, board) => {
  const app = await openScreen(RouterLinks.SETTINGS, { user });
  const filter = ['board', 'medium', 'subject'].map((code) => ({ code, name: code }));
  // Open School is ticked from the start. A guest's tap on another board replaces it, a signed-in
  // user's tap adds to it.
  const applied = { board: ['Open School'], medium: ['Hindi'] };
  const answer = app.popups.openPopover(PageFilterPage, { filter, applied, pageId: PageId.LIBRARY });
  await tick('board', 'Vasantpur State Board');
  // Hindi is already applied, so this tap unticks it. The result then has `medium: []` rather than
  // no `medium`, which tells the opener that the facet was emptied.
  await tick('medium', 'Hindi');
  await button('Apply').click();
  expect(await answer).toEqual({ apply: true, filters: { board, medium: [] } });
});
