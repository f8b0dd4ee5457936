import { ImportedMetadataEntry } from '../db/schema';
import type { DbService } from '../db/types';
import { recordEvent } from '../telemetry/record-event';
import { type SdkTelemetryService, type ShareDirection, type ShareItemType, ShareType } from '../telemetry/types';

/**
 * Records that an archive has come or gone. The record names every archive that this device ever took in, not the present
 * one alone.
 */
export function reportArchives(
  db: DbService,
  telemetry: SdkTelemetryService,
  dir: ShareDirection,
  type: ShareItemType,
): Promise<void> {
  return recordEvent('The transfer of an archive', async () => {
    const imports = await db.read<{ imported_id: string; device_id: string }>({
      table: ImportedMetadataEntry.TABLE_NAME,
    });
    const items = imports.map(({ imported_id, device_id }) => ({
      type,
      origin: device_id,
      identifier: imported_id,
      pkgVersion: 0,
      transferCount: 0,
      size: '',
    }));
    return telemetry.share({ dir, type: ShareType.FILE, env: 'sdk', items });
  });
}
