/*
 * Sends SQL statements to the main database or to one external file, and passes writes through a
 * function that deals with a full phone. A transaction goes through that function once as a whole,
 * and the connection handed to its work runs its statements directly. The service's own writes may
 * draw on the reserve, while `dispensable` reaches the same database without it. `init` migrates
 * the tables through these transactions and only then creates the indexes, which need the tables.
 */
import { database, type Statements, type VersionChange } from '@platform/database';
import { afterReserve, withReserve } from '@platform/files';
import type { SdkConfig } from '../config';
import { serialQueue } from '../util/concurrency';
import { InitialMigration } from './migrations';
import { QueryBuilder } from './query-builder';
import { indexes } from './schema';
import type {
  DbAccess,
  DbService,
  DbStatements,
  DeleteQuery,
  InsertQuery,
  Migration,
  ReadQuery,
  Row,
  SqlValue,
  UpdateQuery,
} from './types';

/** Does a piece of work that may find the phone full. */
type Writer = <T>(work: () => Promise<T>) => Promise<T>;

/** Gives each statement to the main connection or, when asked, to the external database. */
class Connection implements DbStatements {
  /**
   * The default writer just runs the work. Inside a transaction this matters: an error from one
   * statement must end the whole transaction before the outer writer handles it.
   */
  constructor(
    private readonly main: Statements,
    protected readonly write: Writer = (work) => work(),
  ) {}

  read<T = Row>({ useExternalDb, ...query }: ReadQuery): Promise<T[]> {
    return this.on(useExternalDb).read(query) as Promise<T[]>;
  }

  insert({ table, modelJson, useExternalDb }: InsertQuery): Promise<number> {
    return this.write(() => this.on(useExternalDb).insert(table, modelJson));
  }

  update({ table, selection = '', selectionArgs = [], modelJson, useExternalDb }: UpdateQuery): Promise<number> {
    return this.write(() => this.on(useExternalDb).update(table, selection, selectionArgs, modelJson));
  }

  async delete({ table, selection, selectionArgs, useExternalDb }: DeleteQuery): Promise<void> {
    if (!/^\w+$/.test(table)) throw new Error(`Not the name of a table: ${table}`);
    // The builder rejects an empty selection, so a delete without a condition fails instead of
    // clearing the table. For `uid = ?` with `['a']` the statement ends in `WHERE uid = ?` and 'a'
    // is bound.
    const rows = new QueryBuilder().where(selection).args(selectionArgs).end().build();
    await this.execute(`DELETE FROM ${table} WHERE ${rows.selection}`, useExternalDb, rows.selectionArgs);
  }

  execute<T = Row>(sql: string, useExternalDb = false, args: SqlValue[] = []): Promise<T[]> {
    return this.write(() => this.on(useExternalDb).execute(sql, args) as Promise<T[]>);
  }

  executeMany(sql: string, argLists: SqlValue[][]): Promise<void> {
    return this.write(() => this.main.executeMany(sql, argLists));
  }

  private on(useExternalDb = false): Statements {
    return useExternalDb ? database.external : this.main;
  }
}

class MainDatabase extends Connection implements DbAccess {
  constructor(write: Writer) {
    super(database, write);
  }

  transaction<T>(work: (db: DbStatements) => Promise<T>): Promise<T> {
    return this.write(async () => {
      const transaction = await database.beginTransaction();
      let result: T;
      try {
        result = await work(new Connection(transaction));
      } catch (error) {
        await transaction.endTransaction(false);
        throw error;
      }
      // Stands outside the `try` so that a failing commit isn't followed by a second
      // `endTransaction` on the same transaction.
      await transaction.endTransaction(true);
      return result;
    });
  }
}

export class DbServiceImpl extends MainDatabase implements DbService {
  readonly dispensable: DbService['dispensable'] = new MainDatabase(afterReserve);
  private readonly externalInTurn = serialQueue();

  constructor(
    private readonly config: SdkConfig['dbConfig'],
    private readonly version: number,
    private readonly migrations: Migration[],
  ) {
    super(withReserve);
  }

  /** Opens the database and brings it to the present version. Fails when a migration fails; the next start goes on with that one. */
  async init(): Promise<void> {
    await database.init(this.config.dbName, this.version, (change) => this.changeVersion(change));
    await Promise.all(indexes.map((index) => this.execute(index)));
  }

  private async changeVersion({ method, oldVersion, newVersion }: VersionChange): Promise<void> {
    // A new database gets today's tables in one step and is marked with `newVersion`, not with the
    // initial migration's own target of 16, so the later steps are not due.
    if (method === 'onCreate') return this.migrate(InitialMigration, newVersion);
    for (const migration of this.migrations) {
      // From version 20 to 27 the steps with targets 21 to 27 run, in list order. Each commits its
      // own version, so a failure in 24 leaves the database at 23.
      if (migration.required(oldVersion, newVersion)) await this.migrate(migration, migration.targetDbVersion);
    }
  }

  /** The version changes with the tables or not at all: a migration that ran twice would spoil what it rewrites. */
  private migrate(migration: Migration, version: number): Promise<void> {
    return this.transaction(async (tx) => {
      await migration.apply(tx);
      // A pragma takes no bound value.
      await tx.execute(`PRAGMA user_version = ${Number(version)}`);
    });
  }

  copyDatabase(path: string): Promise<void> {
    return database.copyDatabase(path);
  }

  open<T>(path: string, work: () => Promise<T>): Promise<T> {
    return this.externalInTurn(async () => {
      // Precedes the `try`: a file that didn't open isn't closed, whereas one that did is closed
      // even when `work` rejects.
      await database.open(path);
      try {
        return await work();
      } finally {
        await database.closeExternal();
      }
    });
  }
}
