/*
 * Drives the profile settings in a browser, from the first tap to the screen that follows. Most
 * tests open the page through `open`, fill it in through `chooseClass`, and then check the route,
 * the toast or the profile that the service holds. `goBackWhileSaving` keeps a save hanging, so
 * that a test can act in the middle of it. Other tests hold back or replace answers of the server
 * and the services to reach the slow and the failing paths.
 */
import { prefer } from '@sdk/testing/situations';
import { InteractSubtype, PreferenceKey, RouterLinks } from '@src/app/constants';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import {
  button,
  choose,
  control,
  openScreen,
  pick,
  radio,
  see,
  seeNo,
  select,
  server,
  type TestApp,
} from '@src/testing';
import { activeProfile } from '@src/util/active-profile';
import { firstValueFrom, Subject, switchMap, throwError } from 'rxjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { useCamera } from '../../../tests/camera';
import type { ProfileSettingsNavState } from './nav-state';

const { DISTRICT_MAPPING, PROFILE_SETTINGS } = RouterLinks;
const where = { env: 'onboarding', pageId: 'profile-settings' };
/**
 * The explicit `false` matters: it keeps the back arrow, which the page hides when it is opened
 * with an empty state.
 */
const FROM_PERMISSIONS = { hideBackButton: false };
const PLACE = { state: 'Neelkot', stateId: 'neelkot', district: 'Himsagar', districtId: 'neelkot-himsagar' };
/**
 * With this preference the place counts as known, so a finished choice leads to the tabs and not
 * to the district screen.
 */
const PLACED = { [PreferenceKey.DEVICE_LOCATION]: JSON.stringify({ ...PLACE, declaredOffline: true }) };
const profileOf = (app: TestApp) => activeProfile(app.sdk.profileService);
const open = (state?: ProfileSettingsNavState, preferences?: Record<string, string>) =>
  openScreen(PROFILE_SETTINGS, { user: 'newcomer', state, preferences, buildValues: { TRACK_USER_TELEMETRY: 'true' } });

/** Each tap on "Continue" opens the list that is still to be filled in. */
async function chooseClass(): Promise<void> {
  // This tap leaves the scanner view and opens the list in one go, so the loop below has only
  // medium and class left to fill.
  await button(/^Board/i).click();
  await pick('Neelkot State Board');
  for (const [label, ...entries] of [
    ['Medium', 'Hindi', 'Urdu'],
    ['Class', 'Class 3'],
  ] as const) {
    // The entries of each list depend on the choice before it, so the tap has to wait until this
    // list can be used.
    await expect.element(select(label)).toBeEnabled();
    await button('Continue').click();
    await pick(...entries);
  }
  // The last pick must have reached the form before a caller taps "Continue"; otherwise that tap
  // would count as incomplete and open the class list again.
  await expect.element(select('Class')).toHaveAccessibleName(/Class 3/);
}

test('a teacher chooses her class and is asked where she lives; subjects of another board are forgotten', async () => {
  const app = await open(FROM_PERMISSIONS);
  const before = await profileOf(app);
  // Seeds a syllabus that differs from the one chosen below. Only such a change of framework
  // empties `subject`; with the same syllabus, 'science' would be kept.
  await firstValueFrom(app.sdk.profileService.updateProfile({ ...before, syllabus: ['old'], subject: ['science'] }));
  await chooseClass();
  await app.expectAccessible();
  await button('Continue').click();
  await app.expectRoute(DISTRICT_MAPPING, { isShowBackButton: true });
  await app.expectToast('Your details have been saved');
  // The unchanged `uid` shows that the existing profile was updated and no second one was made.
  expect(await profileOf(app)).toMatchObject({
    uid: before.uid,
    syllabus: ['neelkot-board'],
    board: ['neelkotstateboard'],
    medium: ['hindi', 'urdu'],
    grade: ['class3'],
    gradeValue: { class3: 'Class 3' },
    subject: [],
  });
  // The failed validation and the two 'na' values come from the "Continue" taps inside
  // `chooseClass`: the first finds no medium, the second no class. The tap after it finds all
  // three and passes.
  await app.expectTelemetry(
    { ...where, eid: 'IMPRESSION' },
    { ...where, env: 'user', subtype: 'finish-clicked', values: { validation: 'failed' } },
    { ...where, env: 'home', subtype: 'submit-clicked', values: { medium: 'na' } },
    { ...where, env: 'home', subtype: 'submit-clicked', values: { grades: 'na' } },
    { ...where, env: 'user', subtype: 'finish-clicked', values: { validation: 'passed' } },
    { ...where, subtype: InteractSubtype.PROFILE_ATTRIBUTE_POPULATION },
  );
});

test('where the place is known the first start ends here, also when saving succeeds only the second time', async () => {
  const app = await open(FROM_PERMISSIONS, PLACED);
  await chooseClass();
  const failure = () => throwError(() => new Error('disk full'));
  // The page logs the failed save. Just that one call is swallowed, so a further error would still
  // show up in the console.
  const log = vi.spyOn(console, 'error').mockReturnValueOnce();
  onTestFinished(() => log.mockRestore());
  // Fails once; the spy then falls through to the real method, which lets the second tap succeed.
  vi.spyOn(app.sdk.profileService, 'updateProfile').mockImplementationOnce(failure);
  await button('Continue').click();
  await app.expectToast('Your details could not be saved. Please try again.');
  // The page stays open with the choice still filled in, so a single tap is enough to try again.
  await app.expectRoute(PROFILE_SETTINGS);

  await button('Continue').click();
  await app.expectRoute(RouterLinks.TABS);
  expect(await app.preference(PreferenceKey.IS_ONBOARDING_COMPLETED)).toBe('true');
});

const loader = control('dialog', 'Loading');

/** Goes back from under the loader while a busy phone saves the choice. Answers how to let it go on. */
async function goBackWhileSaving(app: TestApp): Promise<() => void> {
  const { profileService } = app.sdk;
  const read = profileService.getActiveSessionProfile.bind(profileService);
  const free = new Subject<void>();
  // Saving reads the active profile before it writes, so holding up this read holds up the whole
  // save.
  const busy = vi
    .spyOn(profileService, 'getActiveSessionProfile')
    .mockImplementation((request) => free.pipe(switchMap(() => read(request))));
  onTestFinished(() => busy.mockRestore());
  await button('Continue').click();
  await see(loader);
  // Pressed only once the loader is seen, so that this press closes the loader and doesn't act on
  // the page beneath.
  app.pressBack();
  await seeNo(loader);
  return () => {
    // A `Subject` replays nothing: this reaches the reads that are already waiting. Later ones
    // need the real method back, which the next line restores.
    free.next();
    busy.mockRestore();
  };
}

test('who goes back while a busy phone saves her choice stays there, and it is saved', async () => {
  const app = await open(FROM_PERMISSIONS);
  await chooseClass();
  const release = await goBackWhileSaving(app);
  // The first press closed the loader. This second one leaves the selects for the scanner and
  // empties the form while the save is still waiting.
  app.pressBack();
  await see(button('Tap to scan'));
  release();
  await app.expectToast('Your details have been saved');
  const saved = { syllabus: ['neelkot-board'], grade: ['class3'], gradeValue: { class3: 'Class 3' } };
  // The form was emptied before the save went on, so these values show that the choice was read at
  // the moment of the tap.
  expect(await profileOf(app)).toMatchObject(saved);
  // Choosing again from the start shows that the late save did not move the user on, and that the
  // page still works.
  await chooseClass();
  await button('Continue').click();
  await app.expectRoute(DISTRICT_MAPPING);
});

test('who goes back while it is saved can correct her class, and goes on with that one', async () => {
  const app = await open(FROM_PERMISSIONS);
  await chooseClass();
  const release = await goBackWhileSaving(app);
  // The class list takes several entries: picking 'Class 3' again removes it, which leaves only
  // 'Class 4'.
  await choose('Class', 'Class 3', 'Class 4');
  await button('Continue').click();
  // The loader tells that the second save has begun. Both now wait for the same release, and the
  // profile must end up with the later choice.
  await see(loader);
  release();
  await app.expectRoute(DISTRICT_MAPPING);
  expect(await profileOf(app)).toMatchObject({ grade: ['class4'], gradeValue: { class4: 'Class 4' } });
});

test('who has just chosen a class is not asked where she lives again, also in a framework without boards', async () => {
  // The code is the name in lower case, for example 'adults' for 'Adults'.
  const term = (name: string) => ({ identifier: name, code: name.toLowerCase(), name });
  // There is no board category, so the saved profile has no board even though everything on offer
  // was chosen.
  const categories = [
    { code: 'medium', terms: [term('Tamil')] },
    { code: 'gradeLevel', terms: [term('Adults')] },
  ];
  const framework = term('evening');
  const channel = { identifier: 'evening', defaultFramework: 'evening', frameworks: [framework] };
  server.answer('/api/channel/v1/read', { result: { channel } });
  server.answer('/api/framework/v1/read/evening', { result: { framework: { ...framework, categories } } });
  const app = await open(FROM_PERMISSIONS, PLACED);
  await button(/^Board/i).click();
  // The first select lists frameworks, so the framework itself can be picked there although it has
  // no boards.
  await pick('evening');
  await choose('Medium', 'Tamil');
  await choose('Class', 'Adults');
  await button('Continue').click();
  await app.expectRoute(RouterLinks.TABS);
});

test('who has no code at hand gets the selects, and who only closes the scanner does not', async () => {
  useCamera();
  const app = await open(FROM_PERMISSIONS);
  // Registered before the scanner starts, so that it is stopped even when an expectation below
  // fails.
  onTestFinished(() => app.inject(QuorvelQRScanner).stopScanner());
  await button('Tap to scan').click();
  await see(control('dialog', 'Scan a code'));
  app.pressBack();
  await see(button('Tap to scan'));
  await button('Tap to scan').click();
  await button('I have no code').click();
  await seeNo(control('dialog', 'Scan a code'));
  await see(select('Medium'));
  // Back leads from the selects to the scanner, and from there to the page before.
  await button('Back').click();
  await see(button('Tap to scan'));
  app.pressBack();
  await app.expectRoute(RouterLinks.TABS);
  // The arrow on the page and the back key of the device are reported under different subtypes.
  await app.expectTelemetry({ ...where, subtype: 'nav-back-clicked' }, { ...where, subtype: 'device-back-clicked' });
});

test('a platform that keeps the app waiting holds up neither the scanner nor, after a while, the choice', async () => {
  useCamera();
  // Each call holds back the answers under one path and returns the function that lets them go.
  const releases = ['/api/channel/', '/api/framework/'].map(server.hold);
  const app = await open(FROM_PERMISSIONS);
  onTestFinished(() => app.inject(QuorvelQRScanner).stopScanner());
  await app.expectRoute(PROFILE_SETTINGS);
  await button('Tap to scan').click();
  await see(control('dialog', 'Scan a code'));
  await button('I have no code').click();
  // Both answers are still held here, so the boards must come from somewhere other than the
  // waiting requests.
  await expect.element(select('Board')).toBeEnabled();
  await button('Continue').click();
  await pick('Neelkot State Board');
  await expect.element(select('Medium')).toBeEnabled();
  for (const release of releases) release();
});

test('boards that could not be read are asked for again with each tap, which says so when it fails', async () => {
  const app = await openScreen(PROFILE_SETTINGS, {
    user: 'newcomer',
    async arrange({ frameworkUtilService }) {
      const failure = () => throwError(() => new Error('No boards'));
      const read = vi.spyOn(frameworkUtilService, 'getActiveChannelSuggestedFrameworkList');
      // The first failure meets the silent read made when the page opens, the second the tap on
      // "Board", which shows the toast. The tap on "Continue" then reaches the real method.
      read.mockImplementationOnce(failure).mockImplementationOnce(failure);
    },
  });
  await button(/^Board/i).click();
  await app.expectToast('Nothing was found. Please try again later.');
  await button('Continue').click();
  await pick('Neelkot State Board');
});

// The columns are the name, the state passed, whether the selects are shown at once, and whether
// there is a back arrow.
test.each<[string, ProfileSettingsNavState | undefined, boolean, boolean]>([
  ['nobody', undefined, false, false],
  ['the result of a scan', { showFrameworkCategoriesMenu: true }, true, true],
  [
    'the result of a scan after the first start',
    { showFrameworkCategoriesMenu: true, hideBackButton: true },
    true,
    false,
  ],
])('opened by %s', async (_, state, hasSelects, hasArrow) => {
  await open(state);
  await see(hasSelects ? select('Medium') : button('Tap to scan'));
  await (hasArrow ? see : seeNo)(button('Back'));
});

test.each([
  ['', false],
  [', also after a reload', true],
])(
  'who comes from a course that was opened before the first start goes back through its steps%s',
  async (_, reloads) => {
    const app = await openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
    await see(button('Continue'));
    // The mark is part of the address, so the page finds it again after a reload.
    await app.openPage(PROFILE_SETTINGS, {}, { replace: true, query: { reOnboard: 'true' } });
    // The link to the course has answered these.
    const answers = { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'en', [PreferenceKey.SELECTED_USER_TYPE]: 'other' };
    await prefer(app.sdk, answers);
    if (reloads) await app.reload();
    // No state asks for the selects here; the mark in the address alone makes the page begin with
    // them.
    await see(select('Medium'));
    await button('Back').click();
    await see(button('Tap to scan'));
    await button('Back').click();
    await see(radio('SGT'));
    // Waits until the profile settings are gone, because both screens have a "Back" button and the
    // next tap is meant for the new one.
    await seeNo(button('Tap to scan'));
    await button('Back').click();
    await app.expectRoute(RouterLinks.LANGUAGE_SETTING);
  },
);

test.each([
  ['ta', 'அல்லது'],
  ['kn', 'ಅಥವಾ'],
])('the word between the two ways stands in one line above the second, in "%s"', async (language, word) => {
  await open(FROM_PERMISSIONS, { [PreferenceKey.SELECTED_LANGUAGE_CODE]: language });
  // The measuring below happens at once and doesn't retry, so the translated word has to be on
  // screen first.
  await see(page.getByText(word, { exact: true }));
  const [or, heading] = ['.or', '.or + h2'].map((path) => document.querySelector(path)!.getBoundingClientRect());
  // The lower edge of the word may touch the upper edge of the heading, but not reach below it.
  expect(or!.bottom).toBeLessThanOrEqual(heading!.top);
});
