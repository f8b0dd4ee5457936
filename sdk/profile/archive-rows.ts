import type { SchemaEntry } from '../db/schema';
import type { DbStatements, Row } from '../db/types';

/** Deletes the rows with the same keys as these. */
export async function deleteLike(tx: DbStatements, table: SchemaEntry, keys: string[], rows: Row[]): Promise<void> {
  await tx.executeMany(
    `DELETE FROM ${table.TABLE_NAME} WHERE ${keys.map((key) => `${key} IS ?`).join(' AND ')}`,
    rows.map((row) => keys.map((key) => row[key])),
  );
}

/** All rows have the columns of the first one. */
export async function insertRows(tx: DbStatements, table: SchemaEntry, rows: Row[]): Promise<void> {
  if (!rows.length) return;
  const columns = Object.keys(rows[0]);
  await tx.executeMany(
    `INSERT INTO ${table.TABLE_NAME} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`,
    rows.map((row) => columns.map((column) => row[column])),
  );
}
