import type { SdkConfig } from '../config';
import { oneOf } from '../db/conditions';
import { TelemetryEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { DeviceInfo } from '../device/types';
import { toLocalTimeWithZ } from '../util/dates';
import { insertPackets, packetsOf } from './packets';

interface StoredEvent {
  _id: number;
  event: string;
}

/** The subtypes of the events that say no more than that the user wanted telemetry to be synced or shared. */
const ABOUT_SYNCS = ['manualsync-initiated', 'manualsync-success', 'share-telemetry-clicked'];

/** Moves stored events into compressed packets, which wait for their upload. */
export class TelemetryPacker {
  constructor(
    private readonly db: DbService,
    private readonly config: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
  ) {}

  /** Packs every stored event, the oldest first. Those about syncs wait for others: alone, they would make each tap a sync. */
  async packAll(): Promise<void> {
    if (!(await this.hasNews())) return;
    let events = await this.readEvents();
    while (events.length) {
      await this.pack(events);
      events = await this.readEvents();
    }
  }

  private async hasNews(): Promise<boolean> {
    const events = await this.db.read({
      table: TelemetryEntry.TABLE_NAME,
      columns: [TelemetryEntry._ID],
      selection: `NOT ${oneOf("IFNULL(event ->> '$.edata.subtype', '')")}`,
      selectionArgs: [JSON.stringify(ABOUT_SYNCS)],
      limit: '1',
    });
    return events.length > 0;
  }

  private readEvents(): Promise<StoredEvent[]> {
    return this.db.read<StoredEvent>({
      table: TelemetryEntry.TABLE_NAME,
      columns: [TelemetryEntry._ID, TelemetryEntry.COLUMN_NAME_EVENT],
      selection: `priority = (SELECT MIN(priority) FROM ${TelemetryEntry.TABLE_NAME})`,
      orderBy: 'timestamp, _id',
      limit: String(this.config.telemetryConfig.telemetrySyncBandwidth),
    });
  }

  private async pack(events: StoredEvent[]): Promise<void> {
    const packets = packetsOf({
      id: 'drovan.telemetry',
      ver: '1.0',
      ts: toLocalTimeWithZ(),
      events: events.map(({ event }) => JSON.parse(event)),
      params: { did: this.deviceInfo.getDeviceID(), msgid: '', key: '', requesterId: '' },
    });
    await this.db.dispensable.transaction(async (tx) => {
      await insertPackets(tx, packets);
      await tx.delete({
        table: TelemetryEntry.TABLE_NAME,
        selection: oneOf('_id'),
        selectionArgs: [JSON.stringify(events.map(({ _id }) => _id))],
      });
    });
  }
}
