import { readBuildValue } from '../utility/shipped';
import { Loader } from './frame';

let loader: Loader | undefined;

/** The origin on which downloaded web pages and the plugins of lessons run. */
export const contentOrigin = (): Promise<string> => readBuildValue('CONTENT_ORIGIN');

/**
 * Opens the second origin, out of sight, so that its service worker is there when the first lesson is played without a
 * connection. Never fails: it tries again when the connection returns, and so does the next start.
 */
export async function prepareContentOrigin(): Promise<void> {
  try {
    // It stays: as long as one page of that origin lives, a service worker that a lesson has removed can be put back.
    loader = await Loader.open(await contentOrigin());
  } catch {
    addEventListener('online', () => void prepareContentOrigin(), { once: true });
  }
}

/** Puts right what a lesson may have done to the service worker that serves all of them. Call it after each play. */
export function guardContentOrigin(): void {
  const guard = () =>
    loader?.order('guard').catch((error) => console.error('Lessons lack their service worker', error));
  void guard();
  // A page can do it with its last breath.
  setTimeout(guard, 1000);
}
