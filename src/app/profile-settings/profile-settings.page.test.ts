import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActivatedRoute, convertToParamMap } from '@angular/router';
import { LoadingController } from '@ionic/angular/loading-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { type Profile, ProfileSource, ProfileType } from '@sdk';
import { FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { defer, of, Subject } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ProfileSettingsPage } from './profile-settings.page';

const guest: Profile = {
  uid: 'g',
  handle: 'Guest1',
  profileType: ProfileType.TEACHER,
  source: ProfileSource.LOCAL,
  syllabus: ['old'],
  subject: ['science'],
};
const term = (code: string) => ({ identifier: code, code, name: code.toUpperCase() });
const updateProfile = vi.fn();
const showToast = vi.fn();
const open = vi.fn();
const back = vi.fn();
const startScanner = vi.fn();

beforeEach(() => {
  updateProfile.mockReset().mockImplementation(async (profile: Profile) => profile);
  for (const spy of [showToast, open, back]) spy.mockReset();
  startScanner.mockResolvedValue('skip');
  const loader = { present: async () => {}, dismiss: async () => true };
  const silent = new Proxy({}, { get: () => () => {} });
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: ActivatedRoute, useValue: { snapshot: { queryParamMap: convertToParamMap({}) } } },
      {
        provide: PROFILE_SERVICE,
        useValue: {
          getActiveSessionProfile: () => of(guest),
          updateProfile: (profile: Profile) => defer(() => updateProfile(profile)),
        },
      },
      { provide: FRAMEWORK_SERVICE, useValue: { getFrameworkDetails: () => of({}) } },
      {
        provide: FRAMEWORK_UTIL_SERVICE,
        useValue: {
          getActiveChannelSuggestedFrameworkList: () => of([{ identifier: 'new', name: 'BOARD' }]),
          getFrameworkCategoryTerms: ({ currentCategoryCode }: { currentCategoryCode: string }) =>
            of([term(currentCategoryCode.toLowerCase())]),
        },
      },
      {
        provide: CommonUtilService,
        useValue: {
          getAppName: async () => 'App',
          getLoader: async () => loader,
          isDeviceLocationAvailable: async () => false,
          handleToTopicBasedNotification: () => {},
          showToast,
        },
      },
      {
        provide: AppGlobalService,
        useValue: { guestUserProfile: signal(undefined), generateSaveClickedTelemetry: () => {} },
      },
      { provide: NavigationService, useValue: { state: () => ({ hideBackButton: false }), open, back } },
      { provide: AppHeaderService, useValue: { headerEventEmitted$: new Subject(), hideHeader: () => {} } },
      { provide: LoadingController, useValue: { getTop: async () => undefined } },
      { provide: QuorvelQRScanner, useValue: { startScanner } },
      { provide: SplashScreenService, useValue: silent },
      { provide: TelemetryGeneratorService, useValue: silent },
    ],
  });
});

async function show() {
  const page = TestBed.createComponent(ProfileSettingsPage);
  await page.whenStable();
  const host: HTMLElement = page.nativeElement;
  const tap = async (selector: string) => {
    host.querySelector<HTMLElement>(selector)!.click();
    await page.whenStable();
  };
  const choose = async (field: number, value: string | string[]) => {
    const select = host.querySelectorAll('ion-select')[field]!;
    select.dispatchEvent(new CustomEvent('ionChange', { detail: { value } }));
    await page.whenStable();
  };
  return { host, tap, choose };
}

async function complete() {
  const page = await show();
  await page.tap('.scan .qv-btn');
  await page.choose(0, 'new');
  await page.choose(1, ['medium']);
  await page.choose(2, ['gradelevel']);
  return page;
}

describe('saving the class', () => {
  it('gives the profile the names too, and forgets the subjects of another framework', async () => {
    const { tap } = await complete();
    await tap('ion-footer button');
    await vi.waitFor(() => expect(open).toHaveBeenCalledWith('district-mapping', { isShowBackButton: true }), 4000);
    expect(updateProfile).toHaveBeenCalledExactlyOnceWith({
      ...guest,
      syllabus: ['new'],
      board: ['board'],
      medium: ['medium'],
      grade: ['gradelevel'],
      gradeValue: { gradelevel: 'GRADELEVEL' },
      subject: [],
    });
  });

  it('says when it failed, and can be tried again', async () => {
    updateProfile.mockRejectedValueOnce(new Error('disk full'));
    vi.spyOn(console, 'error').mockReturnValueOnce();
    const { tap } = await complete();
    await tap('ion-footer button');
    await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith('PROFILE_UPDATE_FAILED'));
    expect(open).not.toHaveBeenCalled();
    await tap('ion-footer button');
    await vi.waitFor(() => expect(updateProfile).toHaveBeenCalledTimes(2));
  });
});

describe('with a scanner', () => {
  it.each([
    ['skip', true],
    ['cancel', false],
  ])('the answer "%s" shows the selects: %s', async (answer, shows) => {
    startScanner.mockResolvedValue(answer);
    const { host, tap } = await show();
    await tap('.scan .qv-btn');
    expect(!!host.querySelector('app-select-field')).toBe(shows);
    // Back leads from the selects to the scanner, and from there to the page before.
    await tap('.page-back');
    expect(host.querySelector('.scan')).toBeTruthy();
    expect(back).toHaveBeenCalledTimes(shows ? 0 : 1);
  });
});
