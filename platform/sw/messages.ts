/** What a page says to a service worker, and what it gets back. */
export interface Messages {
  /** Whether a page that runs this script of the app is of the worker's version. */
  isOwnPage: (script: string) => boolean;
  /** A page of the app has started; the app's addresses begin with these names. */
  started: (addresses: string[]) => void;
  /** To a new version that waits: take over if no other page is open, or if the user wants it. Answers whether it does. */
  takeOver: (isWanted?: boolean) => boolean;
  /**
   * To the version at work, before a new one takes over: end what was asked for by closed pages, or by all if the user wants it.
   * Answers when nothing is under way any more, or at once that another page is open.
   */
  makeWay: (isWanted?: boolean) => boolean;
  /** To a new version that waits: fetch the groups that were asked for since it was installed. */
  catchUp: () => void;
  /** From now on this group belongs on the device. Answers the addresses of its files that aren't there yet. */
  want: (group: string) => string[];
  /** The addresses that belong on the device and aren't there yet. */
  missing: () => string[];
}

/** What a service worker says to the pages: the server doesn't have a script any more that one of them needs. */
export const OUTDATED = 'outdated';

export type Answer<T> = { value: T } | { error: string };

/** Sends a message and waits for its answer. */
export function ask<Type extends keyof Messages>(
  worker: ServiceWorker,
  type: Type,
  ...values: Parameters<Messages[Type]>
): Promise<ReturnType<Messages[Type]>> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve, reject) => {
    port1.onmessage = ({ data }: MessageEvent<Answer<ReturnType<Messages[Type]>>>) => {
      port1.close();
      if ('error' in data) reject(new Error(data.error));
      else resolve(data.value);
    };
    worker.postMessage({ type, values }, [port2]);
  });
}
