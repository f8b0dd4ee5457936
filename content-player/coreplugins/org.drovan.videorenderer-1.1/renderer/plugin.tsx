/*
 * Creates a video element for each start and feeds it a file directly or a stream through an
 * engine that is loaded on demand. One AbortController per film ties together its listeners, its
 * tools and its place in the page, so cleanUp ends them by a single abort. The element's events
 * are passed on to the inherited methods that report and count what is watched. Failures end in an
 * alert for streams and in an error for files.
 */
import { signal } from '@preact/signals';
import { render } from 'preact';
import { EventBus } from '../../../core/event-bus';
import { content, muted } from '../../../core/state';
import { AppLables, tellError } from '../../../core/texts';
import { openInBrowser } from '../../../host/app-window';
import { isInApp, isOnline } from '../../../host/page';
import { addStyles } from '../../../player/view';
import { TelemetryService } from '../../../telemetry/telemetry-service';
import { contentAddress } from '../../media/content-address';
import { FilmLauncher } from '../../media/film-launcher';
import manifest from '../manifest.json';
import { hasPicture } from './has-picture';
import type { Stream, StreamListener } from './stream';
import { VideoTools } from './video-tools';
import css from './video.css?inline';

/** Plays a film from its file, or from the network as a stream with a choice of resolutions. */
export default class VideoLauncher extends FilmLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:video' },
  } as const;
  protected readonly stage = 'videostage';

  private videoPlayer?: HTMLVideoElement;
  private stream?: Stream;
  /** Ends all that belongs to the film that is open. */
  private showing?: AbortController;
  /**
   * Filled by the stream once its levels are known and read by the tools. It stays empty for a
   * film from a file.
   */
  private readonly heights = signal<number[]>([]);

  override initLauncher(): void {
    super.initLauncher();
    addStyles(css);
    EventBus.on(this._constants.events.launchEvent, () => this.start());
    EventBus.on('renderer:overlay:mute', () => this.setMuted(true));
    EventBus.on('renderer:overlay:unmute', () => this.setMuted(false));
  }

  override start(): void {
    // A YouTube film has a launcher of its own.
    if (content.value.mimeType === 'video/x-youtube') {
      // Returns before anything is created, so no film of this launcher is left beside the other
      // one.
      return EventBus.dispatch('renderer:launcher:load', undefined, content.value);
    }
    super.start();
    const { from, address } = contentAddress();
    // Content on the device plays from its file even if it also names a stream.
    const streamingUrl = from === 'device' ? undefined : content.value.streamingUrl;
    const { signal } = (this.showing = new AbortController());
    const video = (this.videoPlayer = this.createVideo(signal));
    EventBus.dispatch('renderer:content:start');
    if (streamingUrl && !isOnline()) return this.reportNoInternet();

    this.addVideoListeners(video, signal);
    // Handles both an error of the element and a stream that fails to open.
    const fail = streamingUrl ? () => this.alertStream(streamingUrl) : () => this.reportUnplayable(video);
    video.addEventListener('error', fail, { signal });
    // Closing the film while the engine loads may reject too, and then there is no one to tell.
    if (streamingUrl) return void this.loadStream(video, streamingUrl, signal).catch(() => signal.aborted || fail());
    video.src = address;
    const onMetadata = async () => {
      // The file is read only if the browser reports no width. The film may have been closed
      // meanwhile, so the signal is asked again after the wait.
      if (!video.videoWidth && (await hasPicture(address, signal)) && !signal.aborted) this.reportNoPicture();
    };
    // If the file can't be read, whether a picture is missing stays unknown, so this is only
    // logged.
    video.addEventListener('loadedmetadata', () => void onMetadata().catch(console.warn), { signal });
  }

  /** The film lies outside the game area, so it isn't hidden with it. */
  override end(): void {
    if (this.videoPlayer) this.videoPlayer.parentElement!.hidden = true;
    this.videoPlayer?.pause();
    super.end();
  }

  override cleanUp(): void {
    // In sleep mode all of it is kept, the film included.
    if (this.sleepMode) return;
    super.cleanUp();
    // Removes the element and its listeners through the signal, before the fields that point to
    // them are cleared.
    this.showing?.abort();
    this.videoPlayer = this.stream = undefined;
    this.heights.value = [];
    this.currentTime = 0;
  }

  override contentProgress(): number {
    const duration = this.videoPlayer?.duration ?? 0;
    // The length is rounded down until the end is reached: a film of 10.4 seconds counts as 10
    // before that and as 11 from then on.
    return this.shareWatched(this.currentTime < duration ? Math.floor(duration) : Math.ceil(duration));
  }

  /**
   * Stops the film and tells whether it was playing or about to, which is what makes it worth
   * going on later.
   */
  protected interrupt(): boolean {
    const video = this.videoPlayer;
    if (!video) return false;
    // A film that is still loading is paused as far as the browser is concerned, though it would
    // start by itself.
    const isLoading = video.autoplay && !video.played.length;
    const isPlaying = !video.paused;
    // Otherwise the film would start once enough has loaded, although it is covered.
    video.autoplay = false;
    video.pause();
    return isPlaying || isLoading;
  }

  protected goOn(): void {
    // Browsers may refuse to play without a tap, and the viewer can still start the film with its
    // controls.
    this.videoPlayer?.play().catch((error) => console.warn('The film stays paused', error));
  }

  /** Waiting for a bad line is not watching. */
  protected override isAdvancing(): boolean {
    // Below this state the browser has nothing beyond the current frame. Without a film the answer
    // is no.
    return (this.videoPlayer?.readyState ?? 0) >= HTMLMediaElement.HAVE_FUTURE_DATA;
  }

  private createVideo(signal: AbortSignal): HTMLVideoElement {
    const video = Object.assign(document.createElement('video'), {
      id: 'videoElement',
      controls: true,
      autoplay: true,
      playsInline: true,
      preload: 'auto',
      muted: muted.value,
      disablePictureInPicture: true,
      disableRemotePlayback: true,
      oncontextmenu: () => false,
    });
    video.setAttribute('controlslist', 'nodownload');
    const tools = Object.assign(document.createElement('div'), { className: 'qv-video-tools' });
    // The stream is looked up at the moment of the choice, as it doesn't exist yet when the tools
    // are drawn. Only outside the app is there a download.
    render(
      <VideoTools
        heights={this.heights}
        onChoose={(level) => this.stream?.choose(level)}
        onDownload={isInApp ? undefined : () => this.download()}
      />,
      tools,
    );
    const block = Object.assign(document.createElement('div'), { className: 'qv-video' });
    block.append(video, tools);
    document.body.append(block);
    signal.addEventListener('abort', () => {
      // Unmounts the tools properly; removing their block alone would leave the component alive.
      render(null, tools);
      block.remove();
      // Frees the decoder and ends the download.
      video.removeAttribute('src');
      video.load();
    });
    return video;
  }

  private addVideoListeners(video: HTMLVideoElement, signal: AbortSignal): void {
    for (const type of ['play', 'pause', 'seeked'] as const) {
      // Calls the method named like the event with the position in milliseconds, cut to whole
      // seconds: 12.7 becomes 12000.
      video.addEventListener(type, () => this[type](Math.floor(video.currentTime) * 1000), { signal });
    }
    // A width of 0 once the metadata is there means that no picture is shown.
    const onMetadata = () => video.classList.toggle('qv-video-sound', !video.videoWidth);
    video.addEventListener('loadedmetadata', onMetadata, { signal });
    const onEnded = () => {
      // An element in full screen covers whatever the player shows next.
      if (document.fullscreenElement) void document.exitFullscreen();
      this.ended();
    };
    video.addEventListener('ended', onEnded, { signal });
  }

  /** A film on the device doesn't wait for the streaming engine. */
  private async loadStream(video: HTMLVideoElement, url: string, signal: AbortSignal): Promise<void> {
    const block = video.parentElement!;
    block.ariaBusy = 'true';
    // The busy mark is taken away on failure too, and the error still reaches the caller.
    const { openStream } = await import('./stream').finally(() => (block.ariaBusy = 'false'));
    // The film may have been closed during the import, and a stream opened now would take the
    // place of a later one.
    if (signal.aborted) return;
    const listener: StreamListener = {
      onLevels: (heights) => (this.heights.value = heights),
      // A height of 0 or none is logged as Auto.
      onSwitch: (height) => this.logResolution(String(height || 'Auto')),
      onFailure: () => this.alertStream(url),
      onNoPicture: () => this.reportNoPicture(),
    };
    this.stream = openStream(video, url, this.resource('renderer/libs/hls.worker.js'), listener, signal);
  }

  private alertStream(url: string): void {
    const alert = {
      title: 'Error',
      text: tellError('Video URL not accessible'),
      type: 'error',
      data: `Video URL: ${url}`,
    };
    EventBus.dispatch('renderer:alert:show', undefined, alert);
  }

  /** Its sound, if it has one that plays, goes on. */
  private reportNoPicture(): void {
    this.throwError(new Error(AppLables.missingPicture));
  }

  private reportUnplayable(video: HTMLVideoElement): void {
    // One that breaks off in the middle still counts as playing.
    video.pause();
    this.throwError(new Error('This video could not be played.', { cause: video.error }));
  }

  /**
   * Changes only the film that is open, as a new one takes its sound setting from the shared state
   * when it is created.
   */
  private setMuted(isMuted: boolean): void {
    if (this.videoPlayer) this.videoPlayer.muted = isMuted;
  }

  private download(): void {
    // A relative address is resolved against the page, while a complete one stays as it is.
    void openInBrowser(new URL(content.value.artifactUrl ?? '', location.href).href);
    TelemetryService.interact('TOUCH', 'Download', 'TOUCH', { stageId: this.stage, subtype: '' });
  }
}
