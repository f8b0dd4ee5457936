/** Milliseconds for which a page that has just gone may still hold a file. */
const RELEASE_TIME = 3000;

/** Storage that a page may have divided further; not in every browser. */
interface Buckets {
  keys(): Promise<string[]>;
  delete(name: string): Promise<void>;
}

/** Removes all that the pages of this origin have stored, so that one in `folder` finds nothing. */
export async function emptyStorage(folder: string): Promise<void> {
  localStorage.clear();
  sessionStorage.clear();
  removeCookies(folder);
  const buckets = (navigator as { storageBuckets?: Buckets }).storageBuckets;
  await Promise.all([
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
  });

/** A page sees the cookies of all folders above it, so it must find none there. Scripts can read them only from below. */
function removeCookies(folder: string): void {
  const own = location.href;
  history.replaceState(null, '', folder);
  const names = document.cookie.split('; ').map((cookie) => cookie.split('=')[0]);
  const steps = folder.split('/');
  const paths = steps.flatMap((_, depth) => [steps.slice(0, depth).join('/'), `${steps.slice(0, depth).join('/')}/`]);
  for (const name of names) {
    for (const path of paths) document.cookie = `${name}=; Max-Age=0; Path=${path || '/'}`;
  }
  history.replaceState(null, '', own);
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
