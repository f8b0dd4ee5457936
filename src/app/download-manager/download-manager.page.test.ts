/*
 * Drives the downloads screen in a browser with lessons and books imported into the SDK, and
 * checks it by what the user meets: list order, sizes, messages, routes and telemetry. The small
 * helpers find controls by role and accessible name, and the list is polled because it is read
 * asynchronously. Failures are brought about by spying on single SDK calls, while the rest of the
 * SDK goes on working.
 */
import { ContentAccessStatus } from '@sdk';
import { ContentDeletionImpl } from '@sdk/content/delete/content-deletion';
import { book, withLessonsOf } from '@sdk/content-package/testing';
import { RouterLinks } from '@src/app/constants';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { button, control, heading, openScreen, see, seeNo, type Situation } from '@src/testing';
import { firstValueFrom, throwError } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { DownloadsDeletionService } from './downloads-deletion.service';
import { holdCalls, importPackage, lessons, reportFree } from './testing';

/**
 * The numbers are sizes in MB. The default set adds up to 6 MB, and its order by size, b, c, a,
 * differs from its order by name.
 */
const open = (arrange: Situation['arrange'] = lessons({ a: 1, b: 3, c: 2 })) =>
  openScreen(RouterLinks.DOWNLOAD_TAB, { arrange });
const box = (id: string) => control('checkbox', `Lesson ${id}`);
const card = (id: string) => control('group', `Lesson ${id}`);
/**
 * Looks inside the selection bar, because the cards have a Delete button of their own.
 */
const barButton = (name: string) => control('dialog', /selected/).getByRole('button', { name });
/**
 * Reads the checkboxes in page order and strips the prefix, so the result shows both which lessons
 * are listed and how they are sorted.
 */
const listed = () =>
  control('checkbox')
    .elements()
    .map(({ ariaLabel }) => ariaLabel!.replace('Lesson ', ''));
/**
 * Compares the whole list, so a surplus or misplaced entry fails as well. Polling gives the page
 * time to read it again.
 */
const expectList = (...ids: string[]) => expect.poll(listed).toEqual(ids);

it('lists the largest first, and on request what was opened last', async () => {
  const app = await open();
  await expectList('b', 'c', 'a');
  await see(/Used by Quorvel:\s+6\.00 MB/);
  await app.expectTelemetry({ subtype: 'extra-info', values: { count: 3, spaceTakenByApp: '6.00' } });
  await app.expectAccessible();

  // Makes the smallest lesson the one viewed last, so that it can reach the top only if the
  // sorting really changes.
  const access = { contentId: 'a', contentType: 'Resource', status: ContentAccessStatus.PLAYED };
  await firstValueFrom(app.sdk.profileService.addContentAccess(access));
  await button('Size').click();
  await button('Last viewed').click();
  await expect.poll(() => listed()[0]).toBe('a');
  await app.expectTelemetry({ subtype: 'sort-options-selected', values: { selectedOption: 'lastUsedOn' } });
});

// Holds back the platform's answer to show that the list doesn't wait for it. Once the answer
// allows courses alone, the lesson has to disappear.
it('lists what is on the phone at once, and then what the platform wants listed', async () => {
  let tell!: (types: string[]) => void;
  const told = new Promise<string[]>((resolve) => (tell = resolve));
  const form = vi.spyOn(FormAndFrameworkUtilService.prototype, 'getSupportedContentFilterConfig').mockReturnValue(told);
  // The spy sits on the prototype, which other tests share, so it has to be taken off even if this
  // test fails.
  onTestFinished(() => form.mockRestore());
  await open(lessons({ a: 1 }));
  await expectList('a');
  tell(['Course']);
  await see(heading('No downloads'));
});

// Thirteen lessons are one more than the twelve the page reads at first. Their sizes fall from
// 13/64 to 1/64 MB, so the order by size is that of the ids. The telemetry must count all
// thirteen, not the first batch.
it('goes on to the end of a list that is longer than the screen', async () => {
  const ids = [...'abcdefghijklm'];
  const app = await open(lessons(Object.fromEntries(ids.map((id, place) => [id, (ids.length - place) / 64]))));
  await expectList(...ids);
  await app.expectTelemetry({ subtype: 'extra-info', values: { count: ids.length } });
});

it('lists the downloads although the storage cannot be measured, and does not call it full', async () => {
  await open(async (sdk) => {
    await lessons({ a: 1 })(sdk);
    // The spy fails the measuring alone; the list comes from another call and must still appear.
    vi.spyOn(sdk.contentService, 'getContentSpaceUsageSummary').mockReturnValue(throwError(() => new Error('broken')));
  });
  await expectList('a');
  await seeNo(/0 KB/);
});

it('deletes one download after a question, and says when that fails', async () => {
  const app = await open(lessons({ a: 1 }));
  // Only the first deletion fails; the next one reaches the real method again.
  vi.spyOn(app.sdk.contentService, 'deleteContent').mockReturnValueOnce(throwError(() => new Error('broken')));
  const deleteIt = async () => {
    await card('a').getByRole('button', { name: 'Delete' }).click();
    await button('Remove').click();
  };
  await deleteIt();
  await expect.poll(() => app.toasts).toHaveLength(1);
  await expectList('a');

  await deleteIt();
  await see(heading('No downloads'));
  // Two different texts are expected, so the success must not repeat the message of the failure.
  await expect.poll(() => new Set(app.toasts).size).toBe(2);
});

// Both books contain the same 3 MB lesson, which is counted once. After its deletion a few KB
// remain for the books themselves.
it('tells what the books take without a lesson that was deleted', async () => {
  await open(async (sdk) => {
    await lessons({ a: 3 })(sdk);
    for (const id of ['x', 'y']) await importPackage(sdk, book(id, ['a']));
  });
  await see(/Used by Quorvel:\s+3\.00 MB/);
  await card('a').getByRole('button', { name: 'Delete' }).click();
  await button('Remove').click();
  await see(/Used by Quorvel:\s+\d\.\d\d KB/);
});

it('tells what the downloads take on a card, too, when that isn’t the storage in use any more', async () => {
  await open(async (sdk) => {
    await lessons({ a: 2 })(sdk);
    const destinationFolder = 'file:///device/sdcard/files/';
    // Switches the storage to the card and then back, so that lesson b lands on the other one. The
    // total must cover both places: 2 + 1 = 3 MB.
    await firstValueFrom(sdk.storageService.transferContents({ contentIds: [], destinationFolder }));
    await sdk.storageService.resetStorageDestination();
    await lessons({ b: 1 })(sdk);
  });
  await see(/Used by Quorvel:\s+3\.00 MB/);
});

// The two books share one lesson of 3 MB. Deleting x alone leaves the lesson to y and frees mere
// KB; with both selected nothing needs it any longer, and the full 3.00 MB are announced.
it('names what will go: of books that share a lesson, each frees only its own', async () => {
  await open(async (sdk) => {
    for (const id of ['x', 'y']) await importPackage(sdk, withLessonsOf(3 * 1024 * 1024, book(id, ['a'])));
  });
  await control('checkbox', 'Book x').click();
  await see(/1 selected \(\d\.\d\d KB\)/);
  await control('checkbox', 'Book y').click();
  await see('2 selected (3.00 MB)');
  await barButton('Delete').click();
  await see('This frees 3.00 MB');
  await button('Close').click();
  await control('group', 'Book x').getByRole('button', { name: 'Delete' }).click();
  await see(/This frees \d\.\d\d KB/);
});

// Ticks a and b, 1 + 3 = 4 MB, and then imports d while the selection is open. The list is sorted
// anew around the ticks, yet d and c must survive, which shows that the selection follows the ids
// and not the positions.
it('keeps the list usable below the bar, and deletes exactly what is ticked although the list has changed', async () => {
  const app = await open();
  await box('a').click();
  await see('1 selected (1.00 MB)');
  // While a selection is open, the bar is the one place to delete from.
  await seeNo(card('b').getByRole('button', { name: 'Delete' }));
  await box('b').click();
  await see('2 selected (4.00 MB)');
  await app.expectAccessible();

  await lessons({ d: 4 })(app.sdk);
  await expectList('d', 'b', 'c', 'a');
  await barButton('Delete').click();
  await button('Remove').click();
  await expectList('d', 'c');
  await see(card('d').getByRole('button', { name: 'Delete' }));
  await app.expectTelemetry(
    { eid: 'IMPRESSION', pageId: 'bulk-delete-popup' },
    { subtype: 'action-button-clicked', pageId: 'bulk-delete-popup', values: { type: 'positive' } },
    { subtype: 'delete-clicked', pageId: 'bulk-delete-confirmation-popup', values: { count: 2, size: '4.00' } },
  );
});

it('ends a selection by every way out, and opens no card meanwhile', async () => {
  const app = await open(lessons({ a: 1, b: 2 }));
  // Each entry starts with lesson a ticked and must end on this screen with nothing selected, as
  // the next round begins from there. That is why the way through the settings comes back at its
  // end.
  const waysOut = [
    () => box('a').click(),
    () => barButton('Cancel').click(),
    () => app.pressBack(),
    () =>
      button('Select all')
        .click()
        .then(() => button('Unselect all').click()),
    () =>
      barButton('Delete')
        .click()
        .then(() => button('Close').click()),
    () =>
      button('Settings')
        .click()
        .then(() => app.expectRoute(RouterLinks.STORAGE_SETTINGS))
        .then(() => app.goBack()),
  ];
  for (const leave of waysOut) {
    await box('a').click();
    await see(control('dialog', /selected/));
    // A tap on a card during a selection must neither open nor tick it. If it ticked b, unticking
    // a would not close the bar; the routes are checked after the loop.
    await button(/^Lesson b/).click();
    await leave();
    await seeNo(control('dialog'));
    await see(card('a').getByRole('button', { name: 'Delete' }));
    await expect.element(box('a')).not.toBeChecked();
  }
  await expectList('b', 'a');
  expect(app.routes.map(({ path }) => path)).not.toContain(RouterLinks.CONTENT_DETAILS);
});

it('deletes by keys alone: the bar leaves the focus in the list, and Tab leads on to it', async () => {
  await open(lessons({ a: 1, b: 2 }));
  await see(box('a'));
  (box('a').element() as HTMLElement).focus();
  await userEvent.keyboard(' ');
  await see(control('dialog', /selected/));
  await expect.poll(() => document.activeElement).toBe(box('a').element());
  const deletion = barButton('Delete').element();
  // The limit on the steps makes a bar that can't be reached fail the check below instead of
  // looping for ever.
  for (let step = 0; step < 8 && document.activeElement !== deletion; step++) await userEvent.tab();
  expect(document.activeElement).toBe(deletion);
  await userEvent.keyboard('{Enter}');
  await button('Remove').click();
  await expectList('b');
});

// Holds each deletion until it is let through, so the counter can be seen between two of them.
// When the cancel comes, a is gone and b has already begun: b is still listed while held and goes
// once released, whereas c and d were never started and stay.
it('counts the deleted, and a cancel spares those whose turn has not come', async () => {
  await open(lessons({ a: 4, b: 3, c: 2, d: 1 }));
  const deletions = holdCalls(ContentDeletionImpl.prototype, 'deleteContent');
  await button('Select all').click();
  await barButton('Delete').click();
  await button('Remove').click();
  await see('0/4');
  await deletions.passOne();
  await see('1/4');
  await deletions.reached();
  await button('Cancel').click();
  await expectList('b', 'c', 'd');
  deletions.passAll();
  await expectList('c', 'd');
});

it('deletes what was confirmed, though the user goes on to another page at once', async () => {
  const app = await open(lessons({ a: 2, b: 1 }));
  const selectedContents = ['a', 'b'].map((contentId) => ({ contentId, isChildContent: false }));
  const selectedContentsInfo = { count: 2, totalSize: 3 };
  // Not awaited here: the deletion has to be still under way when the other page opens. The
  // contents are then read from the SDK, since the list is no longer on the screen.
  const deleting = app.inject(DownloadsDeletionService).deleteContents({ selectedContents, selectedContentsInfo });
  await app.openPage(RouterLinks.STORAGE_SETTINGS);
  await deleting;
  expect(await firstValueFrom(app.sdk.contentService.getContents({}))).toEqual([]);
});

it.each([
  ['Resource', RouterLinks.CONTENT_DETAILS],
  ['TextBook', RouterLinks.COLLECTION_DETAIL_QRX],
  ['Course', RouterLinks.ENROLLED_COURSE_DETAILS],
] as const)('opens a %s on its own screen', async (contentType, route) => {
  const app = await open(
    contentType === 'Resource' ? lessons({ x: 1 }) : (sdk) => importPackage(sdk, book('x', ['y'], 1, { contentType })),
  );
  // Replaces the navigation, so the target screens needn't load. The comparison also proves that
  // one tap navigates exactly once.
  const opening = vi.spyOn(app.navigation, 'open').mockResolvedValue(true);
  await button(/^(Book|Lesson) x/).click();
  expect(opening.mock.calls).toMatchObject([[route, { content: { identifier: 'x' } }]]);
});

it('warns of low space, and leads to the other storage', async () => {
  // Has to come before the screen opens, because the free space is checked on entry.
  reportFree(209_715_199);
  const app = await open(lessons({}));
  await button(/Not enough space.*SD card/).click();
  await app.expectRoute(RouterLinks.STORAGE_SETTINGS);
});
