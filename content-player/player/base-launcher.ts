import { Class } from '../core/class';
import type { ContentMetadata } from '../core/config';
import { EventBus } from '../core/event-bus';
import type { ErrorDetails, RegisteredLauncher } from '../core/events';
import {
  content,
  getCurrentStageId,
  globalConfig,
  lessonStageId,
  nowInSeconds,
  PLAYER_STAGE_START_TIME,
  PLAYER_START_TIME,
} from '../core/state';
import { getPreviewMode } from '../host/page';
import { TelemetryService } from '../telemetry/telemetry-service';
import type { InteractData } from '../telemetry/types';
import { resolvePluginResource } from './plugins/plugin-manager';
import type { PluginManifest } from './plugins/repositories';
import { onStandstill } from './standstill';
import { pageElement, removeHtmlElements } from './view';

export const UNREADABLE = 'Unable to open the content.';

/** Seconds. What a launcher waits for may have a limit of its own, which then comes first. */
const PATIENCE = 90;

/**
 * Plays one kind of content. It is awake from its `start` until the next launch, and only then answers the end of a
 * content, a replay or the end of telemetry.
 */
export class BaseLauncher extends Class implements RegisteredLauncher {
  readonly _constants: RegisteredLauncher['_constants'];
  manifest!: PluginManifest;
  contentMetaData!: ContentMetadata;
  sleepMode = true;
  enableHeartBeatEvent = false;
  heartBeatData: InteractData = {};
  private _time?: ReturnType<typeof setInterval>;
  private pendingStart?: ReturnType<typeof setTimeout>;
  private opening?: AbortController;

  override init(manifest: PluginManifest): void {
    try {
      EventBus.addEventListener('renderer:telemetry:end', this.endTelemetry, this);
      EventBus.addEventListener('renderer:content:end', this.end, this);
      EventBus.addEventListener('renderer:content:replay', this.replay, this);
      this.manifest = manifest;
      this.contentMetaData = content.value;
      EventBus.dispatch('renderer:launcher:register', this);
      this.initLauncher(manifest);
    } catch (error) {
      this.throwError(error);
    }
  }

  /** Here a launcher listens to its launch event. */
  initLauncher(_manifest: PluginManifest): void {}

  /** Wakes the launcher. START goes out on the next turn, after the subclass has built its view. */
  start(): void {
    this.cleanUp();
    this.wakeUp();
    this.resetDomElement();
    if (this.enableHeartBeatEvent) this.heartBeatEvent(true);
    this.pendingStart = setTimeout(() => this.startTelemetry());
    this.watchOpening();
  }

  end(): void {
    if (this.sleepMode) return;
    this.heartBeatEvent(false);
    this.endTelemetry();
    EventBus.dispatch('renderer:endpage:show');
  }

  replay(): void {
    if (this.sleepMode) return;
    this.heartBeatEvent(false);
    this.endTelemetry();
    this.start();
  }

  cleanUp(): void {
    this.sleepMode = true;
    this.heartBeatEvent(false);
    clearTimeout(this.pendingStart);
    this.opening?.abort();
    EventBus.removeEventListener('renderer:launcher:clean', this.cleanUp, this);
  }

  /** A whole percentage from 0 to 100. */
  progres(done: number, total: number): number {
    const percent = (done / total) * 100;
    return Number.isFinite(percent) ? Math.min(100, Math.round(percent)) : 0;
  }

  /** The percentage that END reports. */
  contentProgress(): number | undefined {
    console.warn('Child Launcher should calculate');
    return undefined;
  }

  startTelemetry(): void {
    const { identifier, pkgVersion } = content.value;
    const duration = nowInSeconds() - PLAYER_START_TIME.value;
    PLAYER_STAGE_START_TIME.value = nowInSeconds();
    TelemetryService.start(identifier, pkgVersion || '1.0', {
      stageid: lessonStageId(),
      mode: getPreviewMode(),
      duration,
    });
  }

  endTelemetry(): void {
    if (this.sleepMode || !TelemetryService.instance?.telemetryStartActive()) return;
    const progress = this.contentProgress();
    // What never opened must not complete a course's lesson: 0 would be sent as 50, and any number completes a web page.
    TelemetryService.end({ stageid: getCurrentStageId(), ...(progress === 0 ? { summary: [] } : { progress }) });
  }

  heartBeatEvent(on: boolean): void {
    clearInterval(this._time);
    if (!on) return;
    const beat = () => TelemetryService.interact('HEARTBEAT', '', '', this.heartBeatData);
    this._time = setInterval(beat, globalConfig.value.heartBeatTime);
  }

  getGameArea(): HTMLElement {
    return pageElement('gameArea');
  }

  getLauncherDom(): HTMLElement | null {
    return document.getElementById(this.manifest.id);
  }

  /** Makes this the launcher's element, over the whole page. */
  addToGameArea(element: HTMLElement): void {
    this.getLauncherDom()?.remove();
    element.id = this.manifest.id;
    const area = this.getGameArea();
    area.prepend(element);
    const full = { width: '100%', height: '100%' };
    Object.assign(area.style, full, { left: '0px', top: '0px', marginTop: '0px', marginLeft: '0px' });
    Object.assign(element.style, full, { position: 'absolute', display: 'block' });
  }

  resetDomElement(): void {
    this.getLauncherDom()?.remove();
    removeHtmlElements();
  }

  /** The address of one of the launcher's files. */
  resource(path: string): string {
    return resolvePluginResource(this.manifest.id, this.manifest.ver, path);
  }

  /** Tells the user and telemetry that the content can't be played. `text`: what the user reads instead of the error's message. */
  throwError(error: unknown, text?: string): void {
    if (!error) return;
    const { message, data } = error as { message?: string; data?: ErrorDetails };
    EventBus.dispatch('renderer:toast:show', undefined, {
      message: text || message || 'Sorry!!.. Unable to open the Content',
      type: 'error',
      custom: { timeOut: 200_000 },
      errorInfo: { errorStack: error, data: data ?? { severity: 'fatal', type: 'content', action: 'play' } },
    });
  }

  private wakeUp(): void {
    EventBus.addEventListener('renderer:launcher:clean', this.cleanUp, this);
    this.sleepMode = false;
  }

  /** No content leaves the splash screen standing for ever. */
  private watchOpening(): void {
    const splash = pageElement('loading');
    if (splash.hidden) return;
    this.opening = new AbortController();
    onStandstill(PATIENCE, () => splash.hidden || this.giveUp(), this.opening.signal);
  }

  /** Ends the wait for a content that doesn't come. The launcher stays awake: the menu offers to play it again. */
  private giveUp(): void {
    this.cleanUp();
    this.wakeUp();
    this.throwError(new Error(UNREADABLE));
  }
}
