/*
 * Exercises the upgrade popup inside the running app, opened through the global service as other
 * code would do it. The first test follows a forced upgrade through a refused and a successful
 * opening of the store, the second dismisses an optional one.
 */
import { RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { LogoutHandlerService } from '@src/services/handlers/logout-handler.service';
import { control, openScreen, see, seeNo } from '@src/testing';
import { expect, onTestFinished, test, vi } from 'vitest';

test('a forced upgrade opens the store, says so when the browser refuses the window, and stays', async () => {
  // The first call answers null, as a browser does when it blocks a window; later calls answer a
  // window.
  const open = vi
    .spyOn(window, 'open')
    .mockReturnValueOnce(null)
    .mockReturnValue({} as Window);
  onTestFinished(() => open.mockRestore());
  const app = await openScreen(RouterLinks.TABS);
  void app.inject(AppGlobalService).openPopover({
    type: 'forced',
    title: 'UPDATE_APP_TITLE',
    actionButtons: [
      { action: 'yes', label: 'UPDATE_APP_BTN_ACTION_YES', link: 'https://a.example/?id=org.quorvel.app' },
    ],
  });
  const upgrade = control('dialog').getByRole('button');

  await upgrade.click();
  await app.expectToast('The app store could not be opened. Please try again.');
  await upgrade.click();
  // Index 1 is the second tap. The address has the app's own origin, so only the id was taken from
  // the button's link.
  await expect.poll(() => open.mock.calls[1]?.[0]).toBe(`${location.origin}/store/details?id=org.quorvel.app`);
  // Even signing out must leave a forced upgrade on the screen.
  await app.inject(LogoutHandlerService).onLogout();
  await see(upgrade);
});

test('an optional upgrade is put off with the cross', async () => {
  const app = await openScreen(RouterLinks.TABS);
  void app.inject(AppGlobalService).openPopover({ type: 'optional', title: 'UPDATE_APP_TITLE', actionButtons: [] });
  await control('dialog').getByRole('button', { name: 'Close' }).click();
  await seeNo(control('dialog'));
});
