declare const self: ServiceWorkerGlobalScope;

/** The requests that aren't answered yet, by the way to end them. */
const underWay = new Map<() => void, FetchEvent>();

/** Passes the answer on, unless the request is ended before it is there. */
export function untilEnded(event: FetchEvent, answer: Promise<Response>): Promise<Response> {
  return new Promise((resolve, reject) => {
    const end = () => reject(new Error('A newer version of the app goes to work.'));
    underWay.set(end, event);
    answer.then(resolve, reject).finally(() => underWay.delete(end));
  });
}

/**
 * Ends the requests of closed pages, or those of all, and spares a window that is being opened: it is no page yet. Resolves when
 * the others are answered.
 */
export async function endRequests(ofAll: boolean): Promise<void> {
  // Frames and workers ask in their own name.
  const open = ofAll ? [] : await self.clients.matchAll({ type: 'all' });
  for (const [end, { clientId, request }] of underWay)
    if (!open.some(({ id }) => id === clientId) && request.destination !== 'document') end();
  await Promise.allSettled([...underWay.values()].map(({ handled }) => handled));
}
