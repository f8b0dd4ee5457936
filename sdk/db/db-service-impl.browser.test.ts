import { database } from '@platform/database';
import { files } from '@platform/files';
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { KeyValueStoreImpl } from '../store/key-value-store-impl';
import { DbServiceImpl } from './db-service-impl';
import { DB_VERSION, migrations, SchemaMigration } from './migrations';
import { mainTables } from './schema';
import { tablesAt26 } from './testing/tables-at-26';
import { type DbStatements, Migration } from './types';

let names = 0;
const newName = () => `test-${Date.now()}-${names++}.db`;

async function open(dbName = newName(), version = DB_VERSION, list = migrations) {
  const db = new DbServiceImpl({ dbName }, version, list);
  await db.init();
  return db;
}

const tables = async (db: DbStatements) =>
  (await db.execute<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name")).map(
    (table) => table.name,
  );

const columns = async (db: DbStatements, table: string) =>
  (await db.execute<{ name: string }>(`SELECT name FROM pragma_table_info('${table}')`)).map((column) => column.name);

/** Creates a database as an old version of the app left it: the tables as they were then, the others as they were at 26. */
async function oldDatabase(
  version = 26,
  old: Record<string, string> = {},
  missing: string[] = [],
  rows: string[] = [],
) {
  const name = newName();
  const removed = [...Object.keys(old), ...missing].map((table) => `DROP TABLE ${table}`);
  await database.init(name, version, async () => {
    const statements = [...tablesAt26, ...removed, ...Object.values(old), ...rows];
    await Promise.all(statements.map((statement) => database.execute(statement)));
  });
  return name;
}

/** What each table and index is made of. A column that came by a migration stands behind the others. */
async function structure(db: DbStatements) {
  const parts = await db.execute<{ name: string; sql: string }>("SELECT name, sql FROM sqlite_master WHERE sql <> ''");
  const declarations = (sql: string) => /^CREATE TABLE \w+ \((.*)\)$/s.exec(sql)?.[1].split(/,\s+(?![^(]*\))/);
  return Object.fromEntries(parts.map(({ name, sql }) => [name, declarations(sql)?.sort() ?? sql]));
}

/** The tables that have changed since, as they were at version 20. */
const at20 = {
  content: `CREATE TABLE IF NOT EXISTS content (_id INTEGER PRIMARY KEY, identifier TEXT UNIQUE NOT NULL, server_data TEXT,
    local_data TEXT, mime_type TEXT, path TEXT, search_index TEXT, visibility TEXT, server_last_updated_on TEXT,
    local_last_updated_on TEXT, ref_count INTEGER NOT NULL DEFAULT 1, content_state INTEGER NOT NULL DEFAULT 2,
    content_type TEXT, audience TEXT DEFAULT 'Learner', size_on_device INTEGER NOT NULL DEFAULT 0,
    pragma TEXT DEFAULT '', manifest_version TEXT)`,
  content_marker: `CREATE TABLE IF NOT EXISTS content_marker (_id INTEGER PRIMARY KEY, uid TEXT NOT NULL, identifier TEXT,
    epoch_timestamp INTEGER, data TEXT, extra_info TEXT, marker INTEGER)`,
};
const newTables = ['error_stack', 'search_history', 'course_assessment'];

describe('a new database', () => {
  it('finds texts by an index, and is opened as it is from then on', async () => {
    const name = newName();
    const db = await open(name);
    const [{ detail }] = await db.execute("EXPLAIN QUERY PLAN SELECT value FROM no_sql WHERE key = 'a'");
    expect(detail).toContain('INDEX');

    await db.insert({ table: 'no_sql', modelJson: { key: 'a', value: 'kept' } });
    expect(await (await open(name)).read({ table: 'no_sql', columns: ['value'] })).toEqual([{ value: 'kept' }]);
  });

  it('fills in defaults, refuses a second content and replaces a second membership', async () => {
    const db = await open();
    await db.insert({ table: 'content', modelJson: { identifier: 'a' } });
    expect(await db.read({ table: 'content' })).toMatchObject([
      { ref_count: 1, content_state: 2, audience: 'Learner', size_on_device: 0, child_nodes: '' },
    ]);
    await expect(db.insert({ table: 'content', modelJson: { identifier: 'a' } })).rejects.toThrow();

    await db.insert({ table: 'profiles', modelJson: { uid: 'a' } });
    expect(await db.read({ table: 'profiles' })).toMatchObject([{ profile_type: 'teacher', day: -1, month: -1 }]);

    for (const epoch_timestamp of [1, 2]) {
      await db.insert({ table: 'group_profile', modelJson: { gid: 'g', uid: 'a', epoch_timestamp } });
    }
    expect(await db.read({ table: 'group_profile' })).toMatchObject([{ epoch_timestamp: 2 }]);
  });
});

describe('an old database', () => {
  it('gets all that a new one has', async () => {
    const upgraded = await structure(await open(await oldDatabase()));
    const message =
      'Phones that have the app get other tables than new ones: follow "Change a table" in CONTRIBUTING.md';
    expect(upgraded, message).toEqual(await structure(await open()));
  });

  it('comes from version 20 to the present tables, its new columns filled from its rows', async () => {
    const content = (identifier: string, type: string, state: number, local: string, server: string) =>
      `INSERT INTO content (identifier, content_type, content_state, local_data, server_data)
      VALUES ('${identifier}', '${type}', ${state}, '${local}', '${server}')`;
    const name = await oldDatabase(20, at20, newTables, [
      content(
        'book',
        'textbook',
        2,
        '{"board":"State Board","medium":["Hindi","English"],"gradeLevel":["Class 1"]}',
        '{"zorvcodes":["X"]}',
      ),
      content('seen', 'resource', 1, '{"board":"State Board"}', '{"zorvcodes":["B2","A1"]}'),
      content('unit', 'textbookunit', 2, '{"childNodes":["do_2","do_1"]}', ''),
      content('broken', 'textbook', 2, '{', ''),
      `INSERT INTO content_marker (uid, identifier, data)
      VALUES ('a', 'book', '{"mimeType":"x/one"}'), ('b', 'book', '{"mimeType":"x/two"}'), ('c', 'book', '{')`,
    ]);

    const db = await open(name);

    expect(await tables(db)).toEqual(mainTables.map((table) => table.TABLE_NAME).sort());
    expect(
      await db.read({
        table: 'content',
        columns: ['identifier', 'board', 'medium', 'grade', 'zorvcodes', 'child_nodes'],
        orderBy: '_id',
      }),
    ).toEqual([
      {
        identifier: 'book',
        board: '~state board~',
        medium: '~english~hindi~',
        grade: '~class 1~',
        zorvcodes: '',
        child_nodes: '',
      },
      { identifier: 'seen', board: '', medium: '', grade: '', zorvcodes: '~a1~b2~', child_nodes: '' },
      { identifier: 'unit', board: '', medium: '', grade: '', zorvcodes: '', child_nodes: '~do_1~do_2~' },
      { identifier: 'broken', board: '', medium: '', grade: '', zorvcodes: '', child_nodes: '' },
    ]);
    expect(await db.read({ table: 'content_marker', columns: ['mime_type'], orderBy: 'uid' })).toEqual([
      { mime_type: 'x/one' },
      { mime_type: 'x/two' },
      { mime_type: '' },
    ]);
  });

  it('comes from version 16 to the same columns as a new one', async () => {
    const profiles = `CREATE TABLE IF NOT EXISTS profiles (_id INTEGER PRIMARY KEY, uid TEXT UNIQUE NOT NULL, handle TEXT,
      avatar TEXT, age INTEGER, gender TEXT, standard INTEGER, language TEXT, day INTEGER NOT NULL DEFAULT -1,
      month INTEGER NOT NULL DEFAULT -1, is_group_user INTEGER NOT NULL DEFAULT 0, created_at INTEGER, medium TEXT,
      board TEXT, subject TEXT, profile_image TEXT, profile_type TEXT DEFAULT 'teacher', grade TEXT, source TEXT,
      value TEXT DEFAULT '', grade_value TEXT)`;
    const missing = [...newTables, 'content_marker', 'groups', 'group_profile'];
    const name = await oldDatabase(16, { content: at20.content, profiles }, missing, [
      "INSERT INTO profiles (uid, source) VALUES ('a', 'local')",
      `INSERT INTO learner_content_summary (uid, content_id, total_ts)
      VALUES ('a', 'x', 125500), ('a', 'y', 1499), ('a', 'z', NULL)`,
    ]);

    const upgraded = await open(name);

    expect(await upgraded.read({ table: 'profiles', columns: ['source', 'syllabus'] })).toEqual([
      { source: 'server', syllabus: '' },
    ]);
    expect(
      await upgraded.read({ table: 'learner_content_summary', columns: ['total_ts'], orderBy: 'content_id' }),
    ).toEqual([{ total_ts: 126 }, { total_ts: 1 }, { total_ts: 0 }]);
    for (const { TABLE_NAME, COLUMNS } of mainTables) {
      expect((await columns(upgraded, TABLE_NAME)).sort()).toEqual([...COLUMNS].sort());
    }
  });

  describe('whose upgrade is cut short', () => {
    let runs: number[];
    let broken: number | undefined;
    class Step extends Migration {
      queries() {
        return [`INSERT INTO users (uid) VALUES ('${this.targetDbVersion}')`];
      }
      async apply(db: DbStatements) {
        runs.push(this.targetDbVersion);
        await db.execute(this.queries()[0]);
        if (this.targetDbVersion === broken) await db.execute('no statement');
      }
    }
    const steps = [21, 22, 23].map((version) => new Step(version, version));
    const users = async (db: DbStatements) => (await db.read({ table: 'users', orderBy: '_id' })).map(({ uid }) => uid);
    beforeEach(() => {
      runs = [];
      broken = undefined;
    });

    it('by a failing step keeps what it had, and goes on with that step at the next start', async () => {
      const name = await oldDatabase(20, {}, [], ["INSERT INTO users (uid) VALUES ('old')"]);
      broken = 22;
      await expect(open(name, 23, steps)).rejects.toThrow('syntax error');
      expect(await users(await open(name, 21, steps))).toEqual(['old', '21']);

      broken = undefined;
      expect(await users(await open(name, 23, steps))).toEqual(['old', '21', '22', '23']);
      expect(runs).toEqual([21, 22, 22, 23]);
    });

    it('by the end of the app repeats no finished step', async () => {
      const name = await oldDatabase(20);
      // The first statement outside the steps' own transactions.
      const afterStep = vi.spyOn(database, 'execute').mockRejectedValueOnce(new Error('killed'));
      await expect(open(name, 23, steps)).rejects.toThrow('killed');
      afterStep.mockRestore();
      expect(await users(await open(name, 23, steps))).toEqual(['21', '22', '23']);
    });
  });
});

describe('the former version, on tables that a newer one has changed,', () => {
  const next = (statement: string) => new SchemaMigration(0, DB_VERSION + 1, { statements: [statement] });
  const since26 = migrations.filter((migration) => migration.required(26, DB_VERSION));

  /** Fails when the version before a migration doesn't find in its tables any more what it writes there. */
  async function check(migration: Migration) {
    // Open already: `init` would bring the tables to the present version.
    const db = new DbServiceImpl({ dbName: await oldDatabase() }, DB_VERSION, migrations);
    for (const earlier of since26) {
      if (earlier.targetDbVersion < migration.targetDbVersion) await earlier.apply(db);
    }
    const known = await db.execute<{ name: string; columns: string }>(
      `SELECT tables.name, group_concat(columns.name) AS columns
      FROM sqlite_master AS tables JOIN pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table' AND columns.name <> '_id' GROUP BY tables.name`,
    );
    const read = () => Promise.all(known.map(({ name, columns }) => db.execute(`SELECT ${columns} FROM ${name}`)));
    // Each row twice, since only some tables refuse the second.
    const write = () =>
      Promise.all(
        known.flatMap(({ name, columns }) => {
          const row = `(${columns.replace(/\w+/g, '1')})`;
          const insertion = `INSERT OR IGNORE INTO ${name} (${columns}) VALUES ${row}, ${row}`;
          return [db.execute(`DELETE FROM ${name}`), db.execute(insertion)];
        }),
      );
    await write();
    const rows = await read();
    const afterwards = async () => {
      await migration.apply(db);
      return [await read(), await write().then(read)];
    };
    const message = `Migrations only add: follow "Change a table" in CONTRIBUTING.md. This one doesn't: ${migration.queries()}`;
    expect(await afterwards().catch(String), message).toEqual([rows, rows]);
  }

  it.each([
    ...since26,
    next("ALTER TABLE users ADD COLUMN name TEXT NOT NULL DEFAULT ''"),
    next('CREATE TABLE marks (_id INTEGER PRIMARY KEY, name TEXT NOT NULL)'),
  ])('finds what it knows after the step to version $targetDbVersion', check);

  it.each([
    'ALTER TABLE users RENAME COLUMN uid TO id',
    'ALTER TABLE search_history DROP COLUMN namespace',
    'ALTER TABLE users ADD COLUMN name TEXT NOT NULL',
    'DROP TABLE users',
    'CREATE UNIQUE INDEX users_by_uid ON users (uid)',
    'UPDATE learner_content_summary SET total_ts = total_ts * 1000',
  ])('would be broken by %s', async (statement) => {
    await expect(check(next(statement))).rejects.toThrow('Change a table');
  });

  it('adds its rows, and the newer one finds them and goes on without a migration', async () => {
    const name = await oldDatabase(26, {}, [], ["INSERT INTO users (uid) VALUES ('before')"]);
    const list = [...migrations, next("ALTER TABLE users ADD COLUMN name TEXT DEFAULT ''")];
    const newer = () => open(name, DB_VERSION + 1, list);
    await (await newer()).insert({ table: 'users', modelJson: { uid: 'newer', name: 'Asha' } });
    await (await open(name)).insert({ table: 'users', modelJson: { uid: 'former' } });
    expect(await (await newer()).read({ table: 'users', columns: ['uid', 'name'], orderBy: '_id' })).toEqual([
      { uid: 'before', name: '' },
      { uid: 'newer', name: 'Asha' },
      { uid: 'former', name: '' },
    ]);
  });
});

describe('statements', () => {
  it('bind their values', async () => {
    const db = await open();
    const text = `'; ? "key" --`;
    const find = { selection: 'key = ?', selectionArgs: [text] };
    await db.insert({ table: 'no_sql', modelJson: { key: text, value: '1' } });
    await db.insert({ table: 'no_sql', modelJson: { key: 'other', value: '2' } });

    expect(await db.read({ table: 'no_sql', columns: ['value'], ...find })).toEqual([{ value: '1' }]);
    expect(await db.update({ table: 'no_sql', ...find, modelJson: { value: '3' } })).toBe(1);
    expect(await db.update({ table: 'no_sql', modelJson: { value: '4' } })).toBe(2);
    await db.delete({ table: 'no_sql', ...find });
    expect(await db.execute('SELECT key, value FROM no_sql WHERE key <> ?', false, [text])).toEqual([
      { key: 'other', value: '4' },
    ]);
  });

  it('reach the external database, also from inside a transaction', async () => {
    const db = await open();
    await db.insert({ table: 'users', modelJson: { uid: 'both' } });
    const path = `${files.externalCacheDirectory}copy.db`;
    await db.copyDatabase(path);
    const users = (useExternalDb: boolean) => db.read({ table: 'users', columns: ['uid'], useExternalDb });

    const change = db.open(path, async () => {
      await db.transaction((tx) => tx.insert({ table: 'users', modelJson: { uid: 'copy' }, useExternalDb: true }));
      await db.delete({ table: 'users', selection: 'uid = ?', selectionArgs: ['both'], useExternalDb: true });
      throw new Error('changed my mind');
    });
    const next = db.open(path, () => users(true));
    await expect(change).rejects.toThrow('changed my mind');
    expect([await users(false), await next]).toEqual([[{ uid: 'both' }], [{ uid: 'copy' }]]);
  });

  it('of a failed transaction are taken back, and nobody else’s', async () => {
    const db = await open();
    const put = (statements: DbStatements, uid: string) => statements.insert({ table: 'users', modelJson: { uid } });
    let other: Promise<number> | undefined;
    const failed = db.transaction(async (tx) => {
      await put(tx, 'mine');
      other = put(db, 'other');
      await put(tx, 'mine, too');
      throw new Error('changed my mind');
    });
    const next = db.transaction((tx) => put(tx, 'next'));

    await expect(failed).rejects.toThrow('changed my mind');
    await Promise.all([other, next]);
    expect((await db.read({ table: 'users' })).map((row) => row['uid']).sort()).toEqual(['next', 'other']);
  });
});

test('the key-value store replaces a value, also an empty one, and keeps one row when writes overlap', async () => {
  const db = await open();
  const store = new KeyValueStoreImpl(db);
  expect(await store.getValue('a')).toBeUndefined();
  await Promise.all([store.setValue('a', '1'), store.setValue('a', '')]);
  expect(await store.getValue('a')).toBe('');
  await store.setValue('a', '2');
  expect(await db.read({ table: 'no_sql', columns: ['key', 'value'] })).toEqual([{ key: 'a', value: '2' }]);
});
