import type { SdkConfig } from '../config';
import { TelemetryEntry } from '../db/schema';
import type { DbService } from '../db/types';
import { logFailure } from '../util/log-failure';
import type { ClockOffset } from './clock-offset';
import type { RegistrationSchedule } from './registration-schedule';
import type { TelemetryPacker } from './telemetry-packer';
import type { TelemetryUploader } from './telemetry-uploader';
import type { TelemetrySyncRequest, TelemetrySyncStat } from './types';

/** One run from stored events to uploaded packets. Only one may be under way. */
export class TelemetrySyncHandler {
  constructor(
    private readonly db: DbService,
    private readonly config: SdkConfig,
    private readonly registration: RegistrationSchedule,
    private readonly packer: TelemetryPacker,
    private readonly uploader: TelemetryUploader,
    private readonly clockOffset: ClockOffset,
  ) {}

  /** Fails only when the stored events can't be packed. */
  async handle(request: TelemetrySyncRequest): Promise<TelemetrySyncStat> {
    const isRegistered = await this.register();
    const isForced = request.ignoreSyncThreshold || !isRegistered;
    if (!isForced && (await this.countEvents()) < this.config.telemetryConfig.telemetrySyncThreshold) {
      return { syncedEventCount: 0, syncTime: Date.now(), syncedFileSize: 0 };
    }
    await this.packer.packAll();
    return this.uploader.uploadAll(request.ignoreAutoSyncMode ?? false, (time) => this.adjustClock(time));
  }

  resetDeviceRegisterTTL(): Promise<void> {
    return this.registration.reset();
  }

  /** False when it was due and failed, which holds up nothing. */
  private async register(): Promise<boolean> {
    try {
      await this.registration.registerWhenDue();
      return true;
    } catch (error) {
      logFailure('Device Registration Failed', error);
      return false;
    }
  }

  /** The registration tells the server's time. While it fails, the uploads do. */
  private async adjustClock(serverTime: string | number | undefined): Promise<void> {
    if (!(await this.registration.hasFailed())) return;
    const offset = this.clockOffset.measure(serverTime);
    if (offset !== undefined) await this.clockOffset.set(offset);
  }

  private async countEvents(): Promise<number> {
    const [{ count }] = await this.db.execute<{ count: number }>(
      `SELECT COUNT(*) AS count FROM ${TelemetryEntry.TABLE_NAME}`,
    );
    return count;
  }
}
