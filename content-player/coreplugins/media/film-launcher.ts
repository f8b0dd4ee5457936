import { EventBus } from '../../core/event-bus';
import { nowInSeconds, PLAYER_STAGE_START_TIME } from '../../core/state';
import { AppLables } from '../../core/texts';
import { onAppPause } from '../../host/app-window';
import { isInApp } from '../../host/page';
import { onSeen } from '../../host/seen';
import { BaseLauncher } from '../../player/base-launcher';
import { logErrorEvent } from '../../player/errors';
import { exitWithMessage } from '../../player/exit';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { showPlainOverlay } from '../plain-overlay';

/** What the launchers of films share: they count the seconds watched and report what the viewer does. Times are in ms. */
export abstract class FilmLauncher extends BaseLauncher {
  /** The page id of its telemetry. */
  protected abstract readonly stage: string;
  /** The seconds watched: seeking adds nothing, and a part watched twice counts twice. */
  currentTime = 1;
  private progressTime?: number;
  private awake?: AbortController;
  /** It was playing when it was covered, and goes on when its viewer is back. */
  private isWaiting = false;

  /** Stops the film because nobody sees it. Answers whether it was playing, or about to. */
  protected abstract interrupt(): boolean;
  protected abstract goOn(): void;

  override initLauncher(): void {
    onAppPause(() => {
      if (!this.sleepMode && this.interrupt()) this.isWaiting = true;
    });
    onSeen((isSeen) => {
      if (!isSeen || !this.isWaiting) return;
      this.isWaiting = false;
      this.goOn();
    });
  }

  override start(): void {
    super.start();
    this.heartBeatData = { stageId: this.stage };
    this.awake = new AbortController();
    showPlainOverlay(this.awake.signal);
  }

  override replay(): void {
    if (this.sleepMode) return;
    EventBus.dispatch('renderer:overlay:unmute');
    this.start();
  }

  override cleanUp(): void {
    if (this.sleepMode) return;
    super.cleanUp();
    this.isWaiting = false;
    this.progressTimer(false);
    this.awake?.abort();
    EventBus.dispatch('renderer:next:show');
    EventBus.dispatch('renderer:stagereload:show');
    EventBus.dispatch('renderer:previous:show');
  }

  play(time: number): void {
    if (time === 0) {
      TelemetryService.navigate(this.stage, this.stage, { duration: nowInSeconds() - PLAYER_STAGE_START_TIME.value });
    }
    this.heartBeatEvent(true);
    this.progressTimer(true);
    this.logTouch('PLAY', time);
  }

  pause(time: number): void {
    // The browser stops what doesn't show, and may come before the app's word.
    if (!document.body.checkVisibility()) this.isWaiting = true;
    this.heartBeatEvent(false);
    this.progressTimer(false);
    this.logTouch('PAUSE', time);
  }

  seeked(time: number): void {
    this.logTouch('DRAG', time);
  }

  ended(): void {
    this.progressTimer(false);
    TelemetryService.interact('END', '', '', { stageId: this.stage, subtype: 'STOP' });
    EventBus.dispatch('renderer:content:end');
  }

  logResolution(resolution: string): void {
    const cdata = [
      { type: 'Feature', id: 'video:resolutionChange' },
      { type: 'Task', id: 'QV-13358' },
      { type: 'Resolution', id: resolution },
      { type: 'ResolutionChange', id: 'Auto' },
    ];
    TelemetryService.interact('TOUCH', '', '', { stageId: 'videostage', subtype: 'CHANGE' }, '', {
      context: { cdata },
    });
  }

  protected get isPlaying(): boolean {
    return this.progressTime !== undefined;
  }

  /** Whether a film that isn't paused really moves. */
  protected isAdvancing(): boolean {
    return true;
  }

  /** Never 0, which END would report as half. */
  protected shareWatched(seconds: number): number {
    return this.progres(this.currentTime, seconds) || 1;
  }

  /** Inside the app the player closes, and the app tells why. */
  protected reportNoInternet(): void {
    logErrorEvent(new Error('No internet'), { type: 'content', action: 'play', severity: 'error' });
    // START and ERROR leave on the next turn; END has to follow them.
    if (isInApp) setTimeout(() => exitWithMessage(AppLables.noInternet));
    else this.throwError(new Error(AppLables.noInternet));
  }

  private progressTimer(on: boolean): void {
    clearInterval(this.progressTime);
    this.progressTime = undefined;
    if (on) this.progressTime = window.setInterval(() => this.isAdvancing() && this.currentTime++, 1000);
  }

  private logTouch(subtype: string, time: number): void {
    TelemetryService.interact('TOUCH', '', '', { stageId: this.stage, subtype, values: [{ time }] });
  }
}
