import { appFile, isAppFile } from './store';

/** What all versions of the app share. */
const COMMON = 'common';
const BUILD_CONFIG = '/build-config.json';
const SCREENS = '/screens.json';
const APP_PAGE = '/index.html';
/** How long a start waits for the server when it could go on without. */
const PATIENCE = 3000;

/** For a start without a connection. */
export async function keepBuildValues(): Promise<void> {
  await (await caches.open(COMMON)).add(BUILD_CONFIG).catch(() => undefined);
}

/** Remembers which addresses are screens of the app, by their first part. */
export async function rememberScreens(screens: string[]): Promise<void> {
  await (await caches.open(COMMON)).put(SCREENS, Response.json(screens));
}

/** Answers for the app's own files and screens; `undefined` leaves a request to the server. */
export function shell(request: Request): Promise<Response> | undefined {
  if (request.method !== 'GET') return undefined;
  const { pathname } = new URL(request.url);
  if (pathname === BUILD_CONFIG) return latest(request);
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

/** Asks the server first, so that changed build values arrive at the next start. */
async function latest(request: Request): Promise<Response> {
  const cache = await caches.open(COMMON);
  const last = await cache.match(BUILD_CONFIG);
  try {
    const response = await fetch(request, last && { signal: AbortSignal.timeout(PATIENCE) });
    if (!response.ok) return last ?? response;
    const values = new Response(await response.blob(), { headers: response.headers });
    // With a full storage the values can still be used now.
    await cache.put(BUILD_CONFIG, values.clone()).catch(() => undefined);
    return values;
  } catch (error) {
    if (last) return last;
    throw error;
  }
}
