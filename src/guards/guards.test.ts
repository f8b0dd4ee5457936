/*
 * Runs the real guards in a real router over a few small routes and compares the addresses at
 * which a screen was built with the expected ones. A test first sets what the provided services
 * answer (preferences, session, profile, build flag) and then navigates. `Screen` notes its
 * address in `drawn` when it is constructed, so a screen that flashed up before a redirect would
 * appear as an extra entry. The guards remember a run in their fields, so several navigations of
 * one harness play a single run, while the next test is a new start.
 */
import { Component, type Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router, type Routes } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { type OAuthSession, type Profile, ProfileSource, ProfileType } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { PreferenceKey } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { DeclaredLocationService } from '@src/services/declared-location.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { UtilityService } from '@src/services/utility.service';
import { defer, firstValueFrom } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  HasNotBeenOnboardedGuard,
  HasNotSelectedFrameworkGuard,
  HasNotSelectedLanguageGuard,
  HasNotSelectedUserTypeGuard,
  IsGuestUserGuard,
} from '.';

@Component({ template: '' })
class Screen {
  constructor() {
    // `finalUrl` is the address after redirects. The query is cut off, so
    // `/user-type-selection?onReload=true` is noted as `/user-type-selection`.
    drawn.push(TestBed.inject(Router).currentNavigation()!.finalUrl!.toString().split('?')[0]!);
  }
}

/**
 * `canActivate` runs before `resolve`, so the step's own guard is asked only once the check for
 * finished users has let the navigation through.
 */
const step = (path: string, guard: Type<unknown>): Routes[number] => ({
  path,
  component: Screen,
  canActivate: [HasNotBeenOnboardedGuard],
  resolve: { message: guard },
});
/**
 * The paths must be those the guards redirect to. `tabs` has no guard, so redirects come to an end
 * there.
 */
const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'language-setting' },
  step('language-setting', HasNotSelectedLanguageGuard),
  step('user-type-selection', HasNotSelectedUserTypeGuard),
  step('profile-settings', HasNotSelectedFrameworkGuard),
  { path: 'tabs', component: Screen },
  { path: 'for-guests', component: Screen, canActivate: [IsGuestUserGuard] },
];

const signedIn = { access_token: 'a', refresh_token: 'r', userToken: 'u' } as OAuthSession;
const guest: Profile = { uid: 'g', handle: 'Guest1', profileType: ProfileType.TEACHER, source: ProfileSource.LOCAL };
const complete = { ...guest, syllabus: ['s'], board: ['b'], medium: ['m'], grade: ['g'] };

let drawn: string[];
let preferences: MemoryPreferences;
let session: OAuthSession | undefined;
let profile: Profile;
let flag: string;
const startLaunchActions = vi.fn();

// The session, profile and flag are read when a guard asks for them, not when the providers are
// set up. A test can therefore still change them before it navigates.
beforeEach(() => {
  drawn = [];
  preferences = new MemoryPreferences();
  session = undefined;
  profile = guest;
  flag = 'true';
  startLaunchActions.mockReset();
  TestBed.configureTestingModule({
    providers: [
      provideRouter(routes),
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: AUTH_SERVICE, useValue: { getSession: () => defer(async () => session) } },
      { provide: PROFILE_SERVICE, useValue: { getActiveSessionProfile: () => defer(async () => profile) } },
      { provide: AppGlobalService, useValue: { isProfileSettingsCompleted: { set: vi.fn() } } },
      { provide: DeclaredLocationService, useValue: {} },
      { provide: UtilityService, useValue: { getBuildConfigValue: async () => flag } },
      { provide: SplashScreenService, useValue: { handleQuorvelSplashScreenActions: startLaunchActions } },
    ],
  });
});

/**
 * Has to be awaited before navigating, or a guard could read the preferences too early.
 */
const store = (values: Record<string, string>) =>
  Promise.all(Object.entries(values).map(([key, value]) => firstValueFrom(preferences.putString(key, value))));

describe('a start of the app', () => {
  const language = { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'en' };
  const userType = { [PreferenceKey.SELECTED_USER_TYPE]: 'teacher' };
  // The last column counts the launch actions. With only a language stored, the language guard
  // redirects without starting them and the next step stays open, hence 0. With a role as well,
  // the second guard starts them once on its way to the tabs. "TRUE" doesn't count as the mark,
  // which has to be "true".
  it.each([
    ['nothing', {}, '/language-setting', 1],
    ['a language', language, '/user-type-selection', 0],
    ['a language and a role', { ...language, ...userType }, '/tabs', 1],
    ['the mark of the end', { [PreferenceKey.IS_ONBOARDING_COMPLETED]: 'true' }, '/tabs', 1],
    ['another mark', { [PreferenceKey.IS_ONBOARDING_COMPLETED]: 'TRUE' }, '/language-setting', 1],
  ])('with %s stored draws one screen only', async (_, values, screen, launches) => {
    await store(values);
    await RouterTestingHarness.create('/');
    expect(drawn).toEqual([screen]);
    expect(startLaunchActions).toHaveBeenCalledTimes(launches);
  });

  it('of a signed-in user leads to the tabs', async () => {
    session = signedIn;
    await RouterTestingHarness.create('/');
    expect(drawn).toEqual(['/tabs']);
  });
});

describe('later in the same run', () => {
  // The first navigation draws the language screen, and its route is remembered as entered. That
  // is why the mark stored afterwards doesn't send the later visit to the tabs.
  it('the finished steps can be gone through again', async () => {
    const harness = await RouterTestingHarness.create('/');
    await store({ [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'en', [PreferenceKey.IS_ONBOARDING_COMPLETED]: 'true' });
    await harness.navigateByUrl('/tabs');
    await harness.navigateByUrl('/language-setting');
    expect(drawn.at(-1)).toBe('/language-setting');
  });

  // The parameter marks the first entry as passed. The last visit comes without it and still shows
  // the question, although a role is stored.
  it('the question for the role is asked again when it is wanted, and from then on', async () => {
    await store({ [PreferenceKey.SELECTED_USER_TYPE]: 'teacher' });
    const harness = await RouterTestingHarness.create('/user-type-selection?onReload=true');
    await harness.navigateByUrl('/tabs');
    await harness.navigateByUrl('/user-type-selection');
    expect(drawn).toEqual(['/user-type-selection', '/tabs', '/user-type-selection']);
  });
});

// The signed-in user is sent to `/profile-settings` first, and the guard there leads on to the
// tabs. Only the tabs are drawn.
it.each([
  ['a guest may enter', undefined, '/for-guests'],
  ['a signed-in user may not', signedIn, '/tabs'],
])('a screen for guests: %s', async (_, given, screen) => {
  session = given;
  await RouterTestingHarness.create('/for-guests');
  expect(drawn).toEqual([screen]);
});

describe('board, medium and class', () => {
  // An empty list and a list with just an empty text both count as missing. In the last row the
  // guest's profile is incomplete, yet the flag "false" alone leads to the tabs.
  it.each([
    ['are asked for while one is missing', { ...complete, grade: [] }, 'true', '/profile-settings'],
    ['are asked for when the framework is an empty text', { ...complete, syllabus: [''] }, 'true', '/profile-settings'],
    ['are not asked for twice', complete, 'true', '/tabs'],
    ['are not asked for by a build that does without', guest, 'false', '/tabs'],
  ])('%s', async (_, active, build, screen) => {
    profile = active;
    flag = build;
    await RouterTestingHarness.create('/profile-settings');
    expect(drawn).toEqual([screen]);
  });
});
