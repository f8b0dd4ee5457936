export type SqlValue = string | number | null | Uint8Array;
export type Row = Record<string, SqlValue>;

export interface ReadQuery {
  distinct?: boolean;
  table: string;
  /** Empty or absent: every column. */
  columns?: string[];
  selection?: string;
  selectionArgs?: SqlValue[];
  groupBy?: string;
  having?: string;
  orderBy?: string;
  limit?: string;
}

/** Statements on one database. They run in the order in which they were issued; integers come back as numbers. */
export interface Statements {
  read(query: ReadQuery): Promise<Row[]>;
  /** Answers the new row's id. */
  insert(table: string, values: Row): Promise<number>;
  /** Answers the number of changed rows; without a selection every row changes. */
  update(table: string, selection: string, selectionArgs: SqlValue[], values: Row): Promise<number>;
  execute(sql: string, args?: SqlValue[]): Promise<Row[]>;
  /** Runs one statement for each list of arguments, all or none of them. */
  executeMany(sql: string, argLists: SqlValue[][]): Promise<void>;
}

/** An open transaction. Until it has ended, only statements issued through it run; those of others wait. */
export interface Transaction extends Statements {
  endTransaction(success: boolean): Promise<void>;
}

/** Work in steps notes each in the file's `user_version`: after a failure the next change goes on from there. */
export interface VersionChange {
  method: 'onCreate' | 'onUpgrade';
  oldVersion: number;
  newVersion: number;
}

export interface Database extends Statements {
  /**
   * Opens the app's database and waits for `change` when the file is new or older than `version`. Fails when that work fails.
   * A file of a newer version is opened as it is.
   */
  init(name: string, version: number, change: (event: VersionChange) => Promise<void>): Promise<void>;
  beginTransaction(): Promise<Transaction>;
  /** Resolves when nothing is under way, nor a transaction open. */
  rest(): Promise<void>;
  /** Writes a consistent copy of the whole database to a path of the device's files. */
  copyDatabase(path: string): Promise<void>;
  /**
   * Opens a database file of the device, or an empty file, as the one external database, until the next `open` or
   * `closeExternal`. It is held in memory meanwhile.
   */
  open(path: string): Promise<void>;
  /** Statements on the external database; they fail while none is open. */
  readonly external: Statements;
  /** Writes everything into the external file and lets go of it. */
  closeExternal(): Promise<void>;
}
