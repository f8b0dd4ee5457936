import type { SpeedLog } from './types';

/** Upper bounds of the speed classes in kB/s; the last one takes all that is faster. */
const CLASSES = [32, 64, 128, 256, 512, 1024, 1536, 2048, 2560, 3072, 3584, 4096];

/** Counts the kilobytes that came in each class of speed. */
export class SpeedMeter {
  private kilobytes = new Map<number, number>();

  add(bytes: number, milliseconds: number): void {
    if (bytes <= 0) return;
    const kilobytes = bytes / 1024;
    const speed = kilobytes / (milliseconds / 1000);
    const speedClass = CLASSES.find((bound) => speed <= bound) ?? CLASSES.at(-1)!;
    this.kilobytes.set(speedClass, (this.kilobytes.get(speedClass) ?? 0) + kilobytes);
  }

  /** What came since it was last taken. */
  take(): SpeedLog {
    const counts = [...this.kilobytes].sort(([a], [b]) => a - b);
    this.kilobytes = new Map();
    return {
      totalKBdownloaded: Math.round(counts.reduce((sum, [, kilobytes]) => sum + kilobytes, 0)),
      distributionInKBPS: Object.fromEntries(counts.map(([bound, kilobytes]) => [bound, Math.round(kilobytes)])),
    };
  }
}
