// The app's own files on the device. Each is kept under its address and its hash, so that two versions of the app share
// what hasn't changed, and neither ever gets a file of the other.
import { fetchUntilSilent } from '../http/silence';
import { headersOf } from './headers';
import { inSharedLanes } from './lanes';

export interface AppFiles {
  /** The beginning of each file's SHA-256 by its address, in the order in which they are fetched. */
  hashes: Record<string, string>;
  /** What the first screen needs. */
  first: string[];
  /** Files that are only fetched when the app asks for their group, or uses them. */
  groups: Record<string, string[]>;
  /** The name of the second origin's files, if this version has any. */
  contentOrigin?: string;
}

/** Put in by the build. No files in development. */
declare const __APP_FILES__: AppFiles;
const { hashes, first, groups } = __APP_FILES__;
export const { contentOrigin } = __APP_FILES__;

const FILES = 'app-files';
/** One empty entry for each group that the app has asked for, in whichever version. */
const WANTED = 'wanted-groups';

/** Without these the app doesn't run. A picture that somebody has changed on the server stops no version. */
const PROGRAM = /\.(html|css|js|json|wasm)$/;

const keyOf = (address: string) => `${location.origin}${address}?${hashes[address]}`;
/** Where the build leaves a copy of each file whose name stays the same in other versions. */
const copyOf = (address: string) =>
  `/by-hash/${hashes[address].replaceAll('/', '_')}/${address.slice(address.lastIndexOf('/') + 1)}`;
const markOf = (group: string) => `/${encodeURIComponent(group)}`;
const underWay = new Map<string, Promise<Response>>();

export const isAppFile = (address: string) => Object.hasOwn(hashes, address);

/** Answers from the device, or else from the server, and then keeps the file. */
export async function appFile(address: string): Promise<Response> {
  const kept = await caches.match(keyOf(address), { cacheName: FILES });
  if (kept) return hasHeadersOf(address, kept) ? kept : keepFile(address, kept);
  const response = underWay.get(address) ?? download(address).finally(() => underWay.delete(address));
  underWay.set(address, response);
  return (await response).clone();
}

/** An earlier version of the app kept what the server said, and so its mistakes. */
const hasHeadersOf = (address: string, { headers }: Response) =>
  Object.entries(headersOf(address)).every(([name, value]) => headers.get(name) === value);

async function download(address: string): Promise<Response> {
  let response!: Response;
  // The server may have a newer version of the app, and the browser an older file of this name.
  for (const request of [address, copyOf(address), new Request(address, { cache: 'reload' })]) {
    response = await fetchUntilSilent(request);
    if (await isOfThisVersion(response, address)) return keepFile(address, response);
  }
  return response;
}

async function isOfThisVersion(response: Response, address: string): Promise<boolean> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', await response.clone().arrayBuffer()));
  return btoa(String.fromCharCode(...digest)).startsWith(hashes[address]);
}

async function keepFile(address: string, response: Response): Promise<Response> {
  const file = new Response(await response.blob(), { headers: headersOf(address) });
  // With a full storage the file can still be used now.
  await (await caches.open(FILES)).put(keyOf(address), file.clone()).catch(() => undefined);
  return file;
}

export async function want(group: string): Promise<string[]> {
  await (await caches.open(WANTED)).put(markOf(group), new Response());
  return notKept(groups[group] ?? []);
}

export const missing = async () => notKept(await wantedFiles());

/** All files that are in no group, and those of the groups that were asked for. */
async function wantedFiles(): Promise<string[]> {
  const grouped = new Set(Object.values(groups).flat());
  const addresses = Object.keys(hashes).filter((address) => !grouped.has(address));
  for (const [group, files] of Object.entries(groups)) {
    if (await caches.match(markOf(group), { cacheName: WANTED })) addresses.push(...files);
  }
  return [...new Set(addresses)];
}

async function notKept(addresses: string[]): Promise<string[]> {
  const kept = new Set((await (await caches.open(FILES)).keys()).map(({ url }) => url));
  return addresses.filter((address) => !kept.has(keyOf(address)));
}

export const keepFirstScreen = () => keep(first);
export const keepAllWanted = async () => keep(await wantedFiles());

async function keep(addresses: string[]): Promise<void> {
  await inSharedLanes(await notKept(addresses), appFile);
  const lacking = (await notKept(addresses)).find((address) => PROGRAM.test(address));
  if (lacking) throw new Error(`The app's file ${lacking} could not be kept.`);
}

export async function removeOtherVersions(): Promise<void> {
  const cache = await caches.open(FILES);
  const ours = new Set(Object.keys(hashes).map(keyOf));
  for (const key of await cache.keys()) if (!ours.has(key.url)) await cache.delete(key);
}
