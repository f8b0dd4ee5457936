// The script of the second origin's one page. It carries the requests of lessons to the player, and keeps the lessons apart.
//
// The same file serves the app at any address, so it trusts whoever frames it, but for the lessons that it serves. That harms
// nobody: it has no files and no secrets, and what is stored on this origin was left by lessons. The app, for its part, trusts
// nothing that comes out of this frame.
import { emptyStorage } from './storage';
import type { LoaderAnswer, LoaderOrder, LoaderOrders, LoaderState } from './types';

const WORKER = new URL('/sw.js', location.href).href;

const workers = navigator.serviceWorker;
const tell = (state: LoaderState) => parent.postMessage(state, '*');

async function guard(): Promise<void> {
  for (const registration of await workers.getRegistrations()) {
    if (registration.active && registration.active.scriptURL !== WORKER) await registration.unregister();
  }
  // Registering again takes seconds without a connection, and the browser looks for a new version by itself.
  if (!(await workers.getRegistration())?.active) await workers.register(WORKER);
  await workers.ready;
}

const orders = {
  guard,
  readStorage: () => ({ ...localStorage }),
  renewStorage: async (entries = {}) => {
    await emptyStorage(new URLSearchParams(location.search).get('folder') || '/');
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
    if (source !== parent || origin === location.origin) return;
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
