import { isRecord } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import type { StateWord } from '../../core/events';
import type { LessonRenderer } from '../../core/lesson';
import { content, globalConfig, isStreamingContent, muted, Renderer } from '../../core/state';
import { AppLables } from '../../core/texts';
import { onKeyboard } from '../../host/keyboard';
import { playOnSecondOrigin } from '../../host/second-origin';
import { contentExitCall, exitApp } from '../../player/exit';
import { splashScreen } from '../../player/splash';
import { onStandstill } from '../../player/standstill';
import { pageElement, removeHtmlElements } from '../../player/view';
import { listOf, numberOf } from '../document/attributes';
import type { ThemeRecord } from '../document/types';
import { fitGameArea, releaseGameArea } from '../game-area';
import { elsewhere, GuestTheme } from './guest-theme';
import { GUEST_HEARS, GUEST_RAISES, type Bookmark, type FromGuest, type GuestPlace, type ToGuest } from './messages';
import type { BroughtPlugin } from './plugins';
import { GuestTelemetry } from './telemetry';

/** On the second origin: the page of the lesson, and its folder. */
const PAGE = 'guest.html?isMobile=true';
const FOLDER = 'lesson/';

/** Its plugins may do on their page what they like, but start nothing that could outlive it, nor call anybody. */
const POLICY = [
  `default-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob:`,
  ...['frame-src', 'worker-src', 'object-src', 'form-action'].map((name) => `${name} 'none'`),
].join('; ');
/** By the second one newer web views refuse WebRTC, which no content policy knows: they end the guest's process. */
const HEADERS: [string, string][] = [
  ['content-security-policy', POLICY],
  ['connection-allowlist', '(response-origin)'],
];

const WORDS: unknown[] = [undefined, 'on', 'off', 'enable', 'disable'] satisfies (StateWord | undefined)[];
const MAX_TEXT = 2000;
const MAX_MEMORY = 5_000_000;
/** Seconds in which nothing may come while a guest loads, with its plugins and its first stage. */
const PATIENCE = 60;

/** Else a plugin could lead its own frame to another server, and tell it who answers what. This page plays nothing else. */
function framesOnlyFrom(origin: string): void {
  const policy = { httpEquiv: 'Content-Security-Policy', content: `frame-src ${origin}` };
  document.head.append(Object.assign(document.createElement('meta'), policy));
}

/**
 * One play of a lesson that brings plugins of its own. The player around it is the one of every lesson; the game area holds
 * a frame on the second origin, in which the same renderer plays it.
 */
export class GuestLesson implements LessonRenderer {
  running = true;
  update = false;
  readonly theme: GuestTheme;
  readonly managers = {
    commands: { handle: elsewhere },
    controllers: { getControllerInstance: elsewhere },
    assets: { getAsset: elsewhere, loadAsset: elsewhere },
    recorder: { mediaFiles: [], startRecording: elsewhere, stopRecording: elsewhere },
  };
  private readonly life = new AbortController();
  private readonly telemetry = new GuestTelemetry();
  private bookmark?: Bookmark;
  private port?: MessagePort;
  private stopTakingBack?: () => void;
  private starting?: AbortController;

  constructor(
    document: ThemeRecord,
    private readonly folder: string,
    private readonly plugins: BroughtPlugin[],
    /** Brings the lesson's files when they aren't on the phone. */
    private readonly files: { fetchForGuest(address: string, signal: AbortSignal): Promise<Response> },
    /** Called when the lesson can't be played, at its start or later. */
    private readonly onFailure: (cause: unknown) => void,
  ) {
    this.theme = new GuestTheme(document, folder);
  }

  get signal(): AbortSignal {
    return this.life.signal;
  }

  async play(): Promise<void> {
    const { signal } = this;
    try {
      const fetchWhole = isStreamingContent()
        ? (address: string) => this.files.fetchForGuest(address, signal)
        : undefined;
      const lesson = { page: PAGE, folders: this.folders(), headers: HEADERS, fetchWhole };
      await playOnSecondOrigin(lesson, signal, (frame, turn) => this.show(frame, turn));
    } catch (error) {
      if (!signal.aborted) this.onFailure(error);
    }
  }

  /** It hears of the app's pauses itself. */
  pause(): void {}

  resume(): void {}

  /** Nothing of the lesson goes on. */
  stop(): void {
    this.life.abort();
  }

  cleanUp(): void {
    this.stop();
    removeHtmlElements();
    releaseGameArea();
    if (Renderer.value === this) Renderer.value = undefined;
  }

  /** Its own files, and those of the player that every visitor of the app can read. */
  private folders(): [string, string][] {
    return [
      ['content-plugins/', `${this.folder}/content-plugins/`],
      [FOLDER, `${this.folder}/`],
      ['', new URL('.', location.href).href],
    ];
  }

  private launch(page: string): object {
    const { identifier, mimeType, name, pkgVersion } = content.value;
    const { overlay, questionMinFontSize } = globalConfig.value;
    const { href, pathname } = new URL(FOLDER.slice(0, -1), page);
    return {
      metadata: { identifier, mimeType, name, pkgVersion },
      data: {},
      context: { mode: 'play' },
      config: {
        plugins: this.plugins.map((plugin) => ({ ...plugin, type: 'plugin' })),
        overlay: { ...overlay, showOverlay: false, showUser: false, enableUserSwitcher: false },
        basepath: isStreamingContent() ? href : pathname,
        languageInfo: { ...AppLables },
        questionMinFontSize,
      },
    };
  }

  /** Until `turn` aborts. The next turn goes on where the learner was. */
  private show(frame: HTMLIFrameElement, turn: AbortSignal): void {
    fitGameArea(turn);
    // All of the window: its page keeps the lesson's shape by itself, and plugins may use the room around it.
    frame.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0';
    const starting = (this.starting = new AbortController());
    onStandstill(PATIENCE, () => this.onFailure(new Error('The lesson did not start.')), starting.signal);
    const { origin } = new URL(frame.src);
    const begin = () => {
      if (this.port) return;
      const { port1, port2 } = new MessageChannel();
      this.port = port1;
      port1.onmessage = (message: MessageEvent<FromGuest>) => this.hear(message.data);
      const start: ToGuest = { type: 'start', launch: this.launch(frame.src), bookmark: this.bookmark };
      frame.contentWindow?.postMessage(start, origin, [port2]);
      this.follow(turn);
    };
    frame.addEventListener('load', begin, { signal: turn });
    turn.addEventListener('abort', () => {
      starting.abort();
      this.port?.close();
      this.port = undefined;
    });
    framesOnlyFrom(origin);
    pageElement('gameArea').prepend(frame);
    if (this.bookmark) splashScreen.show();
  }

  private tell(message: ToGuest): void {
    this.port?.postMessage(message);
  }

  /** Passes on what happens around the lesson. */
  private follow(turn: AbortSignal): void {
    const stops = [
      ...GUEST_HEARS.map((name) =>
        EventBus.on(name, ({ target }) => this.tell({ type: 'event', name, target: String(target ?? '') })),
      ),
      muted.subscribe((isMuted) => this.tell({ type: 'mute', isMuted })),
      onKeyboard({
        shown: (height) => this.tell({ type: 'keyboard', height }),
        hidden: () => this.tell({ type: 'keyboard', height: 0 }),
      }),
      () => this.stopTakingBack?.(),
    ];
    turn.addEventListener('abort', () => stops.forEach((stop) => stop()));
  }

  /** What comes in may be a plugin's own words. */
  private hear(message?: FromGuest): void {
    switch (message?.type) {
      case 'event':
        return this.raise(message);
      case 'telemetry':
        return this.telemetry.report(message.event);
      case 'back':
        return this.takeBack(message.isTaken === true);
      case 'bookmark':
        return this.keep(message.bookmark);
      case 'askToLeave':
        // The player's own menu and popups close first.
        if (EventBus.hasEventListener('renderer:device:back')) return EventBus.dispatch('renderer:device:back');
        return contentExitCall();
      case 'leave':
        return exitApp();
      case 'failed':
        return this.onFailure(new Error(String(message.reason).slice(0, MAX_TEXT)));
    }
  }

  /** Only the lesson itself ever reads it. */
  private keep(bookmark?: Bookmark): void {
    const [stageId, memory] = [bookmark?.stageId, bookmark?.memory].map((text) => String(text ?? ''));
    this.bookmark = stageId && memory.length < MAX_MEMORY ? { stageId, memory } : undefined;
  }

  private raise({ name, word, place }: FromGuest & { type: 'event' }): void {
    if (!GUEST_RAISES.includes(name) || !WORDS.includes(word) || !isRecord(place)) return;
    this.theme.moveTo(this.placeOf(place));
    if (name === 'renderer:content:start') this.starting?.abort();
    if (name === 'sceneEnter') EventBus.dispatch(name, this.theme._currentScene);
    else EventBus.dispatch(name, word as never);
  }

  private placeOf({ stageId, canGoBack, progress, note }: GuestPlace): GuestPlace {
    const isStage = listOf(this.theme._data.stage).some(({ id }) => id === stageId);
    return {
      stageId: isStage ? stageId : '',
      canGoBack: canGoBack === true,
      progress: numberOf(progress, 0),
      note: String(note ?? '').slice(0, MAX_TEXT),
    };
  }

  /** The app asks whether the back button is taken before it asks to leave, and can't wait for an answer. */
  private takeBack(isTaken: boolean): void {
    this.stopTakingBack?.();
    this.stopTakingBack = isTaken ? EventBus.on('renderer:device:back', () => this.tell({ type: 'back' })) : undefined;
  }
}
