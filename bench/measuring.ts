declare global {
  interface Window {
    /** Comes from the runner: the bytes of memory that the whole browser uses. */
    memoryInUse(): Promise<number>;
  }
}

export const memoryInUse = () => window.memoryInUse();

/** How long some work takes, in milliseconds. */
export async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The best time of each work in some rounds, in which they take turns: what else the machine does only ever adds to it. */
export async function timesOf(works: (() => Promise<unknown>)[], between?: () => Promise<unknown>): Promise<number[]> {
  const best = works.map(() => Infinity);
  for (let round = 0; round < 3; round++) {
    for (const [i, work] of works.entries()) {
      best[i] = Math.min(best[i], await time(work));
      await between?.().catch(() => undefined);
    }
  }
  return best;
}

/** The most memory that is in use while some work goes on. */
export async function peakOf(work: () => Promise<unknown>): Promise<number> {
  let most = 0;
  let isDone = false;
  const done = work().finally(() => (isDone = true));
  while (!isDone) most = Math.max(most, await memoryInUse());
  await done;
  return most;
}
