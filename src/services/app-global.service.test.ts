/*
 * Drives `AppGlobalService` through stubbed SDK services and real `Events`, and checks what it
 * then holds, stores or reports. The service begins to read as soon as it is injected, so a test
 * sets its stubs first and then calls `start` or `startRead`. Later changes follow one pattern:
 * alter a stub, publish a topic, and wait until `PROFILE_OBJ_CHANGED` ends the read. Several tests
 * hold an answer back on purpose, to have two reads overlap.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { type OAuthSession, type Profile, ProfileSource, ProfileType, type TelemetryInteractRequest } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { PreferenceKey } from '@src/app/constants';
import {
  AUTH_SERVICE,
  FRAMEWORK_SERVICE,
  PROFILE_SERVICE,
  SHARED_PREFERENCES,
  TELEMETRY_SERVICE,
} from '@src/config/sdk-tokens';
import { defer, EMPTY, firstValueFrom, from } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { AppGlobalService } from './app-global.service';
import { Events } from './events.service';
import { UtilityService } from './utility.service';

/**
 * Complete on purpose: the tests expect a guest with this profile to have finished the profile
 * settings. Its medium `m` is also the one term that `framework` can name.
 */
const guest: Profile = {
  uid: 'guest',
  handle: 'Guest',
  profileType: ProfileType.TEACHER,
  source: ProfileSource.LOCAL,
  syllabus: ['state'],
  board: ['b'],
  medium: ['m'],
  grade: ['g'],
};
const framework = { categories: [{ code: 'medium', name: 'Medium', terms: [{ code: 'm', name: 'Hindi' }] }] };

/**
 * The `getSession` stub looks at this on each subscription, so assigning it signs the user in or
 * out for the next read, without any event.
 */
let session: OAuthSession | undefined;
let preferences: MemoryPreferences;
const readProfile = vi.fn();
const readFramework = vi.fn();
const readBuildValue = vi.fn();
const telemetry = { interact: vi.fn((_: TelemetryInteractRequest) => EMPTY), impression: () => EMPTY };

const start = () => TestBed.inject(AppGlobalService);
/** Resolves at the next time that the active profile was read. */
const profileRead = () =>
  new Promise<void>((resolve) =>
    TestBed.inject(Events).subscribe(AppGlobalService.PROFILE_OBJ_CHANGED, () => resolve()),
  );
/**
 * Listens before it injects the service, whose constructor starts the read. The topic is published
 * after the profile and the framework are stored, so both can be checked once this resolves.
 */
async function startRead() {
  const read = profileRead();
  const state = start();
  await read;
  return state;
}

beforeEach(() => {
  session = undefined;
  preferences = new MemoryPreferences();
  readProfile.mockReset().mockResolvedValue(guest);
  readFramework.mockReset().mockResolvedValue(framework);
  readBuildValue.mockReset().mockResolvedValue('true');
  // Only the calls are forgotten; `interact` has to go on returning `EMPTY`, which is set just
  // once, where the mock is created.
  telemetry.interact.mockClear();
  // `defer` calls the mocks anew for each subscription, so a test can change an answer after the
  // service was created, and a rejected promise arrives as an error of the observable.
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: AUTH_SERVICE, useValue: { getSession: () => defer(async () => session) } },
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: PROFILE_SERVICE, useValue: { getActiveSessionProfile: () => defer(readProfile) } },
      { provide: FRAMEWORK_SERVICE, useValue: { getFrameworkDetails: () => defer(readFramework) } },
      { provide: UtilityService, useValue: { getBuildConfigValue: readBuildValue } },
      { provide: TELEMETRY_SERVICE, useValue: telemetry },
    ],
  });
});

it('knows the guest, and the signed-in user after a sign-in', async () => {
  preferences.values.set(PreferenceKey.SELECTED_USER_TYPE, 'teacher');
  const state = await startRead();
  expect(state.isUserLoggedIn()).toBe(false);
  expect(state.getGuestUserType()).toBe('teacher');
  expect(state.getCurrentUser()).toBe(guest);
  expect(state.isProfileSettingsCompleted()).toBe(true);
  expect(state.getNameForCodeInFramework('medium', 'm')).toBe('Hindi');
  expect(state.getNameForCodeInFramework('board', 'b')).toBeUndefined();

  // The session must be there before the topic is published, and the listener too, or the read
  // would find a guest or its end would be missed.
  session = { access_token: 'a', refresh_token: 'r', userToken: 'user-1' };
  const read = profileRead();
  TestBed.inject(Events).publish('user-profile-changed');
  await read;
  expect(state.isUserLoggedIn()).toBe(true);
  expect(state.getGuestUserType()).toBeUndefined();
  expect(state.getUserId()).toBe('user-1');
  // The profile is still the complete one from above; the answer is false because the settings
  // count for guests only.
  expect(await state.getProfileSettingsStatus()).toBe(false);
});

it('tells of a profile once, also when its framework or it itself cannot be read', async () => {
  const state = await startRead();
  const told = vi.fn();
  TestBed.inject(Events).subscribe(AppGlobalService.PROFILE_OBJ_CHANGED, told);

  // A failed framework counts as one without categories: the profile stays, the names known from
  // the first read are dropped, and the event still comes. `told` was subscribed after that first
  // read, so it counts the refreshes alone.
  readFramework.mockRejectedValue(new Error('offline'));
  TestBed.inject(Events).publish('refresh:profile');
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(1));
  expect(state.getCurrentUser()).toBe(guest);
  expect(state.getNameForCodeInFramework('medium', 'm')).toBeUndefined();

  const log = vi.spyOn(console, 'error').mockReturnValue();
  readProfile.mockRejectedValue(new Error('no session'));
  TestBed.inject(Events).publish('refresh:profile');
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(2));
  expect(state.getCurrentUser()).toBeUndefined();
  log.mockRestore();
});

it('does not take a slow answer about a former user for the present one', async () => {
  const state = await startRead();
  let answerSlowly!: (profile: Profile) => void;
  // Holds back one answer only; reads after that get `guest` again.
  readProfile.mockReturnValueOnce(new Promise((resolve) => (answerSlowly = resolve)));
  TestBed.inject(Events).publish('refresh:profile');
  // The first call came from `startRead`. Without this wait, the second refresh would outdate the
  // first before it asks for a profile, and would itself be given the answer that hangs.
  await vi.waitFor(() => expect(readProfile).toHaveBeenCalledTimes(2));

  const read = profileRead();
  TestBed.inject(Events).publish('refresh:profile');
  await read;
  answerSlowly({ ...guest, uid: 'signed out' });
  // A timer runs after the pending promise callbacks, so the late answer has had its chance to
  // overwrite the profile.
  await new Promise((resolve) => setTimeout(resolve));

  expect(state.getCurrentUser()?.uid).toBe('guest');
});

it('knows of a sign-in also when it was still reading about the guest', async () => {
  const state = await startRead();
  let answerSlowly!: (type: string) => void;
  const slowAnswer = new Promise<string>((resolve) => (answerSlowly = resolve));
  // The guest's read now stops at the stored user type, one step earlier than in the test above. A
  // read with a session skips that step, so the sign-in can overtake it.
  const getString = vi.spyOn(preferences, 'getString').mockReturnValue(from(slowAnswer));
  TestBed.inject(Events).publish('refresh:profile');
  await vi.waitFor(() => expect(getString).toHaveBeenCalledWith(PreferenceKey.SELECTED_USER_TYPE));

  session = { access_token: 'a', refresh_token: 'r', userToken: 'user-1' };
  const read = profileRead();
  TestBed.inject(Events).publish('user-profile-changed');
  await read;
  answerSlowly('teacher');
  await new Promise((resolve) => setTimeout(resolve));

  // Had the late `teacher` been taken, the user would be a guest again.
  expect(state.isUserLoggedIn()).toBe(true);
  expect(state.getGuestUserType()).toBeUndefined();
});

it('switches a feature on only for the build value "true"', async () => {
  const values: Record<string, string> = { TRACK_USER_TELEMETRY: 'TRUE', CONTENT_STREAMING_ENABLED: 'true' };
  // Keys missing from `values` reject, which leaves flags off and empties the support address.
  readBuildValue.mockImplementation(async (key) => values[key] ?? Promise.reject(new Error(key)));
  const state = await startRead();
  expect(state.TRACK_USER_TELEMETRY()).toBe(false);
  expect(state.CONTENT_STREAMING_ENABLED()).toBe(true);
  expect(state.SUPPORT_EMAIL()).toBe('');
});

// `parent` is stored but matches no known profile type, so the type remains unset.
it.each([
  [undefined, undefined],
  ['student', 'student'],
  ['parent', undefined],
])('reads a guest of the stored kind %s as %s', async (stored, type) => {
  if (stored) preferences.values.set(PreferenceKey.SELECTED_USER_TYPE, stored);
  expect(await start().getGuestUserInfo()).toBe(type);
});

it('notes the end of the first steps for guests only', async () => {
  const state = await startRead();
  // No event is published: `setOnBoardingCompleted` asks for the session itself.
  session = { access_token: 'a', refresh_token: 'r', userToken: 'user-1' };
  await state.setOnBoardingCompleted();
  expect(state.isOnBoardingCompleted()).toBe(false);

  session = undefined;
  await state.setOnBoardingCompleted();
  expect(state.isOnBoardingCompleted()).toBe(true);
  expect(preferences.values.get(PreferenceKey.IS_ONBOARDING_COMPLETED)).toBe('true');
});

it('remembers each permission that was asked for, also when several are noted at once', async () => {
  const state = start();
  const asked = () => JSON.parse(preferences.values.get(PreferenceKey.APP_PERMISSION_ASKED)!);
  expect(await firstValueFrom(state.getIsPermissionAsked('isCameraAsked'))).toBe(false);
  expect(asked()).toEqual({ isCameraAsked: false, isStorageAsked: false, isRecordAudioAsked: false });

  // Neither call is awaited. If the second started from what was stored before the first,
  // `isCameraAsked` would fall back to false.
  state.setIsPermissionAsked('isCameraAsked', true);
  state.setIsPermissionAsked('isRecordAudioAsked', true);
  expect(await firstValueFrom(state.getIsPermissionAsked('isCameraAsked'))).toBe(true);
  expect(asked()).toEqual({ isCameraAsked: true, isStorageAsked: false, isRecordAudioAsked: true });
});

it('shows the walkthrough once, and not right after a link', async () => {
  const state = start();
  const shown = vi.fn();
  TestBed.inject(Events).subscribe('coach_mark_seen', shown);

  // The first call uses the flag up without noting the walkthrough as seen, so the second shows it
  // and the third finds it noted.
  state.skipCoachScreenForDeeplink.set(true);
  await state.showCouchMarkScreen();
  expect(shown).not.toHaveBeenCalled();

  await state.showCouchMarkScreen();
  await state.showCouchMarkScreen();
  expect(shown).toHaveBeenCalledExactlyOnceWith({ showWalkthroughBackDrop: true, appName: 'Quorvel' });
});

describe('telemetry', () => {
  // With only the teacher flags on, a teacher's courses give true. Students have no card there,
  // hence undefined. A guest of no known type counts as a student, hence false. The profile page
  // leaves the settings value out.
  it.each([
    ['teacher', 'courses', { isProfileSettingsCompleted: true, isSignInCardConfigEnabled: true }],
    ['student', 'courses', { isProfileSettingsCompleted: true, isSignInCardConfigEnabled: undefined }],
    [undefined, 'guest-profile', { isProfileSettingsCompleted: true, isSignInCardConfigEnabled: false }],
    ['other', 'profile', { isSignInCardConfigEnabled: undefined }],
  ] as const)('tells with which settings a guest (%s) opens %s', async (type, pageId, values) => {
    readBuildValue.mockImplementation(async (key: string) => String(key.endsWith('TEACHER')));
    if (type) preferences.values.set(PreferenceKey.SELECTED_USER_TYPE, type);
    const state = await startRead();
    state.generateConfigInteractEvent(pageId, true);
    const event = { type: 'OTHER', subType: 'initial-config', env: 'home', pageId, id: pageId, valueMap: values };
    expect(telemetry.interact.mock.calls).toEqual([[event]]);
  });

  it('says nothing of signed-in users, nor of changes while that is switched off', async () => {
    session = { access_token: 'a', refresh_token: 'r', userToken: 'user-1' };
    readBuildValue.mockResolvedValue('false');
    const state = await startRead();
    // Stopped because the user is no guest; the next two calls stop at `TRACK_USER_TELEMETRY`.
    state.generateConfigInteractEvent('library', true);
    state.generateAttributeChangeTelemetry('a', 'b', 'profile');
    state.generateSaveClickedTelemetry({}, 'passed', 'profile', 'save-clicked');
    expect(telemetry.interact).not.toHaveBeenCalled();
  });
});

it.each([
  ['forced', false],
  ['optional', true],
] as const)('offers a %s upgrade that can be waved away: %s', async (type, isDismissible) => {
  await start().openPopover({
    type,
    title: 'UPDATE_APP_SUPPORT_TITLE',
    actionButtons: [],
    isOnboardingCompleted: true,
  });

  const popover = document.querySelector('ion-popover')!;
  expect(popover.backdropDismiss).toBe(isDismissible);
  expect(popover.classList).toContain('upgradePopover');
  await popover.dismiss();
  // The report follows the dismissal asynchronously, so it is polled for; until it arrives, the
  // last call may be missing or another one.
  await vi.waitFor(() => {
    const { type, env } = telemetry.interact.mock.lastCall![0];
    expect([type, env]).toEqual(['backdrop-dismissed', 'home']);
  });
});
