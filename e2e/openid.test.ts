import type { Page } from '@playwright/test';
import { App } from './app';
import { expect, test } from './fixtures';
import type { OAuthSession } from '../sdk';
import { StandardPlatform } from './standard-platform';

let platform: StandardPlatform;
test.beforeAll(async ({ baseURL }) => void (platform = await StandardPlatform.start(baseURL!)));
test.afterAll(() => platform.close());

/** On the pages that the server brings along for trying it out. */
async function signIn(window: Page, account: string): Promise<void> {
  await window.getByPlaceholder('Enter any login').fill(account);
  await window.getByPlaceholder('and password').fill('any');
  await window.getByRole('button', { name: 'Sign-in' }).click();
  // The app may close the window before the click has ended.
  await window.getByRole('button', { name: 'Continue' }).click({ noWaitAfter: true });
}

test('at a standard OpenID Connect server a user is refused, signs in, stays signed in, and signs out for good', async ({
  browser,
}) => {
  const context = await browser.newContext({ baseURL: platform.appUrl });
  const app = new App(await context.newPage());
  const { page, shell, signInCard } = app;
  const logged: string[] = [];
  context.on('console', (message) => logged.push(message.text()));
  const session = () => app.ask((sdk) => sdk.authService.getSession());
  await app.startAs({});
  const meera = await platform.newAccount('meera.joshi');

  await shell.openTab('Profile');
  platform.isIsolated = true;
  const refused = await signInCard.openWindow();
  await refused.page.getByRole('link', { name: 'Cancel' }).click({ noWaitAfter: true });
  await app.expectToast(app.text('SIGN_IN_REFUSED'));
  platform.isIsolated = false;

  const signInPage = context.waitForEvent('request', (request) => request.url().includes('/auth?'));
  await signIn((await signInCard.openWindow()).page, meera);
  await app.expectToast('Welcome back, Meera!');
  const first = (await session())!;
  expect(first).toMatchObject({ userToken: meera, id_token: expect.any(String) });

  /** Asks the platform for the user's record when the session has expired; answers the session afterwards. */
  const outliveToken = async ({ access_token, userToken }: OAuthSession) => {
    platform.expired.add(access_token);
    await app.ask(
      (sdk, userId) =>
        sdk.profileService.getServerProfilesDetails({ userId, requiredFields: [], from: 'server' as never }),
      userToken,
    );
    return (await session())!;
  };
  platform.losesRenewals = true;
  expect(await outliveToken(first)).toEqual(first);
  platform.losesRenewals = false;
  const renewed = await outliveToken(first);
  expect(renewed.access_token).not.toBe(first.access_token);

  const cookies = async () => (await context.cookies()).map(({ name }) => name);
  expect(await cookies()).toContain('_session');
  await app.signOut();
  await expect.poll(cookies).not.toContain('_session');
  await expect.poll(() => context.pages()).toEqual([page]);
  expect(await platform.renew(renewed.refresh_token)).toBe(400);

  // A phone with little memory drops the app's page while the login window is in front.
  const second = await platform.newAccount('meera.joshi');
  await shell.openTab('Profile');
  const outliving = (await signInCard.openWindow()).page;
  const closed = outliving.waitForEvent('close');
  await outliving.getByPlaceholder('Enter any login').waitFor();
  await page.reload();
  await signIn(outliving, second);
  await closed;
  await app.expectToast('Welcome back, Meera!');

  // So it does while she signs in to an account that is to be merged into hers.
  await app.settings.open();
  const merging = (await app.settings.startMerge()).page;
  await merging.getByPlaceholder('Enter any login').waitFor();
  await page.reload();
  await signIn(merging, await platform.newAccount('kavita.rao'));
  await expect(page.getByRole('dialog', { name: 'Accounts merged' })).toBeVisible();
  const merged = (await session())!;
  expect(merged.userToken).toBe(second);
  expect((await outliveToken(merged)).access_token).not.toBe(merged.access_token);

  // Somebody else signs in in the same browser: the server asks before it ends that session.
  const portal = await context.newPage();
  await portal.goto((await signInPage).url());
  await signIn(portal, await platform.newAccount('arjun.verma'));
  // Chromium may never close a page that is still loading.
  await portal.waitForURL(/oauth2callback/);
  await portal.close();
  await app.settings.button('OKAY').click();
  await app.settings.button('BACK').click();
  const asking = context.waitForEvent('page');
  await app.signOut();
  await (await asking).getByRole('button', { name: 'Sign out' }).click({ noWaitAfter: true });
  await expect.poll(cookies).not.toContain('_session');

  const secrets = [first, renewed].flatMap((each) => [each.access_token, each.refresh_token, each.id_token!]);
  expect(logged.filter((text) => /code=/.test(text) || secrets.some((secret) => text.includes(secret)))).toEqual([]);
  expect(platform.askedOfSite.filter((url) => url.includes('code='))).toEqual([]);
  await context.close();
});

test('a sign-in server whose replies the browser keeps back is named each time, and once it lets the app in, all is well', async ({
  browser,
}) => {
  const context = await browser.newContext({ baseURL: platform.appUrl });
  const app = new App(await context.newPage());
  await app.startAs({});
  const meera = await platform.newAccount('meera.joshi');
  const tokens = '**/openid-connect/token';
  // Both the server and the one before it let the app in, which the browser takes for a mistake.
  await context.route(tokens, async (route) => {
    const response = await route.fetch();
    const headers = { ...response.headers(), 'access-control-allow-origin': `${platform.appUrl}, *` };
    await route.fulfill({ response, headers });
  });
  await app.shell.openTab('Profile');
  const refused = app.page.getByText(app.text('SERVER_REFUSES_APP'));
  for (let attempt = 0; attempt < 2; attempt++) {
    await signIn((await app.signInCard.openWindow()).page, meera);
    await expect(refused).toBeVisible();
    await expect(refused).toBeHidden();
  }
  await context.unroute(tokens);
  await signIn((await app.signInCard.openWindow()).page, meera);
  await app.expectToast('Welcome back, Meera!');
  await context.close();
});
