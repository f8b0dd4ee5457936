import { ImportedMetadataEntry, MetaDataEntry, ProcessedTelemetryEntry } from '../db/schema';
import type { DbService, DbStatements, Row } from '../db/types';
import { reportArchives } from '../util/report-archives';
import { type SdkTelemetryService, ShareDirection, ShareItemType } from './types';

const PACKETS_AT_ONCE = 50;

/** Takes over the packets of a telemetry archive: a database file that another device made. */
export class TelemetryArchiveImport {
  constructor(
    private readonly db: DbService,
    private readonly telemetry: () => SdkTelemetryService,
  ) {}

  /** Fails, and changes nothing, for a file of another kind and for an archive that was imported before. */
  async run(path: string): Promise<void> {
    await this.db.open(path, async () => {
      const { types, export_id: exportId, did, events_count: count } = await this.readMetadata();
      if (!types?.includes('telemetry') || !exportId || !did) throw new Error(`No telemetry archive: ${path}`);
      await this.db.transaction(async (tx) => {
        await this.record(tx, exportId, did, Number(count) || 0);
        await this.copyPackets(tx);
      });
    });
    await reportArchives(this.db, this.telemetry(), ShareDirection.IN, ShareItemType.TELEMETRY);
  }

  private async readMetadata(): Promise<Record<string, string | undefined>> {
    const rows = await this.db.read<{ key: string; value: string }>({
      table: MetaDataEntry.TABLE_NAME,
      useExternalDb: true,
    });
    return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
  }

  private async record(tx: DbStatements, exportId: string, did: string, count: number): Promise<void> {
    const [earlier] = await tx.read({
      table: ImportedMetadataEntry.TABLE_NAME,
      selection: 'imported_id = ? AND device_id = ?',
      selectionArgs: [exportId, did],
    });
    if (earlier) throw new Error(`Imported before: ${exportId}`);
    await tx.insert({
      table: ImportedMetadataEntry.TABLE_NAME,
      modelJson: { imported_id: exportId, device_id: did, count },
    });
  }

  private async copyPackets(tx: DbStatements): Promise<void> {
    let lastId = -1;
    for (;;) {
      const packets = await tx.read<Row & { _id: number }>({
        table: ProcessedTelemetryEntry.TABLE_NAME,
        selection: '_id > ?',
        selectionArgs: [lastId],
        orderBy: '_id',
        limit: String(PACKETS_AT_ONCE),
        useExternalDb: true,
      });
      if (!packets.length) return;
      await tx.executeMany(
        `INSERT INTO ${ProcessedTelemetryEntry.TABLE_NAME} (msg_id, data, event_count, priority) VALUES (?, ?, ?, ?)`,
        packets.map(({ msg_id, data, event_count, priority }) => [msg_id, data, event_count, priority]),
      );
      lastId = packets[packets.length - 1]._id;
    }
  }
}
