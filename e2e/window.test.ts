/*
 * Measures in a browser where the app's column, overlays and toasts stand, by comparing the edges
 * of their boxes in pixels. Edges of overlays that may still be opening are polled until they fit;
 * the others are read once. Only the sides named in an expectation count, so the column tests say
 * nothing about height.
 */
import type { Locator } from '@playwright/test';
import { expect, test } from './fixtures';

const edges = (locator: Locator) =>
  locator.evaluate((element) => {
    // The getters of a DOMRect sit on its prototype, so the four numbers are copied into a plain
    // object that can travel from the page to the test.
    const { left, right, top, bottom } = element.getBoundingClientRect();
    return { left, right, top, bottom };
  });

test.describe('in a wide window', () => {
  test.use({ viewport: { width: 1440, height: 900 }, isMobile: false, deviceScaleFactor: 1 });
  // A centred column of 540 pixels: (1440 - 540) / 2 = 450, and 450 + 540 = 990.
  const COLUMN = { left: 450, right: 990 };

  test('the app and its overlays stand in one column', async ({ guest, page }) => {
    expect(await edges(guest.shell.landmark)).toMatchObject(COLUMN);
    // A browser only hands its back button to a page that has been tapped.
    await guest.shell.tab('Library').click();
    await guest.goOffline();
    await expect.poll(() => edges(page.locator('ion-toast .toast-wrapper'))).toMatchObject(COLUMN);
    await page.goBack();
    await expect.poll(() => edges(page.locator('ion-popover .popover-content'))).toMatchObject(COLUMN);
  });

  test('a screen can take all of it, until another one covers it', async ({ guest, page }) => {
    await page
      .locator('ion-router-outlet#mainContent > .ion-page')
      .evaluate((screen) => screen.classList.add('whole-window'));
    expect(await edges(guest.shell.landmark)).toMatchObject({ left: 0, right: 1440 });
    await guest.shell.openFromMenu('Help');
    await expect.poll(() => edges(page.locator('ion-app'))).toMatchObject(COLUMN);
  });
});

test('toasts leave the header and the tabs free', async ({ guest, page }) => {
  const header = await edges(page.getByRole('button', { name: 'burger menu' }));
  const tabs = await edges(guest.shell.landmark);
  for (const position of ['top', 'bottom']) {
    // The callback runs in the page and can't see the loop's variable, so the position is handed
    // over as an argument.
    await page.locator('ion-app').evaluate(async (app, where) => {
      const toast = Object.assign(document.createElement('ion-toast'), { message: where, position: where });
      app.append(toast);
      await (toast as unknown as { present(): Promise<void> }).present();
    }, position);
    const toast = await edges(page.locator(`ion-toast .toast-wrapper.toast-${position}`));
    expect(toast.top).toBeGreaterThanOrEqual(header.bottom);
    expect(toast.bottom).toBeLessThanOrEqual(tabs.top);
  }
});
