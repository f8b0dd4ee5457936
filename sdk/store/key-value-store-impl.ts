import { KeyValueStoreEntry } from '../db/schema';
import type { DbService } from '../db/types';
import { serialQueue } from '../util/concurrency';
import type { KeyValueStore } from './types';

const table = KeyValueStoreEntry.TABLE_NAME;

export class KeyValueStoreImpl implements KeyValueStore {
  private readonly inTurn = serialQueue();

  constructor(private readonly db: DbService) {}

  async getValue(key: string): Promise<string | undefined> {
    const [row] = await this.db.read<{ value: string | null }>({
      table,
      columns: ['value'],
      selection: 'key = ?',
      selectionArgs: [key],
      limit: '1',
    });
    return row?.value ?? undefined;
  }

  /** One change after the other, since the table would take a new key twice. */
  setValue(key: string, value: string): Promise<boolean> {
    return this.inTurn(async () => {
      const selection = { selection: 'key = ?', selectionArgs: [key] };
      if ((await this.db.update({ table, ...selection, modelJson: { value } })) > 0) return true;
      return (await this.db.insert({ table, modelJson: { key, value } })) > 0;
    });
  }
}
