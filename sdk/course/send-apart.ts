import { isRefused } from '../api/refused-for-good';

/**
 * Sends all at once and, when that is refused, one by one: what the platform doesn't want holds up no others. `send` answers
 * how many of them were refused, and so does this.
 */
export async function sendApart<T>(items: T[], send: (items: T[]) => Promise<number>): Promise<number> {
  try {
    return await send(items);
  } catch (error) {
    if (!isRefused(error)) throw error;
    if (items.length === 1) return 1;
  }
  let refused = 0;
  for (const item of items) refused += await sendApart([item], send);
  return refused;
}
