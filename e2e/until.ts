import { expect, type Page } from '@playwright/test';

/** Waits until a function answers yes in the page. `waitForFunction` would need what the app's policy forbids. */
export const until = (page: Page, isSo: () => unknown): Promise<void> =>
  expect.poll(() => page.evaluate(isSo).then(Boolean, () => false), { timeout: 60_000 }).toBe(true);
