import { ContentStage } from './stage';
import { TURN } from './types';

const page = window as { contentStage?: ContentStage };

/** The origin on which web pages and the plugins of lessons run. Players use that of the app's page, which outlives them. */
export const contentStage = (page.contentStage ??= new ContentStage());

/**
 * Gets the second origin ready for the next lesson, which may be played without a connection. Call it at each start and after
 * each play. Never fails: it tries again when the connection returns.
 */
export async function prepareContentOrigin(): Promise<void> {
  try {
    await navigator.locks.request(TURN, () => contentStage.clear());
  } catch (error) {
    console.error('The second origin is not ready', error);
    addEventListener('online', () => void prepareContentOrigin(), { once: true });
  }
}
