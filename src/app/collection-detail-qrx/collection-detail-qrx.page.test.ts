/*
 * Drives the page of a book in a running app and checks it by what a reader sees, by the toasts,
 * routes and telemetry it leaves, and at times by the device's database. A test usually prepares
 * the server's answers first, then opens the page through `open`, acts on controls found by their
 * accessible names, and waits for the result. Answers that are held back are let go through the
 * function that `server.hold` returns, which makes the states between two answers visible. Package
 * faults and new versions are instead ordered from the test platform through `testControl`. The
 * groups cover opening, reading, and downloading with removal.
 */
import { FileError, files } from '@platform/files';
import type { QuorvelSdk } from '@sdk';
import { EventTopics, RouterLinks, ShareItemType } from '@src/app/constants';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { Events } from '@src/services/events.service';
import { ScreensService } from '@src/services/user-groups/screens.service';
import { button, control, heading, openScreen, see, seeNo, server, type Situation, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { fileSizeText } from '@src/util/file-size';
import { defer, firstValueFrom, ReplaySubject, switchMap } from 'rxjs';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import type { CollectionDetailNavState } from './nav-state';

const DETAILS = '/api/content/v1/read/';
const TREE = '/api/course/v1/hierarchy/';
const ORDER = '/api/content/v1/search';
const BOOK = RouterLinks.COLLECTION_DETAIL_QRX;
const NOT_FETCHED = "The content couldn't be fetched. Please try again later.";
const OFFLINE = 'You are offline. Connect to the internet and try again.';
const corRelation = [{ id: 'explore', type: 'Source' }];

/**
 * The little that a list knows of a book. The name "As found" differs from every name the tests
 * expect from the server, so a heading tells which source it was drawn from.
 */
const hit = (identifier: string) => ({ identifier, name: 'As found', contentType: 'TextBook', pkgVersion: 1 });
/**
 * `state` is spread last, so a test can replace even `content` with a fuller record. A `state`
 * inside `situation` would be overwritten; navigation state belongs in the third argument.
 */
const open = (id: string, situation: Situation = {}, state: Partial<CollectionDetailNavState> = {}) =>
  openScreen(BOOK, { ...situation, state: { content: hit(id), corRelation, ...state } });

/**
 * The name becomes the start of a regular expression and isn't escaped, so characters such as "("
 * or "?" in it would act as pattern signs. Only the beginning has to match, which leaves room for
 * whatever the row's label says after the name.
 */
const lesson = (name: string) => button(new RegExp(`^${name}`));
/**
 * Needs the label to end in " on this phone". With an empty name it matches any such row, so
 * `seeNo(downloaded(''))` states that no lesson at all is marked as downloaded.
 */
const downloaded = (name: string) => button(new RegExp(`^${name}.* on this phone$`));
/**
 * Finds the button only while it is expanded: a unit that is there but folded up doesn't match.
 * Seeing it therefore proves both that the unit exists and that it is open.
 */
const openUnit = (name: string) => control('heading', name).getByRole('button', { expanded: true });
/**
 * The Remove button serves as the sign that the book's outline is on the device. Tests wait for it
 * before they go offline, change versions or count requests, as the storing would otherwise still
 * be under way.
 */
const untilStored = () => see(button('Remove'));
const confirm = (name: string) => control('dialog').getByRole('button', { name, exact: true }).click();
const subtypes = (app: TestApp, subtype: string) => app.telemetry.filter((event) => event.subtype === subtype);
const testControl = (name: string, body: object) =>
  fetch(`${platformUrl}/_test/${name}`, { method: 'POST', body: JSON.stringify(body) });
const publish = (sdk: QuorvelSdk, id: string, pkgVersion: number) =>
  testControl('versions', { device: sdk.deviceInfo.getDeviceID(), id, pkgVersion });

/** A version, and so a package address, that no other test has. */
async function publishWithFault(sdk: QuorvelSdk, id: string, fault: object): Promise<void> {
  // Ranges from 2 to 1,000,000,001, so it is never 1, the version that `hit` carries and that the
  // cleanup below publishes again.
  const version = 2 + Math.floor(Math.random() * 1e9);
  // The fault has to stand before the version is published, or the app could fetch the package
  // unharmed in between. `fault` is spread last and may thus override `times` as well as add a
  // status or a speed.
  await testControl('faults', { path: `/packages/${id}/${version}/`, times: 100, ...fault });
  await publish(sdk, id, version);
  // Runs when the test ends, whether it passed or failed, so the book goes back to version 1 in
  // either case.
  onTestFinished(async () => void (await publish(sdk, id, 1)));
}

describe('opening', () => {
  const COLLECTION = 'application/vnd.drovan.content-collection';
  const found = { ...hit('science6'), subject: ['Found in a list'] };
  // `more` comes last and wins over the defaults: a test can make the record "Retired", or set a
  // field to null to see how the page treats a gap.
  const publishRecord = (id: string, more: object) => {
    const content = { identifier: id, name: 'As published', mimeType: COLLECTION, status: 'Live', ...more };
    server.answer(DETAILS, { result: { content } });
  };

  test('shows what the list has shown while the line says nothing, and can share it', async () => {
    // The paths of details, tree and search all begin with `/api/`, so this holds back all three.
    // The release function is dropped on purpose: nothing may arrive during this test, and all
    // that shows must come from the navigation state.
    server.hold('/api/');
    await open('science6', {}, { content: found });
    await see(heading('As found'));
    await see('Found in a list');
    await button('Share').click();
    await see(/play\/content\/science6/);
  });

  test('keeps what the list has shown when the platform tells less', async () => {
    // The name is given and the subject is null, so one record shows both halves of the rule: a
    // value from the platform replaces the one from the list, a null leaves it standing.
    publishRecord('science6', { subject: null });
    await open('science6', {}, { content: found });
    await see(heading('As published'));
    await see('Found in a list');
  });

  describe('a withdrawn book', () => {
    // Makes the three sources agree that the book is gone: the record says "Retired", the search
    // finds nothing and the tree is a 404. If one of them still answered as usual, the page could
    // draw contents from it.
    const withdraw = (id: string) => {
      publishRecord(id, { status: 'Retired', pkgVersion: 2 });
      server.answer(ORDER, { result: { count: 0 } });
      server.fail(TREE, 404);
    };
    /** The platform's word on the book comes before that on its package. */
    const removeIt = async ({ contentService, dbService }: QuorvelSdk) => {
      const contentDeleteList = [{ contentId: 'maths2', isChildContent: false }];
      await firstValueFrom(contentService.deleteContent({ contentDeleteList }));
      // Yields the matching rows; their number is 0, and so falsy, until a record with the word
      // "Retired" has been written to the database. `waitUntil` below polls on exactly that.
      const isKnown = () => dbService.execute("SELECT 1 FROM content WHERE server_data LIKE '%Retired%'");
      // Taken before the spy is set. Looked up later, the name would lead to the mock, which would
      // then call itself without end.
      const importContent = contentService.importContent.bind(contentService);
      // `defer` starts the waiting only when the import is subscribed to, and `switchMap` then
      // throws away the row count and runs the real import with the same request. The import is
      // delayed, not faked.
      vi.spyOn(contentService, 'importContent').mockImplementation((request) =>
        defer(() => vi.waitUntil(async () => (await isKnown()).length)).pipe(switchMap(() => importContent(request))),
      );
    };

    test.each<[string, Situation]>([
      ['was never here', {}],
      ['was here before', { downloaded: ['maths2'], arrange: removeIt }],
    ])('that %s is said to be withdrawn, and nothing else', async (_, situation) => {
      withdraw('maths2');
      const app = await open('maths2', situation);
      await see('Its author has withdrawn this content');
      app.pressBack();
      await app.expectRoute(RouterLinks.TABS);
      expect(app.toasts).toEqual([]);
    });

    test('that is downloaded is shown as ever', async () => {
      withdraw('maths2');
      await open('maths2', { downloaded: ['maths2'] });
      await see(button('Remove'));
      await see(openUnit('Counting Things'));
    });
  });

  test("shows the server's contents, then stores the outline without moving the reader", async () => {
    // Held separately so that the test can stop between them: after the tree the contents are
    // readable but nothing is stored, and only the second answer brings the Remove button.
    const [answerTree, answerOrder] = [server.hold(TREE), server.hold(ORDER)];
    const app = await open('water7');
    await see(heading('A Year of Water'));
    await see(control('progressbar', 'Loading'));
    answerTree();
    await see(openUnit('Where Water Comes From'));
    await seeNo(button('Remove'));
    await button('Measuring the Rain').click();
    // Keeps the DOM element itself rather than a locator. A locator would also find a row that was
    // drawn anew, while `isConnected` below is true only if this very element is still in the page
    // after the outline was stored.
    const row = await lesson('Make a Rain Gauge').findElement();

    answerOrder();
    await untilStored();
    await see(button('Remove'));
    expect(row.isConnected).toBe(true);
    // The outline is stored by now, but no lesson came with it, so no row may claim to be on the
    // phone.
    await seeNo(downloaded(''));
    await app.expectAccessible();
    await app.expectTelemetry(
      { eid: 'START', pageId: 'collection-detail' },
      { eid: 'IMPRESSION', type: 'detail' },
      { subtype: 'fast-loading-initiated' },
      { subtype: 'unit-clicked', values: { isCollapsed: false } },
      { subtype: 'fast-loading-finished' },
      { subtype: 'import-completed', correlation: expect.arrayContaining(corRelation) },
    );
    // The marker holds what the reader came with, not the server's record: it equals
    // `hit('water7')`, with the name "As found", although the heading has long shown "A Year of
    // Water".
    const [marker] = await app.sdk.dbService.execute<{ data: string }>('SELECT data FROM content_marker');
    expect(JSON.parse(marker.data)).toEqual(hit('water7'));
  });

  // `tiles` does double duty. Its length is also the number of search requests expected: without
  // the tree the page still asks once and offers Download, so 1; without the details it doesn't
  // ask at all and offers no tile, so 0.
  test.each([
    ['its tree', TREE, ['Download']],
    ['its details', DETAILS, []],
  ])('is readable when the server fails to tell %s', async (_, path, tiles) => {
    server.fail(path);
    const app = await open('science6');
    await see(openUnit('Where Our Food Comes From'));
    await see(heading('Exploring Science'));
    for (const tile of tiles) await see(button(tile));
    expect(server.requests(ORDER)).toHaveLength(tiles.length);
    expect(app.toasts).toEqual([]);
  });

  test.each([
    ['is refused', () => server.fail(ORDER)],
    ['is unknown to the search', () => server.answer(ORDER, { result: { count: 0 } })],
    ['fails on its way', (sdk: QuorvelSdk) => publishWithFault(sdk, 'maths2', { status: 404 })],
  ])('says so and stays readable when the outline %s', async (_, disturb) => {
    // `publishWithFault` needs the SDK, which exists only once the app is open. Holding the
    // details keeps the page from moving on until the disturbance is in place.
    const release = server.hold(DETAILS);
    const app = await open('maths2');
    await disturb(app.sdk);
    release();
    await app.expectToast(NOT_FETCHED);
    await see(openUnit('Counting Things'));
    await seeNo(button('Remove'));
    // A single route means that the page is still the one first opened. The toast alone must not
    // send the reader away as long as the contents can be read.
    expect(app.routes).toHaveLength(1);
  });

  test.each([
    ['offline', { offline: true }, OFFLINE],
    ['without tree and outline', {}, NOT_FETCHED],
  ])('leaves a book that has nothing to show: %s', async (_, situation, toast) => {
    // With neither tree nor outline there is nothing to draw, so the page is left. The two rows
    // differ only in the connection, and with it in the toast that explains the departure.
    server.fail(TREE);
    server.fail(ORDER);
    const app = await open('science6', situation);
    await app.expectToast(toast);
    await app.expectRoute(RouterLinks.TABS);
  });

  test('the ratings of a book that many have read stay on its card', async () => {
    const mimeType = 'application/vnd.drovan.content-collection';
    server.answer(DETAILS, { result: { content: { ...hit('science6'), mimeType, me_totalRatingsCount: 123456 } } });
    await open('science6');
    const ratings = control('img', '123456 ratings');
    await see(ratings);
    // Compares right edges in pixels. The long count of 123456 would be the first to stick out
    // beyond the icon if the card didn't hold it in.
    const edgeOf = (element: Element) => element.getBoundingClientRect().right;
    expect(edgeOf(ratings.element())).toBeLessThanOrEqual(edgeOf(document.querySelector('app-content-icon')!));
  });

  test('goes to the library when it is not told which book', async () => {
    await (await openScreen(BOOK)).expectRoute(RouterLinks.TABS);
  });

  test('keeps a book readable during an update, and when the update fails', async () => {
    const app = await open('water7');
    await untilStored();
    await publishWithFault(app.sdk, 'water7', { status: 404 });
    await app.reload();
    await app.expectTelemetry({ subtype: 'loading-spine' }, { subtype: 'ContentDownload-Initiate' });
    // Waits until the failed update has left the queue. Checked earlier, the old lesson could be
    // visible merely because the update was still running.
    await expect.poll(() => firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests())).toEqual([]);
    await button('Measuring the Rain').click();
    await see(lesson('How Deep Is Our Well'));

    // Version 2 has a package address of its own, so the fault set above, which is bound to the
    // other version's path, doesn't touch it. With the search held, the old lesson must stay
    // readable; after the release the new one has to take its place.
    await publish(app.sdk, 'water7', 2);
    const release = server.hold(ORDER);
    await app.reload();
    await button('Measuring the Rain').click();
    await see(lesson('How Deep Is Our Well'));
    await see(button('Back'));
    release();
    await see(lesson('A Diary of Our Well'));
    await seeNo(lesson('How Deep Is Our Well'));
    expect(app.toasts).toEqual([]);
  });

  test('the update of a collection is fetched with the book that holds it', async () => {
    const app = await open('science6', { downloaded: ['sg-ganit8'] });
    await untilStored();
    await publish(app.sdk, 'sg-ganit8', 2);
    // Only requests after this point count. The first page and the setup have already asked the
    // search, possibly with the collection's own identifier in it.
    const before = server.requests(ORDER).length;
    // The parent isn't on the device at this moment. Opening the collection with `parentContent`
    // must bring in `maths2` as a whole, and no search may name `sg-ganit8` itself.
    await app.openPage(BOOK, { content: hit('sg-ganit8'), parentContent: { contentId: 'maths2' } });
    const isStored = async () =>
      (await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'maths2' }))).isAvailableLocally;
    await expect.poll(isStored).toBe(true);
    expect(JSON.stringify(server.requests(ORDER).slice(before))).not.toContain('sg-ganit8');
    await see(downloaded('परिमेय'));
    await app.expectTelemetry({ subtype: 'loading-spine' });
  });

  test('a long book on the device shows its beginning first, and offers the download only of the whole', async () => {
    const app = await open('water7');
    await untilStored();
    await app.goBack();
    await app.expectRoute(RouterLinks.TABS);
    // Storing a book that really is long would take most of this file's time.
    const childNodes = JSON.stringify(Array.from({ length: 300 }, (_, i) => `lesson${i}`));
    // Only the list of child identifiers grows, to 300 entries from "lesson0" to "lesson299". The
    // contents remain those of the stored book, which is why its real units can still be looked
    // for below.
    const lengthen =
      "UPDATE content SET local_data = json_set(local_data, '$.childNodes', json(?)) WHERE identifier = ?";
    await app.sdk.dbService.execute(lengthen, false, [childNodes, 'water7']);
    const { contentService } = app.sdk;
    const read = contentService.getChildContents.bind(contentService);
    // A `ReplaySubject` hands its value to late subscribers too, so it doesn't matter whether the
    // full read is requested before or after `rest.next()`. Reads with a `limit` pass at once;
    // those without one wait, which freezes the page at its first part.
    const rest = new ReplaySubject<void>();
    vi.spyOn(contentService, 'getChildContents').mockImplementation((request) =>
      request.limit ? read(request) : rest.pipe(switchMap(() => read(request))),
    );

    await app.openPage(BOOK, { content: hit('water7') });
    await see(openUnit('Where Water Comes From'));
    await button('Measuring the Rain').click();
    await seeNo(button('Water at Home and in the Fields'));
    await seeNo(button('Download'));
    rest.next();
    await see(button('Water at Home and in the Fields'));
    await see(openUnit('Measuring the Rain'));
    await untilStored();
  });

  test('gives way to another book, also under the second name of the page', async () => {
    const app = await open('science6');
    await button('Videos').click();
    await app.openPage(RouterLinks.COLLECTION_DETAILS, { content: hit('maths2') });
    await see(heading('Joyful Numbers'));

    // The details are fetched first because the event has to carry a complete content, as a deep
    // link would, and not the short form from `hit`.
    const content = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'evs3' }));
    app.inject(Events).publish(EventTopics.DEEPLINK_COLLECTION_PAGE_OPEN, { content });
    await see(openUnit('Plants and Birds'));
    await app.expectRoute(BOOK, { content: { identifier: 'evs3' } });
    // One step back from `evs3` leads to `science6`, so `evs3` has taken the place of `maths2` and
    // not been put on top of it. The first page has also kept its chosen pill.
    app.pressBack();
    await see(heading('Exploring Science'));
    await expect.element(button('Videos')).toHaveAttribute('aria-pressed', 'true');
  });
});

describe('reading', () => {
  test('the pills filter units and lessons, and say when nothing is left', async () => {
    const app = await open('water7');
    await see(openUnit('Where Water Comes From'));
    await seeNo(button('For the Teacher'));
    await seeNo(button('Rivers and the Sea'));
    await button('Documents').click();
    await see(button('For the Teacher'));
    await see(lesson('Water, from the Sea'));
    await seeNo(lesson('The Water Cycle in One Minute'));
    await seeNo(heading('Exercises'));

    await app.openPage(BOOK, { content: hit('maths8') });
    await see(heading('Numbers and Shapes'));
    // Waiting for the route matters: the book before has a pill called "Videos" too, and a click
    // made too early could land on that one.
    await app.expectRoute(BOOK, { content: { identifier: 'maths8' } });
    await button('Videos').click();
    await see(heading('Nothing under “Videos”'));
  });

  // `then` is the pill expected to be pressed after the return. In the first row the choice goes
  // from "Videos" to "All", in the second "Documents" stays; in both, the unit must be open and
  // the lesson in view.
  test.each([
    { pill: 'Videos', unit: 'Water at Home and in the Fields', name: 'Watering Drop by Drop', then: 'All' },
    { pill: 'Documents', unit: 'For the Teacher', name: 'Lesson Plan: A Water Survey', then: 'Documents' },
  ])('back from "$name" the reader is where they were', async ({ pill, unit, name, then }) => {
    const app = await open('water7');
    await untilStored();
    await button(pill).click();
    await button(unit).click();
    await lesson(name).click();
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { isChildContent: true, corRelation });
    await app.goBack();
    // The first import belongs to the opening, the second to the return. Waiting for both makes
    // sure that the checks below see the page after it has loaded again, when a lost scroll
    // position or a second START event would show.
    await expect.poll(() => subtypes(app, 'import-completed')).toHaveLength(2);
    await expect.element(button(then)).toHaveAttribute('aria-pressed', 'true');
    await see(openUnit(unit));
    await expect.element(lesson(name)).toBeInViewport();
    expect(app.telemetry.filter(({ eid, pageId }) => eid === 'START' && pageId === 'collection-detail')).toHaveLength(
      1,
    );
  });

  test('PLAY streams what it can, else plays from the device, else opens the details', async () => {
    const app = await open('maths2', { downloaded: ['shapes'] });
    // Replaced so that no real player opens and covers the page. What counts are the arguments of
    // each call, read further down.
    const launch = vi.spyOn(app.inject(ContentPlayerHandler), 'launchContentPlayer').mockResolvedValue(true);
    await untilStored();
    await button(/^Play: Count to Ten/).click();
    await button('Shapes at Home').click();
    await button(/^Play: Find the Shape/).click();
    // The same lesson is played again without a connection. `number-line` is tried after it and is
    // not on the device, so it can neither stream nor play and must lead to its details.
    app.setOnline(false);
    await button(/^Play: Find the Shape/).click();
    await button('Counting Things').click();
    await button(/^Play: Jump on/).click();

    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'number-line' } });
    // Three launches for four taps, as the last one opened the details. `counting` streams;
    // `shapes` is on the device and plays from there, with the third argument true while online
    // and false once offline.
    expect(launch.mock.calls.map(([{ identifier }, streams, downloads]) => [identifier, streams, downloads])).toEqual([
      ['counting', true, false],
      ['shapes', false, true],
      ['shapes', false, false],
    ]);
    expect(launch.mock.calls[0].slice(3)).toMatchObject([{ rollUp: { l1: 'maths2', l2: 'maths2-1' } }, false, true]);
    await app.expectTelemetry({ subtype: 'play-online' }, { subtype: 'play-from-device' });
  });

  test('the share tile offers the link of the book', async () => {
    const app = await open('maths2');
    await untilStored();
    await button('Share').click();
    await see(control('dialog').getByText(/\/maths2/));
    await app.expectTelemetry({
      type: ShareItemType.ROOT_COLECTION,
      id: 'share-clicked',
      pageId: 'collection-detail',
      correlation: expect.arrayContaining(corRelation),
    });
  });

  test('credits unfold, and going back ends the book and the scan', async () => {
    // The two extra fields are what the last two events depend on: `source` comes back as the page
    // of the "qr" END event, next to the END of the book itself.
    const app = await open('maths2', {}, { shouldGenerateEndTelemetry: true, source: 'library' });
    await untilStored();
    await button('Credits and licence').click();
    await see(control('link', 'https://creativecommons.org/licenses/by/4.0/'));
    await see(/, 2024$/);
    await app.expectAccessible();
    app.pressBack();
    await app.expectTelemetry(
      { type: 'license-card-expanded', id: 'license-card-cliked' },
      { subtype: 'device-back-clicked', values: { identifier: 'maths2' } },
      { eid: 'END', type: 'TextBook', pageId: 'collection-detail' },
      { eid: 'END', type: 'qr', pageId: 'library' },
    );
  });
});

describe('downloading all', () => {
  test('comes to an end with lessons that are unknown, break off or are cancelled, and tells how many', async () => {
    // At 20 bytes per second this package is still on its way when the test gets to cancelling it.
    // At full speed it could be finished before.
    const app = await open('tanks7', { arrange: (sdk) => publishWithFault(sdk, 'drip', { bytesPerSecond: 20 }) });
    await button('Download').click();
    await see(/^5 items \(\d+\.\d\d KB\)$/);
    await confirm('Download');
    const queue = () => firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests());
    await expect.poll(async () => (await queue())[0]?.identifier, { timeout: 90_000 }).toBe('drip');
    await see(/^\d \/ 3$/);

    await app.openPage(RouterLinks.ACTIVE_DOWNLOADS);
    await firstValueFrom(app.sdk.contentService.cancelDownload('drip'));
    await app.goBack();
    await expect
      .poll(() => app.toasts)
      .toEqual([
        expect.stringMatching(/^No longer offered: 2 of 5 items$/),
        expect.stringMatching(/^2 of 3 items couldn't be downloaded/),
      ]);
    await seeNo(control('dialog', 'Downloading'));
    await see(downloaded('Every Drop Counts'));
    const faults = app.telemetry.filter(({ eid, pageId }) => eid === 'ERROR' && pageId === 'collection-detail');
    expect(JSON.stringify(faults)).toMatch(/tank-unknown.*tank-no-package/);
    await button('Download').click();
    // The 2 that failed can be tried again. The 2 that the platform no longer offers are left out,
    // or this would say 4.
    await see(/^2 items/);
  });

  test('is not offered any more when the platform has withdrawn all that is missing', async () => {
    const app = await open('maths2');
    await untilStored();
    // The answer names the book but none of its lessons, so each missing lesson counts as
    // withdrawn. The `\1` in the pattern below demands the same number twice, whatever it is.
    server.answer(ORDER, { result: { content: [{ identifier: 'maths2' }] } });
    await button('Download').click();
    await confirm('Download');
    await expect.poll(() => app.toasts).toEqual([expect.stringMatching(/^No longer offered: (\d+) of \1 items$/)]);
    await seeNo(button('Download'));
    await seeNo(control('dialog', 'Downloading'));
  });

  test('can be ordered before anything is known of the contents', async () => {
    const [answerTree, answerOrder] = [server.hold(TREE), server.hold(ORDER)];
    await open('sg-ganit8', { downloaded: ['madhya'] });
    await button('Download').click();
    answerTree();
    // The collection has two lessons and `madhya` is already there, so one is left. The question
    // can be put as soon as the tree is known, before the outline is stored.
    await see(/^1 item /);
    await confirm('Download');
    await seeNo(button('Remove'));
    answerOrder();
    await see(downloaded('परिमेय'));
    await seeNo(button('Download'));
  });

  test.each<[string, (app: TestApp) => Promise<unknown>]>([
    ['the page is left', (app) => app.goBack()],
    ['the phone changes hands', (app) => app.inject(ScreensService).openForNewUser()],
    ['the app is closed', (app) => app.reload()],
  ])('that was ordered before the outline has come is not lost when %s', async (_, leave) => {
    const answerOrder = server.hold(ORDER);
    const app = await open('sg-ganit8');
    await button('Download').click();
    await confirm('Download');
    // Shows that the order has been taken, with 2 lessons to fetch and none done, before the page
    // is left. Leaving earlier would test a click and not an order.
    await see(/^0 \/ 2$/);
    await leave(app);
    answerOrder();
    // Polls the database because the page that gave the order may be gone. Exactly two rows must
    // come back, both with the visibility "Parent": lessons stored on their own account would show
    // a different value.
    const lessons = "SELECT visibility FROM content WHERE content_state = 2 AND mime_type NOT LIKE '%collection'";
    const asPart = { visibility: 'Parent' };
    await expect.poll(() => app.sdk.dbService.execute(lessons)).toEqual([asPart, asPart]);
  });

  test('brings no lesson without its book', async () => {
    const answerOrder = server.hold(ORDER);
    // The fault hits the package of the book, not those of its lessons. They could all be fetched,
    // yet the queue must end empty and no lesson may be stored.
    const app = await open('sg-ganit8', { arrange: (sdk) => publishWithFault(sdk, 'sg-ganit8', { status: 404 }) });
    await button('Download').click();
    await confirm('Download');
    answerOrder();
    await app.expectToast(NOT_FETCHED);
    await seeNo(control('dialog', 'Downloading'));
    await expect.poll(() => firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests())).toEqual([]);
    expect(await firstValueFrom(app.sdk.contentService.getContents({ resourcesOnly: true }))).toEqual([]);
    expect(app.toasts).toEqual([NOT_FETCHED]);
  });

  test('goes on when the page is left and after a restart, and the page takes it up', async () => {
    const slowly = (sdk: QuorvelSdk) => publishWithFault(sdk, 'number-line', { bytesPerSecond: 20 });
    const app = await open('maths2', { arrange: slowly });
    await button('Download').click();
    await confirm('Download');
    await see(/^\d \/ [1-9]$/);
    await app.goBack();
    await app.expectRoute(RouterLinks.TABS);
    await app.openPage(BOOK, { content: hit('maths2') });
    await see(downloaded('Count to Ten'));
    await expect.element(button('Download')).toBeDisabled();

    const orders = server.requests(ORDER).length;
    // Wants at least 1 on both sides, so that a lesson is already done when the text is kept. With
    // "0 / 3", a count that started over after the reload would go unnoticed.
    const amount = control('dialog', 'Downloading').getByText(/^[1-9] \/ [1-9]$/);
    const before = (await amount.findElement()).textContent!;
    await app.reload();
    await expect.element(amount).toHaveTextContent(before);
    await expect.element(button('Download')).toBeDisabled();
    await firstValueFrom(app.sdk.downloadService.cancelEach(['number-line']));
    await seeNo(control('dialog', 'Downloading'));
    await button('Download').click();
    await see(/^1 item/);
    // Neither the restart nor the new question has asked the search again; the count is still the
    // one from before the reload.
    expect(server.requests(ORDER)).toHaveLength(orders);
  });

  test('tells how many lessons are missing while the platform is asked for them', async () => {
    await open('maths2');
    await untilStored();
    // Held for the rest of the test. The total in the dialog must therefore come from what the
    // device already knows.
    server.hold(ORDER);
    await button('Download').click();
    await confirm('Download');
    await see(/^0 \/ [1-9]$/);
  });

  test('a lesson that was ordered by itself is marked as soon as it is there', async () => {
    const app = await open('food6');
    await untilStored();
    await lesson('From Field to Plate').click();
    // The book's page has a Download button as well. Waiting for "Rate" makes sure that the next
    // click meets the one on the lesson's page.
    await see(button('Rate'));
    const release = server.hold(ORDER);
    await button('Download').click();
    await confirm('Download');
    await app.goBack();
    release();
    await see(downloaded('From Field to Plate'));
  });

  test('counts what is on its way already, by itself or for another book', async () => {
    const slowly = async (sdk: QuorvelSdk) => {
      for (const id of ['field-to-plate', 'food-groups']) await publishWithFault(sdk, id, { bytesPerSecond: 20 });
    };
    const app = await open('sg-science6', { arrange: slowly });
    await untilStored();
    // Shared by all three entries. The book overrides `isChildContent`; of the two lessons, one
    // names `food6` as its collection and the other comes without any, which gives the two cases
    // of the title.
    const entry = { isChildContent: true, destinationFolder: files.externalDataDirectory };
    const contentImportArray = [
      { ...entry, contentId: 'food6', isChildContent: false },
      { ...entry, contentId: 'field-to-plate', collection: 'food6' },
      { ...entry, contentId: 'food-groups' },
    ];
    await firstValueFrom(app.sdk.contentService.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
    await button('Download').click();
    await confirm('Download');
    // Both slow lessons are in the queue before Download is pressed, and the total of 4 has to
    // include them although this page didn't order them.
    await see(/^0 \/ 4$/);
  });

  test('the question before the removal counts the lessons that came while the page was open', async () => {
    const app = await open('sg-ganit8');
    await untilStored();
    await button('Download').click();
    await confirm('Download');
    await see(downloaded('परिमेय'));
    await seeNo(button('Download'));
    const request = { contentId: 'sg-ganit8', emitUpdateIfAny: false };
    const size = async () => (await firstValueFrom(app.sdk.contentService.getContentDetails(request))).sizeOnDevice;
    // The size on the device grows after the rows are marked. Only when it has passed this mark
    // are the lessons included, and the dialog must then show this size, not one read when the
    // page opened.
    await expect.poll(size).toBeGreaterThan(80_000);
    await button('Remove').click();
    await see(`This frees ${fileSizeText(await size())}`);
  });

  test('ends with the removal of the book, without a word about what is missing', async () => {
    const slowly = (sdk: QuorvelSdk) => publishWithFault(sdk, 'counting', { bytesPerSecond: 20 });
    const app = await open('maths2', { arrange: slowly });
    await button('Download').click();
    await confirm('Download');
    // The progress dialog has to be out of the way before the page's Remove button can be used.
    // The download goes on behind it, so the removal meets a running queue.
    await button('Hide').click();
    await button('Remove').click();
    await confirm('Remove');
    await app.expectRoute(RouterLinks.TABS);
    expect(await firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests())).toEqual([]);
    expect(app.toasts).toEqual(['Removed from your phone']);
  });

  test('says once that there is no room for its lessons', async () => {
    const app = await open('sg-ganit8');
    await untilStored();
    const reserve = vi.spyOn(files, 'keepReserve').mockRejectedValue(new FileError('QUOTA', 'full'));
    // `files` is a module object that outlives this test, so the refusal must be lifted again or
    // later downloads would be told that there is no room.
    onTestFinished(() => reserve.mockRestore());
    const opening = vi.spyOn(app.popups, 'showPopover');
    await button('Download').click();
    await confirm('Download');
    const notice = control('dialog', 'Not enough space');
    await notice.getByRole('button', { name: 'Close' }).click();
    await seeNo(notice);
    await seeNo(control('dialog', 'Downloading'));
    // The question, and the notice.
    expect(opening).toHaveBeenCalledTimes(2);
    expect(app.toasts).toEqual([]);
  });

  test('a chapter that is opened by its link goes with its book only', async () => {
    // The chapter is part of `maths2` and is on the device only through it, so it can be read and
    // shared but has no removal of its own.
    await open('maths2-1', { downloaded: ['maths2'] });
    await see(lesson('Count to Ten'));
    await see(button('Share'));
    await seeNo(button('Remove'));
  });

  test('can be declined, fail and be tried again; a whole book offers only its removal', async () => {
    const app = await open('sg-ganit8');
    await untilStored();
    app.setOnline(false);
    await button('Download').click();
    await app.expectToast(OFFLINE);
    app.setOnline(true);
    await button('Download').click();
    // The popup must have reported itself before the back button is pressed; otherwise the press
    // would go to the page and leave it.
    await app.expectTelemetry({ eid: 'IMPRESSION', pageId: 'download-all-confirmation-popup' });
    app.pressBack();
    await app.expectTelemetry({ subtype: 'close-clicked' });

    // `mend` takes the false answer back. Calling it before the second attempt lets the same order
    // succeed without opening the page anew.
    const mend = server.answer(ORDER, { result: { count: 0 } });
    await button('Download').click();
    await confirm('Download');
    await app.expectToast(NOT_FETCHED);
    mend();
    await seeNo(control('dialog', 'Downloading'));
    await button('Download').click();
    await confirm('Download');
    await see(downloaded('परिमेय'));
    await seeNo(button('Download'));
    // The offline toast contains no "couldn't" and is filtered out. What remains shows that the
    // failure was told once and that the second attempt brought no complaint.
    expect(app.toasts.filter((text) => text.includes("couldn't"))).toEqual([NOT_FETCHED]);
    await app.expectTelemetry({ values: { downloadingIdentifers: ['parimey', 'madhya'], childrenCount: 2 } });
  });

  test('a removed book leaves by one page, and offers its download again', async () => {
    const app = await open('maths2', { downloaded: ['sg-ganit8'] });
    await untilStored();
    await app.openPage(BOOK, { content: hit('sg-ganit8') });
    await see(downloaded('परिमेय'));
    await app.expectRoute(BOOK, { content: { identifier: 'sg-ganit8' } });
    await button('Remove').click();
    // Closing the question must leave the book as it is; the second round, with the confirmation,
    // is the one that removes it.
    await control('dialog').getByRole('button', { name: /close/i }).click();
    await seeNo(control('dialog'));
    await button('Remove').click();
    await confirm('Remove');
    await app.expectRoute(BOOK, { content: { identifier: 'maths2' } });

    await app.openPage(BOOK, { content: hit('sg-ganit8') });
    await see(heading('गणित: कक्षा 8'));
    await app.expectRoute(BOOK, { content: { identifier: 'sg-ganit8' } });
    // Opened again, the book stores its outline once more, but its lessons went with the removal
    // and don't come back by themselves.
    await untilStored();
    await seeNo(downloaded('परिमेय'));
  });
});
