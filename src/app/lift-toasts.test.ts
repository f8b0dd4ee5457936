/*
 * Measures in a browser how far a toast stands from what lies below it, while a page's foot grows
 * and a sheet opens and closes. The toasts last a minute, so that none ends in the middle of a
 * test. The second test compares the line spacing in a toast with that of the body in Urdu.
 */
import { Environment, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { ExitPopupService } from '@src/services/exit-popup.service';
import { ToastService } from '@src/services/toast.service';
import { button, openScreen, see } from '@src/testing';
import { expect, test } from 'vitest';

const toastBox = () =>
  document.querySelector('ion-toast')!.shadowRoot!.querySelector('.toast-wrapper')!.getBoundingClientRect();

/** In whole pixels. */
const gapAbove = (selector: string) =>
  Math.abs(Math.round(document.querySelector(selector)!.getBoundingClientRect().top - toastBox().bottom));

test("a toast stands on a page's foot, also when that grows, gives way to a sheet, and takes no taps", async () => {
  const app = await openScreen(`${RouterLinks.LANGUAGE_SETTING}/true`);
  app.inject(ToastService).showToast('SOMETHING_WENT_WRONG', { duration: 60_000 });
  await expect.poll(() => gapAbove('ion-footer')).toBe(0);
  const { x, y, width, height } = toastBox();
  // elementFromPoint passes over what takes no pointer events; a toast that took them would be
  // found here instead of the page's content.
  expect(document.elementFromPoint(x + width / 2, y + height / 2)!.closest('ion-content')).not.toBeNull();

  // The page is quiet by then, but a text or an icon of the foot may come late.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // Padding changes the border box but not the content box, so this fails if only the latter is
  // observed.
  document.querySelector('ion-footer')!.style.paddingTop = '50px';
  await expect.poll(() => gapAbove('ion-footer')).toBe(0);

  void app.inject(ExitPopupService).ask(PageId.HOME, Environment.HOME, false);
  await see(button('No'));
  await expect.poll(() => gapAbove('.qv-popover-header')).toBe(0);
  await button('No').click();
  await expect.poll(() => gapAbove('ion-footer')).toBe(0);
});

test('in Urdu the lines of a toast are as far apart as those of the page', async () => {
  const app = await openScreen(RouterLinks.SETTINGS, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ur' } });
  app.inject(ToastService).showToast('DATA_WAS_DAMAGED', { duration: 60_000 });
  // A ratio, since the font sizes may differ: 24px on 16px and 21px on 14px both give 1.5.
  const spacing = (element: Element) => {
    const { lineHeight, fontSize } = getComputedStyle(element);
    return parseFloat(lineHeight) / parseFloat(fontSize);
  };
  const message = () => document.querySelector('ion-toast')?.shadowRoot?.querySelector('[part=message]');
  await expect.poll(message).toBeTruthy();
  expect(spacing(message()!)).toBeCloseTo(spacing(document.body));
});
