/*
 * Checks that `nextTime` reckons each repetition from the first time, not from the one before: 31
 * January gives 28 February, yet 31 March after it.
 */
import { expect, test } from 'vitest';
import { nextTime } from './trigger';

/**
 * Without a zone the text means local time, in which the repetitions are reckoned too.
 */
const day = (text: string) => new Date(`${text}T18:00`).getTime();

test.each([
  ['month', '2026-01-31', '2026-02-01', '2026-02-28'],
  ['month', '2026-01-31', '2026-03-01', '2026-03-31'],
  ['quarter', '2026-11-30', '2026-12-01', '2027-02-28'],
  ['year', '2028-02-29', '2028-03-01', '2029-02-28'],
  ['week', '2026-01-31', '2026-02-01', '2026-02-07'],
])('each %s from %s on, after %s: %s', (unit, first, now, expected) => {
  expect(new Date(nextTime({ firstAt: day(first), unit }, day(now))!)).toEqual(new Date(day(expected)));
});
