declare const self: ServiceWorkerGlobalScope;
/** Put in by the build: the app's own files and their version. No files in development. */
declare const __SHELL__: { version: string; files: string[] };

const PREFIX = 'shell-';
const CACHE = PREFIX + __SHELL__.version;
/** What all versions of the app share. */
const COMMON = 'common';
const BUILD_CONFIG = '/build-config.json';
const SCREENS = '/screens.json';
/** How long a start waits for the server when it could go on without. */
const PATIENCE = 3000;

/** The addresses of the app's files; a folder stands for the page in it. */
const addresses = new Set(__SHELL__.files.map((file) => encodeURI(file.replace(/\/index\.html$/, '/'))));
/** There is one for each script of the country, and most people read one or two: a font is kept once it has been used. */
const isFont = (address: string) => /\.woff2?$/.test(address);
/** The content never changes under such a name, so the browser may have it already. */
const isHashed = (address: string) => /-[A-Z0-9]{8}\.\w+$/.test(address);

/** Fetches the files of this version; those of the version in use stay as they are. */
export async function install(): Promise<void> {
  const needed = [...addresses].filter((address) => !isFont(address));
  const cache = await caches.open(CACHE);
  await cache.addAll(
    needed.map((address) => new Request(address, { cache: isHashed(address) ? 'default' : 'no-cache' })),
  );
  await (await caches.open(COMMON)).add(BUILD_CONFIG).catch(() => undefined);
}

/** Removes the files of earlier versions: no page needs them any more. */
export async function activate(): Promise<void> {
  for (const name of await caches.keys()) {
    if (name.startsWith(PREFIX) && name !== CACHE) await caches.delete(name);
  }
  await self.clients.claim();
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
  if (addresses.has(pathname)) return kept(pathname, request);
  if (request.mode === 'navigate' && request.destination === 'document') return page(pathname, request);
  return undefined;
}

async function kept(address: string, request: Request): Promise<Response> {
  const cache = await caches.open(CACHE);
  const found = await cache.match(address);
  if (found) return found;
  const response = await fetch(request);
  if (response.ok && isFont(address)) await cache.put(address, response.clone());
  return response;
}

/** The app's one page draws all of its screens. Other pages, such as those of a sign-in, are the server's. */
async function page(pathname: string, request: Request): Promise<Response> {
  const known = await (await caches.open(COMMON)).match(SCREENS);
  const screens: string[] = known ? await known.json() : [];
  const [screen] = pathname.slice(1).split(/[/;]/);
  if (screens.includes(screen)) return kept('/', request);
  // A link that somebody has shared leads into the app, also without a connection. Pages of a sign-in follow on others.
  const isShared = !request.referrer;
  return fetch(request).catch((error) => {
    if (isShared) return kept('/', request);
    throw error;
  });
}

/** Asks the server first, so that changed build values arrive at the next start. */
async function latest(request: Request): Promise<Response> {
  const cache = await caches.open(COMMON);
  const last = await cache.match(BUILD_CONFIG);
  try {
    const response = await fetch(request, last && { signal: AbortSignal.timeout(PATIENCE) });
    if (!response.ok && last) return last;
    if (response.ok) await cache.put(BUILD_CONFIG, response.clone());
    return response;
  } catch (error) {
    if (last) return last;
    throw error;
  }
}
