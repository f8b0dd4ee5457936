/** A named file of typed values, kept in memory once it was read. Writes are durable when their promise resolves. */
export interface PreferenceFile {
  getString(key: string, defaultValue: string): Promise<string>;
  putString(key: string, value: string): Promise<void>;
  getBoolean(key: string, defaultValue: boolean): Promise<boolean>;
  putBoolean(key: string, value: boolean): Promise<void>;
  removeAll(isMeant: (key: string) => boolean): Promise<void>;
  /** Has the next call read the file again, for one that several pages write. */
  refresh(): void;
}

/** The web view's own key-value storage, which shares no key with any preference file. */
export interface WebStorage {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
  clear(): Promise<void>;
}
