/*
 * Checks the home page, which shows the books of one class and medium as shelves by subject, from
 * the pills down to the pages that its buttons open. The tests set up a profile, downloads or a
 * language first, then steer the server or the connection while the page is in use. Requests are
 * checked by their filters, and shelves by their titles in the order of the document. Much of it
 * concerns timing: late answers, failures after the page was left, and returns to it.
 */
import { keepLink } from '@platform/splash';
import { ContentAccessStatus, MarkerType, type QuorvelSdk } from '@sdk';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, failLater, heading, openScreen, see, seeNo, server, type Situation } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';

const SEARCH = '/api/content/v1/search';
const lastFilters = () => server.requests(SEARCH).at(-1)?.body.request.filters;
/**
 * Titles come in document order and without the white space around them, so that the order of the
 * shelves can be compared as a plain list.
 */
const shelves = () =>
  [...document.querySelectorAll('qv-library-cards-stack .title')].map(({ textContent }) => textContent!.trim());
/**
 * The name is used as a pattern and may match several buttons, of which the first is taken.
 */
const card = (name: string) => button(new RegExp(name)).first();

const openHome = (situation?: Situation<void>) => openScreen(RouterLinks.RESOURCES, situation);

/** Leaves the traces that a lesson's page does. */
async function view({ profileService, contentService }: QuorvelSdk, contentId: string): Promise<void> {
  // The marker below needs the user's id, so the session is read first.
  const { uid } = await firstValueFrom(profileService.getActiveProfileSession());
  const { contentData, contentType } = await firstValueFrom(contentService.getContentDetails({ contentId }));
  await firstValueFrom(profileService.addContentAccess({ contentId, contentType, status: ContentAccessStatus.PLAYED }));
  // The content's data is stored as text, therefore it is serialised here.
  const marker = { uid, contentId, data: JSON.stringify(contentData), marker: MarkerType.PREVIEWED, isMarked: true };
  await firstValueFrom(contentService.setContentMarker({ ...marker, extraInfo: {} }));
}

test("shows the user's class by subject, the own subjects first, and leads to all books of one", async () => {
  const app = await openHome({
    async arrange({ profileService }) {
      const profile = await firstValueFrom(profileService.getActiveSessionProfile({ requiredFields: [] }));
      // The whole profile is spread into the update, so that only its subjects change.
      await firstValueFrom(profileService.updateProfile({ ...profile, subject: ['science'] }));
    },
  });
  await app.reload();
  // "science" in the profile puts Science in front; the other five follow by the alphabet.
  await expect
    .poll(shelves)
    .toEqual(['Science', 'English', 'Health and Physical Education', 'Hindi', 'Mathematics', 'Social Science']);
  await expect.element(button('English medium')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(button('Class 6')).toHaveAttribute('aria-pressed', 'true');
  await app.expectAccessible();

  // Mathematics has just three books, so this is the only such button.
  await button('View more').click();
  await app.expectRoute(RouterLinks.TEXTBOOK_VIEW_MORE, { subjectName: 'Science' });
  // Ionic keeps the page that was left in the document, where the same book may have a button too;
  // the last one belongs to the newer page.
  await button(/Science with Your Hands/)
    .last()
    .click();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'activities6' } });
  await app.expectTelemetry({ subtype: 'view-more-clicked' }, { subtype: 'content-clicked', pageId: 'library' });
});

test("the user's class stays at the start of its row when a font that comes late makes the row longer", async () => {
  await openHome();
  // The ids count from zero: class5 is the pill of Class 6, the user's own class.
  const place = () => document.querySelector('#class5')?.getBoundingClientRect().left;
  await expect.poll(place).toBe(8);
  // Widening the first pill pushes the later ones to the right, as a late font would.
  document.querySelector<HTMLElement>('#class0')!.style.minWidth = '300px';
  // Read at once, before the page can react; without this the poll below could pass although
  // nothing had moved.
  expect(place()).not.toBe(8);
  await expect.poll(place).toBe(8);
});

test('of two pills, the one tapped last is shown, however late the first answer comes', async () => {
  const app = await openHome();
  await see(card('Exploring Science'));
  const release = server.hold(SEARCH);
  await button('Class 5').click();
  // Class 5 must really have been asked for before the next tap, or there would be no late answer
  // to test.
  await expect.poll(lastFilters).toMatchObject({ gradeLevel: ['Class 5'] });
  await seeNo(heading('No books yet'));
  // Class 6 is known already, and so answers first.
  await button('Class 6').click();
  await see(card('Exploring Science'));
  // Now the answer for Class 5 arrives, while Class 6 is selected.
  release();

  await button('Class 4').click();
  await see(heading('No books yet'));
  await app.expectTelemetry({
    subtype: 'class-clicked',
    values: { currentSelected: 'Class 4', previousSelected: 'Class 6' },
  });
  // The events are searched as one text, so Class 5 would be found in whichever of their values it
  // stood.
  expect(JSON.stringify(app.telemetry.filter(({ subtype }) => subtype === 'page-loaded'))).not.toContain('Class 5');
  await button('Find more').click();
  await app.expectRoute(RouterLinks.EXPLORE_BOOK, { selectedGrade: ['Class 4'], selectedMedium: ['English'] });
});

test('in Hindi the pills are translated, and the server is asked by the names that it knows', async () => {
  await openHome({ preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'hi' } });
  await see(button('अंग्रेज़ी माध्यम'));
  await button('कक्षा 5').click();
  await see(card('Maths in Daily Life'));
  // The pill reads "कक्षा 5", yet the filter has to carry "Class 5"; only the display is
  // translated.
  expect(lastFilters()).toMatchObject({ gradeLevel: ['Class 5'], medium: ['English'] });
  expect(shelves()).toEqual(['गणित']);
});

test('a server that fails is not taken for a class without books, and the next visit asks for the same class', async () => {
  const mend = server.fail(SEARCH);
  const app = await openHome();
  await see(heading('This could not be loaded. Please try again.'));
  await app.expectToast('This could not be loaded. Please try again.');
  await seeNo(heading('No books yet'));
  await app.expectAccessible();
  // The connection is reported as present, which tells a failing server from a phone that is
  // offline.
  await app.expectTelemetry({ subtype: 'page-error', values: { isNetworkAvailable: 'Y' } });

  await button('Class 5').click();
  await button('Find more').click();
  await app.expectRoute(RouterLinks.EXPLORE_BOOK);
  // The server has to answer again before the return, because that visit asks by itself and no
  // button is tapped.
  mend();
  await app.goBack();
  await see(card('Maths in Daily Life'));

  const mendAgain = server.fail(SEARCH);
  // Class 3 was not shown before in this test, so its books have to come from the failing server.
  await button('Class 3').click();
  await see(button('Try again'));
  mendAgain();
  await button('Try again').click();
  await see(card('My World Around Me'));
  await seeNo(button('Try again'));
  expect(lastFilters()).toMatchObject({ gradeLevel: ['Class 3'] });
});

test('books that fail to come after the user has gone on are told when she is back', async () => {
  const app = await openHome();
  await see(card('Exploring Science'));
  // Set only after the first books are there, so that the failure meets the request for Class 5
  // alone.
  const fail = failLater(app.sdk.contentService, 'searchContentGroupedByPageSection');
  await button('Class 5').click();
  await app.openPage(RouterLinks.SETTINGS);
  // The failure comes while the settings are open; the button tells of it on the return, and no
  // toast is shown.
  fail();
  await app.goBack();
  await see(button('Try again'));
  expect(app.toasts).toEqual([]);
});

test('who was offline at first is told that books are missing, not that there are none', async () => {
  // The server keeps failing throughout, so that being online again brings an error and not the
  // books.
  server.fail(SEARCH);
  const app = await openScreen(RouterLinks.RESOURCES, { offline: true });
  await see(heading('You are offline'));
  app.setOnline(true);
  await see(button('Try again'));
  await seeNo(heading('No books yet'));
});

test('opens a link that has waited for the library', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // The link is kept while another page is open, and is followed only once the library is entered.
  keepLink('https://learn.example/play/collection/evs3');
  await app.openPage(RouterLinks.RESOURCES);
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'evs3' } });
});

test('offline, only what is on the device opens, from the shelves and from the recently viewed', async () => {
  const app = await openHome({
    user: 'guest student',
    downloaded: ['english6', 'activities6'],
    async arrange(sdk) {
      await view(sdk, 'grandmother');
      // Without a condition this changes the audience of all stored contents; the student who is
      // the guest here must still be able to open them.
      await sdk.dbService.execute("UPDATE content SET audience = 'instructor'");
    },
  });
  // The shelves have to be loaded while there is a connection, as they are used without one
  // afterwards.
  await see(card('Exploring Science'));
  app.setOnline(false);
  await see(heading('You are offline'));
  // This book is on a shelf but not among the downloaded ones, so the tap gives a toast in place
  // of a page.
  await card('Exploring Science').click();
  await app.expectToast("This isn't on your phone. Connect to the internet to open it.");

  await card('Under the Neem Tree').click();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'english6' } });
  await app.goBack();

  await button('View more').click();
  await app.expectRoute(RouterLinks.TEXTBOOK_VIEW_MORE);
  await button(/Science with Your Hands/)
    .last()
    .click();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'activities6' } });
  // Two steps back: from the book to the list of its subject, and from there to the home page.
  await app.goBack();
  await app.goBack();

  await button('View all').click();
  await app.expectRoute(RouterLinks.VIEW_MORE_ACTIVITY);
  // Two collections were opened above, but the count is 1: the lesson whose traces were left at
  // the start.
  await see('The last ones you opened: 1');
  await button(/Ravi and His Grandmother/)
    .last()
    .click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'grandmother' } });
});
