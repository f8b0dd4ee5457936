// How soon the search answers a finger while it holds a hundred results, on a processor slowed four times.
import { withBuiltApp } from '../tools/server.mjs';
import { IMMEDIATE, openPhone } from './taps.mjs';
import { passFirstStart } from './textbook.mjs';

const ROUNDS = 5;
const INPUT = 'app-search input';

async function showResults(page) {
  await page.fill(INPUT, 'class');
  await page.press(INPUT, 'Enter');
  // `nth` counts from zero, so this waits for the hundredth result.
  await page.locator('app-search .hit').nth(99).waitFor({ state: 'attached' });
}

export async function measure(browser, url) {
  const { page, tap, type } = await openPhone(browser, url);
  await passFirstStart(page, url);
  await page.click('app-application-header .search');

  const [letters, ticks] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    // Each round fills in 'class' again, so every letter is typed after the same word rather than
    // after the letters of earlier rounds.
    await showResults(page);
    // The key goes to whatever has the focus, so the field must have it before `type`.
    await page.focus(INPUT);
    letters.push(await type('e'));
  }
  await showResults(page);
  await page.click('app-search [src$="filter.svg"]');
  await page.locator('app-filters .facet').nth(2).click();
  for (let round = 0; round < ROUNDS; round++) ticks.push(await tap('app-filteroption input'));
  await page.locator('app-filters .count').waitFor();
  await page.close();

  // With five rounds this takes index 2 of the sorted times: 40, 48, 56, 64 and 200 give 56,
  // reported as 0.56 of the 100 ms.
  const median = (times) => times.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)];
  return {
    [`a typed letter : ${IMMEDIATE} ms`]: median(letters) / IMMEDIATE,
    [`a tick in a filter : ${IMMEDIATE} ms`]: median(ticks) / IMMEDIATE,
  };
}

export const bench = (browser) => withBuiltApp((url) => measure(browser, url));
