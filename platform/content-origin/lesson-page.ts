// Runs first on each page of a lesson. A lesson opens no windows: what leads out of it is opened by the app. This helps honest
// lessons along; what holds the others is the sandbox of their frame, and the content policy.
import './awaited-files';
import { dialogsOf } from './dialogs';
import { versionOf, type LinkMessage } from './types';

/** With a mark on those pages that have run this script. */
type LessonWindow = Window & { isPrepared?: boolean };

const { open, Worker } = window;

const { get: getParent } = Object.getOwnPropertyDescriptor(window, 'parent')!;
/** For any page of the lesson, whatever it has in place of its own `parent`. */
const parentOf = (page: Window): Window => getParent!.call(page);

/** What no page shows, or none from which there is a way back. */
const FILE = /\.(pdf|avif|gif|jpe?g|png|svg|webp|m4v|mp4|ogv|webm|m4a|mp3|ogg|wav)$/i;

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
function follow(page: Window, address: string, target: string): boolean {
  const { href, origin, pathname, protocol } = Object.assign(page.document.createElement('a'), { href: address });
  const isWeb = /^https?:$/.test(protocol);
  const frame = isWeb && target && findFrame(target);
  if (frame) {
    frame.src = href;
    return true;
  }
  if (origin === location.origin && !FILE.test(pathname)) {
    if (/^(_self|)$/i.test(target)) return false;
    const led = { _parent: page.parent, _top: first }[target.toLowerCase()] ?? page;
    Object.assign(led.document.createElement('a'), { href }).click();
    return true;
  }
  if (!isWeb && !/^(mailto|tel):$/.test(protocol)) return false;
  player.postMessage({ link: href } satisfies LinkMessage, '*');
  return true;
}

function followLink(event: MouseEvent): void {
  const page = event.currentTarget as Window;
  const isLink = (node: Partial<Element>) => node.matches?.('a[href], area[href]');
  const link = event.composedPath().find((node): node is Element => !!isLink(node as Element));
  if (!link || event.defaultPrevented) return;
  const [target = ''] = [link, page.document.querySelector('base[target]')].flatMap(
    (element) => element?.getAttribute('target') ?? [],
  );
  const address = link.getAttribute('href')!;
  const isSaved = link.hasAttribute('download') && !FILE.test(address);
  if (!isSaved && follow(page, address, target)) event.preventDefault();
}

/** Authoring tools have scripts write a page into a frame, which then comes without this script. */
function prepareFrame({ target }: Event): void {
  const page = (target as Partial<HTMLIFrameElement>).contentDocument?.defaultView as LessonWindow | undefined;
  if (page && !page.isPrepared) prepare(page);
}

function prepare(page: Window): void {
  page.addEventListener('click', followLink);
  page.document.addEventListener('load', prepareFrame, true);
  page.open = (address = '', target = '_blank') =>
    address && follow(page, String(address), target)
      ? (findFrame(target)?.contentWindow ?? null)
      : open.call(page, address, target);
  Object.assign(page, dialogsOf(page));
}

prepare(window);
(window as LessonWindow).isPrepared = true;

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
