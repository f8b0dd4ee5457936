/*
 * Plays moves of the downloads from the phone to the card on the storage settings screen. Keys in
 * `localStorage` set the state of the card and of the permission, and `holdCalls` stops
 * `copyDirectory` so that a move can be looked at halfway. The tests start with `open` and mostly
 * go on with `moveToCard`; `expectStaysOnPhone` checks the end of a move that didn't come about.
 */
import { files } from '@platform/files';
import { qvutility } from '@platform/utility';
import { RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, radio, see, seeNo, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { holdCalls, lessons } from '../download-manager/testing';

const CARD = 'file:///device/sdcard/files/';
const MOVED = 'Your downloads have moved to the SD card';
const phone = radio(/^Phone/);
const card = radio(/^SD card/);

// `localStorage` outlasts a test: a card left 'out' would be disabled in the next one too.
afterEach(() => {
  vi.restoreAllMocks();
  for (const key of ['sdCard', 'storagePermission', 'storagePermissionAnswer']) localStorage.removeItem(key);
});

/**
 * The sizes count as MB: the default four lessons of 2 make 8.00 MB, and each copied one is 25% of
 * the move. The checked radio shows that the page has read the present destination before a test
 * clicks.
 */
async function open(sizes: Record<string, number> = { a: 2, b: 2, c: 2, d: 2 }): Promise<TestApp> {
  const app = await openScreen(RouterLinks.STORAGE_SETTINGS, { arrange: lessons(sizes) });
  await expect.element(phone).toBeChecked();
  return app;
}

async function moveToCard(): Promise<void> {
  await card.click();
  await button('Move').click();
}

/**
 * The radio alone could be right while the stored destination is not, so both are compared, after
 * the dialogs have gone.
 */
async function expectStaysOnPhone(app: TestApp): Promise<void> {
  await seeNo(control('dialog'));
  await expect.element(phone).toBeChecked();
  expect(await firstValueFrom(app.sdk.storageService.getStorageDestination())).toBe('INTERNAL_STORAGE');
}

it('offers no card that is not there', async () => {
  localStorage.setItem('sdCard', 'out');
  const app = await open({});
  await expect.element(radio('SD card : (--) Free space --')).toBeDisabled();
  await app.expectAccessible();
});

it('moves the downloads with their progress', async () => {
  const app = await open();
  // Held before the move begins, or the copies could be through before their progress is seen.
  const copies = holdCalls(qvutility, 'copyDirectory');
  await card.click();
  await see('Total size: 8.00 MB');
  await button('Move').click();
  await see('0KB/0KB');
  // Three of the four lessons are 6 of 8 MB, thus 75%.
  for (let i = 0; i < 3; i++) await copies.passOne();
  await see('75%');
  await see('6.00 MB/8.00 MB');
  copies.passAll();
  await see(heading(MOVED));
  await see('Used by Quorvel: 8.00 MB');
  await button('OK').click();
  await expect.element(card).toBeChecked();
  await app.expectTelemetry(
    { subtype: 'start-clicked' },
    { pageId: 'transfering-content-popup' },
    { subtype: 'ok-clicked' },
  );
});

it('goes back to the phone when the question is closed, or the move is cancelled', async () => {
  const app = await open();
  await card.click();
  await button('Close').click();
  await expectStaysOnPhone(app);

  const copies = holdCalls(qvutility, 'copyDirectory');
  await moveToCard();
  await copies.passOne();
  await button('Cancel').click();
  await see(heading('Moving was stopped'));
  // Lets the held copying return so that the move can end. A cancelled move gives no toast, unlike
  // a failed one.
  copies.passAll();
  await expectStaysOnPhone(app);
  expect(app.toasts).toEqual([]);
});

it('shows a move again whose popup was closed, also on a new page, and starts no second one', async () => {
  const app = await open();
  const copies = holdCalls(qvutility, 'copyDirectory');
  const transfers = vi.spyOn(app.sdk.storageService, 'transferContents');
  await moveToCard();
  await copies.passOne();
  await see('25%');
  // Takes away only the popup; the move goes on in a service that outlives the page.
  await button('Close').click();
  await seeNo(control('dialog'));
  await app.openPage(RouterLinks.STORAGE_SETTINGS, undefined, { replace: true });
  // Old and new page can both be there for a moment, and the locator must match a single radio
  // before it is used.
  await expect.poll(() => card.elements().length).toBe(1);
  await expect.element(card).toBeChecked();
  // A choice during a move brings back its popup. Still 25%, as no further copy has passed.
  await phone.click();
  await see('25%');
  copies.passAll();
  await see(heading(MOVED));
  expect(transfers).toHaveBeenCalledOnce();
});

it('asks before it merges with what the card holds, and tells of a failure after that too', async () => {
  const app = await open({ a: 1, b: 1 });
  // Puts one of the two lessons on the card beforehand, so that the move meets a duplicate.
  await qvutility.copyDirectory(`${files.externalDataDirectory}content/a`, `${CARD}content/a`);
  await moveToCard();
  await see('on that storage already');
  // The progress popup is still open beneath the question, so the last dialog is the one to close.
  await control('dialog').last().getByRole('button', { name: 'Close' }).click();
  await expectStaysOnPhone(app);

  await moveToCard();
  await see(button('Continue'));
  // Set only once the question is up, so the retry behind 'Continue' meets the full card, and just
  // once: the next move gets the real figure again.
  vi.spyOn(qvutility, 'getFreeUsableSpace').mockResolvedValueOnce(0);
  await button('Continue').click();
  await app.expectToast('There is not enough free space on that storage.');
  await expectStaysOnPhone(app);

  await moveToCard();
  await button('Continue').click();
  await see(heading(MOVED));
});

it('says so when the card is pulled out during the move', async () => {
  const app = await open({ a: 1 });
  const copies = holdCalls(qvutility, 'copyDirectory');
  await moveToCard();
  // Without this wait the card could be gone before the copying has begun, which would be another
  // case.
  await copies.reached();
  localStorage.setItem('sdCard', 'out');
  copies.passAll();
  await app.expectToast('Your downloads could not be moved. Please try again.');
  await expectStaysOnPhone(app);
  await expect.element(card).toBeDisabled();
});

it('asks for a permission that was never asked for, and leads to the settings once it is denied for good', async () => {
  localStorage.setItem('storagePermission', 'not requested');
  const app = await open({});
  const answer = async (status: string) => {
    localStorage.setItem('storagePermissionAnswer', status);
    await card.click();
    await button('Allow').click();
  };
  // A single denial is not for good, so it ends without a way to the settings.
  await answer('denied once');
  await expectStaysOnPhone(app);
  expect(app.toasts).toEqual([]);

  await answer('granted');
  await see(button('Move'));
  await button('Close').click();
  await expectStaysOnPhone(app);

  // The answers above have recorded that the permission was asked for. Only with that record is
  // 'denied always' believed and the way to the settings offered at once; otherwise the question
  // would come first.
  localStorage.setItem('storagePermission', 'denied always');
  await card.click();
  await button('Settings').click();
  await app.expectRoute('settings/permission', { changePermissionAccess: true });
});
