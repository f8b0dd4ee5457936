/*
 * Goes from the users' screen to the sharing page in a running app, and checks the ticks, the
 * retry after a failure and the archive that is left on the phone.
 */
import { files } from '@platform/files';
import { walk } from '@platform/files/tree';
import { RouterLinks } from '@src/app/constants';
import { button, see } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { failOnce, openUsers, tick, WENT_WRONG } from '../testing';

test('needs a user to share, says when the file fails, and offers it at the next try', async () => {
  const { app, groups, pupils } = await openUsers({
    arrange: (sdk, { groups }) =>
      firstValueFrom(sdk.groupService.addProfilesToGroup({ groupId: groups.Rivers, uidList: [] })),
  });
  await button('Share').click();
  await app.expectRoute('user-and-groups/share-user-and-groups');
  await tick('Rivers').click();
  // Rivers was emptied above, so its tick selects a group but no user, which isn't enough to
  // share.
  await expect.element(button('Share')).toBeDisabled();
  await tick('Sunflowers').click();
  await tick('मीरा').click();
  // Sunflowers had ticked मीरा, so unticking her unticks the group as well. Asha keeps the weight
  // that she got from it.
  await expect.element(tick('Sunflowers')).not.toBeChecked();
  await expect.element(tick('Asha')).toBeChecked();
  await app.expectAccessible();

  failOnce(app.sdk.profileService, 'exportProfile');
  await button('Share').click();
  await app.expectToast(WENT_WRONG);
  // The failure was set up for one call, and the ticks have survived it, so the same selection now
  // goes through.
  await button('Share').click();
  await see(/^profiles_\d+\.vkpr$/);
  // Users come before groups in the list, and Rivers is named although it has no members.
  await app.expectTelemetry({ subtype: 'share-usergroup-success', values: { UIDS: [pupils.Asha, groups.Rivers] } });
  await button('Close').click();
  await button('Back').click();
  await app.expectRoute(RouterLinks.USER_AND_GROUPS);
});

test('the phone keeps the last file alone: each holds a whole class, and takes its room', async () => {
  await openUsers({
    arrange: async () => {
      const { nativeURL } = await files.getDirectory(files.externalDataDirectory, 'Profile', { create: true });
      await files.write(`${nativeURL}profiles_20260101101500.vkpr`, 'of a former version');
    },
  });
  await button('Share').click();
  await tick('Asha').click();
  await button('Share').click();
  await see(/^profiles_\d+\.vkpr$/);
  const archives = (await walk('device')).filter(({ path }) => path.endsWith('.vkpr'));
  // The array has one entry, so this checks two things at once: a single archive is left, and it
  // isn't the one planted above.
  expect(archives.map(({ path }) => path)).toEqual([expect.not.stringContaining('20260101101500')]);
});
