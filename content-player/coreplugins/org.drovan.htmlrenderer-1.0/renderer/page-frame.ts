import { FILE_ADDRESS } from '@platform/files/address';
import { GlobalContext } from '../../../core/global-context';
import { content } from '../../../core/state';
import { addressInside } from '../../../host/lesson-files';
import { isFromSecondOrigin, playOnSecondOrigin } from '../../../host/second-origin';

const SANDBOX = 'allow-scripts allow-forms allow-popups allow-modals';
const WITH_ORIGIN = `${SANDBOX} allow-same-origin`;

/**
 * Shows a foreign page in a frame that it hands to `attach`, never with the rights of our origin. `signal` takes the frame away
 * again. A page of the second origin gives way to other lessons: see `playOnSecondOrigin`.
 */
export async function showPage(page: URL, attach: (frame: HTMLIFrameElement) => void, signal: AbortSignal) {
  const show = (address: string, sandbox: string, end: AbortSignal) => {
    const frame = document.createElement('iframe');
    frame.title = 'Content';
    frame.allow = 'autoplay; fullscreen; microphone';
    frame.style.cssText = 'border: 0; background: #fff';
    frame.setAttribute('sandbox', sandbox);
    frame.src = address;
    attach(frame);
    end.addEventListener('abort', () => frame.remove());
  };
  const isOurs = page.origin === location.origin;
  const isStored = isOurs && page.pathname.startsWith(`${FILE_ADDRESS}/`);
  if (isStored || (!isOurs && (await isFromSecondOrigin(page)))) {
    const folder = new URL('.', page).pathname;
    // Pupils who share a phone don't share their answers.
    const id = `${content.value.identifier} ${GlobalContext.user.uid ?? ''}`;
    const lesson = { id, folder, locate: (path: unknown) => addressInside(folder, path) };
    await playOnSecondOrigin(lesson, signal, (origin, turn) =>
      show(origin + page.pathname + page.search, WITH_ORIGIN, turn),
    );
  } else {
    signal.throwIfAborted();
    // A page that the app's own server streams has to do without an origin, and so without storage.
    show(page.href, isOurs ? SANDBOX : WITH_ORIGIN, signal);
  }
}
