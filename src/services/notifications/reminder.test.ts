/*
 * Covers the reminder from its schedule to the planned notification. The table turns schedules
 * into triggers and asks for the next time after a fixed moment; the other tests spy on the real
 * `schedule`, once calling `planReminder` directly and once through the service's queue.
 */
import { localNotifications } from '@platform/notifications';
import { nextTime } from '@platform/notifications/trigger';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { openScreen } from '@src/testing';
import { afterEach, expect, test, vi } from 'vitest';
import { NotificationService } from '../notification.service';
import { planReminder, type ReminderSchedule, triggerConfig } from './reminder';

afterEach(() => vi.restoreAllMocks());

/** A Wednesday. */
const now = new Date(2026, 11, 23, 12, 0).getTime();

// Without an interval the leading number is ignored: "1 09:30" means every day, and at noon the
// next is tomorrow. Monthly from October 5, the fourth time is January 5, while three times end on
// December 5.
test.each<[string, ReminderSchedule, string | undefined]>([
  ['each day', { start: '1 09:30' }, 'Thu Dec 24 2026 09:30'],
  ['later today', { start: '1 17:05' }, 'Wed Dec 23 2026 17:05'],
  ['on a day of the month', { start: '3 09:30', interval: 2 }, 'Sat Jan 02 2027 09:30'],
  ['on a day of the week', { start: '7 17:00', interval: 'weekday' }, 'Sun Dec 27 2026 17:00'],
  ['from a first day on', { start: '12/25/2026 18:00', interval: 'week' }, 'Fri Dec 25 2026 18:00'],
  ['for ever', { start: '01/01/2020 18:00', interval: 'week', occurance: 0 }, 'Wed Dec 23 2026 18:00'],
  ['again, months later', { start: '10/05/2026 18:00', interval: 'month', occurance: 4 }, 'Tue Jan 05 2027 18:00'],
  ['never again', { start: '10/05/2026 18:00', interval: 'month', occurance: 3 }, undefined],
  ['once, in the past', { start: '12/01/2026 18:00' }, undefined],
  ['at no time', { start: '12/2026 18:00' }, undefined],
  ['on an unreadable day', { start: '12/x/2026 18:00', interval: 'day' }, undefined],
  ['at an unreadable time', { start: '12/25/2026' }, undefined],
])('reminds %s', (_, schedule, expected) => {
  const trigger = triggerConfig(schedule);
  const next = trigger && nextTime(trigger, now);
  // The first 21 characters reach from the weekday to the minutes; an undefined `next` passes
  // through as it is.
  expect(next && String(new Date(next)).slice(0, 21)).toBe(expected);
});

test('is planned once for each id, and anew for a language', async () => {
  const schedule = vi.spyOn(localNotifications, 'schedule');
  const data = { start: '1 09:30', translations: { default: { title: '{{%s}} {{%s}}', msg: 'Read' } } };
  // Ids planned earlier would count as planned already, so the test starts with none.
  await localNotifications.cancelAll();
  await planReminder({ id: 1, data });
  await planReminder({ id: 1, data });
  await planReminder({ id: 2, data });
  await planReminder({ id: 2, data }, 'ta');
  expect(schedule.mock.calls.map(([[{ id, title }]]) => `${id} ${title}`)).toEqual(
    [1, 2, 2].map((id) => `${id} Quorvel Quorvel`),
  );
  // The language made the last call cancel everything first, so id 1 is gone too. Having no "ta"
  // texts, it fell back to the default ones.
  expect(await localNotifications.scheduledIds()).toEqual([2]);
});

test("speaks the user's language, and of several changes the last one wins", async () => {
  const schedule = vi.spyOn(localNotifications, 'schedule');
  const planned = () => schedule.mock.lastCall?.[0][0].text;
  const app = await openScreen(RouterLinks.SETTINGS, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ur' } });
  await expect.poll(planned).toContain('Quorvel پر');

  // The service reads the language only after loading its files, when this loop has ended. The
  // undefined keeps "hi", so "ta" is never planned.
  for (const language of ['ta', 'hi', undefined]) app.inject(NotificationService).setupLocalNotification(language);
  await expect.poll(planned).toContain('Quorvel पर');
  expect(JSON.stringify(schedule.mock.calls)).not.toContain('Quorvel இல்');
});
