import { beforeAll, vi } from 'vitest';

/**
 * Test files that run one after the other share the browser's files, and a worker that an earlier one has killed keeps its
 * files locked for up to two seconds. So each test file waits until it can begin on empty volumes.
 */
beforeAll(async () => {
  const root = await navigator.storage.getDirectory();
  await vi.waitFor(() =>
    root.removeEntry('device', { recursive: true }).catch((error: DOMException) => {
      if (error.name !== 'NotFoundError') throw error;
    }),
  );
});
