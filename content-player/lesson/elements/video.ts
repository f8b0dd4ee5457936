/*
 * Plays a film in an HTML video element laid over the canvas. Building the plugin puts the element
 * on the page, attaches its listeners and opens either a stream through hls.js or the asset's own
 * file, which also takes over when the stream fails. play() and replay() share one start timer
 * that pause() clears, while the replay button starts the film at once. Leaving the stage aborts
 * one signal, which drops the video's listeners and destroys a stream.
 */
import { EventBus } from '../../core/event-bus';
import { content } from '../../core/state';
import { AppLables } from '../../core/texts';
import type { Action } from '../actions/action';
import { EventManager } from '../actions/event-manager';
import { flagOf, listOf, numberOf, textOf } from '../document/attributes';
import type { ElementRecord, Flag, Numeric } from '../document/types';
import { AudioManager } from '../media/audio-manager';
import type { ContainerNode, PageElementNode } from '../scene';
import { Plugin } from './element';
import { containerFor } from './group';
import { placeOnPage } from './page-nodes';

interface VideoRecord extends ElementRecord {
  type?: string;
  autoplay?: Flag;
  controls?: Flag;
  muted?: Flag;
  /** Milliseconds before the first start. */
  delay?: Numeric;
}

/** Marks a film whose play control would lie under the overlay's reload button. */
const IN_CORNER = 'pc-film-in-corner';
/** The part of the stage that the button takes, in shares of its width and height. */
const CORNER = { w: 0.1, h: 0.2 };

function streamOf(asset: string): string | undefined {
  const streams = content.value['assetsMap'] as { identifier?: string; streamingUrl?: string }[] | undefined;
  return listOf(streams).find(({ identifier, streamingUrl }) => identifier === asset && streamingUrl)?.streamingUrl;
}

/** A film over the canvas. It never reports its end, so no action can follow it. */
export class VideoPlugin extends Plugin<VideoRecord, ContainerNode | undefined> {
  override _type = 'video';
  readonly _defaultStart = 50;
  readonly _replayIcon = 'assets/icons/video_replay.png';
  isStreaming = false;
  private readonly video = document.createElement('video');
  /**
   * Aborted once, when the stage is left, and not renewed; whatever resumes after an await has to
   * check it.
   */
  private readonly life = new AbortController();
  private film?: PageElementNode;
  private replayButton?: PageElementNode;
  private delay?: number;
  private startTimer?: ReturnType<typeof setTimeout>;

  override initPlugin(data: VideoRecord): void {
    if (!data.asset) return;
    this._self = containerFor(this);
    this._div = Object.assign(this.video, {
      autoplay: flagOf(data.autoplay, true),
      controls: flagOf(data.controls),
      muted: AudioManager.muted || flagOf(data.muted),
      playsInline: true,
      preload: 'auto',
    });
    this.film = this._self.addChild(
      placeOnPage(this.video, data.asset, { ...this.dimensions(), x: 0, y: 0 }, this._parent),
    );
    this._theme.htmlElements.push(this.video.id);
    this.video.classList.toggle(IN_CORNER, this.reachesCorner());
    this.delay = numberOf(data.delay);
    // The cleanup has to be registered before a source is opened, since the stage may be left
    // while hls.js is still loading.
    this.listen();
    const stream = streamOf(data.asset);
    if (stream) this.openStream(stream).catch((error) => this.leaveStream(error));
    else this.openFile();
  }

  override play(): void {
    const { paused, readyState } = this.video;
    if (paused && readyState > this.video.HAVE_CURRENT_DATA) this.startSoon();
    else console.warn('Video is not ready to play', readyState);
  }

  override pause(): void {
    clearTimeout(this.startTimer);
    if (this.film) this.video.pause();
    else console.info('video pause failed');
  }

  override stop(): void {
    this.pause();
    this.video.currentTime = 0;
  }

  /** Doesn't ask whether the film is ready: while it seeks, it never is. */
  replay(): void {
    this.video.currentTime = 0;
    this.startSoon();
  }

  muteAll(): void {
    for (const video of document.querySelectorAll('video')) video.muted = true;
  }

  unmuteAll(): void {
    for (const video of document.querySelectorAll('video')) video.muted = false;
  }

  sendTelemeteryData(action: Action, subtype: string): void {
    EventManager.processAppTelemetry(action, 'OTHER', undefined, { subtype: subtype.toUpperCase() });
  }

  private listen(): void {
    const { video } = this;
    const report = (subtype: string) => this.sendTelemeteryData({ asset: this._data.asset }, subtype);
    this.hear('play', () => {
      // The first play of an autoplaying film goes unreported. Clearing the flag afterwards makes
      // later ones count.
      if (!video.autoplay) report('play');
      video.autoplay = false;
      this.showEnded(false);
    });
    // A film that runs out also fires pause, but with ended already set. The event arrives after
    // stop() has put the time back to 0: pausing at 12 seconds reports pause, stopping there
    // reports stop.
    this.hear('pause', () => video.ended || report(video.currentTime > 0 ? 'pause' : 'stop'));
    this.hear('ended', () => this.showEnded(true));
    for (const type of ['error', 'abort'] as const) this.hear(type, (event) => console.warn('This video has', event));
    const listeners = [
      EventBus.on('renderer:overlay:mute', () => this.muteAll()),
      EventBus.on('renderer:overlay:unmute', () => this.unmuteAll()),
    ];
    this._stage.onLeave(() => {
      for (const stopListening of listeners) stopListening();
      // Aborting comes before the pause and the unloading, so that the events they cause reach no
      // listener: no pause is reported and no abort warning logged.
      this.life.abort();
      this.pause();
      // Else the download goes on.
      video.removeAttribute('src');
      video.load();
    });
  }

  private hear(type: keyof HTMLVideoElementEventMap, listener: (event: Event) => unknown): void {
    this.video.addEventListener(type, listener, { signal: this.life.signal });
  }

  private openFile(): void {
    const { asset, type } = this._data;
    if (type) this.video.setAttribute('type', type);
    else console.warn('Video type is not defined');
    const source = this._theme.getAsset(textOf(asset));
    if (typeof source === 'string') this.video.src = source;
    // Once the file plays, its controls show whatever the record's flag said; a stream keeps the
    // flag unless it falls back to the file.
    this.hear('timeupdate', () => (this.video.controls = true));
  }

  private async openStream(address: string): Promise<void> {
    this.isStreaming = true;
    const { default: Hls } = await import('hls.js');
    // An abort listener added after the abort would not fire, so the stream would never be
    // destroyed.
    if (this.life.signal.aborted) return;
    // No more lines than the screen shows: data plans are small.
    const stream = new Hls({ enableWorker: false, capLevelToPlayerSize: true });
    this.life.signal.addEventListener('abort', () => stream.destroy());
    stream.on(Hls.Events.MANIFEST_PARSED, () => this.fillGameArea());
    stream.on(Hls.Events.ERROR, (_, { fatal, error }) => {
      if (!fatal) return;
      // Frees the video element before the file becomes its source.
      stream.destroy();
      this.leaveStream(error);
    });
    stream.loadSource(address);
    stream.attachMedia(this.video);
  }

  /** A downloaded lesson names its streams too, and must play without a connection. */
  private leaveStream(error: unknown): void {
    console.warn('This video has', error);
    this.isStreaming = false;
    // Opening the file after the stage was left would start the download that leaving has just
    // ended.
    if (!this.life.signal.aborted) this.openFile();
  }

  private fillGameArea(): void {
    if (!this.film || !this._self) return;
    // Counted from the stage, which may still be sliding in.
    const corner = this._stage._self.localToGlobal(0, 0);
    // The film's place counts from its own container. With an unscaled container at 200, 100 and
    // the stage's corner at 0, 0, the film moves to -200, -100.
    Object.assign(this.film, this._self.globalToLocal(corner.x, corner.y));
    const { w, h } = this._stage.dimensions();
    Object.assign(this.video.style, { width: `${w}px`, height: `${h}px`, background: '#000' });
    this.video.classList.add(IN_CORNER);
  }

  /** By the boxes: the nodes of its groups are not on the stage yet. */
  private reachesCorner(): boolean {
    let { x, y } = this.dimensions();
    for (let group = this._parent; group && group !== this._stage; group = group._parent) {
      x += group.dimensions().x;
      y += group.dimensions().y;
    }
    const { w, h } = this._stage.dimensions();
    // On a stage of 1000 by 500 the button takes the left 100 and the lowest 100: a film at x 50
    // with its lower edge at 450 reaches it, one at x 100 doesn't.
    return x < w * CORNER.w && y + this.dimensions().h > h * (1 - CORNER.h);
  }

  private startSoon(): void {
    clearTimeout(this.startTimer);
    // The record's delay is spent on the first call, so with 2000 the first start waits 2 seconds
    // and later ones 50 milliseconds. A delay of 0 is kept, as ?? passes over only a missing one.
    this.startTimer = setTimeout(() => this.startNow(), this.delay ?? this._defaultStart);
    this.delay = undefined;
  }

  private startNow(): void {
    // The browser rejects this promise when it blocks the playback or a pause interrupts it.
    this.video.play().catch((error) => console.warn('This video has', error));
  }

  private showEnded(hasEnded: boolean): void {
    if (!this.film) return;
    this.film.alpha = hasEnded ? 0.4 : 1;
    this.video.style.pointerEvents = hasEnded ? 'none' : '';
    if (hasEnded) this.replayButton ??= this._self?.addChild(this.makeReplayButton(this.film));
    if (this.replayButton) this.replayButton.visible = hasEnded;
  }

  private makeReplayButton(film: PageElementNode): PageElementNode {
    const { offsetWidth: width, offsetHeight: height } = this.video;
    const side = window.screenTop ? 50 : 100;
    const box = { x: film.x + (width - side) / 2, y: film.y + (height - side) / 2, w: side, h: side };
    const icon = Object.assign(document.createElement('input'), { type: 'image', alt: AppLables.replay });
    icon.src = this._replayIcon;
    icon.style.zIndex = '1';
    // play() on a film that has ended begins from the start, so the time needn't be set here.
    icon.addEventListener('click', () => this.startNow());
    return placeOnPage(icon, `replay_${this._data.asset}`, box, this._parent);
  }
}
