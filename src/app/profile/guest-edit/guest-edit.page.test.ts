/*
 * Tests the guest form from the navigation state it is opened with to the profile that ends up in
 * the SDK's store. Most checks read the stored profile back by its name, because a toast alone
 * would not prove what was written. Where a framework matters, the server's answers are replaced
 * before the screen opens, since the form loads its lists at once.
 */
import { type Profile, ProfileSource, ProfileType } from '@sdk';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import {
  button,
  choose,
  control,
  openScreen,
  openSelect,
  radio,
  see,
  seeNo,
  select,
  server,
  type TestApp,
} from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';

const ROUTE = 'profile/guest-edit';
const choices = {
  syllabus: ['suryagarh-board'],
  board: ['suryagarhstateboard'],
  medium: ['hindi'],
  grade: ['class6', 'class7'],
  subject: ['science'],
};
const ravi: Profile = {
  ...choices,
  uid: 'ravi',
  handle: 'Ravi',
  profileType: ProfileType.OTHER,
  source: ProfileSource.LOCAL,
};
const nameField = () => control('textbox', /^Name/i);
/**
 * Gives undefined when no profile has that name, so the matches below fail for a profile that was
 * not written.
 */
const stored = async (app: TestApp, name: string) =>
  (await firstValueFrom(app.sdk.profileService.getAllProfiles())).find(({ handle }) => handle === name);

test('a new user takes the choices of the last one, but needs a name', async () => {
  const app = await openScreen(ROUTE, { state: { isNewUser: true, lastCreatedProfile: ravi } });
  const refreshes = app.listen('refresh:profile');
  await button('OK').click();
  // Blanks alone count as no name, since the form trims it first.
  await nameField().fill('   ');
  await button('Save').click();
  await app.expectToast('Please fill in: Full name');
  await nameField().fill('Sita');
  await button('Save').click();
  await app.expectRoute(RouterLinks.TABS);
  // The names of the classes are stored beside their codes.
  const gradeValue = { class6: 'Class 6', class7: 'Class 7' };
  expect(await stored(app, 'Sita')).toMatchObject({ ...choices, profileType: 'other', gradeValue });
  // Making another user leaves the current one alone, so no screen is told to read its profile
  // again.
  expect(refreshes).toEqual([]);
});

// The role student matters here: it is also the one the form falls back to, and the selects have
// to be emptied even though the role doesn't change.
test.each([ProfileType.OTHER, ProfileType.STUDENT])(
  'who declines those of a %s starts without any',
  async (profileType) => {
    await openScreen(ROUTE, { state: { isNewUser: true, lastCreatedProfile: { ...ravi, profileType } } });
    await button('Cancel').click();
    await expect.element(radio('Student')).toBeChecked();
    await seeNo(select('Board.*Suryagarh'));
  },
);

test('what is filled in stays when a link has opened another screen above it', async () => {
  const app = await openScreen(ROUTE, { state: { isNewUser: true, lastCreatedProfile: ravi } });
  await button('Cancel').click();
  await nameField().fill('Sita');
  await choose('Board', 'Vasantpur State Board');
  // Coming back enters the page a second time, which must neither restore the old profile nor
  // repeat the question.
  await app.openPage(RouterLinks.SETTINGS);
  await app.goBack();
  await see(select('Board.*Vasantpur'));
  await expect.element(nameField()).toHaveValue('Sita');
  await choose('Medium', 'English');
  await choose('Class', 'Class 8');
  await button('Save').click();
  await app.expectRoute(RouterLinks.TABS);
  expect(await stored(app, 'Sita')).toMatchObject({ syllabus: ['vasantpur-board'], grade: ['class8'] });
});

test("another user's role leaves the device's as it is, and needs no selects where there are none", async () => {
  // With the selects switched off, the stored choices have to pass through the save unchanged.
  const app = await openScreen(RouterLinks.TABS, { buildValues: { DISPLAY_FRAMEWORK_CATEGORIES_IN_PROFILE: 'false' } });
  const profile = await firstValueFrom(app.sdk.profileService.createProfile(ravi, ProfileSource.LOCAL));
  await app.openPage(ROUTE, { profile });
  await radio('Student').click();
  await seeNo(select('Board'));
  await button('Save').click();
  await app.expectRoute(RouterLinks.TABS);
  expect(await stored(app, 'Ravi')).toMatchObject({ ...choices, profileType: 'student', createdAt: profile.createdAt });
  // The navigation state doesn't mark this user as the current one, so the role of the device must
  // stay.
  expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('teacher');

  const { uid, createdAt } = profile;
  // A profile that was never asked for its categories has none to pass on; it must be saved all
  // the same, and its lists come back empty.
  const unasked = { uid, createdAt, handle: 'Ravi', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
  await app.openPage(ROUTE, { profile: unasked });
  await nameField().fill('Ravi Kumar');
  await button('Save').click();
  await app.expectRoute(RouterLinks.TABS);
  expect(await stored(app, 'Ravi Kumar')).toMatchObject({ uid, board: [], grade: [] });
});

// The chosen class has to be scrolled to, or the user would see only the start of the list.
test('a long list opens at the class that is chosen', async () => {
  await openScreen(ROUTE, { state: { profile: { ...ravi, grade: ['class10'] } } });
  await openSelect('Class.*Class 10');
  await expect.element(control('checkbox', /^Class 10/)).toBeInViewport();
});

test('a profile that is gone is not reported as saved', async () => {
  // This profile was only passed along and never created in the store, so the update has nothing
  // to write to.
  const app = await openScreen(ROUTE, { state: { profile: ravi } });
  await see(select('Subjects.*Science'));
  await button('Save').click();
  await app.expectToast('Your details could not be saved. Please try again.');
  await app.expectRoute(ROUTE);
});

test('a class can be chosen where the framework has no subjects', async () => {
  // Identifier and code differ in case, which shows which of them is saved: the board's syllabus
  // as 'North', the class as 'adults'.
  const term = (name: string) => ({ identifier: name, code: name.toLowerCase(), name });
  const categories = [
    { code: 'board', terms: [term('North')] },
    { code: 'medium', terms: [term('Tamil')] },
    { code: 'gradeLevel', terms: [term('Adults')] },
  ];
  const frameworks = [term('North')];
  server.answer('/api/channel/v1/read', { result: { channel: { identifier: 'sample-channel', frameworks } } });
  server.answer('/api/framework/v1/read/North', { result: { framework: { ...frameworks[0], categories } } });
  const app = await openScreen(ROUTE, { state: { isNewUser: true } });
  await nameField().fill('Sita');
  await choose('Board', 'North');
  await choose('Medium', 'Tamil');
  await choose('Class', 'Adults');
  await button('Save').click();
  await app.expectRoute(RouterLinks.TABS);
  expect(await stored(app, 'Sita')).toMatchObject({ syllabus: ['North'], grade: ['adults'], subject: [] });
});

test("nothing is saved while the profile's framework can't be had", async () => {
  const channel = { identifier: 'sample-channel', frameworks: [{ identifier: 'far-board', name: 'Far Board' }] };
  server.answer('/api/channel/v1/read', { result: { channel } });
  const app = await openScreen(ROUTE, { state: { profile: { ...ravi, syllabus: ['far-board'] } } });
  await app.expectToast('You need the internet for this');
  await button('Save').click();
  // One toast comes from the failed load at opening, the other from the tap on save. Exactly two
  // also means that no success was reported.
  await expect.poll(() => app.toasts).toEqual(Array(2).fill('You need the internet for this'));
});

// No navigation state means no uid, so the page goes back instead of showing an empty form.
test('without a profile to edit it leads to the tabs', async () => {
  await (await openScreen(RouterLinks.GUEST_EDIT)).expectRoute(RouterLinks.TABS);
});
