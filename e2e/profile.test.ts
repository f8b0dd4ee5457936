/*
 * Follows a user's profile through the browser: a certificate that is downloaded, details that are
 * edited in one language and read in another, and the addresses of the profile tabs for guests and
 * users.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from './fixtures';

test("a certificate ends in the browser's downloads", async ({ app }) => {
  const { profile, page } = await app.startAs({ account: 'anita.rao' });
  await profile.open();
  // The wait starts before the click, so that a quick download is not missed.
  const download = page.waitForEvent('download');
  await profile.button('DOWNLOAD').first().click();
  const file = await download;
  expect(file.suggestedFilename()).toBe('storytelling-past.pdf');
  // Latin-1 turns each byte into one character, so binary parts can't break the search, and [^]
  // also matches line breaks.
  expect(await readFile(await file.path(), 'latin1')).toMatch(/^%PDF[^]*Anita Rao[^]*%%EOF/);
});

test('classes chosen in Hindi and the name outlast a change of language and of district', async ({ app }) => {
  const { profile, page } = await app.startAs({ account: 'suresh.pillai' });
  const restartIn = async (language: string) => {
    app.language = language;
    // The language is stored before the app starts again, since the new start has to find it.
    await app.ask((sdk, code) => sdk.sharedPreferences.putString('quorvelselected_language_code', code), language);
    await app.start();
    await profile.open();
  };
  await restartIn('hi');
  await profile.edit('PROFILE_DETAILS_TITLE');
  await profile.choose('CLASS', 'कक्षा 7');
  await profile.button('SAVE').click();
  await profile.shown();

  await restartIn('en');
  await profile.edit('DEVICE_LOCATION');
  await profile.choose('DISTRICT', 'Hiranpur');
  await profile.button('BTN_SUBMIT').click();
  await expect(profile.block('DEVICE_LOCATION')).toContainText('Hiranpur');
  // Class 7 was picked by its Hindi name and is read here in English, so what is kept must be a
  // code and not the label. The grade list below shows it: class6 and class7.
  await expect(profile.block('PROFILE_DETAILS_TITLE')).toContainText('Class 6, Class 7');
  await expect(page.getByRole('heading', { name: 'Suresh Pillai' })).toBeVisible();
  expect(await app.ask((sdk) => sdk.profileService.getActiveSessionProfile({ requiredFields: [] }))).toMatchObject({
    grade: ['class6', 'class7'],
    serverProfile: { firstName: 'Suresh', lastName: 'Pillai' },
  });
});

test("the profile tab opens at its address and outlasts a reload, but a guest never gets a user's", async ({
  guest: app,
}) => {
  // A guest who asks for the user's profile lands in the library. After signing in it is the other
  // way round: the guest's address leads there.
  await app.start('/tabs/profile');
  await app.library.shown();
  await app.start('/tabs/guest-profile');
  await app.signInCard.signIn(await app.signInCard.newAccount('meera.joshi'));
  await app.profile.shown();
  await app.page.reload();
  await app.profile.shown();
  await app.start('/tabs/guest-profile');
  await app.library.shown();
  await app.start('/tabs/profile');
  await app.profile.shown();
});
