/*
 * Opens the app with the user agent of an old browser and checks that the update notice gives a
 * hint once its button finds no store.
 */
import { RouterLinks } from '@src/app/constants';
import { control, openScreen, see } from '@src/testing';
import { onTestFinished, test, vi } from 'vitest';

test('a browser that is too old has no store: the button says where to update it', async () => {
  const old = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (Linux) Chrome/50.0.2661.89');
  onTestFinished(() => old.mockRestore());
  await openScreen(RouterLinks.TABS);
  await control('alertdialog').getByRole('button').click();
  await see('Update this browser in its settings');
});
