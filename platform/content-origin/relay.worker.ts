// The service worker of the second origin.
import { FILE_ADDRESS } from '../files/address';
import { PLAYER_ADDRESS, type FileAnswer, type FileRequest } from './types';

declare const self: ServiceWorkerGlobalScope;
/** Put in by the build. The loader isn't kept in a cache, which every page of this origin could empty or change. */
declare const __LOADER__: string;

const LOADER = '/loader.html';
const RELAYED = [FILE_ADDRESS, PLAYER_ADDRESS].map((path) => `${path}/`);

self.addEventListener('install', () => void self.skipWaiting());

self.addEventListener('fetch', (event) => {
  const { origin, pathname } = new URL(event.request.url);
  if (origin !== self.location.origin) return;
  if (pathname === LOADER) event.respondWith(new Response(__LOADER__, { headers: { 'Content-Type': 'text/html' } }));
  if (RELAYED.some((path) => pathname.startsWith(path))) event.respondWith(relay(pathname, event.request));
});

/** The browser stops an idle worker at any time, so it keeps no port: it finds the loader anew for each file. */
async function relay(path: string, { method, headers }: Request): Promise<Response> {
  const pages = await self.clients.matchAll({ includeUncontrolled: true });
  const loader = pages.find(({ url }) => {
    const { pathname, searchParams } = new URL(url);
    const folder = searchParams.get('folder');
    return pathname === LOADER && folder && path.startsWith(folder);
  });
  if (!loader) return new Response(null, { status: 404 });

  const { port1, port2 } = new MessageChannel();
  const { body, ...head } = await new Promise<FileAnswer>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
    loader.postMessage({ path, range: headers.get('Range') } satisfies FileRequest, [port2]);
  });
  port1.close();
  if (method !== 'HEAD') return new Response(body, head);
  await body?.cancel();
  return new Response(null, head);
}
