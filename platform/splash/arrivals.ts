// The ways on which links and files reach the app while it runs.
import { discardReceived, findForgotten, receive } from './inbox';
import { noteOriginal, type Original } from './originals';
import { dropFile, knownActions, onQueuedByOtherTab, queueLaunchAction } from './queue';

/** What an installed app is started with, or brought to the front for. */
interface Launch {
  targetURL?: string;
  files: readonly Original[];
}
type InstalledWindow = { launchQueue?: { setConsumer(consumer: (launch: Launch) => void): void } };

/** Set once this window has taken the launch that opened it: a browser tells of that again after each reload. */
const LAUNCH_TAKEN = 'launch-taken';

/**
 * Until `signal` ends it, queues what is dropped on the window, opened with the installed app or opened in another tab,
 * and then calls `onQueued`. Resolves when the files are queued that earlier runs could not note.
 */
export async function watchArrivals(onQueued: () => void, signal: AbortSignal): Promise<void> {
  const take = (queued: Promise<void>) =>
    void queued.then(onQueued, (error) => console.error('A file was not taken', error));
  onQueuedByOtherTab(onQueued, signal);
  onDrop((files) => take(queueFiles(files)), signal);
  onLaunch(({ targetURL, files }) => {
    if (files.length) return take(queueOpened(files));
    if (!targetURL || new URL(targetURL).pathname === '/') return;
    queueLaunchAction({ type: 'DEEPLINK', payload: { url: targetURL } });
    onQueued();
  });

  const known = () => knownActions().map(({ payload }) => String(payload?.['filePath']));
  const forgotten = await findForgotten(known).catch((error) => console.warn('The inbox was not read', error));
  for (const filePath of forgotten ?? []) {
    queueLaunchAction({ type: 'IMPORT', payload: { filePath, isSenderUnknown: true } });
  }
}

/** Nothing waits for this file any more: a restart doesn't hand it out again, and its copy goes. */
export async function finishFile(filePath: string): Promise<void> {
  dropFile(filePath);
  await discardReceived(filePath);
}

async function queueFiles(files: File[]): Promise<void> {
  for (const file of files) queueLaunchAction({ type: 'IMPORT', payload: { ...(await receive(file)) } });
}

async function queueOpened(originals: readonly Original[]): Promise<void> {
  for (const original of originals) {
    const received = await receive(await original.getFile());
    noteOriginal(received.filePath, original);
    queueLaunchAction({ type: 'IMPORT', payload: { ...received } });
  }
}

function onDrop(take: (files: File[]) => void, signal: AbortSignal): void {
  // A picture of the app's own pages counts as a file too when it is dragged.
  let isOwnDrag = false;
  addEventListener('dragstart', () => (isOwnDrag = true), { signal });
  addEventListener('dragend', () => (isOwnDrag = false), { signal });
  const accept = (event: DragEvent) => {
    if (isOwnDrag || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    if (event.type === 'drop') take([...event.dataTransfer.files]);
  };
  addEventListener('dragover', accept, { signal });
  addEventListener('drop', accept, { signal });
}

function onLaunch(take: (launch: Launch) => void): void {
  const isReloaded = !!sessionStorage.getItem(LAUNCH_TAKEN);
  sessionStorage.setItem(LAUNCH_TAKEN, 'true');
  const [{ name: firstAddress }] = performance.getEntriesByType('navigation');
  // The launches that have waited are told at once. The link that opened the page was taken from its address.
  let hasWaited = true;
  (window as InstalledWindow).launchQueue?.setConsumer((launch) => {
    const isKnown = hasWaited && (isReloaded || (!launch.files.length && launch.targetURL === firstAddress));
    if (!isKnown) take(launch);
  });
  hasWaited = false;
}
