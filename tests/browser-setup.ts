import { beforeAll, vi } from 'vitest';

/**
 * Test files that run one after the other share the browser's storage: one would go on with the downloads and the user of
 * another. So each waits until it can begin on an empty phone. A worker that an earlier file has killed keeps its files
 * locked for up to two seconds.
 */
beforeAll(async () => {
  const root = await navigator.storage.getDirectory();
  await vi.waitFor(() =>
    root.removeEntry('device', { recursive: true }).catch((error: DOMException) => {
      if (error.name !== 'NotFoundError') throw error;
    }),
  );
  localStorage.clear();
  const databases = await indexedDB.databases();
  await Promise.all(databases.map(({ name }) => remove(name!)));
});

const remove = (database: string) =>
  new Promise((resolve, reject) => {
    Object.assign(indexedDB.deleteDatabase(database), { onsuccess: resolve, onerror: reject });
  });
