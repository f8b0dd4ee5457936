import type { LoaderState } from './types';

/** A frame tells nobody that its server is out of reach: after this time it counts as such. */
const PATIENCE = 15_000;

/** Points a frame to the loader of `origin`. The loader will be asked for the files below `folder`, a path with a closing "/". */
export function loaderAddress(origin: string, folder = ''): string {
  return `${origin}/loader.html?${new URLSearchParams({ folder })}`;
}

/** Resolves when the loader in the frame can show pages; rejects when it can't, or when `signal` aborts. */
export function loaderReady(frame: HTMLIFrameElement, signal?: AbortSignal): Promise<void> {
  const { origin } = new URL(frame.src);
  const waiting = new AbortController();
  const limit = setTimeout(() => waiting.abort(), PATIENCE);
  signal?.addEventListener('abort', () => waiting.abort());
  return new Promise<void>((resolve, reject) => {
    waiting.signal.onabort = () => reject(new Error(`${origin} doesn't answer.`));
    const hear = (event: MessageEvent<LoaderState>) => {
      if (event.source !== frame.contentWindow || event.origin !== origin) return;
      if (event.data.type === 'failed') reject(new Error(event.data.reason));
      else resolve();
    };
    addEventListener('message', hear, { signal: waiting.signal });
  }).finally(() => {
    clearTimeout(limit);
    waiting.abort();
  });
}
