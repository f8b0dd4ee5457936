/*
 * Drives the lesson page through a test app and a fake server, and checks what the user sees,
 * which routes follow and which telemetry is recorded. The first group covers loading: cards shown
 * early, lost connections, failures, withdrawn lessons and answers that come too late. Two tests
 * between the groups cover leaving and the share and rate tiles. The last group replaces the
 * printer and checks which address reaches it. Requests are held or failed before the page that
 * makes them is opened.
 */
import { files } from '@platform/files';
import { printer } from '@platform/printing';
import { PageId, RouterLinks } from '@src/app/constants';
import { button, control, heading, see, seeNo, server } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { answer, beginLesson, openLesson } from './testing';

const READ = '/api/content/v1/read/';
const WELL = 'How Deep Is Our Well?';

describe('opening', () => {
  test('shows the lesson, unfolds its details, and reports under its place in the book', async () => {
    // The lesson itself is not in the hierarchy; its two ancestors become l1 and l2 of the
    // expected rollup.
    const hierarchyInfo = [
      { identifier: 'water7', contentType: 'textbook' },
      { identifier: 'water7-2', contentType: 'textbookunit' },
    ];
    const correlation = [{ id: 'shelf', type: 'Section' }];
    const app = await openLesson('well-depth', {
      state: { content: { identifier: 'well-depth', hierarchyInfo }, corRelation: correlation },
    });
    await see(heading(WELL));
    await see(control('img', /^[\d.]+ of 5 stars$/));
    await seeNo(heading('Medium'));
    await button('Read more').click();
    await see(heading('Original author'));
    await app.expectAccessible();
    await button('Read less').click();
    await seeNo(heading('Medium'));

    // The read-more event expects an empty correlation list, because the page blanks rollup and
    // correlation for that toggle, while the impression and START carry the list from the
    // navigation state.
    const object = { id: 'well-depth', rollup: { l1: 'water7', l2: 'water7-2' } };
    await app.expectTelemetry(
      { eid: 'IMPRESSION', type: 'detail', pageId: 'content-detail', correlation, event: { object } as never },
      { eid: 'START', correlation },
      { subtype: 'detail', values: { isDownloaded: false, isUpdateAvailable: false, autoAfterDownload: false } },
      { subtype: 'read-more-clicked', correlation: [] },
      { subtype: 'read-less-clicked' },
    );
  });

  test('the mean of the ratings is shown as the platform has it', async () => {
    // With the read held, the rating can come only from the navigation state, so 4.33 must show
    // unrounded. The function that hold returns lets the request go when the test ends.
    onTestFinished(server.hold(`${READ}well-depth`));
    const content = { identifier: 'well-depth', name: WELL, owner: 'Our school', me_averageRating: 4.33 };
    await beginLesson('well-depth', { state: { content } });
    await see(control('img', '4.33 of 5 stars'));
  });

  // Walks mainControl from 'download' to 'offline' and back: this lesson is neither on the device
  // nor streamed, so the connection alone decides.
  test('the banner follows the connection, and asks for a download where there is no stream', async () => {
    const app = await openLesson('drip');
    await see(button('Download to play'));
    app.setOnline(false);
    await see('You are not connected to the internet');
    await button('Download').click();
    await app.expectToast('You are offline. Connect to the internet and try again.');
    app.setOnline(true);
    await button('Download to play').click();
    await answer('Close');
    await app.expectTelemetry({ subtype: 'download-initiate' }, { subtype: 'close-clicked' });
  });

  // Being downloaded is not enough for this film: offline, the Play button gives way to the
  // notice. The second lesson is not downloaded, so the same warning must appear in its download
  // dialog.
  test('a film of another service says that a download does not bring it', async () => {
    const needsInternet = 'This video always needs the internet, also after a download';
    const app = await openLesson('water-film', { downloaded: ['water-film'] });
    await see(button('Play'));
    app.setOnline(false);
    await see(needsInternet);
    await seeNo(button('Play'));
    app.setOnline(true);
    await app.openPage(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'rabbit' } });
    await button('Download').click();
    await see(control('dialog').getByText(needsInternet));
  });

  test.each([
    ['no connection', { offline: true }, 0, 'You are offline. Connect to the internet and try again.'],
    ['a server that fails', {}, 500, 'This could not be loaded. Please try again.'],
    ['a lesson that nobody has', {}, 404, 'This content is not available'],
  ])('%s is told, and the page is left', async (_, situation, status, toast) => {
    const app = await openLesson('drip');
    // Status 0 is falsy, so the offline row sets no server failure. The failure is set after the
    // first lesson has been opened, and so hits just the second.
    if (status) server.fail(READ, status);
    if ('offline' in situation) app.setOnline(false);
    await app.openPage(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'well-depth' } });
    await app.expectToast(toast);
    // The third route is the return: the first lesson, then the failing one, then the first again
    // with its own state.
    await expect.poll(() => app.routes[2]?.state['content']).toEqual({ identifier: 'drip' });
  });

  test('shows at once what the list has shown, on a line that says nothing', async () => {
    // Nothing under /api/ answers, so the name and creator can come only from the state, and the
    // progress bar stays.
    server.hold('/api/');
    const contentData = { name: 'As found', creator: 'Meera Joshi' };
    await beginLesson('well-depth', { state: { content: { identifier: 'well-depth', contentData } } });
    await see(heading('As found'));
    await see('Meera Joshi');
    await see(control('progressbar', 'Loading'));
  });

  test('a retired lesson is not played, and leads back when its notice is closed', async () => {
    // The state asks for a download and play, yet load answers undefined for a withdrawn lesson,
    // so showContent stops before it gets to the download.
    const app = await beginLesson('retired', { state: { downloadAndPlay: true } });
    await see('Its author has withdrawn this content');
    app.pressBack();
    await app.expectRoute(RouterLinks.TABS);
    expect(app.telemetry.map(({ subtype }) => subtype)).not.toContain('download-initiate');
  });

  test('can be left while it loads, and the late answer opens nothing', async () => {
    // The answer is released only after the page is left; by then its visit is closed and load
    // drops the record. Another lesson is opened to give a stray notice the chance to show.
    const release = server.hold(`${READ}retired`);
    const app = await beginLesson('retired');
    await button('Back').click();
    await app.expectRoute(RouterLinks.TABS);
    release();
    await app.openPage(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'well-depth' } });
    await see(heading(WELL));
    await seeNo('Its author has withdrawn this content');
  });
});

// The second row has no tap and falls to the device's back button; both ways must give the same
// three events in the same order: back, END of the lesson, END of the scan.
test.each([
  ['nav-back-clicked', () => button('Back').click()],
  ['device-back-clicked', undefined],
])('leaving by %s ends the lesson and the scan that has opened it', async (subtype, tap) => {
  const app = await openLesson('well-depth', { state: { source: PageId.LIBRARY, shouldGenerateEndTelemetry: true } });
  // Listening starts before the page is left, since the topic is published on the way out.
  const refreshes = app.listen('event:update_recently_viewed');
  await (tap ? tap() : app.pressBack());
  await app.expectRoute(RouterLinks.TABS);
  await app.expectTelemetry(
    { subtype, values: { identifier: 'well-depth' } },
    { eid: 'END', pageId: 'content-detail' },
    { eid: 'END', type: 'qr', pageId: 'library' },
  );
  expect(refreshes).toHaveLength(1);
});

test('the share tile opens the popup, and the rate tile asks for a play first', async () => {
  const app = await openLesson('well-depth');
  await button('Rate').click();
  await app.expectTelemetry({ subtype: 'rating-clicked', values: { isPlayed: 'N' } });
  await button('Share').click();
  await see(control('dialog', 'Share'));
});

describe('printing', () => {
  // Replaces the printer with one that succeeds at once, and restores it after the test, so that
  // calls don't carry over to the next.
  function watchPrinter() {
    const print = vi.spyOn(printer, 'print').mockResolvedValue();
    onTestFinished(() => print.mockRestore());
    return print;
  }

  // The tests vary only the address of the sheet; the rest of the record stays the same.
  function serveSheet(itemSetPreviewUrl: string): void {
    const content = { identifier: 'sheet', name: 'Sheet', mimeType: 'application/pdf', itemSetPreviewUrl };
    server.answer(`${READ}sheet`, { result: { content } });
  }

  test('takes the sheet of a downloaded lesson from its folder', async () => {
    const print = watchPrinter();
    await openLesson('light-check', { downloaded: ['light-check'], offline: true });
    await button('Print').click();
    // The click returns before the sheet is found, so the call is polled for.
    await expect.poll(() => print.mock.lastCall?.[0]).toMatch(/\/content\/light-check\/.*print\.pdf$/);
  });

  // The name comes from the path alone: slashes and dots in the query or the fragment must not
  // change print.pdf or lead out of the cache folder.
  test.each([
    ['/print.pdf?sig=a/../b', 'print.pdf'],
    ['/print.pdf#/..%2F..%2Ffiles%2Fdb', 'print.pdf'],
  ])('fetches the sheet at %s into the cache as %s', async (end, name) => {
    const print = watchPrinter();
    serveSheet(`${platformUrl}/content-files/light-check${end}`);
    await openLesson('sheet');
    await button('Print').click();
    await expect.poll(() => print.mock.lastCall).toEqual([files.externalCacheDirectory + name]);
  });

  // The last row is a relative name, which needs a folder on the device, and this lesson has not
  // been downloaded.
  test.each([
    ['is missing', `${platformUrl}/content-files/light-check/lost.pdf`],
    ['is no PDF', `${platformUrl}/content-files/compass/index.html`],
    ['names a file of the device', 'file:///device/internal/files/secret.pdf'],
    ['lies in a folder that is not on the device', 'print.pdf'],
  ])('a sheet that %s is refused', async (_, url) => {
    const print = watchPrinter();
    serveSheet(url);
    const app = await openLesson('sheet');
    await button('Print').click();
    // The toast is awaited first; without it, the check that nothing was printed could pass before
    // printing was even tried.
    await app.expectToast('The file could not be opened');
    expect(print).not.toHaveBeenCalled();
  });
});
