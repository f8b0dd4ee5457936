import type { NextVersion } from './types';

declare const self: ServiceWorkerGlobalScope;

/** A page says nothing when it is of a version that doesn't know the question, or when its own second origin can't be had. */
const PATIENCE = 30_000;

/**
 * For the app's service worker, as it is installed: has a page put this version's second origin on the phone, since the next
 * start may be one without a connection. Rejects when that fails, or when no page is open: the present version, which has its
 * own, then goes on.
 */
export async function fetchContentOrigin(version: string): Promise<void> {
  const answers = new Map<string, Promise<boolean>>();
  for (const end = Date.now() + PATIENCE; Date.now() < end;) {
    // The app may be closed and opened again meanwhile.
    for (const page of await openPages()) if (!answers.has(page.id)) answers.set(page.id, ask(page, version));
    const pause = new Promise<undefined>((resolve) => setTimeout(resolve, 500));
    const isThere = await Promise.race([...answers.values(), pause]);
    if (isThere) return;
    if (isThere === false) throw new Error('The second origin of this version could not be fetched.');
  }
  if (!(await openPages()).length) throw new Error('The app was closed before its second origin was there.');
}

/** The windows and tabs of the app. */
export async function openPages(): Promise<readonly WindowClient[]> {
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return pages.filter(({ frameType }) => frameType !== 'nested');
}

function ask(page: WindowClient, contentOrigin: string): Promise<boolean> {
  const { port1, port2 } = new MessageChannel();
  page.postMessage({ contentOrigin } satisfies NextVersion, [port2]);
  return new Promise((resolve) => (port1.onmessage = ({ data }) => resolve(data)));
}
