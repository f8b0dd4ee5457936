import type { operations } from './operations';
import { workerCalls } from './worker-calls';

function start(): Worker {
  // Without it, the browser may throw the downloaded content away when space runs short.
  void navigator.storage?.persist?.();
  return new Worker(new URL('./files.worker', import.meta.url), { type: 'module' });
}

/** Runs an operation in the files' worker: work on a whole tree costs one message. */
export const askFiles = workerCalls<typeof operations>(start);
