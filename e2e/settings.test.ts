/*
 * Works through the data sync, the notifications and the account merge on the screen, and checks
 * some outcomes behind it as well. What was sent is read back from the test server by the id of
 * the device, and who is signed in is asked of the SDK. Each test starts from a fixture, a guest
 * or a signed-in user.
 */
import { expect, test } from './fixtures';

test('with the sync off nothing is sent, until the user shares it or syncs now', async ({ guest, page }) => {
  const { dataSync } = guest;
  const device = await guest.deviceId();
  const received = async () => (await page.request.get(`/_test/telemetry/${device}`)).text();
  await dataSync.open();
  await dataSync.mode('OFF').check();

  await dataSync.button('SHARE_TELEMETRY').click();
  // The wait is set up before the click, or a quick download could be missed.
  const saved = page.waitForEvent('download');
  await dataSync.button('SAVE_FILE_ON_DEVICE').click();
  expect((await saved).suggestedFilename()).toMatch(/^archive-.*\.zip$/);
  expect(await received()).not.toContain('share-telemetry-clicked');

  await dataSync.landmark.click();
  await guest.expectToast(guest.text('DATA_SYNC_SUCCESSFUL'));
  await expect(dataSync.lastSync).toHaveText(/\d\d\/\d\d\/\d{4}, \d\d:\d\d [ap]m/);
  expect(await received()).toContain('share-telemetry-clicked');
});

test('pushed messages are listed and deleted, and a tapped one opens its book', async ({ guest }) => {
  const { notifications } = guest;
  await notifications.push(['A Year of Water'], { isTapped: true });
  await guest.textbook.shown();

  await guest.start('/notification');
  await notifications.shown();
  await notifications.push(['terms of use', 'worksheet']);
  // The message that was tapped before the new start is still listed, so 1 + 2 = 3.
  await expect(notifications.rows).toHaveCount(3);
  await (await notifications.slide(notifications.rows.filter({ hasText: 'worksheet' }))).click();
  await expect(notifications.rows).toHaveText([/terms of use/, /A Year of Water/]);
  await notifications.button('CLEAR').click();
  await expect(guest.page.getByRole('heading', { name: guest.text('MSG_NO_NEW_NOTIFICATION') })).toBeVisible();
});

test('a second account is merged on the platform’s page, after a first try that was left', async ({
  signedIn: app,
}) => {
  const { settings } = app;
  const userId = async () => (await app.ask((sdk) => sdk.authService.getSession()))?.userToken;
  const own = await userId();
  await settings.open();

  const { page: left } = await settings.startMerge();
  // The click closes its own window, so the wait for that starts first, and the click doesn't wait
  // for what follows it.
  await Promise.all([
    left.waitForEvent('close'),
    left.getByRole('link', { name: 'Cancel' }).click({ noWaitAfter: true }),
  ]);
  await expect(app.page.getByRole('dialog')).toBeHidden();
  await expect(app.page.getByText(app.text('ACCOUNT_MERGE_FAILED'))).toBeHidden();

  await (await settings.startMerge()).submit(await app.signInCard.newAccount('kavita.rao'));
  await expect(app.page.getByRole('dialog', { name: 'Accounts merged' })).toBeVisible();
  await settings.button('OKAY').click();
  // The session must still be the first account's, not the second's.
  expect(await userId()).toBe(own);
});
