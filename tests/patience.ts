import { inject, vi } from 'vitest';

const PATIENCE = inject('patience');

/** By itself Vitest waits for a second, which is short where many browsers share a processor. */
function patiently(options: number | { timeout?: number; interval?: number } = {}) {
  const { timeout = 0, interval } = typeof options === 'number' ? { timeout: options } : options;
  return { interval, timeout: Math.max(timeout, PATIENCE) };
}

// Without isolation this file runs again for every test file, on the same object.
if (!('isPatient' in vi)) {
  const { waitFor, waitUntil } = vi;
  Object.assign(vi, { isPatient: true });
  vi.waitFor = (check, options) => waitFor(check, patiently(options));
  vi.waitUntil = (check, options) => waitUntil(check, patiently(options));
}
