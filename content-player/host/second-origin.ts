import { contentStage } from '@platform/content-origin';
import type { StorageOwner } from '@platform/content-origin/kept-storage';
import { TURN, type LinkMessage } from '@platform/content-origin/types';
import { EventBus } from '../core/event-bus';
import { AppLables } from '../core/texts';
import { openInBrowser } from './app-window';
import { findFile, serveFiles, type ServedFiles } from './lesson-files';
import { appWindow } from './page';
import { isSeen, onSeen } from './seen';

/** The foreign code of one play. */
export interface ForeignLesson extends ServedFiles {
  /** The path of its first page, with a query if it needs one. */
  page: string;
  /** Shows one of its files to which it links, such as a document, until `turn` aborts. */
  openFile?: (address: string, turn: AbortSignal) => void;
  /** Who finds again what it has stored. Without an owner it begins and ends with nothing. */
  owner?: StorageOwner;
}

/**
 * Plays a lesson on the second origin, where it is served its own files and finds no storage of another. `show` puts its frame
 * into the page. It goes when `turn` aborts: with `play`, or when a lesson that the user has opened above this page needs the
 * origin. In that case `show` is called again once she has come back. A page that is covered while it still opens waits, too.
 * Rejects where there is no such origin.
 */
export async function playOnSecondOrigin(
  lesson: ForeignLesson,
  play: AbortSignal,
  show: (frame: HTMLIFrameElement, turn: AbortSignal) => void,
): Promise<void> {
  for (;;) {
    await untilSeen(play);
    if (play.aborted) return;
    await takeTurn(play, async (turn) => {
      const { port1, port2 } = new MessageChannel();
      // No cookie, and no address that another lesson has noted, leads there.
      const folder = `/${crypto.randomUUID()}/`;
      serveFiles(lesson, folder, port1);
      turn.addEventListener('abort', () => port1.close());
      const home = await (appWindow?.contentStage ?? contentStage).begin(port2, lesson.owner);
      turn.throwIfAborted();
      openLinks(new URL(home).origin, turn, (link) => {
        const address = findFile(lesson, folder, new URL(link).pathname.replace(new URL(home).pathname, '/'));
        if (address) lesson.openFile?.(address, turn);
      });
      const frame = createFrame(home + folder.slice(1) + lesson.page);
      turn.addEventListener('abort', () => frame.remove());
      show(frame, turn);
    });
  }
}

/** What plays in it opens no windows and no dialogs, and has no camera and no microphone. */
function createFrame(src: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  Object.assign(frame, { title: 'Lesson', allow: 'autoplay; fullscreen', src });
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-forms');
  frame.style.cssText = 'border: 0; background: #fff';
  return frame;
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

/**
 * Opens what the lesson's pages ask for, but only when the user has just tapped. What lies on their own origin is `openFile`'s:
 * in a window of its own, a page would outlive the play.
 */
function openLinks(origin: string, turn: AbortSignal, openFile: (link: string) => void): void {
  const hear = (message: MessageEvent<Partial<LinkMessage> | undefined>) => {
    const link = message.origin === origin && message.data?.link;
    if (typeof link !== 'string' || !navigator.userActivation.isActive) return;
    if (URL.canParse(link) && new URL(link).origin === origin) return openFile(link);
    openInBrowser(link).catch((error) => {
      console.error(error);
      EventBus.dispatch('renderer:toast:show', undefined, { type: 'error', message: AppLables.somethingWrong });
    });
  };
  addEventListener('message', hear, { signal: turn });
}
