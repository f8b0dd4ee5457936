/*
 * Tests the page that lists the lessons behind a scanned code. `open` starts the app on another
 * screen and then enters the page with the state that a scan would hand over, which a case can
 * override. Several cases then put a book or a lesson on the device, or report a newer one, while
 * the page is open, and check that the list follows without losing its place. The rest covers lost
 * connections, failed loads and the ways out of the page.
 */
import { Router } from '@angular/router';
import { ContentEventType, EventNamespace, type QuorvelSdk } from '@sdk';
import { download } from '@sdk/testing/situations';
import { PageId, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo, server, type Situation, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test, vi } from 'vitest';
import { publishVersion } from '../content-details/testing';
import type { QrcoderesultNavState } from './nav-state';

const BOOK = 'water7';
const CHAPTER = 'water7-3';
const EXAM = 'Test Yourself: A Year of Water';
const HOME = RouterLinks.SETTINGS;
const TOC = 'collection-detail-qrx/textbook-toc';
const corRelation = [{ id: 'WA7E03', type: 'qr' }];

const card = (name: string) => control('article', name);
/**
 * `exact` matters for plain strings: "Play" must not match a longer label that contains it.
 * Regular expressions are matched as they stand.
 */
const inCard = (name: string, label: string | RegExp) => card(name).getByRole('button', { name: label, exact: true });
/**
 * Measured from the top of the viewport, so it changes when the page scrolls and also when
 * something above the card grows.
 */
const topOf = (name: string) => card(name).element().getBoundingClientRect().top;

/** Puts a book on the device without its lessons, as a scan does. */
async function downloadOutline({ contentService, downloadService }: QuorvelSdk, contentId: string): Promise<void> {
  const contentImportArray = [
    { contentId, isChildContent: false, destinationFolder: 'file:///device/internal/files/' },
  ];
  await firstValueFrom(contentService.importContent({ contentImportArray, contentStatusArray: [] }));
  // The import call only gets the work going. The book is there once no download request is
  // active, which may take up to 40 seconds.
  await vi.waitUntil(async () => !(await firstValueFrom(downloadService.getActiveDownloadRequests())).length, 40_000);
}

async function open(identifier: string, state: Partial<QrcoderesultNavState> = {}, situation: Situation<void> = {}) {
  // Another screen comes first, so that the page has somewhere to lead back to.
  const app: TestApp = await openScreen(HOME, situation);
  const scanned = { content: { identifier }, parentContent: { identifier: BOOK }, corRelation };
  // The case's own state is spread last and so wins, for example with another `parentContent`.
  await app.openPage(RouterLinks.QRCODERESULT, { ...scanned, ...state });
  return app;
}

test('lists the lessons below the unit with their trails, and each control leads where it says', async () => {
  const app = await open(CHAPTER);
  // The trail shortens long titles: "Water at Home and in the Fields" has 31 characters and is cut
  // to 30, followed by dots.
  await see(inCard(EXAM, 'A Year of Water > Water at Home and in the Field... > Looking Back'));
  expect(control('article').elements()).toHaveLength(5);
  await seeNo(button('Skip'));
  await app.expectAccessible();

  await inCard(EXAM, /Looking Back/).click();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: BOOK }, corRelation });
  await see(button(EXAM).first());
  app.pressBack();
  await app.expectRoute(RouterLinks.QRCODERESULT);

  // The button that names the author is the lesson itself, not its trail; it opens the details and
  // asks for download and play at once.
  await inCard('Ice, Water, Vapour', /Harpreet Gill/).click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, {
    content: { identifier: 'water-states' },
    isChildContent: true,
    downloadAndPlay: true,
  });
  await app.expectTelemetry(
    { subtype: 'fast-loading-initiated' },
    { subtype: 'fast-loading-finished' },
    { subtype: 'content-clicked', pageId: 'zorv-code-scan-result' },
    { subtype: 'download-play-clicked' },
  );
});

test("a lesson of the server's outline streams, but not without a connection", async () => {
  const app = await open(CHAPTER);
  await see(card('Say It Aloud'));
  // The lesson isn't on the device, so without a connection there is nothing to play and the page
  // stays.
  app.setOnline(false);
  await inCard('Say It Aloud', 'Play').click();
  await app.expectToast('You are offline. Connect to the internet and try again.');
  app.setOnline(true);
  await inCard('The Journey of Water', 'Play').click();
  await app.expectRoute(RouterLinks.PLAYER);
  await app.expectTelemetry({ subtype: 'content-play', values: { isStreaming: true } }, { subtype: 'play-online' });
});

/** Whether the card shows a picture, be it not its own. */
function hasPicture(name: string): boolean {
  const picture = card(name).element().querySelector('img')!;
  // `complete` is also true for an image that failed to load; only a width above 0 shows that
  // there is a picture.
  return picture.complete && picture.naturalWidth > 0;
}

test('an import leaves the list and its place alone; what has arrived is played from the device', async () => {
  const app = await open(CHAPTER);
  await see(card('Say It Aloud'));
  card('Say It Aloud').element().scrollIntoView();
  // Remembered before anything arrives, to be compared after the downloads below.
  const place = topOf('Say It Aloud');
  await download(app.sdk, 'paper-boat');
  await downloadOutline(app.sdk, BOOK);
  await download(app.sdk, 'drip');
  // Waits until the page has taken in the arrivals; measured earlier, the place would prove
  // nothing.
  await see(inCard('Watering Drop by Drop', 'Play'));
  // Compared exactly, so a shift by a single pixel counts as lost place.
  expect(topOf('Say It Aloud')).toBe(place);
  // Those of the device follow later.
  await expect.poll(() => hasPicture('Say It Aloud')).toBe(true);
  expect(app.routes.at(-1)?.path).toBe(RouterLinks.QRCODERESULT);
});

test('the chapter bar follows the list; the contents mark that very unit, and a chosen one is scrolled to', async () => {
  const app = await open(BOOK);
  await see(button('Choose a chapter'));
  card('Watch and Note: Water in the Forest').element().scrollIntoView();
  await button('Exercises').click();
  await app.expectRoute(TOC);
  // Two units bear this name. The mark has to be on the second, which shows that the unit is found
  // by its identity and not by its title.
  const exercises = button('Exercises');
  await expect.element(exercises.nth(1)).toHaveAttribute('aria-current');
  await expect.element(exercises.nth(0)).not.toHaveAttribute('aria-current');

  await button('Water at Home and in the Fields').click();
  await app.expectRoute(RouterLinks.QRCODERESULT);
  await see(button('Water at Home and in the Fields'));
  // Less than 120 pixels from the top leaves room for the bars above the list. `Math.abs` keeps a
  // card that was scrolled far past the top from counting, and the poll allows for the time that
  // scrolling takes.
  await expect.poll(() => Math.abs(topOf('Ice, Water, Vapour'))).toBeLessThan(120);

  // The second choice lies earlier in the book, so the list has to scroll back up as well.
  await button('Water at Home and in the Fields').click();
  await app.expectRoute(TOC);
  await button('Welcome to a Year of Water').click();
  await app.expectRoute(RouterLinks.QRCODERESULT);
  await expect.poll(() => Math.abs(topOf('Welcome to a Year of Water'))).toBeLessThan(120);
});

test('offline, a lesson of the device plays although a newer version is known; only "Update" asks for that', async () => {
  const name = 'Watering Drop by Drop';
  const arrange = async (sdk: QuorvelSdk) => {
    await downloadOutline(sdk, BOOK);
    await download(sdk, 'drip');
    // Published after the download, so the device holds the older one.
    await publishVersion(sdk, 'drip', 2);
    const record = () =>
      firstValueFrom(sdk.contentService.getContentDetails({ contentId: 'drip', emitUpdateIfAny: true }));
    // Asked again and again until the record itself knows of the update. Offline the page could
    // not find that out any more.
    await vi.waitUntil(async () => (await record()).isUpdateAvailable);
  };
  const app = await open(CHAPTER, { isAvailableLocally: true }, { arrange, offline: true });
  await inCard(name, 'Update').click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS);
  // The update needs the server, and the details page says so once. The lesson's own button below
  // plays the copy on the device instead.
  await expect.poll(() => app.toasts).toHaveLength(1);
  await app.goBack();
  await inCard(name, new RegExp(`^${name}`)).click();
  await app.expectRoute(RouterLinks.PLAYER);
});

test('an empty unit waits for its book, and then leads back with the alert', async () => {
  const app = await open('evs3-3', { parentContent: { identifier: 'evs3' } });
  await see('The content for this code is being added');
  // Until the book is here, an empty unit may still be filled. Its arrival settles that there is
  // nothing, and only then come the dialog and the way back.
  await downloadOutline(app.sdk, 'evs3');
  await see(control('dialog', 'No content yet'));
  await app.expectRoute(HOME);
  await app.expectTelemetry({ eid: 'IMPRESSION', pageId: 'zorv-linked-but-no-content' });
});

test("an outline that can't be read is told, and the book's arrival still fills the page", async () => {
  server.fail('/api/course/v1/hierarchy');
  const app = await open(CHAPTER);
  await expect.poll(() => app.toasts).toHaveLength(1);
  // The server still refuses the outline, so what fills the page now comes from the device.
  await downloadOutline(app.sdk, BOOK);
  await see(card('Say It Aloud'));
});

test('a newer version of the book is ordered', async () => {
  const app = await open(CHAPTER);
  await see(card('Say It Aloud'));
  // Set up only after the list has appeared, so that just the orders caused by the events below
  // are counted.
  const ordered = vi.spyOn(app.sdk.contentService, 'importContent');
  // Another book's update goes first. The single call expected at the end shows that it was passed
  // over.
  for (const contentId of ['science6', BOOK]) {
    const event = { type: ContentEventType.UPDATE, payload: { contentId } };
    app.sdk.eventsBusService.emit({ namespace: EventNamespace.CONTENT, event });
  }
  expect(ordered.mock.calls).toMatchObject([[{ contentImportArray: [{ contentId: BOOK, isChildContent: false }] }]]);
});

test.each([
  ['Skip', false, { showFrameworkCategoriesMenu: true }],
  ['Back', true, { showFrameworkCategoriesMenu: true, hideBackButton: true }],
])('"%s" leads a newcomer without a class to the lists', async (label, isSingleContent, state) => {
  // The flag decides which button is tapped: "Back" when the code led to one collection alone,
  // "Skip" otherwise.
  const scan = { isSingleContent, source: PageId.ONBOARDING_PROFILE_PREFERENCES, shouldGenerateEndTelemetry: true };
  const app = await open(CHAPTER, scan, { user: 'newcomer' });
  await app.expectRoute(RouterLinks.QRCODERESULT);
  await button(label).click();
  await app.expectRoute(RouterLinks.PROFILE_SETTINGS, state);
  await app.expectTelemetry({ eid: 'END', pageId: 'profile-settings' });
});

test('can still be left when the next screen could not be loaded', async () => {
  const app = await open(CHAPTER, { isSingleContent: true }, { user: 'newcomer' });
  // The router's own route object, so a changed loader takes effect at the next navigation.
  const next = app.inject(Router).config.find(({ path }) => path === RouterLinks.PROFILE_SETTINGS)!;
  const { loadComponent } = next;
  next.loadComponent = () => Promise.reject(new TypeError('Failed to fetch dynamically imported module'));
  await button('Back').click();
  await app.expectToast('This page could not be loaded. Check the connection and try again.');
  next.loadComponent = loadComponent;
  // The same button has to work again: the failed attempt must not have used up the way out.
  await button('Back').click();
  await app.expectRoute(RouterLinks.PROFILE_SETTINGS);
});
