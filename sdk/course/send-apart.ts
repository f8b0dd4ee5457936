import { isRefused } from '../api/refused-for-good';

/**
 * Sends all at once and, when that is refused, one by one: what the platform doesn't want holds up no others. `send` answers
 * which of them were refused, and so does this.
 */
export async function sendApart<T>(items: T[], send: (items: T[]) => Promise<T[]>): Promise<T[]> {
  try {
    return await send(items);
  } catch (error) {
    if (!isRefused(error)) throw error;
    if (items.length === 1) return items;
  }
  const refused: T[] = [];
  for (const item of items) refused.push(...(await sendApart([item], send)));
  return refused;
}
