import { database, type Statements, type VersionChange } from '@platform/database';
import type { SdkConfig } from '../config';
import { initialMigration } from './migrations';
import { indexes } from './schema';
import type {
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

/** Gives each statement to the main connection or, when asked, to the external database. */
class Connection implements DbStatements {
  constructor(private readonly main: Statements) {}

  read<T = Row>({ useExternalDb, ...query }: ReadQuery): Promise<T[]> {
    return this.on(useExternalDb).read(query) as Promise<T[]>;
  }

  insert({ table, modelJson, useExternalDb }: InsertQuery): Promise<number> {
    return this.on(useExternalDb).insert(table, modelJson);
  }

  update({ table, selection = '', selectionArgs = [], modelJson, useExternalDb }: UpdateQuery): Promise<number> {
    return this.on(useExternalDb).update(table, selection, selectionArgs, modelJson);
  }

  async delete({ table, selection, selectionArgs, useExternalDb }: DeleteQuery): Promise<void> {
    await this.execute(`DELETE FROM ${table} WHERE ${selection}`, useExternalDb, selectionArgs);
  }

  execute<T = Row>(sql: string, useExternalDb = false, args: SqlValue[] = []): Promise<T[]> {
    return this.on(useExternalDb).execute(sql, args) as Promise<T[]>;
  }

  executeMany(sql: string, argLists: SqlValue[][]): Promise<void> {
    return this.main.executeMany(sql, argLists);
  }

  private on(useExternalDb = false): Statements {
    return useExternalDb ? database.external : this.main;
  }
}

export class DbServiceImpl extends Connection implements DbService {
  constructor(
    private readonly config: SdkConfig['dbConfig'],
    private readonly version: number,
    private readonly migrations: Migration[],
  ) {
    super(database);
  }

  /** Opens the database and brings it to the present version. Fails when a migration fails; the next start goes on with that one. */
  async init(): Promise<void> {
    await database.init(this.config.dbName, this.version, (change) => this.changeVersion(change));
    await Promise.all(indexes.map((index) => this.execute(index)));
  }

  private async changeVersion({ method, oldVersion, newVersion, reached }: VersionChange): Promise<void> {
    if (method === 'onCreate') {
      await this.transaction((tx) => initialMigration.apply(tx));
      return;
    }
    for (const migration of this.migrations) {
      if (!migration.required(oldVersion, newVersion)) continue;
      await this.transaction((tx) => migration.apply(tx));
      await reached(migration.targetDbVersion);
    }
  }

  async transaction<T>(work: (db: DbStatements) => Promise<T>): Promise<T> {
    const transaction = await database.beginTransaction();
    let result: T;
    try {
      result = await work(new Connection(transaction));
    } catch (error) {
      await transaction.endTransaction(false);
      throw error;
    }
    await transaction.endTransaction(true);
    return result;
  }

  copyDatabase(path: string): Promise<void> {
    return database.copyDatabase(path);
  }

  open(path: string): Promise<void> {
    return database.open(path);
  }

  closeExternal(): Promise<void> {
    return database.closeExternal();
  }
}
