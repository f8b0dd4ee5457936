/*
 * Checks that scores are summed and then cut, and that durations are rounded before they are split
 * into minutes.
 */
import { expect, test } from 'vitest';
import { clockTime, scoreOf } from './results';

// For 1e-7, toFixed(8) gives "0.00000010", and dropping six digits leaves "0.00".
test.each([
  [[1.333], 1.33],
  [[2, 0.666], 2.66],
  [[0.7, 0.1], 0.8],
  [[1e-7], 0],
  [[undefined, 0.5], 0.5],
])('the scores %j add up to %d', (scores, userScore) => {
  const answers = scores.map((score) => ({ edata: { score, item: { maxscore: 4 } } }));
  expect(scoreOf(answers)).toEqual({ userScore, totalScore: 4 * scores.length });
});

test.each([
  [9.4, '00:09'],
  [9.5, '00:10'],
  [59.6, '01:00'],
  [3599, '59:59'],
  [6000, '100:00'],
])('%d seconds read %s', (seconds, text) => expect(clockTime(seconds * 1000)).toBe(text));
