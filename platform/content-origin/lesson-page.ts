// Runs first on each page of a lesson. A lesson opens no windows: what leads out of it is opened by the app. This helps honest
// lessons along; what holds the others is the sandbox of their frame, and the content policy.
import { versionOf, type LinkMessage } from './types';

const { open, Worker } = window;

const { get: getParent } = Object.getOwnPropertyDescriptor(window, 'parent')!;
/** For any page of the lesson, whatever it has in place of its own `parent`. */
const parentOf = (page: Window): Window => getParent!.call(page);

/** The lesson's first page, and the player that frames it. */
let [first, player] = [window as Window, parentOf(window)];
for (const origin of location.ancestorOrigins) {
  if (origin !== location.origin) break;
  [first, player] = [player, parentOf(player)];
}
// Lessons made for a learning platform look for it in all windows above, and fail at one of another origin.
if (first === window) window.parent = window;

/** The frame of this name, wherever it is in the lesson. */
function findFrame(name: string, page = first.document): HTMLIFrameElement | undefined {
  const frames = [...page.querySelectorAll<HTMLIFrameElement>('iframe, frame')];
  const inner = ({ contentDocument }: HTMLIFrameElement) => contentDocument && findFrame(name, contentDocument);
  return frames.find((frame) => frame.name === name) ?? frames.map(inner).find((frame) => !!frame) ?? undefined;
}

/**
 * Goes where a link leads, in a frame of the lesson or through the app. False leaves it to the browser. In the sandbox a page
 * may lead no frame but its own, so each one is led by the page that holds it, or by itself.
 */
function follow(address: string, target: string): boolean {
  const { href, origin, protocol } = Object.assign(document.createElement('a'), { href: address });
  const isWeb = /^https?:$/.test(protocol);
  const frame = isWeb && target && findFrame(target);
  if (frame) {
    frame.src = href;
    return true;
  }
  if (origin === location.origin) {
    if (/^(_self|)$/i.test(target)) return false;
    const page = { _parent: window.parent, _top: first }[target.toLowerCase()] ?? window;
    Object.assign(page.document.createElement('a'), { href }).click();
    return true;
  }
  if (!isWeb && !/^(mailto|tel):$/.test(protocol)) return false;
  player.postMessage({ link: href } satisfies LinkMessage, '*');
  return true;
}

addEventListener('click', (event) => {
  const link = event
    .composedPath()
    .find((node): node is Element => node instanceof Element && node.matches('a[href], area[href]'));
  if (!link || event.defaultPrevented || link.hasAttribute('download')) return;
  const [target = ''] = [link, document.querySelector('base[target]')].flatMap(
    (element) => element?.getAttribute('target') ?? [],
  );
  if (follow(link.getAttribute('href')!, target)) event.preventDefault();
});

window.open = (address = '', target = '_blank') =>
  address && follow(String(address), target)
    ? (findFrame(target)?.contentWindow ?? null)
    : open.call(window, address, target);

/** What was said last, once the learner has read it. */
let read = Promise.resolve();

/**
 * The sandbox opens no dialogs, by which old quizzes say whether an answer was right. This one doesn't stop the page, so
 * several wait for each other.
 */
window.alert = (text: unknown = '') => {
  read = read.then(() => new Promise((closed) => showNotice(String(text), closed)));
};

/** Out of reach of the page's own styles. */
function showNotice(text: string, onClose: () => void): void {
  const holder = document.createElement('div');
  const dialog = Object.assign(document.createElement('dialog'), { dir: 'auto' });
  dialog.style.cssText = 'max-width: 80vw; border: 0; border-radius: 8px; font: 16px/1.4 system-ui, sans-serif';
  const words = Object.assign(document.createElement('p'), { textContent: text });
  words.style.cssText = 'margin: 0 0 16px; white-space: pre-wrap; overflow-wrap: anywhere';
  const button = Object.assign(document.createElement('button'), { textContent: 'OK', onclick: () => dialog.close() });
  button.style.cssText = 'min-width: 88px; min-height: 44px; font: inherit';
  dialog.append(words, button);
  dialog.onclose = () => {
    holder.remove();
    onClose();
  };
  holder.attachShadow({ mode: 'open' }).append(dialog);
  document.documentElement.append(holder);
  dialog.showModal();
}

/** Only files can become workers here. Code that a lesson has made itself is loaded by one. */
window.Worker = class extends Worker {
  constructor(address: string | URL, options?: WorkerOptions) {
    if (/^(blob|data):/.test(String(address))) {
      const maker = `${versionOf(location.pathname)}worker.js`;
      super(`${maker}?${encodeURIComponent(copyOf(String(address)))}`, { ...options, type: 'classic' });
    } else super(address, options);
  }
};

/** Most pages revoke the address as soon as they have their worker. */
function copyOf(address: string): string {
  const request = new XMLHttpRequest();
  request.open('GET', address, false);
  request.send();
  return URL.createObjectURL(new Blob([request.responseText]));
}

document.currentScript?.remove();
