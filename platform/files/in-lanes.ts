/**
 * Works on many items, at most `lanes` of them at a time. After a failure no further item is begun; the call fails when
 * those that were begun have ended.
 */
export async function inLanes<T>(items: Iterable<T>, work: (item: T) => Promise<unknown>, lanes = 16): Promise<void> {
  const failures: unknown[] = [];
  const rest = items[Symbol.iterator]();
  const lane = async () => {
    for (let next = rest.next(); !next.done && !failures.length; next = rest.next()) {
      await work(next.value).catch((error) => failures.push(error));
    }
  };
  await Promise.all(Array.from({ length: lanes }, lane));
  if (failures.length) throw failures[0];
}
