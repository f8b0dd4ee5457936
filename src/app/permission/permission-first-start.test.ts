/*
 * Opens the permission screen as a new user and follows each way out of it.
 * `browserWithMicrophone` replaces the browser's two permission calls and has to run before
 * `open`, since the screen reads the permissions as it appears. The navigation state and a build
 * value decide which page comes next. The last test opens the same screen as the settings do.
 */
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { AndroidPermissionsService, type AndroidPermissionsStatus } from '@src/services/android-permissions.service';
import { button, control, openScreen, see, seeNo } from '@src/testing';
import { Subject } from 'rxjs';
import { afterEach, expect, test, vi } from 'vitest';
import type { PermissionNavState } from './nav-state';

const where = { env: 'onboarding', pageId: 'permission' };
/**
 * The build value is the text 'true' or 'false', not a boolean.
 */
const open = (state: PermissionNavState, asksForClass = 'true') =>
  openScreen('settings/permission', {
    user: 'newcomer',
    state,
    buildValues: { DISPLAY_ONBOARDING_CATEGORY_PAGE: asksForClass },
  });

/** A browser that has granted the microphone, and whose user refuses all else. Answers what it was asked for. */
function browserWithMicrophone() {
  // Everything but the microphone is still open to a question, so the camera counts as missing.
  vi.spyOn(navigator.permissions, 'query').mockImplementation(
    async ({ name }) => ({ state: name === 'microphone' ? 'granted' : 'prompt' }) as PermissionStatus,
  );
  // The list of calls is empty when it is returned and fills as the app asks, so a test can keep
  // it and compare it at the end.
  return vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error('Refused')).mock.calls;
}
// Takes back just the two calls that `browserWithMicrophone` replaced.
afterEach(() => {
  vi.mocked(navigator.permissions.query).mockRestore();
  vi.mocked(navigator.mediaDevices.getUserMedia).mockRestore();
});

test.each([
  [{ showProfileSettingPage: true }, RouterLinks.PROFILE_SETTINGS],
  [{ showTabsPage: true }, RouterLinks.TABS],
])('allowing asks only for what is missing, and goes on whatever the answer: %j', async (state, next) => {
  const asked = browserWithMicrophone();
  const app = await open(state);
  await see(button('Allow'));
  await seeNo(control('switch'));
  await app.expectAccessible();
  await button('Allow').click();
  await app.expectRoute(next);
  // One question, for the camera. The microphone is granted already, and storage needs no question
  // to the browser.
  expect(asked).toEqual([[{ video: true }]]);
  // All three are marked as asked, even those that needed no question, because the screen marks
  // them before it looks at what is missing.
  const flags = { isCameraAsked: true, isStorageAsked: true, isRecordAudioAsked: true };
  // Polled, as the screen doesn't wait for the flags to be stored before it goes on.
  await expect.poll(async () => JSON.parse((await app.preference('app_permission_asked'))!)).toEqual(flags);
  // The popup's event is expected without `where`, since the screen reports it under another
  // environment and page.
  await app.expectTelemetry(
    { ...where, eid: 'IMPRESSION' },
    { ...where, subtype: 'grant-access-clicked', values: { permissionAllowed: true } },
    { subtype: 'permission-popup', values: { permission: 'android.permission.CAMERA' } },
  );
});

test.each([
  ['true', RouterLinks.PROFILE_SETTINGS],
  ['false', RouterLinks.TABS],
])('"Not now" asks for nothing (the build asks for the class: %s)', async (asksForClass, next) => {
  const asked = browserWithMicrophone();
  // The state names the tabs, yet a build that asks for the class still leads to the profile
  // settings. "Allow" in the test above goes by the state alone.
  const app = await open({ showTabsPage: true }, asksForClass);
  await button('Not now').click();
  await app.expectRoute(next);
  expect(asked).toEqual([]);
  expect(await app.preference('app_permission_asked')).not.toContain('true');
  // Only then it was the last question.
  expect(await app.preference(PreferenceKey.IS_ONBOARDING_COMPLETED)).toBe(asksForClass === 'true' ? '' : 'true');
  await app.expectTelemetry({ ...where, subtype: 'skip-clicked', values: { permissionAllowed: false } });
});

test("an answer to the browser's question that comes after the user went on leads nowhere", async () => {
  browserWithMicrophone();
  const app = await open({ showTabsPage: true });
  // Stands for a question that stays open until the test answers it.
  const answer = new Subject<AndroidPermissionsStatus>();
  vi.spyOn(app.inject(AndroidPermissionsService), 'requestPermissions').mockReturnValue(answer);
  await button('Allow').click();
  // The app has to be waiting for the answer before the user goes on. Otherwise the late answer
  // would reach nobody and the test would prove nothing.
  await expect.poll(() => answer.observed).toBe(true);
  await button('Not now').click();
  await see(button(/^Board/));
  // Watched only from here, so that the step made by "Not now" doesn't count.
  const opened = vi.spyOn(app.navigation, 'open');
  answer.next({ hasPermission: true });
  // Using the next page also gives the late answer time to do its harm, if it could.
  await button(/^Board/).click();
  expect(opened).not.toHaveBeenCalled();
});

test('from the settings it shows what is granted, and no step of the first start', async () => {
  browserWithMicrophone();
  const app = await open({ changePermissionAccess: true });
  await expect.element(control('switch', 'Microphone')).toBeChecked();
  await expect.element(control('switch', 'Camera')).not.toBeChecked();
  await seeNo(button('Allow'));
  await app.expectAccessible();
});
