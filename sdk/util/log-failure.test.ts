/*
 * Checks which console method `logFailure` picks when its caller names no level: a failure that
 * only means "no reply" goes to `info`, anything else to `error`.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { NetworkError } from '../api/types';
import { logFailure } from './log-failure';

test.each([
  ['a request of the SDK without a reply', new NetworkError('Failed to fetch'), 'info'],
  ['another request without a reply', { status: 0 }, 'info'],
  ['a refusal', { status: 500 }, 'error'],
  ['a fault of the app', new TypeError('x is not a function'), 'error'],
  ['a rejection without a reason', undefined, 'error'],
] as const)('the level at which %s is logged', (_name, failure, level) => {
  // Silenced as well as watched, or the expected errors would fill the test's output.
  const log = vi.spyOn(console, level).mockReturnValue();
  onTestFinished(() => log.mockRestore());
  logFailure('It was not read', failure);
  expect(log).toHaveBeenLastCalledWith('It was not read', failure);
});
