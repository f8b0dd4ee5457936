import { contentOrigin } from '@platform/content-origin';
import { loaderAddress, loaderReady } from '@platform/content-origin/frame';
import type { OpenPage } from '@platform/content-origin/types';
import { FILE_ADDRESS } from '@platform/files/address';
import { serveFolder } from './folder';

const SANDBOX = 'allow-scripts allow-forms allow-popups allow-modals';

/**
 * Shows a foreign page in a frame that it hands to `attach`, never with the rights of our origin. Resolves once the page is
 * on its way. `signal` takes the frame away again.
 */
export async function showPage(page: URL, attach: (frame: HTMLIFrameElement) => void, signal: AbortSignal) {
  const isOurs = page.origin === location.origin;
  const origin = isOurs && page.pathname.startsWith(`${FILE_ADDRESS}/`) ? await secondOrigin() : undefined;
  signal.throwIfAborted();

  const folder = new URL('.', page).pathname;
  const frame = document.createElement('iframe');
  frame.title = 'Content';
  frame.allow = 'autoplay; fullscreen; microphone';
  frame.style.cssText = 'border: 0; background: #fff';
  // A page that the app's own server streams has to do without an origin, and so without storage.
  frame.setAttribute('sandbox', isOurs && !origin ? SANDBOX : `${SANDBOX} allow-same-origin`);
  frame.src = origin ? loaderAddress(origin, folder) : page.href;
  attach(frame);
  signal.addEventListener('abort', () => frame.remove());
  if (!origin) return;

  await loaderReady(frame, signal);
  const { port1, port2 } = new MessageChannel();
  serveFolder(folder, port1);
  signal.addEventListener('abort', () => port1.close());
  const message: OpenPage = { type: 'open', page: page.pathname + page.search };
  frame.contentWindow?.postMessage(message, origin, [port2]);
}

async function secondOrigin(): Promise<string> {
  const { origin } = new URL(await contentOrigin());
  if (origin === location.origin) throw new Error("Web pages can't run on the app's own origin.");
  return origin;
}
