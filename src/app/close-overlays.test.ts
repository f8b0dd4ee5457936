/*
 * Checks what screen readers and a second tap reach while overlays come and go. The double taps
 * are not performed: the tests ask elementFromPoint what lies at the place of the first tap, at
 * the moment when the second could land. For closing, that moment is the overlay's WillDismiss
 * event; for opening, the rise is replayed by hiding and showing the element.
 */
import { Environment, PageId, RouterLinks } from '@src/app/constants';
import { ExitPopupService } from '@src/services/exit-popup.service';
import { LoaderService } from '@src/services/loader.service';
import { button, control, openScreen, openSelect, radio, see } from '@src/testing';
import { expect, test, vi } from 'vitest';
import type { Locator } from 'vitest/browser';

test('screen readers get the page back after two overlays that close together', async () => {
  const app = await openScreen(`${RouterLinks.LANGUAGE_SETTING}/true`);
  const service = app.inject(LoaderService);
  const loaders = [await service.getLoader(), await service.getLoader()];
  for (const loader of loaders) await loader.present();
  // Dismissed in one go, so that neither loader is the last one when it begins to close. The radio
  // belongs to the page beneath them.
  await Promise.all(loaders.map((loader) => loader.dismiss()));
  await see(radio('English'));
});

test('the second of a double tap that closes a popup or a list does not reach the page', async () => {
  const app = await openScreen(RouterLinks.DISTRICT_MAPPING);
  /** What lies under the finger when the overlay begins to go. */
  const tap = async (closer: Locator, event: string) => {
    // Measured before the click, while the button is surely in place. With x 100 and width 60 the
    // finger is at 130.
    const { x, y, width, height } = closer.element().getBoundingClientRect();
    // Listens before the click, or the event could pass unheard.
    const under = new Promise<Element | null>((resolve) =>
      addEventListener(event, () => resolve(document.elementFromPoint(x + width / 2, y + height / 2)), { once: true }),
    );
    await closer.click();
    // Undefined when the point has fallen through to the page, which fails the test.
    return (await under)?.closest('ion-popover, ion-alert');
  };
  await openSelect('State');
  const list = control('alertdialog');
  await see(list);
  expect(await tap(list.getByRole('button').last(), 'ionAlertWillDismiss')).toBeTruthy();

  void app.inject(ExitPopupService).ask(PageId.HOME, Environment.HOME, false);
  await see(button('No'));
  expect(await tap(button('No'), 'ionPopoverWillDismiss')).toBeTruthy();
});

/** What a tap there would reach, if this had risen only now. */
function reachedAsItRises(risen: HTMLElement, hit: () => Element | null): string | undefined {
  // Hiding and showing restarts the CSS animations of the element. The hit test in between forces
  // the browser to apply the hiding; without it the two changes would cancel out and nothing would
  // start anew.
  risen.style.display = 'none';
  hit();
  risen.style.display = '';
  return hit()?.localName;
}

test.each(['ion-alert', 'ion-popover'])(
  'the second of a double tap neither closes nor answers the %s it has opened',
  async (kind) => {
    const app = await openScreen(RouterLinks.DISTRICT_MAPPING);
    if (kind === 'ion-alert') await openSelect('State');
    else void app.inject(ExitPopupService).ask(PageId.HOME, Environment.HOME, false);
    const overlay = await vi.waitUntil(() => document.querySelector<HTMLElement>(`${kind}:not(.overlay-hidden)`));
    // A button that is absent or has height 0 gives a falsy value, so the wait goes on until it is
    // laid out.
    const { x, y } = await vi.waitUntil(() => {
      const box = overlay.querySelector('button')?.getBoundingClientRect();
      return box?.height && box;
    });
    // The document names only the host for what lies in a shadow tree; its own root also tells the
    // inner parts.
    const root = overlay.shadowRoot ?? document;
    const reached = (left: number, top: number) => reachedAsItRises(overlay, () => root.elementFromPoint(left, top));
    // The first point is in the corner, beside the popup, where a tap could close it; the second
    // is on its first button, where a tap could answer.
    expect([reached(5, 5), reached(x + 5, y + 5)]).toEqual([kind, kind]);
  },
);

test('the second of a double tap that leads to the tabs does not open another tab', async () => {
  await openScreen(RouterLinks.TABS);
  const button = document.querySelector<HTMLElement>('ion-tab-button')!;
  const { x, y } = button.getBoundingClientRect();
  // The bar behind the button takes the tap, so no tab is chosen.
  expect(reachedAsItRises(button, () => document.elementFromPoint(x + 5, y + 5))).toBe('ion-tab-bar');
});
