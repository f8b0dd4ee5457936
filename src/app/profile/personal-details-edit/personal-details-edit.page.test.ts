/*
 * Edits a signed-in user's name and place, and compares the requests that reach the server with
 * what was changed. The tests start from the profile tab, so that saving has a screen to return
 * to.
 */
import { RouterLinks } from '@src/app/constants';
import { button, choose, control, openScreen, see, select, server } from '@src/testing';
import { serverProfile } from '@src/util/active-profile';
import { expect, test } from 'vitest';

const ROUTE = 'profile/personal-details-edit';
const nameField = () => control('textbox', /^Name/i);
/**
 * The whole request is compared, so a field sent without need fails the test as well.
 */
const sent = () => server.requests('/api/user/v1/update').map(({ body }) => body.request);

async function open() {
  const app = await openScreen(RouterLinks.PROFILE_TAB, { user: 'suresh.pillai' });
  await app.openPage(ROUTE, { profile: await serverProfile(app.sdk.profileService, app.userId) });
  // The district is the last thing to be filled in. A save before that would leave out the
  // location codes.
  await see(select('District.*Sonbarsa'));
  return app;
}

test('another state needs a district, stays when a link has opened another screen, and leaves the name alone', async () => {
  const app = await open();
  await expect.element(nameField()).toHaveValue('Suresh Pillai');
  await app.expectAccessible();
  await choose('State', 'Neelkot');
  await expect.element(button('Save')).toBeDisabled();
  await app.openPage(RouterLinks.SETTINGS);
  await app.goBack();
  await see(select('State.*Neelkot'));
  await choose('District', 'Himsagar');
  await button('Save').click();
  await app.expectRoute(RouterLinks.PROFILE_TAB);
  await see('District: Himsagar');
  // No name is sent, since it wasn't edited.
  expect(sent()).toEqual([{ userId: app.userId, locationCodes: ['21', '2102'] }]);
});

test('a name must have letters, and is saved with the place that was there', async () => {
  const app = await open();
  await nameField().fill('');
  await see('Please enter your name');
  await expect.element(button('Save')).toBeDisabled();
  // Unlike an empty field, blanks leave the button enabled, so onSubmit itself has to refuse them.
  await nameField().fill('   ');
  await button('Save').click();
  await app.expectToast('Please enter your name');
  await nameField().fill(' Suresh K ');
  await button('Save').click();
  await app.expectToast('Your details have been saved');
  expect(sent()).toEqual([{ userId: app.userId, firstName: 'Suresh K', lastName: ' ', locationCodes: ['14', '1405'] }]);
});

test('without a profile it leads to the profile tab', async () => {
  await (await openScreen(ROUTE, { user: 'suresh.pillai' })).expectRoute(RouterLinks.PROFILE_TAB);
});
