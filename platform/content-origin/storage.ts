import { APP_ORIGIN, EMPTY_PAGE } from './types';

/** Milliseconds for which a page that has just gone may still hold something. */
const RELEASE_TIME = 3000;

/** In a frame of another site no other cookies can be set, or deleted. */
const KINDS = ['Secure; SameSite=None', 'Secure; SameSite=None; Partitioned'];
const names = location.hostname.split('.');
/** Those for which a page here can set cookies. */
const DOMAINS = names.map((_, index) => names.slice(index).join('.'));
/** Then the app's own servers get cookies of lessons, too. */
export const isOnDomainOfApp = DOMAINS.some((name) => name.includes('.') && APP_ORIGIN.endsWith(`.${name}`));
/** The folders of the app's own servers. */
const APP_FOLDERS = ['api', 'quorvel/api', 'assets', 'by-hash', 'content-player'];

/** What the app keeps of a lesson's local storage, in entries and characters. */
const [MAX_ENTRIES, MAX_LENGTH] = [10_000, 1_000_000];

/** Storage that a page may have divided further; not in every browser. */
interface Buckets {
  keys(): Promise<string[]>;
  delete(name: string): Promise<void>;
}

/** Nothing when there is more than the app keeps: hundreds of thousands of entries take minutes to read. */
export function readStorage(): Record<string, string> | undefined {
  if (localStorage.length > MAX_ENTRIES) return undefined;
  const entries = { ...localStorage };
  return Object.entries(entries).join('').length > MAX_LENGTH ? undefined : entries;
}

/** Removes all that the pages of this origin have stored. Rejects when something can't be removed. */
export async function emptyStorage(): Promise<void> {
  localStorage.clear();
  sessionStorage.clear();
  const buckets = (navigator as { storageBuckets?: Buckets }).storageBuckets;
  await Promise.all([
    removeCookies(),
    ...(await indexedDB.databases()).map(({ name }) => removeDatabase(name!)),
    ...(await caches.keys()).map((name) => caches.delete(name)),
    ...((await buckets?.keys()) ?? []).map((name) => buckets?.delete(name)),
    removeFiles(Date.now() + RELEASE_TIME),
  ]);
}

const removeDatabase = (name: string) =>
  new Promise<void>((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = () => resolve();
    request.onerror = () => reject(request.error);
    setTimeout(() => reject(new Error(`The database "${name}" of another lesson is still in use.`)), RELEASE_TIME);
  });

/**
 * Cookies go with every request, and many large ones make servers refuse it. If the app is on the same domain, its own servers
 * get them too, and a lesson may have set them for one of their folders alone.
 */
async function removeCookies(): Promise<void> {
  const forget = (page: Document, path: string) => {
    for (const cookie of page.cookie.split('; ').filter(Boolean)) {
      for (const domain of ['', ...DOMAINS.map((name) => `Domain=${name}; `)]) {
        for (const kind of KINDS)
          page.cookie = `${cookie.replace(/=.*/, '=')}; Max-Age=0; Path=${path}; ${domain}${kind}`;
      }
    }
  };
  forget(document, '/');
  if (!isOnDomainOfApp) return;
  await Promise.all(
    APP_FOLDERS.map(async (folder) => {
      const page = await openPage(`/${folder}/${EMPTY_PAGE}`);
      const steps = folder.split('/').map((_, index, all) => `/${all.slice(0, index + 1).join('/')}`);
      for (const path of steps) [path, `${path}/`].forEach((each) => forget(page, each));
      page.defaultView?.frameElement?.remove();
    }),
  );
}

/** A page sees only the cookies of its own path. */
async function openPage(address: string): Promise<Document> {
  const frame = Object.assign(document.createElement('iframe'), { src: address });
  await new Promise((loaded) => {
    frame.onload = loaded;
    document.body.append(frame);
  });
  if (!frame.contentDocument) throw new Error(`There is no page at ${address}.`);
  return frame.contentDocument;
}

async function removeFiles(deadline: number): Promise<void> {
  const root = await navigator.storage.getDirectory();
  try {
    for await (const name of root.keys()) await root.removeEntry(name, { recursive: true });
  } catch (error) {
    if (Date.now() > deadline) throw error;
    await new Promise((resolve) => setTimeout(resolve, 100));
    await removeFiles(deadline);
  }
}
