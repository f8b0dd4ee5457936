/*
 * Reads and writes texts by key in one database table. Changes wait for each other in a queue,
 * while reads go straight to the database, so a read begun during a change may still find the
 * earlier text.
 */
import { KeyValueStoreEntry } from '../db/schema';
import { put } from '../db/put';
import type { DbStatements } from '../db/types';
import { serialQueue } from '../util/concurrency';
import type { KeyValueStore } from './types';

const table = KeyValueStoreEntry.TABLE_NAME;

export class KeyValueStoreImpl implements KeyValueStore {
  private readonly inTurn = serialQueue();

  constructor(private readonly db: Omit<DbStatements, 'execute'>) {}

  async getValue(key: string): Promise<string | undefined> {
    const [row] = await this.db.read<{ value: string | null }>({
      table,
      columns: ['value'],
      selection: 'key = ?',
      selectionArgs: [key],
      limit: '1',
    });
    // A missing row and a null value look the same to the caller.
    return row?.value ?? undefined;
  }

  /** One change after the other, since the table would take a new key twice. */
  setValue(key: string, value: string): Promise<boolean> {
    const query = { table, selection: 'key = ?', selectionArgs: [key], modelJson: { key, value } };
    return this.inTurn(() => put(this.db, query));
  }
}
