// The script of the second origin's one page. It carries the requests of lessons to the player, and cleans up after them.
import { emptyStorage, isOnDomainOfApp, readStorage } from './storage';
import {
  APP_ORIGIN,
  EMPTY_PAGE,
  versionOf,
  type LoaderAnswer,
  type LoaderOrder,
  type LoaderOrders,
  type LoaderState,
} from './types';

/** What is served to the lessons of this version. */
const LESSONS = location.origin + versionOf(location.pathname);
/** In the folders of the app's servers, `emptyStorage` looks for cookies. The service worker of any version will do there. */
const ALL = `${location.origin}/`;
const SCOPES = isOnDomainOfApp ? [LESSONS, ALL] : [LESSONS];
const scriptFor = (scope: string) => `${scope}sw.js`;

/** Work that a lesson can leave to a service worker; not in every browser. */
interface Background {
  backgroundFetch?: {
    getIds(): Promise<string[]>;
    get(id: string): Promise<{ abort(): Promise<boolean> } | undefined>;
  };
}

/** In ms. Nothing tells that a registration has gone. */
const GUARD_PAUSE = 1000;

const workers = navigator.serviceWorker;
const tell = (state: LoaderState) => parent.postMessage(state, APP_ORIGIN);

/** Puts back the service worker that serves all lessons, as each of them can remove or replace it. Other versions keep theirs. */
async function guard(): Promise<void> {
  const served = new Set<string>();
  for (const registration of await workers.getRegistrations()) {
    const { scope, active } = registration;
    if (scope !== ALL && workerOf(registration).scriptURL !== scriptFor(scope)) await registration.unregister();
    else if (active) served.add(scope);
  }
  // Registering again takes seconds without a connection, and the browser looks for a new version by itself.
  for (const scope of SCOPES.filter((scope) => !served.has(scope))) {
    const worker = workerOf(await workers.register(scriptFor(LESSONS), { scope }));
    while (worker.state !== 'activated') await new Promise((changed) => (worker.onstatechange = changed));
  }
  for (const registration of await workers.getRegistrations()) if (registration.active) await stopFetches(registration);
}

const workerOf = ({ active, waiting, installing }: ServiceWorkerRegistration) => (active ?? waiting ?? installing)!;

async function stopFetches(registration: ServiceWorkerRegistration & Background): Promise<void> {
  await registration.navigationPreload.disable();
  const { backgroundFetch } = registration;
  for (const id of (await backgroundFetch?.getIds()) ?? []) await (await backgroundFetch?.get(id))?.abort();
}

const orders = {
  readStorage,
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

async function answerTo({ order, value }: LoaderOrder, port?: MessagePort): Promise<LoaderAnswer> {
  try {
    if (!Object.hasOwn(orders, order)) throw new Error(`The second origin knows no "${order}".`);
    const run: (value?: never, port?: MessagePort) => unknown = orders[order];
    return { value: await run(value as never, port) };
  } catch (error) {
    return { reason: (error as Error).message };
  }
}

/** Also during a play: the app may be closed in it, and next be opened without a connection. */
function keepGuarding(): void {
  setTimeout(() => guard().catch(console.error).finally(keepGuarding), GUARD_PAUSE);
}

async function start(): Promise<void> {
  tell({ type: 'begun' });
  await guard();
  keepGuarding();
  // What a lesson has removed can be put back without a connection as long as a page lives there: for `LESSONS`, this one.
  if (isOnDomainOfApp) document.body.append(Object.assign(document.createElement('iframe'), { src: `/${EMPTY_PAGE}` }));
  addEventListener('message', async ({ source, origin, data, ports: [reply, port] }: MessageEvent<LoaderOrder>) => {
    if (source === parent && origin === APP_ORIGIN) reply?.postMessage(await answerTo(data, port));
  });
}

start().then(
  () => tell({ type: 'ready' }),
  (error: Error) => tell({ type: 'failed', reason: error.message }),
);
