import { isRecord } from '../../core/config';
import { dataOf, listOf, numberOf } from '../document/attributes';
import type { MediaRecord } from '../document/types';
import { memberOf } from '../expressions/values';
import type { Rect } from './figures';
import { areaOf, PictureNode, type Picture } from './picture';
import { Ticker } from './ticker';

/** A lesson's "spritesheet" record; its animations may still be JSON texts. */
export type SpriteSheet = Pick<MediaRecord, 'frames' | 'animations'>;

interface Animation {
  frames: number[];
  /** What plays after it: itself unless the sheet says otherwise. */
  next?: string;
  speed: number;
}

const FRAMES_PER_SECOND = 24;
const MAX_FRAMES = 10_000;
/** After the page was hidden, a sprite goes on where it was. */
const MAX_STEP_MS = 250;

/** An animation is one frame, a list of first, last, next and speed, or a record of `frames`, `next` and `speed`. */
function animationOf(sheet: SpriteSheet, name: string): Animation | undefined {
  const written = dataOf(memberOf(sheet.animations, name));
  if (written === undefined) return undefined;
  const { frames, next, speed }: Record<string, unknown> = Array.isArray(written)
    ? { frames: range(numberOf(written[0], 0), numberOf(written[1])), next: written[2], speed: written[3] }
    : isRecord(written)
      ? written
      : { frames: written };
  const numbers = listOf(frames).map((frame) => numberOf(frame, 0));
  const repeats = (next === undefined || next === true) && numbers.length > 1;
  return {
    frames: numbers.length ? numbers : [0],
    next: typeof next === 'string' ? next : repeats ? name : undefined,
    speed: numberOf(speed) || 1,
  };
}

const range = (first: number, last = first) =>
  Array.from({ length: Math.min(last - first + 1, MAX_FRAMES) }, (_, index) => first + index);

/** One frame of a sheet at a time. It tells of each new frame with "change". */
export class SpriteNode extends PictureNode {
  /** Frames count from the sheet's top left, row by row. */
  currentFrame = 0;
  private animation?: Animation;
  /** How far the animation has come, in frames. */
  private progress = 0;
  private stopTicking?: () => void;

  constructor(
    image: Picture | undefined,
    private readonly sheet: SpriteSheet,
  ) {
    super(image);
  }

  get paused(): boolean {
    return !this.stopTicking;
  }

  /** Plays an animation from its first frame; without a known name, goes on with the one that was paused. */
  play(name?: string): void {
    this.pause();
    if (name) this.begin(name);
    if (!this.animation || this.isDestroyed) return;
    let last = performance.now();
    this.stopTicking = Ticker.onTick((now) => {
      this.advance(Math.min(now - last, MAX_STEP_MS));
      last = now;
    });
  }

  /** Stays on the current frame. */
  pause(): void {
    this.stopTicking?.();
    this.stopTicking = undefined;
  }

  /** Stays on the current frame, and forgets the animation. */
  stop(): void {
    this.pause();
    this.animation = undefined;
  }

  override destroy(): void {
    this.stop();
    super.destroy();
  }

  protected override shownArea(): Rect | undefined {
    const sheet = areaOf(this.image);
    if (!sheet) return undefined;
    const width = numberOf(this.sheet.frames?.width) || sheet.width;
    const height = numberOf(this.sheet.frames?.height) || sheet.height;
    const across = Math.max(Math.floor(sheet.width / width), 1);
    const [column, row] = [this.currentFrame % across, Math.floor(this.currentFrame / across)];
    return { x: column * width, y: row * height, width, height };
  }

  protected override copy(): SpriteNode {
    return Object.assign(new SpriteNode(this.image, this.sheet), { currentFrame: this.currentFrame });
  }

  private begin(name: string, progress = 0): boolean {
    const animation = animationOf(this.sheet, name);
    if (!animation) return false;
    this.animation = animation;
    this.progress = progress % animation.frames.length;
    this.show(animation.frames[Math.floor(this.progress)]);
    return true;
  }

  private advance(milliseconds: number): void {
    if (!this.animation) return;
    const { frames, next, speed } = this.animation;
    this.progress += (milliseconds / 1000) * FRAMES_PER_SECOND * Math.abs(speed);
    if (this.progress < frames.length) return this.show(frames[Math.floor(this.progress)]);
    if (next && this.begin(next, this.progress - frames.length)) return;
    this.show(frames[frames.length - 1]);
    this.stop();
  }

  private show(frame: number): void {
    if (frame === this.currentFrame) return;
    this.currentFrame = frame;
    this.changed();
    this.dispatch('change');
  }
}
