/*
 * Drives the auto-sync with fake timers and mocked services, counting which calls each tick makes.
 * The mocks are shared by all tests, so their calls are cleared before each one. Advancing the
 * clock asynchronously matters, because a tick starts promises that need a chance to settle before
 * the counts are read.
 */
import { of, throwError } from 'rxjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '../api/types';
import { TelemetryAutoSyncServiceImpl } from './telemetry-auto-sync-service-impl';

const sync = vi.fn(() => of({}));
const interact = vi.fn((_request: { valueMap: object }) => of(true));
const syncAssessmentEvents = vi.fn(() => of(undefined));
const syncContentStates = vi.fn(() => of(undefined));

/**
 * By default a guest profile and a log with two speeds. The preferences are left undefined, as no
 * test here reads or sets the sync mode.
 */
function setUp(options: { source?: string; distribution?: Record<string, number> } = {}) {
  const { source = 'local', distribution = { '64': 3, '4096': 1 } } = options;
  return new TelemetryAutoSyncServiceImpl(
    () => ({ sync, interact }) as never,
    undefined as never,
    () => ({ getActiveSessionProfile: () => of({ source }) }) as never,
    () => ({ syncAssessmentEvents, syncContentStates }) as never,
    async () => ({ totalKBdownloaded: 40, distributionInKBPS: distribution }),
  );
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => {
  vi.useRealTimers();
});

// A report is due when the tick number times the interval is a multiple of 60,000, counting from
// 0. At 30 seconds that holds for ticks 0, 2 and 4; at 45 seconds for ticks 0 and 4, since 45,000,
// 90,000 and 135,000 leave a remainder.
test.each([
  [30_000, [1, 1, 2, 2, 3]],
  [45_000, [1, 1, 1, 1, 2]],
])('every %i ms: the download speed is reported once a minute', async (everyMs, reports) => {
  const subscription = setUp().start(everyMs).subscribe();
  const counts: number[] = [];
  for (let tick = 0; tick < reports.length; tick++) {
    await vi.advanceTimersByTimeAsync(everyMs);
    counts.push(interact.mock.calls.length);
  }
  subscription.unsubscribe();
  expect(counts).toEqual(reports);
  expect(interact.mock.calls[0][0]).toMatchObject({ type: 'OTHER', subType: 'network-speed', env: 'sdk' });
  // Compared as text because the order of the speed ranges counts too, which an object comparison
  // would ignore. Bounds absent from the log appear as 0.
  expect(JSON.stringify(interact.mock.calls[0][0].valueMap)).toBe(
    `{"duration":${everyMs / 1000},"totalKBDownloaded":40,"distributionInKBPS":{"0-32":0,"32-64":3,"64-128":0,` +
      '"128-256":0,"256-512":0,"512-1024":0,"1024-1536":0,"1536-2048":0,"2048-2560":0,"2560-3072":0,"3072-3584":0,' +
      '"3584-above":1}}',
  );
});

test('nothing is reported when nothing was downloaded', async () => {
  const subscription = setUp({ distribution: {} }).start(30_000).subscribe();
  await vi.advanceTimersByTimeAsync(30_000);
  subscription.unsubscribe();
  expect(sync).toHaveBeenCalledTimes(1);
  expect(interact).not.toHaveBeenCalled();
});

test('a pause holds back the uploads and nothing else; a failed one does not end the ticks', async () => {
  const consoleError = vi.spyOn(console, 'error').mockReturnValue();
  // A server profile, so that course data is due on each tick and can be seen to go on during the
  // pause.
  const service = setUp({ source: 'server' });
  const ticks = vi.fn();
  const subscription = service.start(30_000).subscribe(ticks);
  sync.mockReturnValueOnce(throwError(() => new Error('database')));
  await vi.advanceTimersByTimeAsync(30_000);
  service.pause();
  // Two ticks pass while paused. With the failed upload before and the one after, that makes four
  // ticks but two uploads.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sync).toHaveBeenCalledTimes(1);
  service.continue();
  await vi.advanceTimersByTimeAsync(30_000);
  subscription.unsubscribe();
  expect(sync).toHaveBeenCalledTimes(2);
  expect(ticks).toHaveBeenCalledTimes(4);
  expect(syncAssessmentEvents).toHaveBeenCalledTimes(4);
  expect(syncContentStates).toHaveBeenCalledTimes(4);
  consoleError.mockRestore();
});

test('a busy server is left alone for some minutes, or as long as it asks', async () => {
  const busy = (retryAfter?: string) => of({ error: new NetworkError('<html>Busy</html>', 503, retryAfter) });
  sync.mockReturnValueOnce(busy()).mockReturnValueOnce(busy('600'));
  const subscription = setUp().start(30_000).subscribe();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sync).toHaveBeenCalledTimes(1);
  // At 240 seconds the second upload has happened, at some tick after the first minute. Its 600
  // seconds therefore end between 660 and 840 seconds, so the check at 600 still finds two uploads
  // and the one at 900 finds more.
  await vi.advanceTimersByTimeAsync(180_000);
  expect(sync).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(360_000);
  expect(sync).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(300_000);
  subscription.unsubscribe();
  expect(sync.mock.calls.length).toBeGreaterThan(2);
});

test.each([{ name: 'a guest', source: 'local' }])('no course data is sent for $name', async (options) => {
  const consoleError = vi.spyOn(console, 'error');
  const subscription = setUp(options).start(30_000).subscribe();
  await vi.advanceTimersByTimeAsync(30_000);
  subscription.unsubscribe();
  expect(syncAssessmentEvents).not.toHaveBeenCalled();
  // Skipping a guest must be an ordinary outcome, not an error that was caught and logged.
  expect(consoleError).not.toHaveBeenCalled();
  consoleError.mockRestore();
});
