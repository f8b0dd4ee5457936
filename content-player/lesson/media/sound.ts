import { fetchUntilSilent } from '@platform/http/silence';
import { listOf, numberOf } from '../document/attributes';
import type { MediaRecord } from '../document/types';

/** A paused sound is "playing". "interrupted": its file was let go while it played. */
export type PlayState = 'initialised' | 'playing' | 'interrupted' | 'finished' | 'failed';

/** A file that can be played under one id, or under several when it is an audio sprite. */
export class SoundSource {
  readonly instances = new Set<SoundInstance>();

  constructor(public address: string) {}
}

/** All of a source, or a stretch of it. In milliseconds. */
interface Clip {
  source: SoundSource;
  start: number;
  duration?: number;
}

/** One playback, which can be paused and begun again. */
export class SoundInstance {
  playState: PlayState = 'initialised';
  paused = false;
  private readonly audio = new Audio();
  private clip?: Clip;
  private completions: ((state: PlayState) => void)[] = [];
  private clipTimer?: ReturnType<typeof setTimeout>;

  /** `findClip` is asked at every start: the file may have been let go and loaded again since the last one. */
  constructor(private readonly findClip: () => Clip | undefined) {
    this.audio.onended = () => this.complete();
    this.audio.onerror = () => this.complete('failed');
    this.audio.onplaying = () => this.watchClip();
  }

  /** From 0 to 1. */
  get volume(): number {
    return this.audio.volume;
  }

  set volume(volume: number) {
    this.audio.volume = volume;
  }

  get muted(): boolean {
    return this.audio.muted;
  }

  set muted(muted: boolean) {
    this.audio.muted = muted;
  }

  /** In milliseconds. */
  get position(): number {
    return this.playState === 'playing' ? Math.max(this.audio.currentTime * 1000 - (this.clip?.start ?? 0), 0) : 0;
  }

  /** From the beginning. */
  play(): void {
    this.clip?.source.instances.delete(this);
    this.clip = this.findClip();
    if (!this.clip) return this.end('failed');
    this.clip.source.instances.add(this);
    this.audio.src = this.clip.source.address;
    this.audio.currentTime = this.clip.start / 1000;
    this.playState = 'playing';
    this.resume();
  }

  pause(): void {
    this.paused = true;
    clearTimeout(this.clipTimer);
    this.audio.pause();
  }

  resume(): void {
    this.paused = false;
    this.audio.play().catch((error: Error) => {
      console.warn('The sound does not play', error);
      // Else it was stopped before it had begun, or its file has failed, of which the element tells itself.
      if (error.name !== 'NotAllowedError') return;
      this.complete('failed');
    });
  }

  stop(): void {
    this.end('finished');
  }

  /** Calls once when this playback reaches its end, or fails on the way; never when it is stopped before. */
  onComplete(listener: (state: PlayState) => void): void {
    this.completions.push(listener);
  }

  /** The file is going: a playback goes on from another copy of it, or ends. */
  loseSource(): void {
    if (!this.findClip()) return this.complete('interrupted');
    const { currentTime } = this.audio;
    const wasPaused = this.paused;
    this.play();
    this.audio.currentTime = currentTime;
    if (wasPaused) this.pause();
  }

  destroy(): void {
    this.stop();
    // A phone has few decoders, and an element keeps its own until it has no source.
    this.audio.removeAttribute('src');
    this.audio.load();
  }

  private watchClip(): void {
    clearTimeout(this.clipTimer);
    const duration = this.clip?.duration;
    if (!duration || this.paused || this.playState !== 'playing') return;
    const left = duration - this.position;
    if (left > 0) this.clipTimer = setTimeout(() => this.watchClip(), left);
    else this.complete();
  }

  private complete(state: PlayState = 'finished'): void {
    const listeners = this.completions;
    this.end(state);
    for (const listener of listeners) listener(state);
  }

  private end(state: PlayState): void {
    this.pause();
    this.paused = false;
    this.playState = state;
    this.completions = [];
    this.clip?.source.instances.delete(this);
  }
}

/** The sounds that can be played, by id. */
class SoundModule {
  /** The loaders of two stages may hold the same id; the newest clip is played. */
  private readonly clips = new Map<string, Clip[]>();

  /** Makes a file playable from its address. Answers the function that lets go of it. */
  register(media: MediaRecord, source = new SoundSource(media.src ?? '')): () => void {
    const parts = listOf(media.data?.audioSprite).map(({ id, startTime, duration }): [string, Clip] => [
      id,
      { source, start: numberOf(startTime, 0), duration: numberOf(duration) },
    ]);
    const clips = new Map([[media.id, { source, start: 0 }], ...parts]);
    for (const [id, clip] of clips) this.clips.set(id, [...(this.clips.get(id) ?? []), clip]);
    return () => {
      for (const id of clips.keys()) {
        const others = this.clips.get(id)?.filter((clip) => clip.source !== source);
        if (others?.length) this.clips.set(id, others);
        else this.clips.delete(id);
      }
      for (const instance of [...source.instances]) instance.loseSource();
    };
  }

  /** Fetches a file and keeps it, still compressed, until the signal aborts. Meanwhile it plays from its address. */
  async load(media: MediaRecord, signal: AbortSignal): Promise<SoundSource> {
    signal.throwIfAborted();
    const source = new SoundSource(media.src ?? '');
    const unregister = this.register(media, source);
    signal.addEventListener('abort', unregister);
    // A server that doesn't let its file be read may still let it be played.
    const response = await fetchUntilSilent(source.address, { signal }).catch(() => signal.throwIfAborted());
    if (!response) return source;
    if (!response.ok) {
      unregister();
      throw new Error(`The sound ${source.address} cannot be loaded: ${response.status}`);
    }
    const file = await response.blob();
    signal.throwIfAborted();
    source.address = URL.createObjectURL(file);
    signal.addEventListener('abort', () => URL.revokeObjectURL(source.address));
    return source;
  }

  /** The instance of an unknown id has failed. */
  play(id: string): SoundInstance {
    const instance = new SoundInstance(() => this.clips.get(id)?.at(-1));
    instance.play();
    return instance;
  }

  stopAll(): void {
    for (const sound of this.all()) sound.stop();
  }

  /** Pauses all that sounds. Answers how to let it go on. */
  hold(): () => void {
    const sounds = this.all().filter(({ playState, paused }) => playState === 'playing' && !paused);
    for (const sound of sounds) sound.pause();
    return () => {
      for (const sound of sounds) if (sound.paused) sound.resume();
    };
  }

  removeAll(): void {
    this.stopAll();
    this.clips.clear();
  }

  private all(): SoundInstance[] {
    return [...new Set([...this.clips.values()].flat().flatMap(({ source }) => [...source.instances]))];
  }
}

export const Sound = new SoundModule();
