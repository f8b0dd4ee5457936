/*
 * Opens the notices and dialogs on the real settings screen and closes them in each way a user or
 * an opener can. The route serves as the witness for the back button: while it stays on the
 * settings, a popup took the press, and when it becomes the tabs, the press reached the page. Each
 * test starts from a freshly opened screen.
 */
import type { Type } from '@angular/core';
import { qvutility } from '@platform/utility';
import { RouterLinks } from '@src/app/constants';
import { button, control, located, openScreen, see, seeNo } from '@src/testing';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ConfirmAlertComponent } from './confirm-alert/confirm-alert.component';
import { DialogPopupComponent, QvInsufficientStoragePopupComponent, QvNoNetworkPopupComponent } from './index';

const NOTICE = { qvPopoverHeading: 'No room', qvPopoverMessage: 'Move your files.' };
/**
 * The backdrop lies in the popover's shadow root, where a query on the document doesn't reach.
 * With several popovers open this finds the first in the document.
 */
const backdrop = () => document.querySelector('ion-popover')!.shadowRoot!.querySelector('ion-backdrop')!;
const DIALOG = { title: 'Too old', body: 'Get the helper.', buttonText: 'Install' };

// Each row has the dialog's accessible name, the component, its inputs and the classes it is
// opened with. The name must follow from the inputs, as 'No room' does from the heading in
// `NOTICE`.
it.each<[string, Type<unknown>, object, string]>([
  ['Download', ConfirmAlertComponent, { qvPopoverMainTitle: 'Water' }, 'qv-popover info'],
  ['Too old', DialogPopupComponent, DIALOG, 'popover-alert'],
  ['No room', QvNoNetworkPopupComponent, NOTICE, 'qv-popover no-network'],
  ['No room', QvInsufficientStoragePopupComponent, NOTICE, 'qv-popover no-network'],
])(
  '"%s" gives nothing back for its cross, a tap beside it, the back button and its opener (%#)',
  async (name, component, inputs, cssClass) => {
    const app = await openScreen(RouterLinks.SETTINGS);
    // Each way is handed the opener's `dismiss`, though only the last one uses it.
    const ways: ((dismiss: () => Promise<void>) => unknown)[] = [
      () => button('Close').click(),
      () => located(backdrop()).click({ position: { x: 20, y: 400 } }),
      () => app.pressBack(),
      (dismiss) => dismiss(),
    ];
    // A closed popup can't be used again, so each way gets a new one on the same screen.
    for (const close of ways) {
      const { closed, dismiss } = await app.popups.showPopover(component, inputs, { cssClass });
      await see(control('dialog', name));
      // Checked once per component, as the dialog looks the same in every round.
      if (close === ways[0]) await app.expectAccessible();
      await close(dismiss);
      expect(await closed).toBeUndefined();
    }
    // The back button was one of the four ways: it must have closed the popup without also leaving
    // the page.
    await app.expectRoute(RouterLinks.SETTINGS);
  },
);

it.each([
  [false, 'Download'],
  [true, 'Update'],
])(
  'the confirmation gives true for its button, and hands the back button on (update: %s)',
  async (isUpdateAvail, label) => {
    const app = await openScreen(RouterLinks.SETTINGS);
    const answer = app.popups.openPopover(ConfirmAlertComponent, { isUpdateAvail });
    await control('dialog', label).getByRole('button', { name: label }).click();
    expect(await answer).toBe(true);
    // The popup has given its answer, so this press must find no claim of its own left and go to
    // the page.
    app.pressBack();
    await app.expectRoute(RouterLinks.TABS);
  },
);

it('a popup that is still closing leaves the back button to what lies below it', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const closeAndPressBack = async ({ dismiss }: { dismiss(): Promise<void> }) => {
    // Presses back just as closing begins. `once` matters: the lower popup announces its own
    // closing with the same event, and a second press would leave the page.
    window.addEventListener('ionPopoverWillDismiss', () => app.pressBack(), { once: true });
    await dismiss();
  };
  const show = () => app.popups.showPopover(ConfirmAlertComponent, {});
  await show();
  // Two popups are open here. The press during the closing of the upper one closes the lower, so
  // no dialog is left and the route is unchanged.
  await closeAndPressBack(await show());
  await seeNo(control('dialog'));
  await app.expectRoute(RouterLinks.SETTINGS);

  // With a single popup there is nothing else below, so the same press takes the page back to the
  // tabs.
  await closeAndPressBack(await show());
  await app.expectRoute(RouterLinks.TABS);
});

it('the dialog opens the store and stays, and says when it cannot', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const store = vi.spyOn(qvutility, 'openPlayStore').mockResolvedValue();
  // Restored even when an expectation fails, so the spy can't leak into the next test.
  onTestFinished(() => store.mockRestore());
  await app.popups.showPopover(DialogPopupComponent, DIALOG, { cssClass: 'popover-alert' });
  await button('Install').click();
  // This second tap finds the button only if the first has left the dialog open.
  await button('Install').click();
  expect(store.mock.calls).toEqual([['org.xwalk.core'], ['org.xwalk.core']]);
  store.mockRejectedValue(new Error('No store'));
  await button('Install').click();
  // Polled, because the toast follows only after the rejection has been handled.
  await expect.poll(() => app.toasts).toHaveLength(1);
});

it('the storage notice leads to the storage settings', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  await app.popups.showPopover(QvInsufficientStoragePopupComponent, NOTICE, { cssClass: 'qv-popover no-network' });
  await button(/No room/).click();
  await app.expectRoute(RouterLinks.STORAGE_SETTINGS);
  // Going to another page must take the notice away as well.
  await seeNo('No room');
});
