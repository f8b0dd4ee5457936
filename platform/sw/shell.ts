import { fetchUntilSilent } from '../http/silence';
import { headersOf } from './headers';
import { appFile, isAppFile } from './store';

/** What all versions of the app share. */
const COMMON = 'common';
const BUILD_CONFIG = '/build-config.json';
const DATA = '/assets/data/';
const DATA_LIST = `${DATA}files.json`;
/** The app's addresses, in place of the list of screens that earlier versions have left there. */
const ADDRESSES = '/screens.json';
const APP_PAGE = '/index.html';
/** By this the app's page is known, in whichever version. */
const APP_MARK = '<app-root';
/** Where the sign-in server lies when it shares the app's address. */
const SIGN_IN = '/auth/';
/** How long a start waits for the server when it could go on without. */
const PATIENCE = 3000;

/** For a start without a connection. */
export async function keepBuildValues(): Promise<void> {
  await latest(new Request(BUILD_CONFIG)).catch(() => undefined);
}

/** Remembers which addresses are the app's, by their first part. */
export async function rememberAddresses(addresses: string[]): Promise<void> {
  await (await caches.open(COMMON)).put(ADDRESSES, Response.json(addresses));
}

async function isOfApp(pathname: string): Promise<boolean> {
  const known = await (await caches.open(COMMON)).match(ADDRESSES);
  const addresses: string[] = known ? await known.json() : [];
  return addresses.includes(pathname.split(/[/;]/)[1]);
}

/** Files, and the pages of a sign-in: these follow on others of the site, or lie where its server does. */
const isOfServer = (pathname: string, { referrer }: Request) =>
  /\.\w+$/.test(pathname) || pathname.startsWith(SIGN_IN) || referrer.startsWith(`${location.origin}/`);

/** Whether a page that runs this script is of this version. In development there is only one. */
export const isOwnPage = (script: string): boolean => !isAppFile(APP_PAGE) || isAppFile(script);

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

/**
 * What is the app's, the phone answers, and what is the server's, the server. Where it isn't known whose a page is, the server
 * has a few seconds; then it is a link into the app.
 */
async function page(pathname: string, request: Request): Promise<Response> {
  if (!isAppFile(APP_PAGE)) return fetch(request);
  if (await isOfApp(pathname)) return appFile(APP_PAGE);
  const answer = serverPage(request);
  if (isOfServer(pathname, request)) return answer;
  const late = new Promise<never>((_, reject) => setTimeout(reject, PATIENCE));
  return Promise.race([answer, late]).catch(() => appFile(APP_PAGE));
}

/** The server may answer with the app's page, which could be of another version than the files here: ours stands in for it. */
async function serverPage(request: Request): Promise<Response> {
  const response = await fetch(request);
  const isPage = response.headers.get('Content-Type')?.startsWith('text/html');
  return isPage && (await response.clone().text()).includes(APP_MARK) ? appFile(APP_PAGE) : response;
}

/** Asks the server first, so that what has changed arrives at the next start; on a slow line, at the one after that. */
async function latest(request: Request): Promise<Response> {
  const cache = await caches.open(COMMON);
  const last = await cache.match(request);
  const answer = readSetUp(request, cache);
  if (!last) return answer;
  const late = new Promise<Response>((resolve) => setTimeout(resolve, PATIENCE, last));
  return Promise.race([answer, late]).then(
    (response) => (response.ok ? response : last),
    () => last,
  );
}

/** Keeps what the server says, whether or not somebody still waits for it. */
async function readSetUp(request: Request, cache: Cache): Promise<Response> {
  const response = await fetchUntilSilent(request);
  if (!response.ok) return response;
  const text = await response.text();
  // What isn't JSON comes from a public network's sign-in page, or from a server that answers everything with a page.
  JSON.parse(text);
  const answer = new Response(text, { headers: headersOf(new URL(request.url).pathname) });
  // With a full storage the answer can still be used now.
  await cache.put(request, answer.clone()).catch(() => undefined);
  return answer;
}
