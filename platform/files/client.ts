import type { operations } from './operations';
import { workerCalls } from './worker-calls';

const start = () => new Worker(new URL('./files.worker', import.meta.url), { type: 'module' });

/** Runs an operation in the files' worker: work on a whole tree costs one message. */
export const askFiles = workerCalls<typeof operations>(start);
