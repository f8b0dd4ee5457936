import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** Opens a database in memory that holds what a file does. An empty file is a new database. */
export function inMemory({ oo1, capi, wasm }: Sqlite3Static, bytes: Uint8Array): Database {
  const db = new oo1.DB(':memory:');
  if (!bytes.length) return db;
  // In memory there is no write-ahead log, whatever the header says.
  bytes.fill(1, 18, 20);
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
  try {
    const at = wasm.allocFromTypedArray(bytes);
    return db.checkRc(capi.sqlite3_deserialize(db, 'main', at, bytes.length, bytes.length, flags)) as Database;
  } catch (error) {
    db.close();
    throw error;
  }
}
