// The script of the second origin's one page. It carries the requests of lessons to the player, and cleans up after them.
import { emptyStorage } from './storage';
import { APP_ORIGIN, type LoaderAnswer, type LoaderOrder, type LoaderOrders, type LoaderState } from './types';

const WORKER = new URL('/sw.js', location.href).href;
const SCOPE = new URL('/', location.href).href;

/** Work that a lesson can leave to a service worker; not in every browser. */
interface Background {
  backgroundFetch?: {
    getIds(): Promise<string[]>;
    get(id: string): Promise<{ abort(): Promise<boolean> } | undefined>;
  };
}

const workers = navigator.serviceWorker;
const tell = (state: LoaderState) => parent.postMessage(state, APP_ORIGIN);

/** Puts back the service worker that serves all lessons, as each of them can remove or replace it. */
async function guard(): Promise<void> {
  for (const registration of await workers.getRegistrations()) {
    const { scope, active } = registration;
    if (scope !== SCOPE || (active && active.scriptURL !== WORKER)) await registration.unregister();
  }
  // Registering again takes seconds without a connection, and the browser looks for a new version by itself.
  if (!(await workers.getRegistration())?.active) await workers.register(WORKER);
  const registration = await workers.ready;
  await registration.navigationPreload.disable();
  const { backgroundFetch } = registration as Background;
  for (const id of (await backgroundFetch?.getIds()) ?? []) await (await backgroundFetch?.get(id))?.abort();
}

const orders = {
  readStorage: () => ({ ...localStorage }),
  reset: async (entries = {}) => {
    await guard();
    await emptyStorage();
    for (const [name, value] of Object.entries(entries)) localStorage.setItem(name, value);
  },
  serve: (_, player) => {
    workers.onmessage = (request) => player?.postMessage(request.data, [...request.ports]);
  },
} satisfies {
  [Name in keyof LoaderOrders]: (value?: Parameters<LoaderOrders[Name]>[0], port?: MessagePort) => unknown;
};

async function start(): Promise<void> {
  await guard();
  addEventListener('message', async ({ source, origin, data, ports: [reply, port] }: MessageEvent<LoaderOrder>) => {
    if (source !== parent || origin !== APP_ORIGIN) return;
    const run: (value?: never, port?: MessagePort) => unknown = orders[data.order];
    const answer = await Promise.resolve(run(data.value as never, port)).then(
      (value): LoaderAnswer => ({ value }),
      (error: Error): LoaderAnswer => ({ reason: error.message }),
    );
    reply?.postMessage(answer);
  });
}

start().then(
  () => tell({ type: 'ready' }),
  (error: Error) => tell({ type: 'failed', reason: error.message }),
);
