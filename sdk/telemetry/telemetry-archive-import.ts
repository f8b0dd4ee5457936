import { ImportedMetadataEntry, MetaDataEntry, ProcessedTelemetryEntry } from '../db/schema';
import type { DbService, DbStatements } from '../db/types';
import { readArchiveMetadata } from '../util/archive-metadata';
import { hasPlainTables } from '../util/plain-tables';
import { reportArchives } from '../util/report-archives';
import { insertPackets, isSendable } from './packets';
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
      const isPlain = await hasPlainTables(this.db, [MetaDataEntry, ProcessedTelemetryEntry]);
      if (!isPlain) throw new Error(`No telemetry archive: ${path}`);
      const { types, export_id: exportId, did, events_count: count } = await readArchiveMetadata(this.db);
      if (!types?.includes('telemetry') || !exportId || !did) throw new Error(`No telemetry archive: ${path}`);
      await this.db.transaction(async (tx) => {
        await this.record(tx, exportId, did, Number(count) || 0);
        await this.copyPackets(tx);
      });
    });
    await reportArchives(this.db, this.telemetry(), ShareDirection.IN, ShareItemType.TELEMETRY);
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

  /** Leaves out what isn't a packet. */
  private async copyPackets(tx: DbStatements): Promise<void> {
    // By position: the ids of a stranger's table needn't be numbers that one can count on from.
    const portion = `SELECT msg_id, data, event_count, priority FROM ${ProcessedTelemetryEntry.TABLE_NAME} LIMIT ? OFFSET ?`;
    for (let offset = 0; ; offset += PACKETS_AT_ONCE) {
      const rows = await tx.execute(portion, true, [PACKETS_AT_ONCE, offset]);
      if (!rows.length) return;
      await insertPackets(tx, rows.filter(isSendable));
    }
  }
}
