/*
 * Checks the users' screen in a running app: the order of its lists, its menus, its foot,
 * deletion, and the mode in which a player is picked. The helpers find rows and menus by their
 * visible names, while stored groups and telemetry are read from the app itself.
 */
import { ProfileSource, ProfileType } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, see, seeNo } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { answer, expectMenu, failOnce, fromMenu, names, openUsers, row, storedGroups, WENT_WRONG } from './testing';

test('lists the current user and the active group first, the others by name, and spares these two', async () => {
  const { app } = await openUsers({
    arrange: async (sdk, { groups }) => {
      // With an empty handle this user is left out of the list: the names expected below have no
      // blank among them.
      const nameless = { handle: '', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
      await firstValueFrom(sdk.profileService.createProfile(nameless, ProfileSource.LOCAL));
      // Without members, and first by name, so it shows both the "No users" label and that the
      // active group goes ahead of it.
      await firstValueFrom(sdk.groupService.createGroup({ name: 'Ants', gradeValue: {} }));
      await firstValueFrom(sdk.groupService.setActiveSessionForGroup(groups.Sunflowers));
    },
  });
  // `names` reads the page once for each call, so it is polled until the list has settled.
  await expect.poll(names).toEqual(['Guest1', 'Asha', 'Bilal', 'ravi', 'زویا', 'मीरा', 'கவின்']);
  await see(button(/^Asha Student Class 6$/));
  await app.expectAccessible();
  // The entries are compared as a whole, so "Edit" alone also proves that the current user can't
  // be deleted.
  await expectMenu(app, 'Guest1', ['Edit']);
  await expectMenu(app, 'Asha', ['Edit', 'Delete']);

  await button('Groups').click();
  await expect.poll(names).toEqual(['Sunflowers', 'Ants', 'Rivers']);
  await see(button('Ants No users'));
  await see(button('Rivers Class 6 3 Users'));
  await expectMenu(app, 'Sunflowers', ['Edit']);
  await app.expectTelemetry(
    { eid: 'IMPRESSION', pageId: 'users-groups', env: 'user' },
    { subtype: 'group-clicked', pageId: 'users-groups' },
    { eid: 'IMPRESSION', pageId: 'groups' },
  );
});

test('the foot follows the present selection, also after a tap on the own name', async () => {
  const { app, pupils } = await openUsers();
  await row('Guest1').click();
  // Guest1 is the current user already, so this tap leaves nobody to switch to.
  await expect.element(button('Switch user')).toBeDisabled();
  await row('Asha').click();
  await expect.element(button('Switch user')).toBeEnabled();
  await row('Guest1').click();
  await button('Groups').click();
  await see(button('Create new group'));
  await button('Users').click();
  // After the tap on Guest1 and the change of tabs, the foot offers a new user again and no longer
  // a switch.
  await button('Create new user').click();
  // `createUser` sorts by `createdAt` and takes the last, which here is ravi.
  await app.expectRoute('profile/guest-edit', { isNewUser: true, lastCreatedProfile: { uid: pupils.ravi } });
});

test('a user is deleted only on "Yes", a failure says so, and the selection and the groups follow', async () => {
  const { app, pupils } = await openUsers();
  await row('Asha').click();
  await fromMenu('Delete', 'Asha');
  await answer('Delete Asha?', 'Cancel');

  // Set up after the cancelled question, so the first "Yes" meets the failure and the second one
  // goes through.
  failOnce(app.sdk.profileService, 'deleteProfile');
  await fromMenu('Delete', 'Asha');
  await answer('Delete Asha?', 'Yes');
  await app.expectToast(WENT_WRONG);
  expect(names()).toContain('Asha');

  await fromMenu('Delete', 'Asha');
  await answer('Delete Asha?', 'Yes');
  await seeNo(row('Asha'));
  // Asha was the selected row; with her gone the foot returns to its offer of a new user.
  await see(button('Create new user'));
  await button('Groups').click();
  await see(button('Sunflowers Class 6 1 User'));
  const initiated = () => app.telemetry.filter(({ subtype }) => subtype === 'delete-user-initiate');
  // The question came up three times but only two events are expected: "Cancel" sends none, while
  // the failed and the successful "Yes" send one each.
  await expect.poll(() => initiated().map(({ event }) => event.object?.id)).toEqual([pupils.Asha, pupils.Asha]);
});

test('deleting the last group leaves the notice', async () => {
  const { app } = await openUsers();
  await button('Groups').click();
  for (const name of ['Rivers', 'Sunflowers']) {
    await fromMenu('Delete', name);
    await answer(`Delete the group ${name}?`, 'Yes');
    // Waits for the row to go before the next menu is opened, as the list is changing until then.
    await seeNo(row(name));
  }
  await see(heading('No groups yet'));
  // The notice speaks for the screen only, so the store is asked as well.
  expect(await storedGroups(app)).toEqual([]);
  await app.expectTelemetry({ subtype: 'delete-group-initiate', pageId: 'groups' });
});

test('to pick who plays, it offers nothing but the other users', async () => {
  // The `playConfig` in the state is what puts the screen into the mode for picking a player.
  await openUsers({ user: 'meera.joshi', state: { playConfig: { playContent: true, streaming: true } } });
  await see('Choose a user to continue');
  await seeNo(control('button', /^(More|Share)/));
  // Without a role: nobody has told the phone.
  await button(/^Meera Joshi$/).click();
  await seeNo('Choose a user to continue');
  // The hint and the button don't go together: a tap on the current user removes the hint, yet
  // "Play" waits for another user.
  await expect.element(button('Play')).toBeDisabled();
  await row('Asha').click();
  await expect.element(button('Play')).toBeEnabled();
  await button('Groups').click();
  await see(row('Rivers'));
  await seeNo(control('button', /^(More|Play|Create)/));
});

test.each(['user-and-groups/group-details', 'user-and-groups/group-members', 'add-or-remove-group-user'] as const)(
  '%s without its group gives way to the list',
  async (route) => {
    // Opened without any state, so there is no group to show. The sample class isn't added either,
    // which is why Guest1 is the row to look for.
    const app = await openScreen(route);
    await app.expectRoute(RouterLinks.USER_AND_GROUPS);
    await see(row('Guest1'));
  },
);
