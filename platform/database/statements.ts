/*
 * Turns operations into SQL text with a `?` for each value, and passes text and values on
 * separately. Where they run is up to the `send` given to the constructor, so the same code serves
 * the app's database, a transaction and the external database. `wanted` tells the other side which
 * kind of answer the method promises.
 */
import type { Repeated, Rows, Statement } from './protocol';
import type { ReadQuery, Row, SqlValue, Statements } from './types';

/** Writes each operation as SQL and has `send` run it. */
export class SqlStatements implements Statements {
  constructor(private readonly send: <T>(statement: Statement | Repeated) => Promise<T>) {}

  async read(query: ReadQuery): Promise<Row[]> {
    return this.execute(select(query), query.selectionArgs);
  }

  insert(table: string, values: Row): Promise<number> {
    const columns = Object.keys(values);
    // `insert('t', { a: 1, b: 2 })` gives `INSERT INTO "t" ("a","b") VALUES (?,?)`. Keys and
    // values of an object come in the same order, so each value meets its column.
    const sql = `INSERT INTO ${quote(table)} (${columns.map(quote).join()}) VALUES (${columns.map(() => '?').join()})`;
    return this.send({ sql, args: Object.values(values), wanted: 'id' });
  }

  update(table: string, selection: string, selectionArgs: SqlValue[], values: Row): Promise<number> {
    const assignments = Object.keys(values).map((column) => `${quote(column)} = ?`);
    const sql = `UPDATE ${quote(table)} SET ${assignments.join()}${clause('WHERE', selection)}`;
    // Places are filled from left to right: the new values stand in `SET`, before those of the
    // selection.
    return this.send({ sql, args: [...Object.values(values), ...selectionArgs], wanted: 'changes' });
  }

  async execute(sql: string, args: SqlValue[] = []): Promise<Row[]> {
    const { columns, rows } = await this.send<Rows>({ sql, args, wanted: 'rows' });
    return rows.map((values) => {
      const row: Row = {};
      // Of two columns with the same name, the later one wins.
      for (let i = 0; i < columns.length; i++) row[columns[i]] = values[i];
      return row;
    });
  }

  executeMany(sql: string, argLists: SqlValue[][]): Promise<void> {
    return this.send({ sql, argLists });
  }
}

/**
 * An empty text counts as absent, so an update with the selection '' has no `WHERE`.
 */
const clause = (word: string, text?: string) => (text ? ` ${word} ${text}` : '');
/** Names of columns may come from another device's file, so they are quoted. */
const quote = (name: string) => `"${name.replaceAll('"', '""')}"`;

/**
 * Only `selectionArgs` are bound. The other parts become SQL as they stand, so `columns` may hold
 * an expression such as `count(*)`.
 */
function select({ distinct, table, columns, selection, groupBy, having, orderBy, limit }: ReadQuery): string {
  return (
    `SELECT ${distinct ? 'DISTINCT ' : ''}${columns?.length ? columns.join() : '*'} FROM ${table}` +
    clause('WHERE', selection) +
    clause('GROUP BY', groupBy) +
    clause('HAVING', having) +
    clause('ORDER BY', orderBy) +
    clause('LIMIT', limit)
  );
}
