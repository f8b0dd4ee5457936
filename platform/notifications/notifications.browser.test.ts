import { afterEach, expect, test, vi } from 'vitest';
import { localNotifications } from './index';

const shown = vi.fn();
class FakeNotification {
  static permission = 'granted';
  constructor(title: string, { body }: NotificationOptions) {
    shown(title, body);
  }
}
vi.stubGlobal('Notification', FakeNotification);
const { schedule, scheduledIds, cancelAll } = localNotifications;
const notification = (id: number, at: number, every?: number) => ({ id, title: `T${id}`, text: 'Read on', at, every });

afterEach(() => cancelAll());

test('shows what falls due, once or again and again', async () => {
  const now = Date.now();
  await schedule([notification(1, now + 50), notification(2, now + 50, 100), notification(3, now + 60_000)]);
  await vi.waitFor(() => expect(shown.mock.calls.filter(([title]) => title === 'T2').length).toBeGreaterThan(1));
  expect(shown.mock.calls.filter(([title]) => title === 'T1')).toEqual([['T1', 'Read on']]);
  expect(await scheduledIds()).toEqual([2, 3]);
});

test('a cancel that nobody waits for comes before what follows it', async () => {
  await schedule([notification(1, Date.now() + 60_000)]);
  void cancelAll();
  expect(await scheduledIds()).toEqual([]);
});

test('the plan outlives the app, but for what fell due meanwhile', async () => {
  const now = Date.now();
  await schedule([notification(1, now + 60_000), notification(2, now + 30_000), notification(3, now + 30_000, 50_000)]);
  vi.useFakeTimers({ now: now + 40_000, toFake: ['Date'] });
  const again = './index.ts?started-again';
  const restarted: typeof import('./index') = await import(/* @vite-ignore */ again);
  expect(await restarted.localNotifications.scheduledIds()).toEqual([1, 3]);
  vi.useRealTimers();
});
