const DEFAULT_RATE = 60;
/** Frames never come exactly on time. */
const TOLERANCE_MS = 2;

/** The page's one frame loop. It runs only while something moves or waits to be drawn. */
class FrameLoop {
  /** Ticks per second, at most. */
  framerate = DEFAULT_RATE;
  private readonly listeners = new Set<(now: number) => void>();
  private readonly draws = new Set<() => void>();
  private frame?: number;
  private due = 0;
  private isHeld = false;
  private waiting: (() => void)[] = [];

  get isRunning(): boolean {
    return this.listeners.size > 0 || this.draws.size > 0;
  }

  /** Calls with the time of `performance.now()` before each drawing, until the function that it returns is called. */
  onTick(listener: (now: number) => void): () => void {
    this.listeners.add(listener);
    this.schedule();
    return () => void this.listeners.delete(listener);
  }

  /** Has `draw` called once at the end of the next tick, however often it is asked for. */
  requestDraw(draw: () => void): void {
    this.draws.add(draw);
    this.schedule();
  }

  cancelDraw(draw: () => void): void {
    this.draws.delete(draw);
  }

  /** Stands still, with all that waits for it, until it is let go. */
  hold(isHeld: boolean): void {
    this.isHeld = isHeld;
    if (isHeld) return;
    for (const step of this.waiting.splice(0)) attempt(step);
    if (this.isRunning) this.schedule();
  }

  /** Takes the step now, or when the loop is let go. */
  unlessHeld(step: () => void): void {
    if (this.isHeld) this.waiting.push(step);
    else step();
  }

  /** One tick, now. */
  tick(now = performance.now()): void {
    for (const listener of [...this.listeners]) if (this.listeners.has(listener)) attempt(() => listener(now));
    for (const draw of [...this.draws]) if (this.draws.delete(draw)) attempt(draw);
  }

  resetRate(): void {
    this.framerate = DEFAULT_RATE;
  }

  private schedule(): void {
    if (this.isHeld) return;
    this.frame ??= requestAnimationFrame((frameTime) => {
      if (frameTime >= this.due - TOLERANCE_MS) {
        this.due = Math.max(this.due + 1000 / this.framerate, frameTime);
        this.tick();
      }
      this.frame = undefined;
      if (this.isRunning) this.schedule();
    });
  }
}

/** One listener that fails must not freeze the lesson. */
function attempt(step: () => void): void {
  try {
    step();
  } catch (error) {
    console.error('A step of the frame failed', error);
  }
}

export const Ticker = new FrameLoop();
