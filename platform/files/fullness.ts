// Newer browsers hide the true limit and always report gigabytes of free space. A download that finds no room tells better.
let usageWhenFull = Infinity;

/** What is in use now counts as all there is, until `noteRoom`. */
export async function noteFull(): Promise<void> {
  usageWhenFull = (await navigator.storage.estimate()).usage ?? 0;
}

export function noteRoom(): void {
  usageWhenFull = Infinity;
}

/** In bytes. */
export async function knownSpace(): Promise<{ total: number; free: number }> {
  const { quota = 0, usage = 0 } = await navigator.storage.estimate();
  return { total: quota, free: Math.max(0, Math.min(quota, usageWhenFull) - usage) };
}
