/*
 * Checks the choice of a role in the first start: what is stored on tapping a card, what is
 * written on continuing, and where the screen leads forwards and backwards. The tests begin as a
 * newcomer, whose profile has no name yet, and read the result from the active profile.
 */
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, openScreen, radio, see, seeNo, type TestApp } from '@src/testing';
import { activeProfile } from '@src/util/active-profile';
import { expect, test } from 'vitest';

const where = { env: 'onboarding', pageId: 'user-type-selection' };
const open = (buildValues?: Record<string, string>) =>
  openScreen(RouterLinks.USER_TYPE_SELECTION, { user: 'newcomer', buildValues });
const profileOf = (app: TestApp) => activeProfile(app.sdk.profileService);

// The third column sets whether the build asks for a class, which decides the state handed to the
// permission screen.
test.each([
  ['MEO', 'teacher', 'true', { showProfileSettingPage: true }],
  ['Other', 'other', 'false', { showTabsPage: true }],
])('the role %s makes a guest of the kind %s', async (role, profileType, asksForClass, next) => {
  const app = await open({ DISPLAY_ONBOARDING_CATEGORY_PAGE: asksForClass });
  const changes = app.listen('user-profile-changed');
  await see(radio(role));
  await seeNo(button(/^Continue/));
  await radio(role).click();
  // Checked before the button is pressed, since the tap on the card alone must store the kind.
  await expect.poll(() => app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe(profileType);
  await app.expectAccessible();
  await button(`Continue as ${role}`).click();

  await app.expectRoute('settings/permission', next);
  const profile = await profileOf(app);
  expect(profile).toMatchObject({ handle: 'Guest1', profileType, source: 'local' });
  expect(await app.preference(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN)).toBe(profile.uid);
  // One event for the whole change, although the guest is written and activated in separate steps.
  expect(changes).toHaveLength(1);
  const values = { userType: profileType.toUpperCase() };
  await app.expectTelemetry(
    { ...where, eid: 'IMPRESSION' },
    { ...where, subtype: 'user-type-selected', values },
    { ...where, subtype: 'continue-clicked', values },
  );
});

test('who comes back and chooses another role changes the same guest', async () => {
  const app = await open();
  await radio('SGT').click();
  await button('Continue as SGT').click();
  await see(button('Allow'));
  // The second time the profile already has a name, so it is updated in place and the `uid` must
  // stay the same.
  const { uid } = await profileOf(app);
  await button('Back').click();
  await radio('Other').click();
  await button('Continue as Other').click();
  await see(button('Allow'));
  expect(await profileOf(app)).toMatchObject({ uid, profileType: 'other' });
});

// Both ways back end at the languages; only the device's button reports the environment 'home'.
test.each<[string, string, (app: TestApp) => unknown]>([
  ['nav-back-clicked', 'onboarding', () => button('Back').click()],
  ['device-back-clicked', 'home', (app) => app.pressBack()],
])('%s leads to the languages', async (subtype, env, goBack) => {
  const app = await open();
  await see(radio('SGT'));
  await goBack(app);
  await app.expectRoute(RouterLinks.LANGUAGE_SETTING);
  await app.expectTelemetry({ ...where, subtype, env });
});
