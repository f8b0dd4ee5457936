/*
 * Lets the reserve check reject with a quota error and imports lessons while the settings are in
 * front, so the notice has to come from outside the download screens. Two failures in a row may
 * open one popup.
 */
import { FileError, files } from '@platform/files';
import { lesson } from '@sdk/content-package/testing';
import { RouterLinks } from '@src/app/constants';
import { control, openScreen, see, seeNo } from '@src/testing';
import { expect, it, onTestFinished, vi } from 'vitest';
import { importPackage } from '../download-manager/testing';

it('tells on any screen of packages that find no room, with one notice at a time', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const reserve = vi.spyOn(files, 'keepReserve').mockRejectedValue(new FileError('QUOTA', 'full'));
  onTestFinished(() => reserve.mockRestore());
  const opening = vi.spyOn(app.popups, 'showPopover');
  const notice = control('dialog', 'Not enough space');

  for (const id of ['a', 'b']) await importPackage(app.sdk, lesson(id).package);
  await see('Free some space, or move your downloads to the SD card.');
  await notice.getByRole('button', { name: 'Close' }).click();
  await seeNo(notice);
  expect(opening).toHaveBeenCalledOnce();

  // The limit holds while a notice is open: a failure after it was closed has to show it again.
  await importPackage(app.sdk, lesson('c').package);
  await see(notice);
});
