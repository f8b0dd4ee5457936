/*
 * Runs the district mapping screen inside the test app, first for guests and then for signed-in
 * users. The tests work the form as a user would and then check the route, the stored place, the
 * toasts and the telemetry. A guest's place is looked up in the device preferences, a signed-in
 * user's on the test server. Answers that a test needs to differ are set on the server before the
 * step that requests them.
 */
import { CachedItemRequestSourceFrom } from '@sdk';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, choose, control, openScreen, pick, see, seeNo, select, server, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { describe, expect, test, vi } from 'vitest';

const { DEVICE_LOCATION, IP_LOCATION, IS_ONBOARDING_COMPLETED, SUBSCRIBE_TOPICS } = PreferenceKey;
const { DISTRICT_MAPPING } = RouterLinks;
/**
 * Common part of the expected events. Tests that come from the guest profile spread it first and
 * then override env with 'user'.
 */
const where = { env: 'onboarding', pageId: 'district-mapping' };
/**
 * A preference that is missing or empty becomes an empty object, so JSON.parse does not throw and
 * the matcher reports the difference.
 */
const placeOfDevice = async (app: TestApp) => JSON.parse((await app.preference(DEVICE_LOCATION)) || '{}');

async function submitHimsagar(): Promise<void> {
  await choose('State', 'Neelkot');
  // The districts open by themselves.
  await pick('Himsagar');
  await button('Submit').click();
}

describe('a guest', () => {
  const preferences = {
    [IS_ONBOARDING_COMPLETED]: '',
    [DEVICE_LOCATION]: '',
    [IP_LOCATION]: '{"state":"Vasantpur","district":"Amrapur"}',
  };

  test('ends the first start with the place that is suggested', async () => {
    const app = await openScreen(DISTRICT_MAPPING, { preferences });
    // Waits for the suggested district to be filled in; the submission below relies on it.
    await see(select('District.*Amrapur'));
    await app.expectAccessible();
    await button('Submit').click();
    await app.expectRoute(RouterLinks.TABS, { loginMode: 'guest' });
    expect(await placeOfDevice(app)).toMatchObject({ stateId: 'vasantpur', districtId: 'vasantpur-amrapur' });
    expect(await app.preference(IS_ONBOARDING_COMPLETED)).toBe('true');
    // Where the news comes from that the page has promised.
    await expect.poll(() => app.preference(SUBSCRIBE_TOPICS)).toContain('"Vasantpur","Amrapur"');
    // The submitted place equals the suggestion, hence 'location-unchanged' with an empty subtype.
    await app.expectTelemetry(
      { ...where, eid: 'IMPRESSION' },
      { ...where, type: 'visible', id: 'ip-based-location-suggestion' },
      { ...where, type: 'location-unchanged', subtype: '', id: 'submit-clicked' },
    );
  });

  test('finds the screen once after a reload', async () => {
    const app = await openScreen(RouterLinks.TABS, { preferences });
    await app.expectRoute(DISTRICT_MAPPING, { isShowBackButton: false });
    // Routes up to here belong to the first start. The slice below keeps those after the reload,
    // where the mapping screen must appear once and not twice.
    const before = app.routes.length;
    await app.reload();
    await see(select('District.*Amrapur'));
    await seeNo(button('Back'));
    await button('Submit').click();
    await app.expectRoute(RouterLinks.TABS);
    expect(app.routes.slice(before).map(({ path }) => path)).toEqual([DISTRICT_MAPPING, 'tabs/resources']);
  });

  test('changes the place from the profile, also without a connection', async () => {
    const app = await openScreen(DISTRICT_MAPPING, { state: { source: 'guest-profile' }, offline: true });
    // Listening starts before the submission, so that the single refresh is counted.
    const refreshes = app.listen('refresh:profile');
    await see(select('District.*Amrapur'));
    await submitHimsagar();
    await app.expectRoute(RouterLinks.TABS);
    expect(await placeOfDevice(app)).toMatchObject({ state: 'Neelkot', district: 'Himsagar', declaredOffline: true });
    expect(refreshes).toHaveLength(1);
    // Both names differ from the suggested Vasantpur and Amrapur, which makes the subtype
    // 'state-dist-changed'.
    await app.expectTelemetry(
      { ...where, env: 'user', type: 'location-changed', subtype: 'state-dist-changed' },
      { ...where, env: 'user', subtype: 'location-captured', values: { isAutoPopulated: true, isEdited: true } },
    );
  });

  test('finds the chosen place again after a link has opened another screen', async () => {
    const app = await openScreen(DISTRICT_MAPPING, { state: { source: 'guest-profile' } });
    await see(select('District.*Amrapur'));
    await choose('State', 'Neelkot');
    await pick('Himsagar');
    await app.openPage(RouterLinks.SETTINGS);
    await app.goBack();
    // Himsagar, not the suggested Amrapur, must be shown: returning to the screen may not
    // overwrite the user's choice with the suggestion.
    await see(select('District.*Himsagar'));
    await button('Submit').click();
    await expect.poll(() => placeOfDevice(app)).toMatchObject({ district: 'Himsagar' });
  });

  test('cannot submit a state without districts, is told why, and can go on all the same', async () => {
    server.answer('/api/data/v1/form/read', { result: { form: { data: {} } } });
    const app = await openScreen(DISTRICT_MAPPING);
    await see(select('District.*Amrapur'));
    // The way out is absent at first and is offered after a state without districts has been
    // chosen.
    await seeNo(button('Not now'));
    await choose('State', 'Moti Islands');
    await expect.poll(() => app.toasts).toHaveLength(1);
    await expect.element(button('Submit')).toBeDisabled();
    await button('Not now').click();
    await app.expectRoute(RouterLinks.TABS);
  });
});

describe('a signed-in user', () => {
  const user = 'meera.joshi';
  // Asks for the SERVER source, so that the assertions see what was really saved and not a cached
  // profile.
  const onServer = ({ sdk, userId }: TestApp) =>
    firstValueFrom(
      sdk.profileService.getServerProfilesDetails({
        userId,
        requiredFields: ['userLocations'],
        from: CachedItemRequestSourceFrom.SERVER,
      }),
    );
  const placeOnServer = async (app: TestApp) => (await onServer(app)).userLocations?.map(({ name }) => name);

  test('saves name and place on the platform, and leaves the place of the device', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    const updates = app.listen('loggedInProfile:update');
    await app.openPage(DISTRICT_MAPPING, { profile: await onServer(app) });
    // An enabled button shows that the form has its values; typing starts after that.
    await expect.element(button('Submit')).toBeEnabled();
    await app.expectAccessible();
    await control('textbox', /^Name/).fill(' Meera J ');
    await submitHimsagar();
    await app.expectRoute(RouterLinks.TABS);
    expect(await placeOnServer(app)).toEqual(['Neelkot', 'Himsagar']);
    // The typed name is trimmed and stored whole as the first name, which leaves the last name
    // empty.
    expect(await onServer(app)).toMatchObject({ firstName: 'Meera J', lastName: '' });
    // The device still has Amrapur although the profile has moved to Himsagar.
    expect(await placeOfDevice(app)).toMatchObject({ district: 'Amrapur' });
    expect(updates).toMatchObject([{ userId: app.userId }]);
    await app.expectToast('Your details have been saved');
    await app.expectTelemetry({ ...where, subtype: 'location-captured', values: { isEdited: false } });
  });

  test('asks for the name when it was emptied, and saves nothing', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await app.openPage(DISTRICT_MAPPING, { profile: await onServer(app) });
    await expect.element(button('Submit')).toBeEnabled();
    // Two blanks count as no name.
    await control('textbox', /^Name/).fill('  ');
    await button('Submit').click();
    await app.expectToast('Please enter your name');
    expect(server.requests('/api/user/v1/update')).toEqual([]);
    await app.expectRoute(DISTRICT_MAPPING);
  });

  test('keeps first and last name apart when only the place is changed', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await app.openPage(DISTRICT_MAPPING, { profile: await onServer(app) });
    await expect.element(button('Submit')).toBeEnabled();
    await submitHimsagar();
    await app.expectRoute(RouterLinks.TABS);
    // With the name field untouched, the two parts survive. Compare the test above that types a
    // name, where all of it lands in firstName.
    expect(await onServer(app)).toMatchObject({ firstName: 'Meera', lastName: 'Joshi' });
  });

  test('is not sent back once more by an answer that comes after she has left', async () => {
    const app = await openScreen(RouterLinks.SETTINGS, { user });
    await app.openPage(DISTRICT_MAPPING, { profile: await onServer(app) });
    // Holds the reply back, so that the user can leave while the update is still pending.
    const release = server.hold('/api/user/v1/update');
    await button('Submit').click();
    await app.goBack();
    await seeNo(button('Submit'));
    // The spy is set after the user's own goBack, so it sees just what the late answer causes.
    const back = vi.spyOn(app.navigation, 'back');
    release();
    // The toast proves that the answer has been handled. Without this wait, the check below could
    // pass too early.
    await app.expectToast('Your details have been saved');
    expect(back).not.toHaveBeenCalled();
  });

  // Columns are the title, whether the app is offline, the expected toast and the route where the
  // user ends. Offline keeps the user on the screen to try again, while a failing platform lets
  // her go on.
  test.each([
    ['stays without a connection', true, 'You need to be online', DISTRICT_MAPPING],
    ['goes on when the platform fails', false, 'Your details could not be saved. Please try again.', RouterLinks.TABS],
  ])('%s, and is told that nothing was saved', async (_, offline, toast, route) => {
    server.fail('/api/user/v1/update');
    const app = await openScreen(DISTRICT_MAPPING, { user, offline });
    await see(select('District.*Amrapur'));
    await button('Submit').click();
    await app.expectToast(toast);
    await app.expectRoute(route);
    expect(app.telemetry.map(({ subtype }) => subtype)).not.toContain('location-captured');
  });

  test('is not told that the place was saved when the platform does not confirm it', async () => {
    // The request succeeds here, but its empty result confirms nothing and must be treated as a
    // failure.
    server.answer('/api/user/v1/update', { result: {} });
    const app = await openScreen(DISTRICT_MAPPING, { user });
    await see(select('District.*Amrapur'));
    await button('Submit').click();
    // Compares the whole list, so a success toast next to the error would fail the test as well.
    await expect.poll(() => app.toasts).toEqual(['Your details could not be saved. Please try again.']);
  });
});
