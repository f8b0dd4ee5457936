import type {
  NativeBridge,
  PauseMessage,
  PlayerLaunchConfig,
  PlayerPageAddress,
  PlayerReadyMessage,
  PlayerWindow,
  SubmitScoreMessage,
} from '@platform/player/types';

const PAGE: PlayerPageAddress = '/content-player/preview.html?isMobile=true';
const READY: PlayerReadyMessage = 'renderer:player:ready';
const SUBMIT_SCORE: SubmitScoreMessage = 'renderer:question:submitscore';
const PAUSE: PauseMessage = 'pause.youtube';
const BACK = 'renderer:device:back';

export interface Play {
  config: PlayerLaunchConfig;
  nativeBridge: NativeBridge;
  onStarted(): void;
  /** What has loaded is not the player's page. */
  onFailed(): void;
  /** A content with answers has ended. */
  onScore(): void;
}

/** What the user's answer to "leave the content?" does inside the player. */
export interface ExitQuestion {
  cancel(): void;
  confirm(): void;
}

/**
 * The frame of one play, and all that the app says to the page in it. A frame is never used twice: loading it again
 * would add a step to the browser's history. Every operation is harmless while the page isn't there.
 */
export class PlayerFrame {
  private readonly element = document.createElement('iframe');
  private readonly life = new AbortController();

  constructor(
    place: HTMLElement,
    private readonly play: Play,
  ) {
    const { signal } = this.life;
    const allow = "autoplay; fullscreen; microphone; encrypted-media; media-playback-while-not-visible 'none'";
    Object.assign(this.element, { id: 'contentPlayer', title: 'player', allow, src: PAGE });
    this.element.addEventListener('load', () => this.page || play.onFailed(), { signal });
    window.addEventListener('message', (message) => this.says(READY, message) && this.start(), { signal });
    place.append(this.element);
  }

  /** Stops a film, which goes on when it is seen again. A lesson finds out by itself that nobody sees it. */
  pause(): void {
    this.page?.postMessage(PAUSE, location.origin);
  }

  /** Another page covers it now. The keys belong to that one, first of all the one that leads back. */
  cover(): void {
    this.element.blur();
    this.pause();
  }

  /** Closes the menu or popup that is open in the player. False when there is none. */
  back(): boolean {
    const api = this.page?.DrovanRendererAPI;
    if (!api?.hasEventListener(BACK)) return false;
    api.dispatchEvent(BACK);
    return true;
  }

  /** Records that the user is asked whether to leave. Both answers report the place at which that happened. */
  askToExit(): ExitQuestion {
    const type = this.page?.Renderer?.running === false ? 'EXIT_APP' : 'EXIT_CONTENT';
    const stageId = this.page?.DrovanRendererAPI.getCurrentStageId() ?? '';
    const record = (kind: string, id: string) =>
      this.report((page) => page.TelemetryService.interact(kind, id, 'EXIT', { type, stageId }));
    record('TOUCH', 'DEVICE_BACK_BTN');
    return {
      cancel: () => record('TOUCH', 'ALERT_CANCEL'),
      confirm: () => {
        record('END', 'ALERT_OK');
        this.report((page) => page.TelemetryService.interrupt('OTHER', stageId));
        this.report((page) => page.DrovanRendererAPI.dispatchEvent('renderer:telemetry:end'));
      },
    };
  }

  endTelemetry(): void {
    this.report((page) => page.TelemetryService.exit(page.DrovanRendererAPI.getCurrentStageId()));
  }

  remove(): void {
    this.life.abort();
    this.element.remove();
  }

  private get page(): (Window & PlayerWindow) | undefined {
    // There is no document to be had of the browser's own error page.
    const page = this.element.contentDocument?.defaultView;
    return page && 'initializePreview' in page ? (page as unknown as Window & PlayerWindow) : undefined;
  }

  private start(): void {
    const { page, play } = this;
    if (!page) return;
    page.addEventListener('message', ({ data, source }) => source === page && data === SUBMIT_SCORE && play.onScore());
    page.nativeBridge = play.nativeBridge;
    page.initializePreview(play.config);
    play.onStarted();
  }

  /** Web pages inside a content can post messages too. */
  private says(text: string, { data, source }: MessageEvent): boolean {
    return data === text && source === this.element.contentWindow;
  }

  /** A failure of the player's telemetry must not keep the user in the player. */
  private report(send: (page: PlayerWindow) => unknown): void {
    try {
      if (this.page) send(this.page);
    } catch (error) {
      console.error('End telemetry error:', error);
    }
  }
}
