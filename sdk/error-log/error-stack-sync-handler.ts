/*
 * Empties the table of stored errors batch by batch: it reads the oldest rows, posts them with
 * details of the app and the device, and deletes them before it reads the next. Rows are deleted
 * after their post has succeeded or was refused for good, so an interruption can send a batch
 * twice but doesn't lose it.
 */
import { firstValueFrom } from 'rxjs';
import { appRequest, tellPlatform } from '../api/ask-platform';
import { isRefusedForGood } from '../api/refused-for-good';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import { oneOf } from '../db/conditions';
import { ErrorStackEntry } from '../db/schema';
import type { DbService } from '../db/types';
import { type AppInfo, type DeviceInfo, type NetworkInfoService, NetworkStatus } from '../device/types';
import { DEFAULT_PRODUCER_PID } from '../telemetry/types';
import { ErrorStackMapper, type ErrorStackRow } from './error-stack-mapper';

/** Sends the stored errors in batches. */
export class ErrorStackSyncHandler {
  constructor(
    private readonly db: DbService,
    private readonly config: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
    private readonly appInfo: AppInfo,
    private readonly api: ApiService,
    private readonly networkInfo: NetworkInfoService,
  ) {}

  /** Fails when offline and when a batch isn't taken; what wasn't sent stays stored, unless it never will be taken. */
  async handle(batchSize: number): Promise<void> {
    // Ends because each pass deletes what it has read. 26 rows with a batch size of 10 go as 10,
    // 10 and 6, and the fourth read finds nothing.
    for (;;) {
      const rows = await this.db.read<ErrorStackRow>({
        table: ErrorStackEntry.TABLE_NAME,
        orderBy: '_id',
        limit: String(batchSize),
      });
      if (!rows.length) return;
      // Asked again before each batch, and after the check for rows: with nothing stored, being
      // offline is no failure.
      if ((await firstValueFrom(this.networkInfo.networkStatus$)) === NetworkStatus.OFFLINE) throw new Error('Offline');
      try {
        await this.post(rows);
      } catch (error) {
        // Left in place, these rows would be read first next time and block those behind them. The
        // error still ends this run.
        if (isRefusedForGood(error)) await this.remove(rows);
        throw error;
      }
      await this.remove(rows);
    }
  }

  private remove(rows: ErrorStackRow[]): Promise<void> {
    return this.db.delete({
      table: ErrorStackEntry.TABLE_NAME,
      selection: oneOf('_id'),
      selectionArgs: [JSON.stringify(rows.map(({ _id }) => _id))],
    });
  }

  private async post(rows: ErrorStackRow[]): Promise<void> {
    const { producerId, producerUniqueId } = this.config.apiConfig.api_authentication;
    const request = appRequest(HttpRequestType.POST, this.config.errorLoggerConfig.errorLoggerApiPath)
      .withBody({
        request: {
          pdata: {
            id: producerId,
            pid: producerUniqueId || DEFAULT_PRODUCER_PID,
            ver: this.appInfo.getVersionName(),
          },
          context: {
            did: this.deviceInfo.getDeviceID(),
            spec: await firstValueFrom(this.deviceInfo.getDeviceSpec()),
          },
          logs: rows.map(ErrorStackMapper.mapErrorSatckDBEntryToErrorStack),
        },
      })
      .build();
    await tellPlatform(this.api, request);
  }
}
