/*
 * Tests the database from the caller's side, in a real browser with real files. Before each test a
 * new database with the table `t` is opened under a name of its own, so no rows carry over. The
 * tests share the one `database` object and the variable `name`, and so have to run one after
 * another. Most write through `database` or a transaction and then compare column `a` of all rows,
 * in the order of their ids.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { files } from '../files';
import { database, type SqlValue, type VersionChange } from '.';

const PATH = 'file:///device/internal/copy.db';
let name = '';
let count = 0;
const created = async () => {
  // Column `a` has no type, so SQLite converts nothing that is stored in it. `b` is unique to give
  // the tests a rule that they can break.
  await database.execute('CREATE TABLE t (id INTEGER PRIMARY KEY, a, b TEXT UNIQUE)');
};
const all = async () => (await database.read({ table: 't', orderBy: 'id' })).map((row) => row['a']);

beforeEach(async () => {
  // The time keeps runs apart, and the count keeps apart tests that start in the same millisecond.
  name = `test-${Date.now()}-${++count}`;
  await database.init(name, 1, created);
});

test('values come back as they were, texts with any character included', async () => {
  const values: SqlValue[] = [
    '\u001f\u008b\u0008\u0000\u0000é\u0000',
    '\ufeffतमिल 👩‍🏫',
    '',
    null,
    1766728200123,
    -1.5,
    Number.MAX_SAFE_INTEGER,
    1e300,
    new Uint8Array([0, 1, 255]),
  ];
  await database.executeMany(
    'INSERT INTO t (a) VALUES (?)',
    values.map((value) => [value]),
  );
  expect(await all()).toEqual(values);
});

test('reads, inserts and updates what was asked for', async () => {
  const ids = [];
  // Quotes and a question mark in the values would break the SQL if they were pasted into it
  // instead of bound.
  for (const b of ["it's", '"?"', 'a']) ids.push(await database.insert('t', { a: b.length, b }));
  expect(ids).toEqual([1, 2, 3]);
  expect(await database.read({ table: 't', selection: 'b = ?', selectionArgs: ["it's"] })).toEqual([
    { id: 1, a: 4, b: "it's" },
  ]);
  // `a` is 4, 3 and 1 here, the lengths of the texts. So `a > 1` makes a group of two rows and one
  // of a single row; both pass `having`, and the order with the limit leaves the larger.
  expect(
    await database.read({
      distinct: true,
      table: 't',
      columns: ['a > 1 AS long', 'count(*) AS n'],
      selection: 'id > ?',
      selectionArgs: [0],
      groupBy: 'a > 1',
      having: 'n > 0',
      orderBy: 'n DESC',
      limit: '1',
    }),
  ).toEqual([{ long: 1, n: 2 }]);
  expect(await database.update('t', 'b = ?', ['a'], { a: 'x' })).toBe(1);
  // An empty selection means all rows.
  expect(await database.update('t', '', [], { a: 'y' })).toBe(3);
  expect(await all()).toEqual(['y', 'y', 'y']);
});

test('a statement that ran before sees columns that came later', async () => {
  await database.insert('t', { a: 1 });
  // This leaves a compiled statement behind, which the same read after ALTER TABLE finds again. It
  // must then give the new column, with its default for the old row.
  await database.read({ table: 't' });
  await database.execute('ALTER TABLE t ADD COLUMN c DEFAULT 7');
  expect(await database.read({ table: 't' })).toEqual([{ id: 1, a: 1, b: null, c: 7 }]);
});

test.each([
  ['INSERT INTO t (b) VALUES (?)', ['taken'], 'UNIQUE constraint failed: t.b'],
  ['SELECT * FROM missing', [], 'no such table: missing'],
  ['SELECT ?', [], '0 values for 1'],
  ['DELETE FROM t; DROP TABLE t', [], 'Only one statement'],
])('%s fails and says why', async (sql, args, message) => {
  // The row that the first case collides with. That it's still there at the end also shows that
  // the DELETE before the semicolon didn't run.
  await database.insert('t', { b: 'taken' });
  await expect(database.execute(sql, args)).rejects.toThrow(message);
  expect(await all()).toHaveLength(1);
});

test('a value that no column can hold fails alone', async () => {
  const values = ['one', () => 1, true, 'two'] as SqlValue[];
  // All four are asked for without waiting in between, so a bad value could take its neighbours
  // down with it. Structured clone refuses the function but accepts `true`, so the two can fail in
  // different places.
  const results = await Promise.allSettled(values.map((a) => database.insert('t', { a })));
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'rejected', 'fulfilled']);
  expect(await all()).toEqual(['one', 'two']);
});

describe('a transaction', () => {
  test('holds back the statements of others, and its end undoes only its own', async () => {
    const transaction = await database.beginTransaction();
    // These three must not be awaited yet: they are held back until the transaction ends, which
    // happens further down.
    const other = database.insert('t', { a: 'other' });
    const next = database.beginTransaction();
    const last = all();
    await transaction.insert('t', { a: 'undone' });
    expect(await transaction.read({ table: 't', columns: ['a'] })).toEqual([{ a: 'undone' }]);
    await transaction.endTransaction(false);
    await other;
    const second = await next;
    await second.insert('t', { a: 'second' });
    await second.endTransaction(true);
    // The read was asked for last, so it sees what both before it have written, but not the row
    // that was undone.
    expect(await last).toEqual(['other', 'second']);
    await expect(second.insert('t', { a: 'late' })).rejects.toThrow('already ended');
  });

  test('that the storage has cut off writes nothing more', async () => {
    const transaction = await database.beginTransaction();
    await transaction.insert('t', { a: 'first' });
    // The table and its index leave only a few of the five pages free, while 100,000 characters
    // need about 25 pages of 4096 bytes. SQLite then undoes the whole transaction by itself, the
    // first row included.
    await transaction.execute('PRAGMA max_page_count = 5');
    await expect(transaction.insert('t', { a: 'x'.repeat(100_000) })).rejects.toThrow('full');
    // This one would fit, and would be stored on its own if the connection didn't notice that the
    // transaction is gone.
    await expect(transaction.insert('t', { a: 'small' })).rejects.toThrow('undone');
    await expect(transaction.endTransaction(true)).rejects.toThrow('undone');
    expect(await all()).toEqual([]);
  });

  test('keeps what it had when one of many rows fails', async () => {
    // The third row repeats the first, so it fails when two are already in.
    const rows = [['a'], ['b'], ['a']];
    const sql = 'INSERT INTO t (b) VALUES (?)';
    await expect(database.executeMany(sql, rows)).rejects.toThrow('UNIQUE');
    // The same again inside a transaction: only the rows of the failed call go, and what came
    // before can still be committed.
    const transaction = await database.beginTransaction();
    await transaction.insert('t', { a: 'before' });
    await expect(transaction.executeMany(sql, rows)).rejects.toThrow('UNIQUE');
    await transaction.endTransaction(true);
    expect(await all()).toEqual(['before']);
  });
});

describe('the version', () => {
  // It's never emptied, and the next test compares it as a whole, so nothing may call `open`
  // before that.
  const changes: unknown[] = [];
  const open = (version: number, work: (event: VersionChange) => Promise<void>) =>
    database.init(name, version, async (event) => {
      changes.push([event.method, event.oldVersion, event.newVersion]);
      await work(event);
    });

  test('goes on from the last finished step after a failure', async () => {
    await database.insert('t', { a: 'kept' });
    const failing = open(4, async () => {
      // The step records its own progress before it fails, so the second try starts from 3. The
      // third finds version 4 and calls nothing, which is why only two changes are expected.
      await database.execute('PRAGMA user_version = 3');
      throw new Error('step 4 failed');
    });
    await expect(failing).rejects.toThrow('step 4 failed');
    await open(4, async () => undefined);
    await open(4, async () => undefined);
    expect(changes).toEqual([
      ['onUpgrade', 1, 4],
      ['onUpgrade', 3, 4],
    ]);
    expect(await all()).toEqual(['kept']);
  });

  test('is none while the tables are not complete: the next start creates them all', async () => {
    // `beforeEach` has already created the database of the plain name, and this test needs one
    // without a version.
    name += '-new';
    const failing = open(1, async () => {
      await created();
      throw new Error('no');
    });
    await expect(failing).rejects.toThrow('no');
    // The table from the failed try must be gone by now, or CREATE TABLE would fail.
    await open(1, created);
    expect(await all()).toEqual([]);
  });
});

describe('the external database', () => {
  test('is a whole copy with changes of its own', async () => {
    await database.executeMany(
      'INSERT INTO t (a) VALUES (?)',
      Array.from({ length: 300 }, (_, i) => [`${i} `.repeat(200)]),
    );
    const transaction = await database.beginTransaction();
    // Asked for in the middle of a transaction but awaited only after its end, so the test can't
    // hang if the copy has to wait for that.
    const copied = database.copyDatabase(PATH);
    await transaction.execute('DELETE FROM t WHERE id > 5');
    await transaction.endTransaction(false);
    await copied;
    await database.open(PATH);
    await database.external.execute('DELETE FROM t WHERE id > 2');
    await database.external.insert('t', { a: 'added' });
    // Closing writes the changes back to the file, and opening it again below shows that they
    // arrived there.
    await database.closeExternal();
    await expect(database.external.read({ table: 't' })).rejects.toThrow('No database is open');

    await database.open(PATH);
    // Rows 1 and 2 were left, and the added one got the next free id, 3.
    expect(await database.external.read({ table: 't', columns: ['id'] })).toEqual([{ id: 1 }, { id: 2 }, { id: 3 }]);
    expect(await database.external.execute('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
    await database.closeExternal();
    expect(await all()).toHaveLength(300);
  });

  test('is a new one in an empty file', async () => {
    // A file without a single byte counts as an empty database for SQLite.
    await files.write(PATH, '');
    await database.open(PATH);
    await database.external.execute('CREATE TABLE news (a)');
    await database.external.insert('news', { a: 'first' });
    // Opened again without closing: the worker first closes the one that is open, which saves its
    // changes.
    await database.open(PATH);
    expect(await database.external.read({ table: 'news' })).toEqual([{ a: 'first' }]);
    await database.closeExternal();
  });

  test('must be there', async () => {
    await expect(database.open('file:///device/internal/missing.db')).rejects.toThrow('missing.db');
  });
});
