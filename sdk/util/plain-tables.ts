import type { SchemaEntry } from '../db/schema';
import type { DbStatements } from '../db/types';

/**
 * Whether the open external database only stores rows. Reading a view, a virtual table or a computed column of the given
 * tables would run a stranger's SQL, which needn't ever end.
 */
export async function hasPlainTables(db: DbStatements, tables: SchemaEntry[]): Promise<boolean> {
  const all = await db.execute<{ type: string }>('PRAGMA table_list', true);
  if (all.some(({ type }) => type !== 'table')) return false;
  for (const { TABLE_NAME } of tables) {
    const columns = await db.execute<{ hidden: number }>(`PRAGMA table_xinfo(${TABLE_NAME})`, true);
    if (columns.some(({ hidden }) => hidden)) return false;
  }
  return true;
}
