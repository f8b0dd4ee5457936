import { contentOrigin } from '@platform/content-origin';
import { Loader } from '@platform/content-origin/frame';
import { openPreferences } from '@platform/preferences';
import { serveFiles, type ServedFiles } from './lesson-files';

/** How often the service worker is looked after that a lesson can remove. */
const GUARD_INTERVAL = 1000;
/** The entry that names the lesson to which the storage of the second origin belongs. */
const OWNER = '';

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
 * Gives the second origin to one lesson, until `signal` aborts: it is served its own files, and finds no storage of another.
 * Answers the address of the origin. Rejects where there is none.
 */
export async function openSecondOrigin(lesson: ForeignLesson, signal: AbortSignal): Promise<string> {
  const origin = await secondOrigin();
  if (origin === location.origin) throw new Error("Foreign code can't run on the app's own origin.");
  await keepServiceWorker(origin);
  const loader = await Loader.open(origin, lesson.folder, signal);
  await handOver(loader, lesson.id);

  const { port1, port2 } = new MessageChannel();
  serveFiles(lesson, port1);
  await loader.order('serve', undefined, port2);
  signal.throwIfAborted();
  signal.addEventListener('abort', () => port1.close());
  return origin;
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
  const owner = await kept.getString(OWNER, '');
  if (id && owner === id) return;
  if (owner) await kept.putString(owner, JSON.stringify(await loader.order('readStorage')));
  await kept.putString(OWNER, '');
  await loader.order('renewStorage', id ? JSON.parse(await kept.getString(id, '{}')) : {});
  await kept.putString(OWNER, id);
}
