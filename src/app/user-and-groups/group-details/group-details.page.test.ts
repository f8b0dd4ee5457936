/*
 * Walks through the details of a group and the screen that adds or removes its members, as a user
 * would. The tests check which menu entries are offered in which state, and that the stored
 * membership agrees with what was ticked. They also cover what has to survive: the profiles on the
 * phone, the ticks after a failed write, and the ticks after a visit to another screen.
 */
import { RouterLinks } from '@src/app/constants';
import { button, heading, see, seeNo } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import {
  answer,
  expectMenu,
  failOnce,
  fromMenu,
  membersOf,
  openGroup,
  openUsers,
  row,
  tick,
  WENT_WRONG,
} from '../testing';

// Switching to Asha from within Sunflowers makes both of them active, and this is what the menus
// below depend on.
test('the active group and the active user in it stay, and her edit is that of the current user', async () => {
  const { app, pupils } = await openUsers();
  await openGroup(app, 'Sunflowers');
  await row('Asha').click();
  await button('Switch user').click();
  await app.expectToast('Switching to Asha');
  await app.openPage(RouterLinks.USER_AND_GROUPS);
  await app.expectRoute(RouterLinks.USER_AND_GROUPS);
  await expect.element(row('Asha')).toHaveAttribute('aria-current');
  await openGroup(app, 'Sunflowers');
  await app.expectAccessible();
  // Without a name the group's own menu is meant. "Delete group" is missing because the group is
  // active.
  await expectMenu(app, undefined, ['Edit group', 'Add users', 'Remove users']);
  await expectMenu(app, 'मीरा', ['Edit', 'Delete']);
  // Asha lacks "Delete" as the current user in the active group; the other member of the same
  // group has it.
  await expectMenu(app, 'Asha', ['Edit']);
  await fromMenu('Edit', 'Asha');
  await app.expectRoute('profile/guest-edit', { profile: { uid: pupils.Asha }, isCurrentUser: true });
});

test('members are removed one by one without leaving the phone, and then the group is deleted', async () => {
  const { app, groups } = await openUsers();
  await openGroup(app, 'Sunflowers');
  await row('Asha').click();
  await see(button('Switch user'));
  await fromMenu('Delete', 'Asha');
  await answer('Remove Asha from the group?', 'Yes');
  // The selection is looked up in the list of members, so it ends when Asha leaves the list.
  await seeNo(button('Switch user'));
  await expect.poll(() => membersOf(app, groups.Sunflowers)).toEqual(['मीरा']);
  await fromMenu('Delete', 'मीरा');
  await answer('Remove मीरा from the group?', 'Yes');
  await see(heading('No users in this group'));
  // With nobody left "Remove users" is gone, and "Delete group" is offered as this group isn't the
  // active one.
  await expectMenu(app, undefined, ['Edit group', 'Delete group', 'Add users']);

  await fromMenu('Delete group');
  await answer('Delete the group Sunflowers?', 'Yes');
  await app.expectRoute(RouterLinks.USER_AND_GROUPS);
  await see(row('Rivers'));
  await seeNo(row('Sunflowers'));
  // All seven profiles are still there: leaving a group, or losing it, doesn't delete a user.
  expect(await firstValueFrom(app.sdk.profileService.getAllProfiles({ local: true }))).toHaveLength(7);
});

test('added users join the members, and the ticks outlast a failure', async () => {
  const { app, groups } = await openUsers();
  await openGroup(app, 'Sunflowers');
  await fromMenu('Add users');
  await app.expectRoute(RouterLinks.ADD_OR_REMOVE_GROUP_USER);
  // Members are listed too, but can't be unticked here.
  await expect.element(tick('Asha')).toBeDisabled();
  await expect.element(button('Add users to group')).toBeDisabled();
  await app.expectAccessible();
  await tick('ravi').click();
  failOnce(app.sdk.groupService, 'addProfilesToGroup');
  await button('Add users to group (1)').click();
  await app.expectToast(WENT_WRONG);
  // The "(1)" in the label shows that the tick has outlasted the failure.
  await button('Add users to group (1)').click();
  await app.expectRoute('user-and-groups/group-details');
  await see(row('ravi'));
  expect(await membersOf(app, groups.Sunflowers)).toEqual(['Asha', 'ravi', 'मीरा']);
});

// Cancelling changes nothing, and the second question goes by the new ticks.
test('removal begins with everybody ticked, and takes those who are ticked at the "Yes"', async () => {
  const { app, groups, pupils } = await openUsers();
  await openGroup(app, 'Rivers');
  await fromMenu('Remove users');
  await app.expectRoute(RouterLinks.ADD_OR_REMOVE_GROUP_USER);
  await see(heading('Remove users from group'));
  await button('Remove users from group (3)').click();
  await answer('Remove 3 from the group?', 'Cancel');
  await button('Unselect all').click();
  await expect.element(button('Remove users from group')).toBeDisabled();
  await tick('زویا').click();
  await tick('கவின்').click();
  // A link opens another screen above it.
  await app.openPage(RouterLinks.SETTINGS);
  // Coming back enters the screen again. The count must still be 2; ticking everybody anew would
  // make it 3.
  await app.goBack();
  await button('Remove users from group (2)').click();
  await answer('Remove 2 from the group?', 'Yes');
  await app.expectToast('Removed from the group');
  expect(await membersOf(app, groups.Rivers)).toEqual(['Bilal']);
  // The telemetry names the one who stays, not the two removed.
  await app.expectTelemetry({ pageId: 'remove-users-from-group', values: { UIDS: [pupils.Bilal] } });
});
