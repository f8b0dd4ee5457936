import { inSharedLanes } from './lanes';
import { ask } from './messages';

/** The pause after a failed attempt, unless the connection comes back sooner. Each further one is twice as long. */
const RETRY = 60_000;

/**
 * Puts a named group of the app's files on the device, for use without a connection and in every later version too. Rejects
 * when they can't be fetched now; they are then fetched at the next start.
 */
export async function keepAppFiles(group: string): Promise<void> {
  const worker = await activeWorker();
  try {
    await fetchMissing(() => ask(worker, 'want', group));
  } finally {
    const waiting = (await navigator.serviceWorker.getRegistration())?.waiting;
    if (waiting) ask(waiting, 'catchUp').catch((error) => console.warn(error));
  }
}

/**
 * Puts the app on the device, and tries until it is all there. Call it when the first screen stands: it uses the same line.
 * `addresses` are the first parts of those that belong to the app, and that it answers from the device.
 */
export async function keepApp(addresses: string[]): Promise<void> {
  for (let pause = RETRY; navigator.serviceWorker; pause *= 2) {
    try {
      const worker = await activeWorker();
      await ask(worker, 'started', addresses);
      return await fetchMissing(() => ask(worker, 'missing'));
    } catch (error) {
      console.warn("The app can't be used without a connection yet:", error);
      await nextChance(pause);
    }
  }
}

/** The service worker keeps what goes through it. The page drives this, since a browser stops a worker that takes long. */
async function fetchMissing(missing: () => Promise<string[]>): Promise<void> {
  const fetched = new Set<string>();
  // A group that is asked for meanwhile adds to what is missing.
  for (let addresses = await missing(); addresses.length; addresses = await missing()) {
    const lacking = addresses.find((address) => fetched.has(address));
    if (lacking) throw new Error(`The app's file ${lacking} could not be kept.`);
    await inSharedLanes(addresses, async (address) => (await fetch(address)).blob());
    for (const address of addresses) fetched.add(address);
  }
}

/** The service worker, once the page's requests go through it. The first call installs it. */
async function activeWorker(): Promise<ServiceWorker> {
  const workers = navigator.serviceWorker;
  if (workers.controller) return workers.controller;
  const { installing, waiting, active } = await workers.register('/sw.js', { updateViaCache: 'none' });
  const worker = (active ?? waiting ?? installing)!;
  while (worker.state !== 'activated') {
    if (worker.state === 'redundant') throw new Error('The service worker could not be installed.');
    await new Promise((resolve) => worker.addEventListener('statechange', resolve, { once: true }));
  }
  return worker;
}

function nextChance(pause: number): Promise<void> {
  return new Promise((resolve) => {
    const signal = AbortSignal.timeout(pause);
    signal.onabort = () => resolve();
    addEventListener('online', () => resolve(), { once: true, signal });
  });
}
