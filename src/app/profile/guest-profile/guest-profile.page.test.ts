/*
 * Opens the guest's profile tab in a test app and checks the rows of her place and categories, the
 * ways to other screens, the sign-in card and the toasts for reads that fail. Where something must
 * be absent or unchanged, the test first waits for the board row, since an empty page would pass
 * as well. Spies sit on services or on the console and are restored when their test ends.
 */
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, choose, control, heading, openScreen, radio, see, seeNo, select } from '@src/testing';
import { NEVER, throwError } from 'rxjs';
import { expect, onTestFinished, test, vi } from 'vitest';

const { GUEST_PROFILE_TAB } = RouterLinks;

test('a teacher becomes a student of another board, and the tab shows that by names', async () => {
  const app = await openScreen(GUEST_PROFILE_TAB, { buildValues: { TRACK_USER_TELEMETRY: 'true' } });
  await see(button(/^Board Vasantpur State Board/i));
  await see(button(/^District Amrapur/i));
  await app.expectAccessible();
  await button(/^Change role/i).click();
  await see(select('Class.*Class'));
  await app.expectAccessible();

  // The change of role leaves no board chosen, so the first save is refused. It is the one that
  // the telemetry below reports with validation 'failed'.
  await radio('Student').click();
  await expect.element(select('Medium')).toBeDisabled();
  await button('Save').click();
  await app.expectToast('Please fill in: Board');
  // Small letters and outer spaces are typed on purpose: the heading must still read 'Asha Devi'.
  await control('textbox', /^Name/i).fill('  asha devi ');
  await choose('Board', 'Neelkot State Board');
  // Picked as Urdu, then Hindi, but the row below reads 'Hindi, Urdu', because the names come in
  // the framework's order and not in the order of choice.
  await choose('Medium', 'Urdu', 'Hindi');
  await choose('Class', 'Class 3');
  await button('Save').click();

  await see(heading('Asha Devi'));
  await see('Student');
  for (const row of ['Board Neelkot State Board', 'Medium Hindi, Urdu', 'Class Class 3', 'Subjects Add']) {
    await see(button(new RegExp(`^${row}`, 'i')));
  }
  expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('student');
  await app.expectTelemetry(
    { pageId: 'guest-profile', subtype: 'edit-clicked', values: { optionClicked: 'change-role' } },
    { pageId: 'create-profile', subtype: 'edit-user-initated' },
    { subtype: 'save-clicked', values: { validation: 'failed' } },
    { subtype: 'profile_attribute_changed', values: { oldValue: { class: [] }, newValue: { class: ['class3'] } } },
    { subtype: 'save-clicked', values: { validation: 'passed' } },
    { pageId: 'edit-user', subtype: 'edit-user-success' },
  );
});

test('leads to the district screen, also without a connection', async () => {
  const app = await openScreen(GUEST_PROFILE_TAB, { offline: true });
  await button(/^State Vasantpur/i).click();
  await app.expectRoute(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: true, source: 'guest-profile' });
});

test('asks for nothing to be added while it reads what there is', async () => {
  await openScreen(GUEST_PROFILE_TAB, {
    arrange: async ({ profileService }) => {
      // A read that never answers keeps the profile undefined for the whole test, which holds the
      // page in its loading state.
      const read = vi.spyOn(profileService, 'getActiveSessionProfile').mockReturnValue(NEVER);
      onTestFinished(() => read.mockRestore());
    },
  });
  await see(button(/^Board/i));
  await seeNo(button(/add$/i));
});

test('a pull that finds no names for the class says so, and keeps what is shown', async () => {
  const app = await openScreen(GUEST_PROFILE_TAB);
  await see(button(/^Board Vasantpur State Board/i));
  // The spies come after the first load, so the names are already on the page when the next read
  // of them fails. The page logs that failure, hence the silenced console.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const read = vi.spyOn(app.sdk.frameworkService, 'getFrameworkDetails');
  // A plain error, not a NoFrameworkFoundError: the toast appears only because the user has
  // pulled.
  read.mockReturnValue(throwError(() => new Error('gone')));
  onTestFinished(() => [log, read].forEach((spy) => spy.mockRestore()));
  // Sent from the real refresher element, because the handler calls complete() on the event's
  // target.
  document.querySelector('app-guest-profile ion-refresher')!.dispatchEvent(new CustomEvent('ionRefresh'));
  await app.expectToast('Nothing was found. Please try again later.');
  await see(button(/^Board Vasantpur State Board/i));
  await app.expectTelemetry({ pageId: 'guest-profile', subtype: 'pull-to-refresh' });
});

test('says so when the channel has nothing to choose from any more', async () => {
  const app = await openScreen(GUEST_PROFILE_TAB, {
    preferences: { 'ttl_channel--sample-channel': String(Date.now()) },
    // This stored channel has nothing but its identifier, so it offers no frameworks. Nobody pulls
    // here: the toast comes from the check that follows a complete load, which is why the board
    // row is still filled.
    arrange: ({ keyValueStore }) =>
      keyValueStore.setValue('channel--sample-channel', JSON.stringify({ identifier: 'sample-channel' })),
  });
  await app.expectToast('Nothing was found. Please try again later.');
  await see(button(/^Board Vasantpur State Board/i));
});

// Each row switches one flag off. The second shows that the student's flag has no say for a guest
// who isn't a student.
test.each([
  ['guest', 'DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_TEACHER', false],
  ['guest', 'DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_STUDENT', true],
  ['guest student', 'DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_STUDENT', false],
] as const)('a %s without %s is offered to sign in: %s', async (user, flag, isOffered) => {
  await openScreen(GUEST_PROFILE_TAB, { user, buildValues: { [flag]: 'false' } });
  await see(button(/^Board Vasantpur/i));
  await (isOffered ? see : seeNo)(button(/sign in/i));
});
