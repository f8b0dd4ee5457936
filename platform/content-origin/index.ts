import { readBuildValue } from '../utility/shipped';
import { loaderAddress, loaderReady } from './frame';

/** The origin on which downloaded web pages run. */
export const contentOrigin = (): Promise<string> => readBuildValue('CONTENT_ORIGIN');

/**
 * Opens the second origin once, out of sight, so that its service worker is there when the first web page is played without
 * a connection. Never fails: it tries again when the connection returns, and so does the next start.
 */
export async function prepareContentOrigin(): Promise<void> {
  const frame = document.createElement('iframe');
  try {
    frame.hidden = true;
    frame.src = loaderAddress(await contentOrigin());
    document.head.append(frame);
    await loaderReady(frame);
  } catch {
    addEventListener('online', () => void prepareContentOrigin(), { once: true });
  } finally {
    frame.remove();
  }
}
