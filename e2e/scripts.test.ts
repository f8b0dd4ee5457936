import type { Page } from '@playwright/test';
import { appLanguages } from '../src/app/constants/app.constants';
import { BOOK, expect, test } from './fixtures';

/**
 * The texts of these elements of which the browser has drawn a letter, or an empty box, in a font of the machine. It asks
 * the renderer, so it finds the same on a machine that has fonts for all scripts.
 */
async function notInOurFonts(page: Page, selector: string): Promise<string[]> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('DOM.enable');
  await browser.send('CSS.enable');
  const { root } = await browser.send('DOM.getDocument');
  const { nodeIds } = await browser.send('DOM.querySelectorAll', { nodeId: root.nodeId, selector });
  const texts = nodeIds.length ? [] : [`nothing is ${selector}`];
  for (const nodeId of nodeIds) {
    const { fonts } = await browser.send('CSS.getPlatformFontsForNode', { nodeId });
    if (fonts.length && fonts.every(({ isCustomFont }) => isCustomFont)) continue;
    texts.push((await browser.send('DOM.getOuterHTML', { nodeId })).outerHTML);
  }
  await browser.detach();
  return texts;
}

const expectLetters = (page: Page, selector: string) => expect.poll(() => notInOurFonts(page, selector)).toEqual([]);

test.describe('before the rest of the app has arrived', () => {
  test.use({ serviceWorkers: 'block' });

  test('the names of all languages are drawn without the whole fonts of their scripts', async ({ app, page }) => {
    await page.route(/noto-(?!sans-latin).*woff2/, (route) => route.abort());
    await app.start();
    await app.languageScreen.shown();
    await expectLetters(page, 'ion-radio [lang]');
  });
});

test('each language can be read when it is first chosen without a connection', async ({ app, page }) => {
  await app.start();
  await app.goOffline();
  for (const { label, code } of appLanguages) {
    await app.languageScreen.tap(label, code);
    await expect(page.getByRole('heading', { name: app.text('CHOOSE_LANGUAGE') })).toBeVisible();
    await expectLetters(page, 'ion-content h1');
  }
});

test('Hindi and Urdu titles are drawn on an English page', async ({ guest, page }) => {
  await expect(guest.library.hit(BOOK.name).first()).toBeVisible();
  await expect(guest.library.hit('پھولوں کی زبان')).toBeVisible();
  // Cards that are far from the screen are otherwise not drawn at all.
  await page.addStyleTag({ content: '* { content-visibility: visible !important }' });
  await expectLetters(page, 'app-text-book-card .title');
});

test("a page beside the app's own has the fonts too, without a connection", async ({ guest, page }) => {
  await guest.goOffline();
  await page.setContent('<link rel="stylesheet" href="/fonts.css"><p style="font-family: var(--font)">a अ த ب</p>');
  await expectLetters(page, 'p');
});
