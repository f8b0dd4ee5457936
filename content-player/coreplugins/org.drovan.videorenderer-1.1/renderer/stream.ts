import Hls from 'hls.js';

export interface StreamListener {
  /** The height of each level; 0 where the playlist doesn't tell it. */
  onLevels(heights: number[]): void;
  onSwitch(height: number): void;
  onFailure(): void;
}

export interface Stream {
  choose(level: number): void;
  /** Loads again after a failure of the line. */
  resume(): void;
  close(): void;
}

/** Plays an HLS stream with our own engine, also where the browser could: only ours lists the resolutions. */
export function openStream(video: HTMLVideoElement, url: string, workerPath: string, listener: StreamListener): Stream {
  // No more lines than the screen shows: data plans are small.
  const hls = new Hls({ workerPath, capLevelToPlayerSize: true });
  hls.on(Hls.Events.MANIFEST_PARSED, () => listener.onLevels(hls.levels.map(({ height }) => height)));
  hls.on(Hls.Events.LEVEL_SWITCHED, (_, { level }) => listener.onSwitch(hls.levels[level].height));
  hls.on(Hls.Events.ERROR, (_, { fatal }) => fatal && listener.onFailure());
  hls.loadSource(url);
  hls.attachMedia(video);
  return {
    choose: (level) => (hls.currentLevel = level),
    resume: () => (hls.levels.length ? hls.startLoad() : hls.loadSource(url)),
    close: () => hls.destroy(),
  };
}
