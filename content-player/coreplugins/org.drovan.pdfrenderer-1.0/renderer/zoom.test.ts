/*
 * Feeds each result back in as the next scale, starting from 1, so one chain checks the rounding
 * and the stop at 10 or 0.25.
 */
import { expect, test } from 'vitest';
import { zoomedIn, zoomedOut } from './zoom';

test.each([
  [
    'in',
    zoomedIn,
    [1.1, 1.3, 1.5, 1.7, 1.9, 2.1, 2.4, 2.7, 3, 3.3, 3.7, 4.1, 4.6, 5.1, 5.7, 6.3, 7, 7.7, 8.5, 9.4, 10, 10],
  ],
  ['out', zoomedOut, [0.9, 0.8, 0.7, 0.6, 0.5, 0.4, 0.3, 0.25, 0.25]],
])('zooming %s goes in tenths and stops at its limit', (_, step, scales) => {
  let scale = 1;
  expect(scales.map(() => (scale = step(scale)))).toEqual(scales);
});
