/*
 * Runs SQL on one open SQLite database and keeps the compiled statements for the next time. Nearly
 * all work goes through `execute`: it compiles or finds the statement, binds the values, steps
 * through the rows and resets it, while `pages` does the same lazily. `inTransaction` holds what
 * the caller has begun, and SQLite's autocommit flag what is really open. Where the two differ, an
 * error has ended the transaction, and writing on is refused until `end` is called.
 */
import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Repeated, Rows, Statement } from './protocol';
import type { SqlValue } from './types';
import { Values, type Native } from './values';

const KEPT_STATEMENTS = 100;
const UNDONE = 'The transaction was undone by an error before this.';

/** The file holds something that SQLite has not written. */
export class DamageError extends Error {}

/** An open database file. */
export class Connection {
  /** True once something was run that can write. */
  changed = false;
  private inTransaction = false;
  private readonly native: Native;
  private readonly values: Values;
  private readonly prepared = new Map<string, PreparedStatement>();

  constructor(
    private readonly sqlite3: Sqlite3Static,
    private readonly db: Database,
    /** Says more than SQLite does when the storage has failed. */
    private readonly storageFailure: () => Error | undefined,
  ) {
    this.native = sqlite3.wasm.exports as Native;
    this.values = new Values(sqlite3.wasm, this.native);
  }

  run({ sql, args, wanted }: Statement): Rows | number {
    const rows = this.execute(sql, args);
    // Both numbers belong to the connection, not to the statement, so they must be read before
    // anything else runs.
    if (wanted === 'id') return Number(this.native.sqlite3_last_insert_rowid(this.db.pointer!));
    if (wanted === 'changes') return this.native.sqlite3_changes(this.db.pointer!);
    return rows;
  }

  runMany({ sql, argLists }: Repeated) {
    // A savepoint works in both cases: inside a transaction it undoes these rows alone, outside it
    // opens one that RELEASE commits.
    this.execute('SAVEPOINT many');
    try {
      for (const args of argLists) this.execute(sql, args);
      this.execute('RELEASE many');
    } catch (error) {
      // When the error has ended the whole transaction, the savepoint is gone too, and rolling
      // back to it would hide the first error behind another.
      if (!this.isUndone()) {
        this.execute('ROLLBACK TO many');
        // ROLLBACK TO leaves the savepoint open.
        this.execute('RELEASE many');
      }
      throw error;
    }
  }

  begin() {
    this.execute('BEGIN IMMEDIATE');
    // Set only once BEGIN has worked, or `execute` would take the next statement for part of an
    // undone transaction.
    this.inTransaction = true;
  }

  end(success: boolean) {
    this.inTransaction = false;
    if (this.isUndone()) {
      // A rollback has then already happened, but a commit can't be claimed.
      if (success) throw new Error(UNDONE);
      return;
    }
    try {
      this.execute(success ? 'COMMIT' : 'ROLLBACK');
    } catch (error) {
      // A COMMIT that fails can leave the transaction open, and the next BEGIN would fail.
      if (!this.isUndone()) this.execute('ROLLBACK');
      throw error;
    }
  }

  execute(sql: string, args: SqlValue[] = []): Rows {
    // SQLite ends a transaction by itself when the storage fails; what follows would then be written on its own.
    if (this.inTransaction && this.isUndone()) throw new Error(UNDONE);
    const statement = this.prepare(sql);
    try {
      this.values.bind(statement, args);
      const rows: SqlValue[][] = [];
      while (this.step(statement, sql)) rows.push(this.values.row(statement));
      // Names are read after the steps, because a changed schema makes SQLite compile the
      // statement again in the first one.
      return { rows, columns: rows.length ? this.values.columns(statement) : [] };
    } finally {
      this.native.sqlite3_reset(statement);
    }
  }

  /** The file's pages as they are now, what was written last included. */
  *pages(): Generator<Uint8Array<ArrayBuffer>> {
    const sql = 'SELECT data FROM sqlite_dbpage';
    const statement = this.prepare(sql);
    try {
      // The statement stays in use until the last page is taken or the caller's loop is left,
      // which also runs `finally`.
      while (this.step(statement, sql)) yield this.values.row(statement)[0] as Uint8Array<ArrayBuffer>;
    } finally {
      this.native.sqlite3_reset(statement);
    }
  }

  /** Moves what the log holds into the file itself, unless a transaction is open. */
  checkpoint() {
    if (!this.inTransaction) this.execute('PRAGMA wal_checkpoint');
  }

  close() {
    for (const statement of this.prepared.values()) statement.finalize();
    this.prepared.clear();
    this.db.close();
    this.values.free();
  }

  private isUndone(): boolean {
    // Also true when none was ever begun, so callers ask only where one should be open.
    return this.native.sqlite3_get_autocommit(this.db.pointer!) !== 0;
  }

  private prepare(sql: string): number {
    const statement = this.prepared.get(sql) ?? this.compile(sql);
    return statement.pointer!;
  }

  private compile(sql: string): PreparedStatement {
    let statement: PreparedStatement;
    try {
      statement = this.db.prepare(sql);
    } catch {
      throw this.failure(sql);
    }
    // SQLite compiles the first statement alone. Of "DELETE FROM t; DROP TABLE t" it takes 14
    // characters, and the rest is refused before anything has run.
    if (sql.slice(this.sqlite3.capi.sqlite3_sql(statement).length).trim()) {
      statement.finalize();
      throw new Error(`Only one statement can be run at a time: ${sql}`);
    }
    if (!this.native.sqlite3_stmt_readonly(statement.pointer!)) this.changed = true;
    this.prepared.set(sql, statement);
    if (this.prepared.size > KEPT_STATEMENTS) {
      // A Map keeps the order of insertion and reuse doesn't change it, so the 101st statement
      // pushes out the one compiled first, however often it's used.
      const [[oldest, unused]] = this.prepared;
      unused.finalize();
      this.prepared.delete(oldest);
    }
    return statement;
  }

  private step(statement: number, sql: string): boolean {
    const { SQLITE_ROW, SQLITE_DONE } = this.sqlite3.capi;
    const result = this.native.sqlite3_step(statement);
    if (result !== SQLITE_ROW && result !== SQLITE_DONE) throw this.failure(sql);
    return result === SQLITE_ROW;
  }

  private failure(sql: string): Error {
    const { capi } = this.sqlite3;
    // The low byte is the basic code: 266, a failed read, becomes 10, which is SQLITE_IOERR.
    const code = capi.sqlite3_errcode(this.db) & 0xff;
    const storageFailed = [capi.SQLITE_IOERR, capi.SQLITE_FULL, capi.SQLITE_CANTOPEN] as number[];
    const reason = storageFailed.includes(code) ? this.storageFailure() : undefined;
    const isDamaged = code === capi.SQLITE_CORRUPT || code === capi.SQLITE_NOTADB;
    return reason ?? new (isDamaged ? DamageError : Error)(`${capi.sqlite3_errmsg(this.db)}: ${sql}`);
  }
}
