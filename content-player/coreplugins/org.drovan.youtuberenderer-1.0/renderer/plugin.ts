import type { PauseMessage } from '@platform/player/types';
import { EventBus } from '../../../core/event-bus';
import { content, globalConfig } from '../../../core/state';
import { isOnline } from '../../../host/page';
import { onStandstill } from '../../../player/standstill';
import { FilmLauncher } from '../../media/film-launcher';
import { lineIsBack, tellLostLine } from '../../media/lost-line';
import manifest from '../manifest.json';
import { getYouTubeID } from './video-id';

/** What the embed page tells. */
interface Report {
  eid: 'onReady' | 'paly' | 'pause' | 'seeked' | 'end' | 'qualityChange';
  /** In seconds. */
  duration: number;
  /** In milliseconds. */
  time: number;
  resolutionVal: string;
}

/** In ms. */
const ASK_AGAIN = 200;
/** Seconds that the first attempt has to bring the film's player. */
const PATIENCE = 30;

/** Plays a YouTube link in the platform's embed page, with which it talks by messages only. */
export default class YoutubeLauncher extends FilmLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:youtube' },
  } as const;
  protected readonly stage = 'youtubestage';

  private frame?: HTMLIFrameElement;
  private waiting?: AbortController;
  private totalDuration = 0;
  private asking?: number;

  override initLauncher(): void {
    super.initLauncher();
    EventBus.on(this._constants.events.launchEvent, () => this.start());
    addEventListener('message', ({ data, source }) => {
      if (source && source === this.frame?.contentWindow) this.handle(parse(data));
    });
  }

  override start(): void {
    super.start();
    this.currentTime = 1;
    this.totalDuration = 0;
    EventBus.dispatch('renderer:splash:hide');
    if (!isOnline()) return this.reportNoInternet();
    this.openFrame();
  }

  /** Nothing tells how far a film's player has come, so each attempt may take twice as long as the one before. */
  private openFrame(patience = PATIENCE): void {
    const origin = globalConfig.value.context.origin || location.origin;
    const query = new URLSearchParams({ origin, id: getYouTubeID(content.value.artifactUrl ?? '') });
    this.frame = Object.assign(document.createElement('iframe'), {
      title: content.value.name ?? 'Video',
      // For any origin: the platform may send the frame on to another one, where the film would then not start.
      allow: 'autoplay *; fullscreen *; encrypted-media *',
      src: `${origin}/content/preview/youtube.html?${query}`,
    });
    this.frame.style.cssText = 'border: 0; background: #000';
    this.addToGameArea(this.frame);
    const tryAgain = () => {
      tellLostLine();
      this.openFrame(2 * patience);
    };
    onStandstill(patience, tryAgain, (this.waiting = new AbortController()).signal);
  }

  override cleanUp(): void {
    super.cleanUp();
    clearInterval(this.asking);
    this.waiting?.abort();
    this.frame?.remove();
    this.frame = undefined;
  }

  override contentProgress(): number {
    return this.shareWatched(this.totalDuration);
  }

  override play(time: number): void {
    clearInterval(this.asking);
    super.play(time);
  }

  protected interrupt(): boolean {
    clearInterval(this.asking);
    this.frame?.contentWindow?.postMessage('pause.youtube' satisfies PauseMessage, '*');
    return this.isPlaying;
  }

  /**
   * An older page of the platform ignores it, and shows the service's own button. The browser lets the service's frame play
   * some time after this one is seen again.
   */
  protected goOn(): void {
    const ask = () => this.frame?.contentWindow?.postMessage('play.youtube', '*');
    ask();
    clearInterval(this.asking);
    this.asking = window.setInterval(ask, ASK_AGAIN);
  }

  private handle(report: Report | undefined): void {
    if (!report) return;
    this.waiting?.abort();
    lineIsBack();
    switch (report.eid) {
      case 'paly':
        this.totalDuration = report.duration;
        return this.play(report.time);
      case 'pause':
        return this.pause(report.time);
      case 'seeked':
        return this.seeked(report.time);
      case 'end':
        return this.ended();
      case 'qualityChange':
        return this.logResolution(report.resolutionVal);
    }
  }
}

function parse(message: unknown): Report | undefined {
  try {
    return typeof message === 'string' ? JSON.parse(message) : undefined;
  } catch {
    return undefined;
  }
}
