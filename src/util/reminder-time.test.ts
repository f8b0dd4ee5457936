/*
 * Asks for the next reminder after a fixed moment and compares it as local date and time, so that
 * the result doesn't hang on the time zone.
 */
import { expect, it } from 'vitest';
import { nextReminder, type ReminderSchedule } from './reminder-time';

/** A Wednesday. */
const now = new Date(2026, 11, 23, 12, 0);

// A numeric interval beats the number in `start`: "3 09:30" with 2 falls on the 2nd. From 5
// October, four monthly times end on 5 January, while three end on 5 December, already past.
it.each<[string, ReminderSchedule, string | undefined]>([
  ['each day', { start: '1 09:30' }, 'Thu Dec 24 2026 09:30'],
  ['later today', { start: '1 17:05' }, 'Wed Dec 23 2026 17:05'],
  ['on a day of the month', { start: '3 09:30', interval: 2 }, 'Sat Jan 02 2027 09:30'],
  ['on a day of the week', { start: '7 17:00', interval: 'weekday' }, 'Sun Dec 27 2026 17:00'],
  ['from a first day on', { start: '12/25/2026 18:00', interval: 'week' }, 'Fri Dec 25 2026 18:00'],
  ['again, months later', { start: '10/05/2026 18:00', interval: 'month', occurance: 4 }, 'Tue Jan 05 2027 18:00'],
  ['never again', { start: '10/05/2026 18:00', interval: 'month', occurance: 3 }, undefined],
  ['once, in the past', { start: '12/01/2026 18:00' }, undefined],
  ['at no time', { start: '12/2026 18:00' }, undefined],
  ['at an unreadable time', { start: '12/25/2026' }, undefined],
])('reminds %s', (_, schedule, expected) => {
  const next = nextReminder(schedule, now);
  expect(next && `${next.toDateString()} ${next.toTimeString().slice(0, 5)}`).toBe(expected);
});
