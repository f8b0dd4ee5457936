/*
 * Drives the data sync screen through its visible controls and checks what follows in the
 * preferences, toasts, telemetry, uploads and files. Several tests start with the mode stored as
 * `OFF`, which differs from the mode shown when nothing is stored. The last test needs no screen
 * and checks only how a time is written.
 */
import { files } from '@platform/files';
import { button, control, failLater, openScreen, radio, see, seeNo, server } from '@src/testing';
import { dayAndTime } from '@src/util/dates';
import { throwError } from 'rxjs';
import { afterEach, expect, test, vi } from 'vitest';

const MODE = 'telemetry_auto_sync_mode';
const UPLOAD = '/api/data/v1/telemetry';

// The spy on `export` would otherwise still fail in the tests that follow.
afterEach(() => vi.restoreAllMocks());

/**
 * Returns only when the stored mode is on display and the visit is reported, so no tap of a test
 * runs ahead of either.
 */
async function openWithModeOff() {
  const app = await openScreen('settings/data-sync', { preferences: { [MODE]: 'OFF' } });
  await expect.element(radio('Off')).toBeChecked();
  await app.expectTelemetry({ eid: 'IMPRESSION', pageId: 'settings-datasync' });
  return app;
}

test('is always on until the user chooses another mode', async () => {
  const app = await openScreen('settings/data-sync');
  await expect.element(radio('Always on')).toBeChecked();
  // The mode shown by default is not written to the preferences merely by opening the screen.
  expect(await app.preference(MODE)).toBeFalsy();
  await radio('Over Wi-Fi').click();
  await expect.poll(() => app.preference(MODE)).toBe('OVER_WIFI');
  await app.expectTelemetry({ subtype: 'data-sync-type-clicked', values: { dataSyncType: 'OVER_WIFI' } });
});

// `test.each` spreads the outer array of a row into arguments, so the inner one arrives whole as
// `modes`. The second row makes a further choice while the first is still unsettled.
test.each([[['Always on']], [['Always on', 'Over Wi-Fi']]])(
  'what was not stored does not stay chosen: %s',
  async (modes) => {
    const app = await openWithModeOff();
    const fail = failLater(app.sdk.telemetryService.autoSync, 'setSyncMode');
    for (const mode of modes) await radio(mode).click();
    fail();
    // One toast for each failed choice. After two of them the screen must return to the stored
    // "Off", not to "Always on", which was never stored either.
    await expect.poll(() => app.toasts).toEqual(modes.map(() => 'Something went wrong. Please try again.'));
    await expect.element(radio('Off')).toBeChecked();
  },
);

test('"sync now" uploads whatever the mode, and only a success shows as the last sync', async () => {
  const app = await openWithModeOff();
  // Uploads fail until `mend` is called, so the same button is tried first with a failure, then
  // with a success.
  const mend = server.fail(UPLOAD);
  await button('Sync now').click();
  await app.expectToast('The data could not be synced. Please try again.');
  await seeNo('Last sync');

  mend();
  await button('Sync now').click();
  await app.expectToast('The data has been synced');
  await see('Last sync');
  await app.expectTelemetry(
    { subtype: 'manualsync-initiated' },
    { subtype: 'manualsync-success', values: { SizeOfFileInKB: expect.stringMatching(/^\d+(\.\d{1,3})?$/) } },
  );

  // What these taps have left behind is no reason for another upload, nor for an archive.
  const uploads = server.requests(UPLOAD).length;
  await button('Sync now').click();
  await app.expectToast('There is nothing to sync');
  await button('Share usage data').click();
  await app.expectToast('Nothing to share: all usage data has been sent');
  // Compared with the count taken before the last two taps: neither has sent anything.
  expect(server.requests(UPLOAD)).toHaveLength(uploads);
});

test('shares what was not uploaded, and keeps no archive', async () => {
  await openWithModeOff();
  // The second turn shows that sharing doesn't use up the data: with nothing uploaded, an archive
  // is offered again.
  for (let turn = 0; turn < 2; turn++) {
    await button('Share usage data').click();
    await see(control('dialog', 'Share').getByText(/^archive-.*\.zip$/));
    await button('Close').click();
  }
  expect(server.requests(UPLOAD)).toEqual([]);
  // Joins the names into one string, so the check for ".zip" searches all of them at once.
  const names = async (folder: string) => (await files.readEntries(folder)).map(({ name }) => name).join();
  expect(await names(files.externalCacheDirectory)).not.toContain('.zip');
  // A folder that can't be read counts as "gone", while an empty one would give an empty text and
  // fail. Polled, since the removal may end after the dialog has closed.
  await expect.poll(() => names(`${files.externalCacheDirectory}outbox`).catch(() => 'gone')).toBe('gone');
});

test('tells an upload that has left nothing to share from a failure', async () => {
  const app = await openScreen('settings/data-sync');
  await button('Share usage data').click();
  await app.expectToast('Nothing to share: all usage data has been sent');
  // The error comes through the returned observable when it is subscribed to, not from the call
  // itself.
  vi.spyOn(app.sdk.archiveService, 'export').mockReturnValue(throwError(() => new Error('The phone is full')));
  await button('Share usage data').click();
  await app.expectToast('The usage data could not be shared. Please try again.');
});

test.each([
  [14, '05/03/2020, 02:07 pm'],
  [0, '05/03/2020, 12:07 am'],
])('shows the hour %i as %s', (hour, text) => {
  // `Date` counts months from 0, so 2 is March, the "03" of both texts. Midnight has to read 12
  // am, not 00.
  expect(dayAndTime(new Date(2020, 2, 5, hour, 7).getTime())).toBe(text);
});
