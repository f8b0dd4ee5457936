// The page of a lesson that brings plugins of its own. Here it plays the part of the app for the built player, whose
// renderer and public names the plugins find as they know them. It speaks with the player that frames it.
import { WAITING } from '@platform/content-origin/types';
import type { NativeBridge, PlayerHost, PlayerUser, PlayerWindow } from '@platform/player/types';
import type { Bus } from './core/event-bus';
import type { StateWord } from './core/events';
import { onSeen } from './host/seen';
import type { ThemePlugin } from './lesson/elements/theme';
import { GUEST_RAISES, type Bookmark, type FromGuest, type GuestPlace, type ToGuest } from './lesson/guest/messages';
import type { DrovanRendererAPI } from './player/renderer-api';
import type { PluginManager } from './player/plugins/plugin-manager';

const BACK = 'renderer:device:back';

/** No content policy knows these calls to other servers. The page's headers refuse them too, but not in older web views. */
for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(window, name);

/** The player's public names, as far as they are needed here. */
interface Page extends PlayerWindow {
  guestHost: PlayerHost;
  currentUser: PlayerUser;
  DrovanRendererAPI: typeof DrovanRendererAPI;
  EventBus: Bus;
  AudioManager?: Record<'mute' | 'unmute', () => void>;
  Renderer?: { running: boolean; theme?: ThemePlugin };
  org: { drovan: { pluginframework: { pluginManager: PluginManager } } };
}

const page = window as unknown as Page;

function place(): GuestPlace {
  const api = page.DrovanRendererAPI;
  return {
    stageId: api.getCurrentStageId(),
    canGoBack: !!(api.getStageParam('previous') || api.getCurrentController()?.hasPrevious()),
    progress: page.Renderer?.theme?.progress ?? 0,
    note: String(api.getStageParam('instructions') ?? ''),
  };
}

function takeBookmark(): Bookmark | undefined {
  const theme = page.Renderer?.theme;
  if (!theme?._currentStage) return undefined;
  return { stageId: theme._currentStage, memory: theme.remember() };
}

function goOnAt({ stageId, memory }: Bookmark): void {
  const theme = page.Renderer?.theme;
  // The lesson begins again when a newer version without this stage has taken its place meanwhile.
  if (theme?.getStageDataById(stageId)) theme.goOnAt(stageId, memory);
}

async function begin({ launch, bookmark }: ToGuest & { type: 'start' }, player: MessagePort): Promise<void> {
  // All before the stage at which it goes on has been told already.
  let isAtStage = !bookmark;
  const tell = (message: FromGuest) => {
    if (isAtStage || message.type === 'failed') player.postMessage(message);
  };
  const keyboard = new Set<(height: number) => void>();
  let isMuted = false;
  const applySound = () => page.AudioManager?.[isMuted ? 'mute' : 'unmute']();

  page.nativeBridge = {
    showToast: () => undefined,
    // The player takes care of it.
    openInBrowser: async (url) => void open(url),
    onKeyboardHeight(listener) {
      keyboard.add(listener);
      return () => keyboard.delete(listener);
    },
  } satisfies NativeBridge;
  // Who plays is none of a lesson's business.
  const user = { uid: '', handle: '' };
  page.guestHost = createHost(tell, user);
  await import('./main');
  page.currentUser = user;

  const { EventBus, DrovanRendererAPI: api } = page;
  // Buttons have a look of their own here, as in a lesson's markup.
  api.getGameArea().dataset['lesson'] = '';
  // The app's fonts aren't here. Those of lessons have the letters that a phone may lack.
  document.documentElement.style.setProperty('--font', 'system-ui, NotoSans, sans-serif');
  // The controls stand around this page.
  page.org.drovan.pluginframework.pluginManager.pluginObjs['org.drovan.overlay'] = {} as never;
  watchBackButton(EventBus, tell);
  watchFaults(EventBus);
  for (const name of GUEST_RAISES) {
    EventBus.on(name, ({ target }) => {
      const word = typeof target === 'string' ? (target as StateWord) : undefined;
      tell({ type: 'event', name, word, place: place() });
    });
  }
  if (bookmark) {
    const stop = EventBus.on('renderer:content:start', async () => {
      stop();
      // Once the beginning is over.
      await Promise.resolve();
      isAtStage = true;
      goOnAt(bookmark);
      tell({ type: 'event', name: 'renderer:content:start', place: place() });
    });
  }
  onSeen((isSeen) => isSeen || tell({ type: 'bookmark', bookmark: takeBookmark() }));
  EventBus.on('renderer:content:start', applySound);

  player.onmessage = ({ data }: MessageEvent<ToGuest>) => {
    if (data.type === 'event') {
      EventBus.dispatch(data.name, data.target as never);
    } else if (data.type === 'back') {
      EventBus.dispatch(BACK);
    } else if (data.type === 'keyboard') {
      for (const listener of keyboard) listener(data.height);
    } else if (data.type === 'mute') {
      isMuted = data.isMuted;
      applySound();
    }
  };
  Reflect.apply(page.initializePreview, undefined, [launch]);
}

/** Of all that the player may ask the app, a lesson is answered this much. */
function createHost(tell: (message: FromGuest) => void, user: PlayerUser): PlayerHost {
  const answers: Partial<Record<string, (param: unknown) => unknown>> = {
    send: (event) => tell({ type: 'telemetry', event: String(event) }),
    getCurrentUser: () => Promise.resolve(user),
    showExitConfirmPopup: () => tell({ type: 'askToLeave' }),
    endPelmaCanvas: () => tell({ type: 'leave' }),
  };
  const handleAction = (name: string, params?: unknown[]) => {
    const answer = answers[name];
    return answer ? answer(params?.[0]) : Promise.reject(new Error(`A lesson can't ask for "${name}".`));
  };
  return {
    handleAction: handleAction as PlayerHost['handleAction'],
    onPlayFailed: () => tell({ type: 'failed', reason: 'The lesson gave up.' }),
  };
}

/** All that fails on this page is the lesson's. Of what nobody catches only taps count: a timer may just be late. */
function watchFaults(bus: Bus): void {
  const report = (error: unknown) => {
    if ((error as Partial<Error> | undefined)?.name !== WAITING) page.Renderer?.theme?.reportFault(error);
  };
  let isAnswering = false;
  const answer = () => {
    isAnswering = true;
    setTimeout(() => (isAnswering = false));
  };
  bus.onFailure = (error, type) => {
    console.error(`A listener of "${type}" failed`, error);
    report(error);
  };
  for (const type of ['pointerdown', 'pointerup', 'click', 'change', 'submit']) addEventListener(type, answer, true);
  addEventListener('error', ({ error }) => isAnswering && error && report(error));
}

/** The app has to know at any time whether a popup of the lesson takes the back button. */
function watchBackButton({ listeners }: Bus, tell: (message: FromGuest) => void): void {
  let held = listeners[BACK];
  Object.defineProperty(listeners, BACK, {
    enumerable: true,
    configurable: true,
    get: () => held,
    set(entries: typeof held) {
      held = entries;
      tell({ type: 'back', isTaken: !!entries?.length });
    },
  });
}

addEventListener('message', function start({ origin, data, ports: [player] }: MessageEvent<ToGuest>) {
  if (origin !== location.ancestorOrigins[0] || data?.type !== 'start') return;
  removeEventListener('message', start);
  begin(data, player).catch((error) =>
    player.postMessage({ type: 'failed', reason: String(error) } satisfies FromGuest),
  );
});
