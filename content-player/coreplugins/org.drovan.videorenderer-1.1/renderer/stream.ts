import Hls, { type Level, type TrackSet } from 'hls.js';
import { lineIsBack, nextChance, tellLostLine } from '../../media/lost-line';
import { isRefusal } from '../../media/patient-fetch';
import { hasPicture } from './has-picture';

declare module 'hls.js' {
  /** The package leaves out what comes with this event. */
  interface FragParsingInitSegmentData {
    frag: Fragment;
    tracks: TrackSet;
  }
}

export interface StreamListener {
  /** The height of each level; 0 where the playlist doesn't tell it. */
  onLevels(heights: number[]): void;
  onSwitch(height: number): void;
  /** It can't be played. A failure of the line is none: the stream waits, and goes on from there. */
  onFailure(): void;
  /** There is a picture, but in no level one that this phone can decode. The sound may play. */
  onNoPicture(): void;
}

export interface Stream {
  choose(level: number): void;
}

/** Seconds after which a part that comes no further is asked for again. */
const PATIENCE = 10;
/** Between two attempts, in milliseconds. */
const PAUSE = 2000;

/**
 * Plays an HLS stream with our own engine, also where the browser could: only ours lists the resolutions. It closes when
 * `signal` aborts.
 */
export function openStream(
  video: HTMLVideoElement,
  url: string,
  workerPath: string,
  listener: StreamListener,
  signal: AbortSignal,
): Stream {
  /** The playlists of those levels whose picture can't be decoded. Many a stream doesn't say so before a part has come. */
  const unplayable = new Set<string>();
  const hasNoPicture = ({ levels }: Hls) => levels.every(({ uri }) => unplayable.has(uri));
  let hls = begin();
  signal.addEventListener('abort', () => hls.destroy());
  return { choose: (level) => (hls.currentLevel = level) };

  function tellDelay(): void {
    // What has come before may still play for a while.
    if (video.readyState < HTMLMediaElement.HAVE_FUTURE_DATA) tellLostLine();
  }

  async function resume(engine: Hls): Promise<void> {
    tellDelay();
    await nextChance(PAUSE, signal);
    if (engine !== hls) return;
    if (engine.levels.length) engine.startLoad();
    else engine.loadSource(url);
  }

  function begin(startPosition = -1): Hls {
    // No more lines than the screen shows: data plans are small.
    const engine = new Hls({ workerPath, capLevelToPlayerSize: true, startPosition });
    let namesPicture = false;
    engine.on(Hls.Events.MANIFEST_LOADED, (_, { levels }) => {
      namesPicture = levels.some(({ height, videoCodec }) => height || videoCodec);
    });
    engine.on(Hls.Events.MANIFEST_PARSED, () => {
      for (const playlist of unplayable) engine.removeLevel(engine.levels.findIndex(({ uri }) => uri === playlist));
      listener.onLevels(engine.levels.map(({ height }) => height));
    });
    engine.on(Hls.Events.LEVEL_SWITCHED, (_, { level }) => listener.onSwitch(engine.levels[level].height));
    engine.on(Hls.Events.FRAG_PARSING_INIT_SEGMENT, async (_, { frag, tracks }) => {
      // The engine itself may have dropped the level meanwhile.
      const level: Level | undefined = engine.levels[frag.level];
      if (frag.type !== 'main' || !level || unplayable.has(level.uri)) return;
      const isShown = canDecode(tracks) ?? !(namesPicture || (await hasPicture(frag.url, signal).catch(() => false)));
      if (isShown || signal.aborted || engine !== hls) return;
      unplayable.add(level.uri);
      if (hasNoPicture(engine)) return listener.onNoPicture();
      // In the middle of a play, the engine can't go on to a picture of another kind.
      engine.destroy();
      hls = begin(video.currentTime);
    });
    engine.on(Hls.Events.ERROR, (_, { fatal, type, details, response }) => {
      const isOfLine = type === Hls.ErrorTypes.NETWORK_ERROR && !isRefusal(response?.code);
      // The engine itself tries a few times.
      if (isOfLine) return fatal ? void resume(engine) : tellDelay();
      if (!fatal) return;
      if (details === Hls.ErrorDetails.MANIFEST_INCOMPATIBLE_CODECS_ERROR) listener.onNoPicture();
      // That it can't decode a picture, the engine reports before it names the tracks.
      setTimeout(() => {
        if (engine !== hls) return;
        // There is no sound either, and the browser would show that it waits.
        if (type === Hls.ErrorTypes.MEDIA_ERROR && hasNoPicture(engine)) engine.destroy();
        else listener.onFailure();
      });
    });
    engine.on(Hls.Events.MANIFEST_LOADED, lineIsBack);
    engine.on(Hls.Events.FRAG_LOADED, lineIsBack);
    watchSilence(engine, () => {
      engine.stopLoad();
      void resume(engine);
    });
    engine.loadSource(url);
    engine.attachMedia(video);
    return engine;
  }
}

/** The engine itself allows a part two minutes, also when nothing of it comes any more. */
function watchSilence(engine: Hls, onSilence: () => void): void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const stop = () => clearInterval(timer);
  engine.on(Hls.Events.FRAG_LOADING, (_, { frag }) => {
    stop();
    let [seconds, loaded] = [0, 0];
    timer = setInterval(() => {
      seconds = frag.stats.loaded === loaded ? seconds + 1 : 0;
      loaded = frag.stats.loaded;
      if (seconds < PATIENCE) return;
      stop();
      onSilence();
    }, 1000);
  });
  for (const event of [Hls.Events.FRAG_LOADED, Hls.Events.FRAG_LOAD_EMERGENCY_ABORTED, Hls.Events.ERROR] as const)
    engine.on(event, stop);
  engine.on(Hls.Events.DESTROYING, stop);
}

/** Nothing when the engine has found no picture. */
function canDecode({ video, audiovideo }: TrackSet): boolean | undefined {
  const track = video ?? audiovideo;
  // The sound is named first.
  const codec = track?.codec?.split(',').at(-1);
  return track && (!codec || MediaSource.isTypeSupported(`${track.container};codecs="${codec}"`));
}
