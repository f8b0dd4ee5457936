/*
 * Runs the notification service against a database table and in-memory preferences, reading the
 * results back mostly through the service itself. The database is opened once, while the table is
 * emptied and the clock, preferences and service are set up anew before each test. `add` moves the
 * clock on, since the order of the list hangs on the time of writing.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import { openDatabase } from '../content/testing';
import type { DbService } from '../db/types';
import { NotificationServiceImpl } from './notification-service-impl';

let db: DbService;
let preferences: MemoryPreferences;
let service: NotificationServiceImpl;

beforeAll(async () => {
  db = await openDatabase();
});
beforeEach(async () => {
  await db.execute('DELETE FROM notifications');
  // The clock alone is faked, so timers that other code waits for keep running.
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] });
  preferences = new MemoryPreferences();
  service = new NotificationServiceImpl(db, preferences);
});
afterEach(() => vi.useRealTimers());

const add = async (id: string | number, more = {}) => {
  // Two messages written in the same millisecond would tie in the order by `received_at`.
  vi.setSystemTime(Date.now() + 1);
  return firstValueFrom(service.addNotification({ id, displayTime: 5, ...more }));
};
const all = () => firstValueFrom(service.getAllNotifications());

it('lists each message once, the one that came or changed last first', async () => {
  await add('a', { title: 'old' });
  await add(1_590_000_000_001, { isRead: 0 });
  await add('a', { title: 'new' });
  // 'a' came at 1001 and again at 1003, the number at 1002, so 'a' leads.
  expect(await all()).toEqual([
    { id: 'a', displayTime: 5, title: 'new', isRead: 0 },
    { id: 1_590_000_000_001, displayTime: 5, isRead: 0 },
  ]);
  vi.setSystemTime(Date.now() + 1);
  const change = (id: string | number) => firstValueFrom(service.updateNotification({ id, isRead: 1 }));
  // The text finds the row stored for the number, as ids are compared as text.
  expect([await change('1590000000001'), await change('unknown')]).toEqual([true, false]);
  expect((await all()).map(({ id, isRead }) => [id, isRead])).toEqual([
    ['1590000000001', 1],
    ['a', 0],
  ]);
});

it('deletes one message or all', async () => {
  for (const id of ['a', 'b', 'c']) await add(id);
  expect(await firstValueFrom(service.deleteNotification('b'))).toBe(true);
  expect(await firstValueFrom(service.deleteNotification('unknown'))).toBe(true);
  expect((await all()).map(({ id }) => id)).toEqual(['c', 'a']);
  await firstValueFrom(service.deleteNotification());
  expect(await all()).toEqual([]);
});

it('leaves the key of an announced update for the next check', async () => {
  await add('a', { actionData: { actionType: 'codePush', deploymentKey: 'key-1' } });
  await add('b', { actionData: { actionType: 'codePush' } });
  await add('c', { actionData: { actionType: 'openCourse', deploymentKey: 'key-2' } });
  // 'b' brings no key and 'c' has another action, so neither replaces 'key-1'.
  expect(preferences.values.get('deployment_key')).toBe('key-1');
});
