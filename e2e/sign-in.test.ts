/*
 * Takes a guest and a new teacher through the login window and what follows it, and compares the
 * active profile with the session of the SDK. The first test is one long chain: the ids read early
 * on are what later sign-outs and sign-ins are held to. Routes on the context decide whether the
 * login site hears of a sign-out.
 */
import type { App } from './app';
import { expect, test } from './fixtures';

const activeUid = async (app: App) => (await app.ask((sdk) => sdk.profileService.getActiveProfileSession())).uid;
const signedInUid = async (app: App) => (await app.ask((sdk) => sdk.authService.getSession()))?.userToken;

test('a guest signs in, out and in again, and meets the login form each time', async ({ guest: app }) => {
  const { page, shell, signInCard } = app;
  const guest = await activeUid(app);
  const meera = await signInCard.newAccount('meera.joshi');

  await shell.openTab('Profile');
  const window = await signInCard.openWindow();
  await window.submit(meera, 'wrong');
  await expect(window.page.getByRole('alert')).toHaveText('The user name or the password is wrong.');
  // A wrong password leaves the window open, so the same one takes the second try.
  await window.submit(meera);
  await app.expectToast('Welcome back, Meera!');
  await expect(page).toHaveURL(/tabs\/profile$/);
  await expect(page.getByText('Meera Joshi').filter({ visible: true }).first()).toBeVisible();
  const user = await signedInUid(app);
  // Signing in has to switch the profile too: the active one now bears the id of the user in the
  // session.
  expect(await activeUid(app)).toBe(user);

  // The next user must not get where she has gone back from.
  await app.profile.edit('PROFILE_DETAILS_TITLE');
  await expect(app.profile.select('CLASS')).toBeEnabled();
  // The key would only close it.
  await expect(page.locator('ion-loading')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await app.profile.shown();

  // The login site doesn't hear of this sign-out, and keeps its cookie.
  await page.context().route('**/openid-connect/logout*', (route) => route.abort());
  await app.signOut();
  // Signing out brings back the very guest from before, not a new one.
  expect([await activeUid(app), await signedInUid(app)]).toEqual([guest, undefined]);
  expect(await page.evaluate('navigation.canGoForward')).toBe(false);

  await shell.openTab('Profile');
  await signInCard.signIn(meera);
  await expect(page).toHaveURL(/tabs\/profile$/);
  expect(await activeUid(app)).toBe(user);

  await page.context().unrouteAll();
  // With the guest deleted, the next sign-out has no such profile to return to, and has to work
  // nonetheless.
  await app.ask((sdk, uid) => sdk.profileService.deleteProfile(uid), guest);
  // The wait starts before the sign-out, as the answer may come while that is still going on. The
  // routes were lifted above, so this time the request gets through.
  const loggedOut = page.context().waitForEvent('response', (response) => response.url().includes('/logout'));
  await app.signOut();
  await loggedOut;
  expect(await signedInUid(app)).toBeUndefined();

  // The help page leads back to the login site as a visitor of the web portal.
  await shell.openTab('Profile');
  const next = await signInCard.openWindow();
  await next.page.getByRole('link', { name: 'Forgot your password?' }).click();
  await next.page.getByRole('link', { name: 'Back to sign-in' }).click();
  // The way over the help page must end at the app's own client again, or the sign-in below would
  // not be the app's.
  await expect(next.page).toHaveURL(/client_id=android/);
  await next.submit('leela.nair');
  await expect(next.page.getByRole('alert')).toHaveText('This account is blocked.');
  await next.page.close();
  await signInCard.signIn(meera);
  await expect(page).toHaveURL(/tabs\/profile$/);
});

test('a new teacher accepts the terms, names her district and proves her teacher id', async ({ guest: app }) => {
  const { page, signInCard, termsScreen, districtScreen, teacherIdPopup } = app;
  await app.shell.openTab('Profile');
  await signInCard.signIn(await signInCard.newAccount('sunita.patil'));
  await termsScreen.accept();
  await districtScreen.shown();
  await districtScreen.button('BTN_SUBMIT').click();
  await teacherIdPopup.confirm('vasantpur');
  await teacherIdPopup.submit('VP-1');
  await expect(page.getByText('Your state does not know this teacher id.')).toBeVisible();
  // A refused id leaves the popup open for another try. An accepted one still has to be confirmed
  // with its button before the popup goes.
  await teacherIdPopup.submit('VP-2041');
  await teacherIdPopup.button('OKAY').click();
  await expect(teacherIdPopup.landmark).toBeHidden();
  await app.library.shown();
});
