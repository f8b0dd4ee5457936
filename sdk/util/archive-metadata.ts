import { MetaDataEntry } from '../db/schema';
import type { DbStatements } from '../db/types';

export type ArchiveMetadata = Record<string, string | undefined>;

/** What another device's archive, open as the external database, says of itself. */
export async function readArchiveMetadata(db: DbStatements): Promise<ArchiveMetadata> {
  const query = { table: MetaDataEntry.TABLE_NAME, useExternalDb: true };
  const rows = await db.read<{ key: string; value: string }>(query);
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
}
