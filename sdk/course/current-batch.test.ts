/*
 * Checks which of several batches is picked as the one where a learner goes on. Each row gives her
 * places as pairs of status and percent, and the index of the expected one, or undefined when none
 * fits.
 */
import { expect, test } from 'vitest';
import { currentAmong } from './current-batch';

const UPCOMING = 0;
const RUNNING = 1;
const ENDED = 2;

test.each<[string, places: [status: number, percent: number][], expected: number | undefined]>([
  [
    'in the running batch',
    [
      [UPCOMING, 0],
      [RUNNING, 0],
      [ENDED, 60],
    ],
    1,
  ],
  [
    'where she has something to do',
    [
      [RUNNING, 100],
      [RUNNING, 20],
      [UPCOMING, 0],
    ],
    1,
  ],
  [
    'where she is furthest, when the batch for which she has waited begins',
    [
      [RUNNING, 40],
      [RUNNING, 0],
    ],
    0,
  ],
  [
    'in the last one of those in which she has done nothing',
    [
      [RUNNING, 0],
      [RUNNING, 0],
    ],
    1,
  ],
  [
    'in the batch that is to come',
    [
      [ENDED, 100],
      [UPCOMING, 0],
    ],
    1,
  ],
  [
    'nowhere, when all have ended',
    [
      [ENDED, 100],
      [ENDED, 40],
    ],
    undefined,
  ],
])('somebody who is in several batches learns %s', (_, places, expected) => {
  const own = places.map(([status, completionPercentage]) => ({ batch: { status }, completionPercentage }));
  // `toBe` compares identity, so the very object from the list has to come back. That tells apart
  // places with equal figures, as in the row with two running batches at 0 percent, where index 1
  // wins.
  expect(currentAmong(own)).toBe(expected === undefined ? undefined : own[expected]);
});
