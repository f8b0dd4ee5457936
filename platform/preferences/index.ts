/*
 * Keeps named sets of typed settings in IndexedDB, one database for each name, and answers reads
 * from a map in memory. The first call that needs values loads the whole store into that map, and
 * later calls share it. A write changes the map first and the database after it; when the database
 * fails, the map is dropped, so that the next call loads what is really stored. `webStorage` goes
 * straight to `localStorage` and has no part in this.
 */
import { createStore, delMany, entries, set } from 'idb-keyval';
import { FileError, isOutOfRoom, withReserve } from '../files';
import type { PreferenceFile, WebStorage } from './types';

export * from './types';

type Value = string | boolean;

class StoredFile implements PreferenceFile {
  private readonly store: ReturnType<typeof createStore>;
  private values?: Promise<Map<string, Value>>;

  constructor(name: string) {
    this.store = createStore(`preferences/${name}`, 'values');
  }

  async getString(key: string, defaultValue: string): Promise<string> {
    const value = (await this.read()).get(key);
    // A key holds one value, whatever its type: after `putBoolean('a', true)`, `getString('a',
    // 'x')` answers 'x'.
    return typeof value === 'string' ? value : defaultValue;
  }

  async getBoolean(key: string, defaultValue: boolean): Promise<boolean> {
    const value = (await this.read()).get(key);
    return typeof value === 'boolean' ? value : defaultValue;
  }

  putString(key: string, value: string): Promise<void> {
    return this.put(key, value);
  }

  putBoolean(key: string, value: boolean): Promise<void> {
    return this.put(key, value);
  }

  refresh(): void {
    this.values = undefined;
  }

  async removeAll(isMeant: (key: string) => boolean): Promise<void> {
    const values = await this.read();
    const keys = [...values.keys()].filter(isMeant);
    for (const key of keys) values.delete(key);
    await delMany(keys, this.store).catch((error) => this.fail('removed', error));
  }

  private read(): Promise<Map<string, Value>> {
    // The promise is kept rather than its result, so calls that come during the load wait for the
    // same one and get the same map. A failed load clears it through `fail`, and the next call
    // tries again.
    this.values ??= entries<string, Value>(this.store).then(
      (stored) => new Map(stored),
      (error) => this.fail('read', error),
    );
    return this.values;
  }

  private async put(key: string, value: Value) {
    const values = await this.read();
    // Comes before the database is written, so a read that is started right after this write
    // already gets the new value.
    values.set(key, value);
    // One that had to wait for room must not undo a later one.
    await withReserve(() => set(key, values.get(key), this.store)).catch((error) => this.fail('saved', error));
  }

  /** Forgets the memory copy, which may be ahead of the file now. */
  private fail(what: string, error: DOMException): never {
    this.refresh();
    const message = `The app's settings could not be ${what}: ${error.message || error.name}`;
    throw isOutOfRoom(error) ? new FileError('QUOTA', message) : new Error(message, { cause: error });
  }
}

const files = new Map<string, StoredFile>();

/** Every call with one name answers the same file. */
export function openPreferences(name: string): PreferenceFile {
  // Two objects for one name would each have a map of their own, and neither would notice what the
  // other wrote.
  const file = files.get(name) ?? new StoredFile(name);
  files.set(name, file);
  return file;
}

/** Empties every file that this page has opened. */
export async function clearPreferences(): Promise<void> {
  await Promise.all([...files.values()].map((file) => file.removeAll(() => true)));
}

export const webStorage: WebStorage = {
  getItem: async (key) => localStorage.getItem(key),
  setItem: async (key, value) => localStorage.setItem(key, value),
  removeItem: async (key) => localStorage.removeItem(key),
  clear: async () => localStorage.clear(),
};
