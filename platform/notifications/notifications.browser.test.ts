/*
 * Plays plans through with a fake Notification class and a clock that the tests move. The module
 * keeps its plan in memory and in the preferences, so each test ends by cancelling everything.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { localNotifications, type Trigger } from './index';

const shown = vi.fn();
class FakeNotification {
  static permission = 'granted';
  constructor(title: string, { body }: NotificationOptions) {
    shown(title, body);
  }
}
vi.stubGlobal('Notification', FakeNotification);
/**
 * They can be taken off their object because none of them uses "this".
 */
const { schedule, scheduledIds, cancelAll } = localNotifications;
const notification = (id: number, trigger: Trigger) => ({ id, title: `T${id}`, text: 'Read on', trigger });
const DAY = 24 * 60 * 60_000;

afterEach(async () => {
  vi.useRealTimers();
  await cancelAll();
  shown.mockClear();
});

test('shows what falls due, once or again and again', async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 12), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const firstAt = Date.now() + DAY;
  await schedule([
    notification(1, { firstAt }),
    notification(2, { firstAt, unit: 'day' }),
    notification(3, { firstAt: firstAt + 9 * DAY }),
    notification(4, {}),
  ]);
  // In 2.5 days, 2 falls due after one day and after two, 1 only once, and 4 at once for its empty
  // trigger; 3 is still more than a week away.
  vi.advanceTimersByTime(2.5 * DAY);
  await vi.waitFor(() => expect(shown.mock.calls.map(([title]) => title).sort()).toEqual(['T1', 'T2', 'T2', 'T4']));
  expect(shown).toHaveBeenCalledWith('T1', 'Read on');
  expect(await scheduledIds()).toEqual([2, 3]);
});

test('a cancel that nobody waits for comes before what follows it', async () => {
  await schedule([notification(1, { firstAt: Date.now() + DAY })]);
  // Both calls wait for the same reading of the plan and go on in the order of the calls. The
  // cancel empties the plan in memory before it stores it, so the ids are gone already.
  void cancelAll();
  expect(await scheduledIds()).toEqual([]);
});

test('the plan outlives the app, and what fell due meanwhile is shown once at the next start', async () => {
  const firstAt = Date.now() + DAY;
  await schedule([
    notification(1, { firstAt: firstAt + 9 * DAY }),
    notification(2, { firstAt }),
    notification(3, { firstAt, unit: 'day' }),
  ]);
  // Only the date jumps. By now 3 has missed several days, but the plan holds a single next time
  // for it, hence one showing.
  vi.useFakeTimers({ now: firstAt + 5.5 * DAY, toFake: ['Date'] });
  // The query makes this another module to the browser, with variables of its own, so it has to
  // read the stored plan as after a real restart.
  const again = './index.ts?started-again';
  const restarted: typeof import('./index') = await import(/* @vite-ignore */ again);
  expect(await restarted.localNotifications.scheduledIds()).toEqual([1, 3]);
  await restarted.localNotifications.cancelAll();
  await vi.waitFor(() => expect(shown.mock.calls.map(([title]) => title).sort()).toEqual(['T2', 'T3']));
});
