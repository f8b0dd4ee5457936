import { strToU8 } from 'fflate';
import { ProcessedTelemetryEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { FileService } from '../file/types';
import { isSendable } from '../telemetry/packets';
import { generateUniqueId } from '../util/unique-id';
import { type ArchiveItem, type ArchiveObjectExportProgress, ArchiveObjectType, ObjectNotFoundError } from './types';

const table = ProcessedTelemetryEntry.TABLE_NAME;
/** Message ids that can be the name of a file. Those of imported packets may be anything. */
const PLAIN_ID = /^[\w-]{1,100}$/;

/** Writes each packet that waits for its upload into a file of the workspace. */
export class TelemetryArchiveExporter {
  constructor(
    private readonly db: DbService,
    private readonly files: FileService,
  ) {}

  /** All records share one list of items, which grows. */
  async *export(workspacePath: string): AsyncGenerator<ArchiveObjectExportProgress> {
    const completed: ArchiveItem[] = [];
    yield { task: 'VALIDATING', completed };
    const ids = await this.db.execute<{ msg_id: string }>(
      `SELECT msg_id FROM ${table} GROUP BY msg_id ORDER BY MIN(_id) DESC`,
    );
    if (!ids.length) throw new ObjectNotFoundError('No telemetry to export');
    yield { task: 'PREPARING', completed };
    yield { task: 'INITIALIZING', completed };
    for (const { msg_id } of ids) {
      const item = await this.write(msg_id, workspacePath);
      if (item) completed.push(item);
      yield { task: item ? 'BUILDING_BATCH' : 'SKIPPING_BATCH', completed };
    }
    yield { task: 'OBJECT_ARCHIVE_COMPLETE', completed };
  }

  /** Nothing for a packet that has been uploaded meanwhile. */
  private async write(mid: string, workspacePath: string): Promise<ArchiveItem | undefined> {
    const [packet] = await this.db.read({ table, selection: 'msg_id = ?', selectionArgs: [mid], limit: '1' });
    if (!packet || !isSendable(packet)) return undefined;
    const file = PLAIN_ID.test(mid) ? mid : generateUniqueId();
    await this.files.writeFile(workspacePath, file, strToU8(packet.data, true), { replace: true });
    return {
      file,
      mid,
      eventsCount: packet.event_count,
      size: packet.data.length,
      objectType: ArchiveObjectType.TELEMETRY,
      contentEncoding: 'gzip',
      explodedSize: -1,
    };
  }
}
