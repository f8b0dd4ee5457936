import { FILE_ADDRESS } from '@platform/files/address';
import { content } from '../../../core/state';
import { addressInside } from '../../../host/lesson-files';
import { isFromSecondOrigin, openSecondOrigin } from '../../../host/second-origin';

const SANDBOX = 'allow-scripts allow-forms allow-popups allow-modals';

/**
 * Shows a foreign page in a frame that it hands to `attach`, never with the rights of our origin. Resolves once the page is
 * on its way. `signal` takes the frame away again.
 */
export async function showPage(page: URL, attach: (frame: HTMLIFrameElement) => void, signal: AbortSignal) {
  const isOurs = page.origin === location.origin;
  const isStored = isOurs && page.pathname.startsWith(`${FILE_ADDRESS}/`);
  const folder = new URL('.', page).pathname;
  const lesson = { id: content.value.identifier, folder, locate: (path: unknown) => addressInside(folder, path) };
  const isOnSecond = isStored || (!isOurs && (await isFromSecondOrigin(page)));
  const origin = isOnSecond ? await openSecondOrigin(lesson, signal) : undefined;
  signal.throwIfAborted();

  const frame = document.createElement('iframe');
  frame.title = 'Content';
  frame.allow = 'autoplay; fullscreen; microphone';
  frame.style.cssText = 'border: 0; background: #fff';
  // A page that the app's own server streams has to do without an origin, and so without storage.
  frame.setAttribute('sandbox', isOurs && !origin ? SANDBOX : `${SANDBOX} allow-same-origin`);
  frame.src = origin ? origin + page.pathname + page.search : page.href;
  attach(frame);
  signal.addEventListener('abort', () => frame.remove());
}
