import type { LoaderAnswer, LoaderOrder, LoaderOrders, LoaderState } from './types';

/** In ms. A frame tells nobody that its server is out of reach, but the browser's own page, which stands there then, says nothing. */
const TIME_TO_BEGIN = 1000;
/** After this time it counts as out of reach in any case. */
const PATIENCE = 15_000;
/** A loader that needs longer has been stopped by a lesson, or waits for something that one holds. */
const ORDER_PATIENCE = 5000;

/** The loader of the second origin, in a frame of its own that no lesson can reach. */
export class Loader {
  private constructor(
    private readonly frame: HTMLIFrameElement,
    private readonly origin: string,
    /** What the addresses of lessons begin with. */
    readonly home: string,
    readonly close: () => void,
  ) {}

  /** That of one version of the app. Rejects when it can't be had. */
  static async open(origin: string, version: string): Promise<Loader> {
    const home = `${origin}/${version}-`;
    const frame = document.createElement('iframe');
    frame.src = `${home}loader.html`;
    const close = hideFrame(frame);
    try {
      await isReady(frame, origin);
      return new Loader(frame, origin, home, close);
    } catch (error) {
      close();
      throw error;
    }
  }

  order<Name extends keyof LoaderOrders>(
    name: Name,
    value?: Parameters<LoaderOrders[Name]>[0],
    ...ports: MessagePort[]
  ): Promise<ReturnType<LoaderOrders[Name]>> {
    const { port1, port2 } = new MessageChannel();
    return new Promise<ReturnType<LoaderOrders[Name]>>((resolve, reject) => {
      setTimeout(() => reject(new Error(`${this.origin} is stuck at "${name}".`)), ORDER_PATIENCE);
      port1.onmessage = ({ data }: MessageEvent<LoaderAnswer>) => {
        if ('reason' in data) reject(new Error(data.reason));
        else resolve(data.value as ReturnType<LoaderOrders[Name]>);
      };
      const order = { order: name, value } as LoaderOrder;
      this.frame.contentWindow?.postMessage(order, this.origin, [port2, ...ports]);
    }).finally(() => port1.close());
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

function isReady(frame: HTMLIFrameElement, origin: string): Promise<void> {
  const waiting = new AbortController();
  const limit = setTimeout(() => waiting.abort(), PATIENCE);
  return new Promise<void>((resolve, reject) => {
    waiting.signal.onabort = () => reject(new Error(`${origin} doesn't answer.`));
    let hasBegun = false;
    const hear = (event: MessageEvent<LoaderState>) => {
      if (event.source !== frame.contentWindow || event.origin !== origin) return;
      hasBegun = true;
      if (event.data.type === 'failed') reject(new Error(event.data.reason));
      if (event.data.type === 'ready') resolve();
    };
    addEventListener('message', hear, { signal: waiting.signal });
    frame.addEventListener('load', () => setTimeout(() => hasBegun || waiting.abort(), TIME_TO_BEGIN));
  }).finally(() => {
    clearTimeout(limit);
    waiting.abort();
  });
}
