import { ContentStage } from './stage';
import { TURN, type NextVersion } from './types';

const page = window as { contentStage?: ContentStage };

/** The origin on which web pages and the plugins of lessons run. Players use that of the app's page, which outlives them. */
export const contentStage = (page.contentStage ??= new ContentStage());

/** Until this version has its second origin, it can't judge that of the next. */
let tellReady: () => void;
const isReady = new Promise<void>((resolve) => (tellReady = resolve));

/** In ms. It doubles with each further attempt. */
const FIRST_PAUSE = 2000;

/**
 * Gets the second origin ready for the next lesson, which may be played without a connection. Call it at each start and after
 * each play. Never fails: it tries again after a pause, or as soon as the connection returns.
 */
export async function prepareContentOrigin(pause = FIRST_PAUSE): Promise<void> {
  try {
    await navigator.locks.request(TURN, () => contentStage.clear());
    tellReady();
  } catch (error) {
    console.error('The second origin is not ready', error);
    // Until then, what a lesson has left there may keep the app from its own servers.
    const retry = new AbortController();
    const tryAgain = (next: number) => {
      retry.abort();
      void prepareContentOrigin(next);
    };
    const timer = setTimeout(() => tryAgain(pause * 2), pause);
    retry.signal.onabort = () => clearTimeout(timer);
    addEventListener('online', () => tryAgain(FIRST_PAUSE), { signal: retry.signal });
  }
}

/** Gets the second origin of the next version ready when the service worker of that asks for it. */
export function prepareNextContentOrigin(): void {
  navigator.serviceWorker?.addEventListener('message', async ({ data, ports }: MessageEvent<Partial<NextVersion>>) => {
    if (!data.contentOrigin) return;
    await isReady;
    const answer = contentStage.prepareFor(data.contentOrigin).then(
      () => true,
      () => false,
    );
    ports[0].postMessage(await answer);
  });
}
