/*
 * Empties the table of packed events by posting its rows in order of `_id`, until none is left or
 * something throws. Each round reads the first row again, and then that row is deleted, replaced
 * by its parts, or left in place by an error that ends the run. Progress therefore lives in the
 * database, and a later run simply starts at whatever row is first.
 */
import { type ConnectionType, countsAsWifi } from '@platform/network';
import { strToU8 } from 'fflate';
import { firstValueFrom } from 'rxjs';
import { appRequest, tellPlatform } from '../api/ask-platform';
import { isRefusedForGood, isTooLarge } from '../api/refused-for-good';
import { type ApiService, HttpRequestType, HttpSerializer } from '../api/types';
import type { SdkConfig } from '../config';
import { ProcessedTelemetryEntry } from '../db/schema';
import type { DbService, DbStatements, Row } from '../db/types';
import { TelemetryKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { divide, insertPackets, isSendable, type Packet } from './packets';
import { TelemetryAutoSyncModes, type TelemetrySyncStat } from './types';

type StoredRow = Row & { _id: number };
/** `ets` is the server's time. */
type Reply = { ets?: string | number };

/** Posts the waiting packets one by one. One that is too large goes on in parts; any other stays until it is taken, unless it never will be. */
export class TelemetryUploader {
  private static readonly TELEMETRY_ENDPOINT = '/telemetry';

  constructor(
    private readonly db: DbService,
    private readonly config: SdkConfig,
    private readonly preferences: SharedPreferences,
    private readonly api: ApiService,
    private readonly connectionType: () => ConnectionType,
  ) {}

  /** Never fails: what ended the upload early is in the answer. `onServerTime` gets the clock of each accepting answer. */
  async uploadAll(
    ignoreAutoSyncMode: boolean,
    onServerTime: (time?: string | number) => Promise<void>,
  ): Promise<TelemetrySyncStat> {
    const stat: TelemetrySyncStat = { syncedEventCount: 0, syncTime: 0, syncedFileSize: 0 };
    try {
      for (;;) {
        // Asked before each packet, so a changed mode or connection takes effect in the middle of
        // an upload.
        if (!ignoreAutoSyncMode) await this.checkAutoSyncMode();
        const packet = await this.nextPacket();
        if (!packet) break;
        const reply = isSendable(packet) && (await this.post(packet));
        if (!reply) {
          // Also reached by data that can't be sent. Dividing that yields no parts, so the row
          // just disappears.
          await this.replace(packet, divide(packet));
          continue;
        }
        // Deleted only once the server has accepted it, and counted only once deleted.
        await this.remove(packet);
        stat.syncedEventCount += packet.event_count;
        // The data is a string with one character per byte, so its length is the compressed size.
        stat.syncedFileSize += packet.data.length;
        await onServerTime(reply.ets);
      }
    } catch (error) {
      stat.error = error;
    }
    return { ...stat, syncTime: Date.now() };
  }

  private async checkAutoSyncMode(): Promise<void> {
    // A preference that can't be read holds nothing back.
    const mode = await firstValueFrom(this.preferences.getString(TelemetryKeys.KEY_AUTO_SYNC_MODE)).catch(() => '');
    const held =
      mode === TelemetryAutoSyncModes.OFF ||
      (mode === TelemetryAutoSyncModes.OVER_WIFI && !countsAsWifi(this.connectionType()));
    if (held) throw new Error(`AUTO_SYNC_MODE: ${mode}`);
  }

  private async nextPacket(): Promise<StoredRow | undefined> {
    const [packet] = await this.db.read<StoredRow>({
      table: ProcessedTelemetryEntry.TABLE_NAME,
      orderBy: '_id',
      limit: '1',
    });
    return packet;
  }

  /** Answers nothing when the server wants it in smaller packets. */
  private async post(packet: StoredRow & Packet): Promise<Reply | undefined> {
    const { host, apiPath } = this.config.telemetryConfig;
    // The `true` given to `strToU8` turns each character into one byte; encoding as UTF-8 would
    // spoil the gzip data.
    const request = appRequest(HttpRequestType.POST, apiPath + TelemetryUploader.TELEMETRY_ENDPOINT)
      .withHost(host)
      .withHeaders({ 'Content-Type': 'application/json', 'Content-Encoding': 'gzip' })
      .withSerializer(HttpSerializer.RAW)
      .withBody(strToU8(packet.data, true))
      .build();
    try {
      // Not every server that takes telemetry has more to say than its status.
      return (await tellPlatform<Reply>(this.api, request)) ?? {};
    } catch (error) {
      // A single event can't be divided, so it falls through to the lines below.
      if (isTooLarge(error) && packet.event_count > 1) return undefined;
      // Removed before the error ends the run; otherwise the next sync would meet the same packet
      // first and get no further.
      if (isRefusedForGood(error)) await this.remove(packet);
      throw error;
    }
  }

  private replace(packet: StoredRow, parts: Packet[]): Promise<void> {
    // Deleting and inserting succeed or fail together, so the events are neither lost nor stored
    // twice.
    return this.db.transaction(async (tx) => {
      await this.remove(packet, tx);
      await insertPackets(tx, parts);
    });
  }

  /**
   * Inside a transaction the caller has to pass `tx`, or the deletion would not be part of it.
   */
  private remove({ _id }: StoredRow, db: DbStatements = this.db): Promise<void> {
    return db.delete({ table: ProcessedTelemetryEntry.TABLE_NAME, selection: '_id = ?', selectionArgs: [_id] });
  }
}
