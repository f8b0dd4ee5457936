// The service worker of the second origin.
import { APP_ORIGIN, EMPTY_PAGE, versionOf, type FileAnswer, type FileRequest } from './types';

declare const self: ServiceWorkerGlobalScope;
/** The loader and two scripts, put in by the build. A cache could be emptied or changed by every page of this origin. */
declare const __FILES__: Record<string, string>;

const VERSION = versionOf(self.location.pathname);
const LOADER = '/loader.html';
/** Each play has a folder of its own, whose name can't be guessed. */
const PLAY = /^\/[\da-f-]{36}\//;
/** Workers come from files alone, so that those can be refused that outlive their page. */
const POLICY = `worker-src 'self'; frame-ancestors 'self' ${APP_ORIGIN}`;
const HTML = { headers: { 'Content-Type': 'text/html' } };

self.addEventListener('install', () => void self.skipWaiting());

self.addEventListener('fetch', (event) => {
  const url = new URL(event.request.url);
  if (url.origin !== self.location.origin) return;
  const pathname = url.pathname.replace(VERSION, '/');
  // These would outlive the play, and read what the next lesson stores. A link can lead a window here by way of another site.
  if (['sharedworker', 'document'].includes(event.request.destination))
    event.respondWith(answer(null, { status: 404 }));
  else if (Object.hasOwn(__FILES__, pathname)) event.respondWith(ownFile(pathname));
  else if (PLAY.test(pathname)) event.respondWith(relay(pathname, event.request));
  else if (pathname.endsWith(`/${EMPTY_PAGE}`)) event.respondWith(answer('', HTML));
});

function ownFile(path: string): Response {
  if (path === LOADER) return answer(__FILES__[path], HTML, `frame-ancestors ${APP_ORIGIN}`);
  return answer(__FILES__[path], { headers: { 'Content-Type': 'text/javascript' } });
}

/** With `Origin-Agent-Cluster` the origin has a process of its own: an endless loop in a lesson doesn't stop the app. */
function answer(body: BodyInit | null, init: ResponseInit, policy = POLICY): Response {
  const response = new Response(body, init);
  response.headers.append('Content-Security-Policy', policy);
  response.headers.set('Origin-Agent-Cluster', '?1');
  return response;
}

/** The browser stops an idle worker at any time, so it keeps no port: it finds the loader anew for each file. */
async function relay(path: string, { method, mode, headers }: Request): Promise<Response> {
  const pages = await self.clients.matchAll({ includeUncontrolled: true });
  const loader = pages.find(({ url }) => new URL(url).pathname === LOADER.replace('/', VERSION));
  if (!loader) return answer(null, { status: 404 });

  const { port1, port2 } = new MessageChannel();
  const { body, ...head } = await new Promise<FileAnswer>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
    const request: FileRequest = { path, range: headers.get('Range'), isPage: mode === 'navigate' };
    loader.postMessage(request, [port2]);
  });
  port1.close();
  if (method !== 'HEAD') return answer(body, head);
  await body?.cancel();
  return answer(null, head);
}
