/*
 * Pins rounding down (2 of 3 gives 66), the cap at 100 and the zeros.
 */
import { expect, it } from 'vitest';
import { completionPercentage } from './completion-percentage';

it.each([
  [3, 2, 66],
  ['8', 3, 37],
  [8, 9, 100],
  ['0', 3, 0],
  [undefined, 3, 0],
  [8, NaN, 0],
])('of %j lessons, %j make %i percent', (total, done, percent) => {
  expect(completionPercentage(total, done)).toBe(percent);
});
