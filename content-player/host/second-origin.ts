import { contentOrigin } from '@platform/content-origin';
import { Loader } from '@platform/content-origin/frame';
import { openPreferences } from '@platform/preferences';
import { serveFiles, type ServedFiles } from './lesson-files';
import { isSeen, onSeen } from './seen';

/** How often the service worker is looked after that a lesson can remove. */
const GUARD_INTERVAL = 1000;
/** The entry that names the lesson to which the storage of the second origin belongs. */
const OWNER = '';
/** All lessons of all players take turns under this name. */
const TURN = 'second-origin';

let keeper: Loader | undefined;

/** The foreign code of one play. */
export interface ForeignLesson extends ServedFiles {
  /** A path on the second origin with a closing "/". Only what lies below it is served. */
  folder: string;
  /** Under this id it finds again what it has stored. Without one it begins and ends with nothing. */
  id?: string;
}

const secondOrigin = async (): Promise<string> => new URL(await contentOrigin()).origin;

/** Whether a page comes from the second origin itself, as streamed web pages may. */
export const isFromSecondOrigin = (page: URL): Promise<boolean> =>
  secondOrigin().then(
    (origin) => origin === page.origin,
    () => false,
  );

/**
 * Plays a lesson on the second origin, where it is served its own files and finds no storage of another. `show` puts it into
 * the page, and takes it away when its signal aborts: with `play`, or when a lesson that the user has opened above this page
 * needs the origin. In that case it is called again once she has come back. A page that is covered while it still opens waits,
 * too. Rejects where there is no such origin.
 */
export async function playOnSecondOrigin(
  lesson: ForeignLesson,
  play: AbortSignal,
  show: (origin: string, turn: AbortSignal) => void,
): Promise<void> {
  const origin = await secondOrigin();
  if (origin === location.origin) throw new Error("Foreign code can't run on the app's own origin.");
  for (;;) {
    await untilSeen(play);
    if (play.aborted) return;
    await takeTurn(play, async (turn) => {
      await prepare(origin, lesson, turn);
      show(origin, turn);
    });
  }
}

/** Has the lesson that holds the origin let go of it, and holds it until another one wants it. */
async function takeTurn(play: AbortSignal, begin: (turn: AbortSignal) => Promise<void>): Promise<void> {
  const wishes = new BroadcastChannel(TURN);
  const wish = new AbortController();
  wishes.onmessage = () => wish.abort();
  wishes.postMessage('');
  const turn = AbortSignal.any([play, wish.signal]);
  try {
    await navigator.locks.request(TURN, { signal: play }, () => begin(turn).then(() => ended(turn)));
  } catch (error) {
    if (!turn.aborted) throw error;
  } finally {
    wishes.close();
  }
}

const ended = (signal: AbortSignal) =>
  new Promise<void>((resolve) => (signal.aborted ? resolve() : signal.addEventListener('abort', () => resolve())));

/** Until the user sees this page, or the play has ended. */
async function untilSeen(play: AbortSignal): Promise<void> {
  if (isSeen()) return;
  let stop = () => {};
  const seen = new Promise<void>((resolve) => (stop = onSeen((isSeen) => isSeen && resolve())));
  await Promise.race([seen, ended(play)]);
  stop();
}

async function prepare(origin: string, lesson: ForeignLesson, turn: AbortSignal): Promise<void> {
  // Without a connection that can take long, and another lesson may wait for the turn.
  await Promise.race([keepServiceWorker(origin), ended(turn)]);
  const loader = await Loader.open(origin, lesson.folder, turn);
  await handOver(loader, lesson.id);
  const { port1, port2 } = new MessageChannel();
  serveFiles(lesson, port1);
  turn.addEventListener('abort', () => port1.close());
  await loader.order('serve', undefined, port2);
}

/**
 * A lesson can remove the service worker that serves all of them. As long as a page of the origin lives it can be put back,
 * without a connection too, so one stays for as long as the player does.
 */
async function keepServiceWorker(origin: string): Promise<void> {
  if (keeper) return keeper.order('guard');
  // The first lesson needn't wait for it.
  Loader.open(origin).then((loader) => {
    keeper = loader;
    setInterval(() => void loader.order('guard').catch(console.error), GUARD_INTERVAL);
  }, console.error);
}

/**
 * All lessons share the storage of that origin, so it belongs to one at a time. What the one before has stored is kept on the
 * app's side meanwhile. In this order nothing is lost, and nothing given to another, wherever the app is closed.
 */
async function handOver(loader: Loader, id = ''): Promise<void> {
  const kept = openPreferences('web-lessons');
  // The player of another lesson may have written it since.
  kept.refresh();
  const owner = await kept.getString(OWNER, '');
  if (id && owner === id) return;
  if (owner) await kept.putString(owner, JSON.stringify(await loader.order('readStorage')));
  await kept.putString(OWNER, '');
  await loader.order('renewStorage', id ? JSON.parse(await kept.getString(id, '{}')) : {});
  await kept.putString(OWNER, id);
}
