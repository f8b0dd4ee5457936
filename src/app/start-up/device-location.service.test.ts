/*
 * Checks when the device's place is taken from the platform, when a guest is asked for it, and
 * what is stored. The preferences in memory are the shared state: a test fills them to say that a
 * place is known, and reads them to see what was kept. DeclaredLocationService isn't replaced, so
 * its own check for a known place takes part.
 */
import { TestBed } from '@angular/core/testing';
import type { DeviceProfile } from '@sdk';
import { provideTranslateService } from '@ngx-translate/core';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { DEVICE_REGISTER_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { NavigationService } from '@src/services/navigation.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { of } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { DeviceLocationService } from './device-location.service';

/**
 * Written out instead of taken from the constants, so a changed key, which would lose what devices
 * have stored, fails here.
 */
const DECLARED = 'device_location_new';
const DERIVED = 'ip_location_new';
let preferences: MemoryPreferences;
/**
 * Read by the stub when it is called, so a test can set it after the set-up below.
 */
let isProfileComplete: boolean;
const getDeviceProfile = vi.fn();
const open = vi.fn(async () => true);
const atHome = vi.fn();

// The mocks live as long as the file, so their calls are cleared; otherwise "not called" would see
// those of the test before.
beforeEach(() => {
  preferences = new MemoryPreferences();
  getDeviceProfile.mockClear();
  open.mockClear();
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: DEVICE_REGISTER_SERVICE, useValue: { getDeviceProfile } },
      { provide: PROFILE_SERVICE, useValue: { getActiveSessionProfile: () => of({}) } },
      {
        provide: AppGlobalService,
        useValue: { getProfileSettingsStatus: async () => isProfileComplete, isUserLoggedIn: () => false },
      },
      { provide: NavigationService, useValue: { open, isInFront: () => false, settled: vi.fn(), atHome } },
      { provide: SplashScreenService, useValue: { handleQuorvelSplashScreenActions: vi.fn() } },
    ],
  });
});

const place = { state: 'S', district: 'D' };

// A declared place wins over one found by IP address, which is then not stored at all. A district
// without its state is dropped, which leaves an empty object. An empty answer stores nothing.
it.each<[DeviceProfile, Record<string, object>]>([
  [{ userDeclaredLocation: place, ipLocation: { state: 'other' } }, { [DECLARED]: place }],
  [{ ipLocation: place }, { [DERIVED]: place }],
  [{ ipLocation: { district: 'D' } }, { [DERIVED]: {} }],
  [{}, {}],
])('keeps what the platform knows of the device: %j', async (answer, stored) => {
  getDeviceProfile.mockReturnValue(of(answer));
  await TestBed.inject(DeviceLocationService).getDeviceProfile();
  const kept = [...preferences.values].map(([key, text]) => [key, JSON.parse(text)]);
  expect(Object.fromEntries(kept)).toEqual(stored);
});

it('leaves a place that the user has given while the platform was asked', async () => {
  // The place is written during the request, after the first check and before the answer. The
  // service must look again, or 'former' would replace it.
  getDeviceProfile.mockImplementation(() => {
    preferences.values.set(DECLARED, JSON.stringify(place));
    return of({ userDeclaredLocation: { state: 'former' } });
  });
  await TestBed.inject(DeviceLocationService).getDeviceProfile();
  expect(preferences.values.get(DECLARED)).toBe(JSON.stringify(place));
});

it.each([DECLARED, DERIVED])('does not ask the platform again once it has %s', async (key) => {
  // Having an entry is enough, whatever it holds. So the empty object from the table above also
  // ends the asking.
  preferences.values.set(key, '{}');
  await TestBed.inject(DeviceLocationService).getDeviceProfile();
  expect(getDeviceProfile).not.toHaveBeenCalled();
});

// The columns are the profile, the known place and the expected navigation. A guest is asked if
// the profile is complete and no place is known; the last row has no place either, but is still in
// the first start.
it.each([
  ['asks', true, false, [['district-mapping', { isShowBackButton: false }]]],
  ['does not ask', true, true, []],
  ['does not ask', false, false, []],
])('%s a guest (profile complete: %s, place known: %s)', async (_, complete, known, opened) => {
  isProfileComplete = complete;
  if (known) preferences.values.set(DECLARED, '{}');
  await TestBed.inject(DeviceLocationService).checkDeviceLocation();
  expect(open.mock.calls).toEqual(opened);
});

it('does not ask a guest again who has said it on the way to the library', async () => {
  isProfileComplete = true;
  // The place turns up on the way home, so the first check lets the guest through and the second
  // one has to stop it. Once is enough: a lasting stub would reach later tests.
  atHome.mockImplementationOnce(async () => preferences.values.set(DECLARED, '{}'));
  await TestBed.inject(DeviceLocationService).checkDeviceLocation();
  expect(open).not.toHaveBeenCalled();
});
