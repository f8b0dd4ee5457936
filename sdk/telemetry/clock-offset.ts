import { defer, merge, Subject } from 'rxjs';
import type { SdkConfig } from '../config';
import type { KeyValueStore } from '../store/types';

/** How far the server's clock is ahead of the device's, in milliseconds. Every event asks, so it is read only once. */
export class ClockOffset {
  static readonly TELEMETRY_LOG_MIN_ALLOWED_OFFSET_KEY = 'telemetry_log_min_allowed_offset_key';
  private offset?: number;
  private readonly corrections = new Subject<number>();
  /** What is known now, and each later correction. */
  readonly values = merge(
    this.corrections,
    defer(() => this.get()),
  );

  constructor(
    private readonly store: KeyValueStore,
    private readonly config: SdkConfig,
  ) {}

  async get(): Promise<number> {
    return (this.offset ??= Number(await this.store.getValue(ClockOffset.TELEMETRY_LOG_MIN_ALLOWED_OFFSET_KEY)) || 0);
  }

  /** The server's time in milliseconds, once `get` has read the offset, as the first event of a start does. */
  now(): number {
    return Date.now() + (this.offset ?? 0);
  }

  async set(offset: number): Promise<void> {
    if ((await this.get()) === offset) return;
    await this.store.setValue(ClockOffset.TELEMETRY_LOG_MIN_ALLOWED_OFFSET_KEY, String(offset));
    this.offset = offset;
    this.corrections.next(offset);
  }

  /** The offset that a server's time tells: 0 for small differences, nothing when the time can't be read. */
  measure(serverTime: string | number | undefined): number | undefined {
    const offset = new Date(serverTime ?? NaN).getTime() - Date.now();
    if (Number.isNaN(offset)) return undefined;
    return Math.abs(offset) > this.config.telemetryConfig.telemetryLogMinAllowedOffset ? offset : 0;
  }
}
