// Runs first on each page of a lesson. A lesson opens no windows: what leads out of it is opened by the app. This helps honest
// lessons along; what holds the others is the sandbox of their frame, and the content policy.
import { versionOf, type LinkMessage } from './types';

const { open, Worker } = window;

/** The first window above that is no page of the lesson. */
function findPlayer(): Window {
  let player = window.parent;
  for (const origin of location.ancestorOrigins) {
    if (origin !== location.origin) break;
    player = player.parent;
  }
  return player;
}

/** Goes where a link leads, in its frame or through the app. False leaves it to the browser. */
function follow(address: string, target: string): boolean {
  const isSameWindow = /^(_self|_parent|_top|)$/i.test(target);
  const isNewWindow = /^_blank$/i.test(target);
  // Another frame of the lesson.
  if (!isSameWindow && !isNewWindow && open.call(window, '', target)) return false;
  const { href, origin, protocol } = Object.assign(document.createElement('a'), { href: address });
  if (origin === location.origin) {
    if (!isSameWindow) location.href = href;
    return !isSameWindow;
  }
  if (!/^(https?|mailto|tel):$/.test(protocol)) return false;
  findPlayer().postMessage({ link: href } satisfies LinkMessage, '*');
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
  address && follow(String(address), target) ? null : open.call(window, address, target);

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
