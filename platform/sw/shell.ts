import { headersOf } from './headers';
import { appFile, isAppFile } from './store';

/** What all versions of the app share. */
const COMMON = 'common';
const BUILD_CONFIG = '/build-config.json';
const DATA = '/assets/data/';
const DATA_LIST = `${DATA}files.json`;
const SCREENS = '/screens.json';
const APP_PAGE = '/index.html';
/** How long a start waits for the server when it could go on without. */
const PATIENCE = 3000;

/** For a start without a connection. */
export async function keepBuildValues(): Promise<void> {
  await latest(new Request(BUILD_CONFIG)).catch(() => undefined);
}

/** Remembers which addresses are screens of the app, by their first part. */
export async function rememberScreens(screens: string[]): Promise<void> {
  await (await caches.open(COMMON)).put(SCREENS, Response.json(screens));
}

/**
 * What the site's operator sets up beside the app, and may change without a new version of it: the build values, and the
 * platform's data, which lie in folders.
 */
const isSetUp = (pathname: string) =>
  [BUILD_CONFIG, DATA_LIST].includes(pathname) || (pathname.startsWith(DATA) && pathname.includes('/', DATA.length));

/** The addresses of the platform's data that aren't on the device yet. */
export async function missingData(): Promise<string[]> {
  // A site may have none, and a public network may send its sign-in page.
  const names: string[] = await latest(new Request(DATA_LIST))
    .then((list) => (list.ok ? list.json() : []))
    .catch(() => []);
  const kept = new Set((await (await caches.open(COMMON)).keys()).map(({ url }) => new URL(url).pathname));
  return names.map((name) => DATA + name).filter((address) => !kept.has(address));
}

/** Answers for the app's own files and screens; `undefined` leaves a request to the server. */
export function shell(request: Request): Promise<Response> | undefined {
  if (request.method !== 'GET') return undefined;
  const { pathname } = new URL(request.url);
  if (isSetUp(pathname)) return latest(request);
  const address = pathname.replace(/\/$/, '/index.html');
  if (isAppFile(address)) return appFile(address);
  if (request.mode === 'navigate' && request.destination === 'document') return page(pathname, request);
  return undefined;
}

/** The app's one page draws all of its screens. Other pages, such as those of a sign-in, are the server's. */
async function page(pathname: string, request: Request): Promise<Response> {
  if (!isAppFile(APP_PAGE)) return fetch(request);
  const known = await (await caches.open(COMMON)).match(SCREENS);
  const screens: string[] = known ? await known.json() : [];
  const [screen] = pathname.slice(1).split(/[/;]/);
  if (screens.includes(screen)) return appFile(APP_PAGE);
  // A link that somebody has shared leads into the app, also without a connection. Pages of a sign-in follow on others.
  const isShared = !request.referrer;
  return fetch(request).catch((error) => {
    if (isShared) return appFile(APP_PAGE);
    throw error;
  });
}

/** Asks the server first, so that what has changed arrives at the next start. */
async function latest(request: Request): Promise<Response> {
  const cache = await caches.open(COMMON);
  const last = await cache.match(request);
  try {
    const response = await fetch(request, last && { signal: AbortSignal.timeout(PATIENCE) });
    if (!response.ok) return last ?? response;
    const text = await response.text();
    // What isn't JSON comes from a public network's sign-in page, or from a server that answers everything with a page.
    JSON.parse(text);
    const answer = new Response(text, { headers: headersOf(new URL(request.url).pathname) });
    // With a full storage the answer can still be used now.
    await cache.put(request, answer.clone()).catch(() => undefined);
    return answer;
  } catch (error) {
    if (last) return last;
    throw error;
  }
}
