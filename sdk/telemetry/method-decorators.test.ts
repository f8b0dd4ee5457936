import { of, throwError } from 'rxjs';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  GenerateErrorTelemetryAfterMethodThrows,
  GenerateImpressionTelemetryAfterMethodResolves,
  GenerateInteractTelemetryAfterMethod,
  GenerateInteractTelemetryAfterMethodRejects,
  GenerateLogTelemetryBeforeMethod,
} from './method-decorators';
import { TelemetryError } from './types';

const events: string[] = [];
const telemetry = vi.hoisted(() => ({ interact: vi.fn(), impression: vi.fn(), log: vi.fn(), error: vi.fn() }));
vi.mock('./telemetry-logger', () => ({ TelemetryLogger: { log: telemetry } }));

class Lesson {
  private readonly pages = 5;

  @GenerateLogTelemetryBeforeMethod({ message: 'open' })
  @GenerateInteractTelemetryAfterMethod({ id: 'opened' })
  open(extra: number): number {
    events.push('open');
    return this.pages + extra;
  }

  @GenerateImpressionTelemetryAfterMethodResolves({ pageId: 'loaded' })
  @GenerateInteractTelemetryAfterMethodRejects({ id: 'failed' })
  async load(failure?: Error): Promise<string> {
    await Promise.resolve();
    events.push('load');
    if (failure) throw failure;
    return 'text';
  }

  @GenerateErrorTelemetryAfterMethodThrows({ errorCode: 'E1' })
  check(failure: Error): void {
    throw failure;
  }
}

beforeEach(() => {
  events.length = 0;
  for (const [name, operation] of Object.entries(telemetry)) {
    operation.mockImplementation((request: object) => {
      events.push(`${name} ${Object.values(request)}`);
      return of(true);
    });
  }
});

test('a method answers what it answered before, with its telemetry around it', async () => {
  expect(new Lesson().open(2)).toBe(7);
  expect(events.splice(0)).toEqual(['log open', 'open', 'interact opened']);
  expect(await new Lesson().load()).toBe('text');
  expect(events.splice(0)).toEqual(['load', 'impression loaded']);
  const failure = new Error('offline');
  await expect(new Lesson().load(failure)).rejects.toBe(failure);
  expect(events).toEqual(['load', 'interact failed']);
});

test('only telemetry errors are reported when they are thrown', () => {
  const failure = new TelemetryError('ERR_DOWNLOAD_FAILED', 'SYSTEM');
  expect(() => new Lesson().check(new Error('other'))).toThrow('other');
  expect(events).toEqual([]);
  expect(() => new Lesson().check(failure)).toThrow('ERR_DOWNLOAD_FAILEDSYSTEM');
  expect(events).toEqual(['error E1']);
});

test('telemetry that fails does not reach the caller', () => {
  const consoleError = vi.spyOn(console, 'error').mockReturnValue();
  telemetry.log.mockReturnValue(throwError(() => new Error('no session')));
  telemetry.interact.mockImplementation(() => {
    throw new Error('not started');
  });
  expect(new Lesson().open(0)).toBe(5);
  consoleError.mockRestore();
});
