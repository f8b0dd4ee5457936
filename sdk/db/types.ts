import type { ReadQuery as Selection, Row, SqlValue } from '@platform/database';

export type { Row, SqlValue };

/** `useExternalDb` addresses the file that `open` holds open. */
export interface ReadQuery extends Selection {
  useExternalDb?: boolean;
}
export interface InsertQuery {
  table: string;
  modelJson: Row;
  useExternalDb?: boolean;
}
export interface UpdateQuery {
  table: string;
  /** Absent: every row. */
  selection?: string;
  selectionArgs?: SqlValue[];
  modelJson: Row;
  useExternalDb?: boolean;
}
export interface DeleteQuery {
  table: string;
  selection: string;
  selectionArgs: SqlValue[];
  useExternalDb?: boolean;
}

/** Statements on the SDK's database. A failure is the database's own error. */
export interface DbStatements {
  read<T = Row>(query: ReadQuery): Promise<T[]>;
  /** Answers the new row's id. */
  insert(query: InsertQuery): Promise<number>;
  /** Answers how many rows changed. */
  update(query: UpdateQuery): Promise<number>;
  delete(query: DeleteQuery): Promise<void>;
  execute<T = Row>(sql: string, useExternalDb?: boolean, args?: SqlValue[]): Promise<T[]>;
  /** Runs one statement on the main database for each list of arguments, all or none. */
  executeMany(sql: string, argLists: SqlValue[][]): Promise<void>;
}

/** Statements and transactions on the main database. */
export interface DbAccess extends DbStatements {
  /**
   * Runs `work` as one transaction on the main database: committed when it resolves, rolled back when it rejects. It runs
   * again when the phone was full and the reserve has made room.
   * Inside `work` use only the statements that it is given: those of the service wait until it has ended.
   */
  transaction<T>(work: (db: DbStatements) => Promise<T>): Promise<T>;
}

/** What is written finds room on a full phone, too: the reserve is there for it. */
export interface DbService extends DbAccess {
  /** For what the user can do without, such as telemetry and copies of what servers say: it leaves the reserve alone. */
  readonly dispensable: Omit<DbAccess, 'execute'>;
  init(): Promise<void>;
  copyDatabase(path: string): Promise<void>;
  /**
   * Has a database file open as the external one while `work` runs, and writes its changes back afterwards. There is one
   * at a time: who asks for the next file waits.
   */
  open<T>(path: string, work: () => Promise<T>): Promise<T>;
}

/** One step of the schema's history. */
export abstract class Migration {
  constructor(
    readonly migrationNumber: number,
    readonly targetDbVersion: number,
  ) {}

  required(oldVersion: number, newVersion: number): boolean {
    return oldVersion < this.targetDbVersion && this.targetDbVersion <= newVersion;
  }

  abstract queries(): string[];
  abstract apply(db: DbStatements): Promise<void>;
}

export const DbConstants = {
  DATE_TYPE: 'DATE',
  TEXT_TYPE: 'TEXT',
  INT_TYPE: 'INTEGER',
  REAL_TYPE: 'REAL',
  BLOB_TYPE: 'BLOB',
  COMMA_SEP: ',',
  SPACE: ' ',
  NOT_NULL: 'NOT NULL',
  NULL: 'NULL',
  MAX_NUM_OF_EVENTS: 1000,
  MAX_NUM_OF_PROCESSED_EVENTS: 1,
  ERROR: 'DB_ERROR',
} as const;
