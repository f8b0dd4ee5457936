/*
 * Opens the settings screens by route, works them through their visible labels, and compares
 * routes, toasts, telemetry and the requests that reach the test server. The merge tests share
 * three helpers: sessionOf() reads who is signed in, secondAccount() fetches another session from
 * the server, and merge() puts a given function in place of the login pages and then clicks
 * through the popup. What the server should answer is set before the click that leads to the
 * request.
 */
import { files } from '@platform/files';
import { InterruptError, type OAuthSession, WebviewManualMergeSessionProvider } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { firstValueFrom } from 'rxjs';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { AccountMergeService } from './account-merge.service';

// merge() spies on a prototype, which outlives the test. Without this, a later test could get the
// session of an earlier one.
afterEach(() => vi.restoreAllMocks());

test('leads to its screens and back', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // Waits for the drawn page, so that the accessibility check doesn't judge an empty one.
  await see(button('Share the Quorvel app'));
  await app.expectAccessible();
  // Each row holds the label, the route and the navigation state. The first label is a pattern, as
  // the button's name may go on after these words.
  for (const [row, route, state] of [
    [/^Data sync/, 'settings/data-sync', {}],
    ['Permissions', 'settings/permission', { changePermissionAccess: true }],
    ['About us', 'settings/about-us', {}],
  ] as const) {
    await button(row).click();
    await app.expectRoute(route, state);
    await app.expectAccessible();
    app.pressBack();
    // The next row's button is on the settings page, so the loop must be back there before it goes
    // on.
    await app.expectRoute(RouterLinks.SETTINGS);
  }
  // The permission row has no click in this list, since its handler reports none.
  await app.expectTelemetry(
    { eid: 'IMPRESSION', pageId: 'settings', env: 'settings' },
    { subtype: 'data-sync-clicked', pageId: 'settings' },
    { subtype: 'device-back-clicked', pageId: 'settings-datasync' },
    { subtype: 'about-app-clicked', pageId: 'settings' },
    { subtype: 'device-back-clicked', pageId: 'settings-about-us' },
  );
});

test('the about screen shares a file without names, also offline, and removes it on leaving', async () => {
  const app = await openScreen('settings/about-us', { downloaded: ['letter'], offline: true });
  await see(/^Quorvel v1\.0\.0\.\d+$/);
  await button('Share').click();
  await see(control('dialog', 'Share').getByText('quorvel-configuration.txt'));
  // The preference holds a bare path, and reading needs the scheme in front.
  const path = `file://${await app.preference('quorvel_config_file_path')}`;
  const text = await files.readAsText(path);
  expect(text).toContain(`Device: ${app.sdk.deviceInfo.getDeviceID()}`);
  // One guest and the one downloaded content give the two counts.
  expect(text).toContain('Users: 1\nContents: 1\n');
  // Users are counted in the file, but must not be named.
  expect(text).not.toContain('Guest1');

  await button('Close').click();
  await button('Back').click();
  // The removal isn't part of the click, so the test polls. While the file exists the poll gets
  // its text, and afterwards the error's code, which ends it.
  await expect.poll(() => files.readAsText(path).catch(({ code }) => code)).toBe('NOT_FOUND');
});

describe('merging accounts', () => {
  const MERGE = '/api/user/v1/account/merge';
  const sessionOf = (app: TestApp) => firstValueFrom(app.sdk.authService.getSession());

  // Signs in a further account on the test server without touching the app's own session. The
  // server's userId becomes the userToken of the session.
  async function secondAccount(): Promise<OAuthSession> {
    const reply = await fetch(`${platformUrl}/_test/accounts`, { method: 'POST', body: '{"like":"kavita.rao"}' });
    const { userId, access_token, refresh_token } = await reply.json();
    return { access_token, refresh_token, userToken: userId };
  }

  /** The login pages are on another origin here, so the test answers in their place. */
  async function merge(provide: () => Promise<OAuthSession>): Promise<void> {
    // Must be in place before the clicks, as the second one leads to the call. A spy on the
    // prototype reaches whichever instance the app makes.
    vi.spyOn(WebviewManualMergeSessionProvider.prototype, 'provide').mockImplementation(provide);
    await button('Merge account').click();
    await button('Merge').click();
  }

  test.each([
    ['guest', false],
    ['kavita.rao', false],
    ['meera.joshi', true],
  ] as const)('is offered to %s: %s', async (user, isOffered) => {
    const app = await openScreen(RouterLinks.SETTINGS, { user });
    // Asked after the page has asked, so the page has its answer by then.
    expect(await app.inject(AccountMergeService).isOffered()).toBe(isOffered);
    await (isOffered ? see : seeNo)(button('Merge account'));
  });

  test('takes the other account into this one, which stays signed in', async () => {
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi' });
    // The own session is read before the merge, so that the comparison further down can show it
    // unchanged.
    const [own, other] = [await sessionOf(app), await secondAccount()];
    await merge(async () => other);
    await see(heading('Accounts merged'));
    // Comparing the whole list proves two things: one request was sent, and it goes from the other
    // account into this one, not the reverse.
    expect(server.requests(MERGE).map(({ body }) => body.request)).toEqual([
      { fromAccountId: other.userToken, toAccountId: app.userId },
    ]);
    expect(await sessionOf(app)).toEqual(own);
    await app.expectTelemetry(
      { subtype: 'merge-clicked', pageId: 'merge-account-popup' },
      { subtype: 'merge-account-initiated', pageId: 'settings' },
      { subtype: 'merge-account-success', type: 'OTHER' },
    );
  });

  // The last column counts the requests. The same account is turned down before anything is sent,
  // so 0; a refusal needs the one request that is refused.
  test.each([
    ['the same account, of which nothing is sent', async (app: TestApp) => (await sessionOf(app))!, 0],
    ['a refusal of the platform', secondAccount, 1],
  ])('fails with %s', async (_, provide, requests) => {
    // Set for both rows, though it takes effect just in the second, where a request arrives.
    server.fail(MERGE, 400);
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi' });
    await merge(() => provide(app));
    await app.expectToast('The accounts could not be merged. Please try again.');
    await app.expectTelemetry({ subtype: 'merge-account-failed' });
    expect(server.requests(MERGE)).toHaveLength(requests);
    const { access_token } = (await sessionOf(app))!;
    // Takes the logged errors out of the list and searches their text: a failure may be logged,
    // but not with the user's token in it.
    expect(JSON.stringify(app.errors.splice(0))).not.toContain(access_token);
  });

  test('leaving the page says nothing, and the next try works', async () => {
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi' });
    // Stands for a user who closes the login page. This rejection has to be told apart from a real
    // failure.
    const leave = vi.fn(() => Promise.reject(new InterruptError('EXIT param found')));
    await merge(leave);
    await expect.poll(() => leave).toHaveBeenCalled();
    await seeNo(heading('Merge your accounts?'));
    await merge(secondAccount);
    // Waiting for the success first gives the two checks below their worth: by then both tries are
    // over, and a late failure would have shown.
    await app.expectTelemetry({ subtype: 'merge-account-success' });
    expect(app.telemetry).not.toContainEqual(expect.objectContaining({ subtype: 'merge-account-failed' }));
    expect(app.toasts).not.toContain('The accounts could not be merged. Please try again.');
  });

  test('says so when the platform names no page for it', async () => {
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi' });
    // The form that should name the login page comes back without fields, so the merge ends before
    // any request is sent.
    server.answer('/api/data/v1/form/read', { result: { form: { data: { fields: [] } } } });
    await merge(secondAccount);
    await app.expectToast('You could not be signed in. Please try again.');
    expect(server.requests(MERGE)).toEqual([]);
  });
});
