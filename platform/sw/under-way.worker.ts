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

/** Ends the requests of all pages but these, and spares a window that is being opened: it is no page yet. */
export function endRequests(pages: string[]): void {
  for (const [end, { clientId, request }] of underWay)
    if (!pages.includes(clientId) && request.destination !== 'document') end();
}
