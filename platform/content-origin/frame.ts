import type { LoaderAnswer, LoaderOrder, LoaderOrders, LoaderState } from './types';

/** A frame tells nobody that its server is out of reach: after this time it counts as such. */
const PATIENCE = 15_000;

/** The loader of the second origin, in a frame of its own that no lesson can reach. */
export class Loader {
  private constructor(
    private readonly frame: HTMLIFrameElement,
    readonly origin: string,
    private readonly signal?: AbortSignal,
  ) {}

  /**
   * Rejects when the origin can't be had. It will be asked for the files below `folder`, a path with a closing "/". `signal`
   * takes it away.
   */
  static async open(origin: string, folder = '', signal?: AbortSignal): Promise<Loader> {
    signal?.throwIfAborted();
    const frame = document.createElement('iframe');
    frame.src = `${origin}/loader.html?${new URLSearchParams({ folder })}`;
    const remove = hideFrame(frame);
    signal?.addEventListener('abort', remove);
    try {
      await isReady(frame, origin, signal);
      return new Loader(frame, origin, signal);
    } catch (error) {
      remove();
      throw error;
    }
  }

  order<Name extends keyof LoaderOrders>(
    name: Name,
    value?: Parameters<LoaderOrders[Name]>[0],
    ...ports: MessagePort[]
  ): Promise<ReturnType<LoaderOrders[Name]>> {
    const { port1, port2 } = new MessageChannel();
    return new Promise((resolve, reject) => {
      this.signal?.throwIfAborted();
      this.signal?.addEventListener('abort', () => reject(this.signal?.reason));
      port1.onmessage = ({ data }: MessageEvent<LoaderAnswer>) => {
        port1.close();
        if ('reason' in data) reject(new Error(data.reason));
        else resolve(data.value as ReturnType<LoaderOrders[Name]>);
      };
      const order = { order: name, value } as LoaderOrder;
      this.frame.contentWindow?.postMessage(order, this.origin, [port2, ...ports]);
    });
  }
}

/**
 * Puts a frame into the page where other frames don't find it: those of a closed shadow tree are missing in `frames`, by
 * which pages of one origin reach each other. Answers the function that removes it.
 */
function hideFrame(frame: HTMLIFrameElement): () => void {
  const host = document.createElement('div');
  host.hidden = true;
  host.attachShadow({ mode: 'closed' }).append(frame);
  document.body.append(host);
  return () => host.remove();
}

function isReady(frame: HTMLIFrameElement, origin: string, signal?: AbortSignal): Promise<void> {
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
