/*
 * Floods one GuestTelemetry with valid ERROR reports and checks that relaying stops once its
 * budget of characters is spent.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { GuestTelemetry } from './telemetry';

afterEach(() => vi.restoreAllMocks());

// Each large event costs 90,547 characters, so 55 fit into 5,000,000; a small one costs 547, so
// 9,140 fit.
test.each([
  ['large events', 90_000, 60, 50],
  ['small ones without end', 0, 20_000, 9000],
])('of %s as many are taken as fit the phone', (_, length, count, least) => {
  const relay = vi.spyOn(TelemetryService, 'relay').mockReturnValue();
  const telemetry = new GuestTelemetry();
  const event = JSON.stringify({ eid: 'ERROR', edata: { text: 'x'.repeat(length) } });
  for (let i = 0; i < count; i++) telemetry.report(event);
  expect(relay.mock.calls.length).toBeGreaterThan(least);
  expect(relay.mock.calls.length).toBeLessThan(count);
});
