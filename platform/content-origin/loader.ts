// The script of the second origin's one page. It frames a downloaded page and carries its requests to the player.
import type { LoaderState, OpenPage } from './types';

/** Filled in by the server of this origin. */
const APP_ORIGIN = document.documentElement.dataset['appOrigin']!;

const tell = (state: LoaderState) => parent.postMessage(state, APP_ORIGIN);

async function start(): Promise<void> {
  const workers = navigator.serviceWorker;
  // Registering again takes seconds without a connection, and the browser looks for a new version by itself.
  if (!(await workers.getRegistration())?.active) await workers.register('/sw.js');
  await workers.ready;

  addEventListener('message', ({ source, origin, data, ports: [player] }: MessageEvent<OpenPage>) => {
    if (source !== parent || origin !== APP_ORIGIN || data.type !== 'open') return;
    workers.onmessage = (request) => player.postMessage(request.data, [...request.ports]);
    const frame = document.createElement('iframe');
    frame.title = 'Content';
    frame.allow = 'autoplay; fullscreen; microphone';
    frame.src = data.page;
    document.body.replaceChildren(frame);
  });
}

start().then(
  () => tell({ type: 'ready' }),
  (error: Error) => tell({ type: 'failed', reason: error.message }),
);
