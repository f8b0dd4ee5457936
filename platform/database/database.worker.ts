import { explained, locate, openSync, readFile, writeAt } from '../files/opfs';
import { Staging } from '../files/staging';
import { FileError } from '../files/types';
import { Connection, DamageError } from './connection';
import { beginAnew, fileOf } from './generations';
import { inMemory } from './in-memory';
import { openPool, takeStorageFailure } from './pool';
import { type Answer, type Call, DAMAGED, type Repeated, type Request, type Statement } from './protocol';

/** Here former versions have opened other files. The app may have ended before they could remove it. */
const FORMER_EXTERNAL = '/external';
const PRAGMAS = [
  // One page has the file for itself: SQLite needn't look for changes by others before each statement.
  'locking_mode = exclusive',
  'journal_mode = wal',
  'synchronous = normal',
];
/** So long after the last request, in milliseconds, there is time to tidy up. */
const QUIET = 1000;

const pool = openPool();
let main: Connection | undefined;
/** The app's database, unless it has begun in this run: one that is damaged at once would be so again. */
let replaceable: string | undefined;
/** Lies in memory and is written back when it's closed: a full phone has no room for a second copy. */
let external: { path: string; connection: Connection } | undefined;

function perform(call: Call): unknown {
  switch (call.op) {
    case 'init':
      return init(call.name);
    case 'run':
      return run(main, call.statement);
    case 'runExternal':
      return run(external?.connection, call.statement);
    case 'begin':
      return opened(main).begin();
    case 'end':
      return opened(main).end(call.success);
    case 'copy':
      return explained(call.path, () => write(opened(main), call.path));
    case 'openExternal':
      return openExternal(call.path);
    case 'closeExternal':
      return closeExternal();
  }
}

function opened(connection: Connection | undefined): Connection {
  if (!connection) throw new Error('No database is open.');
  return connection;
}

function run(connection: Connection | undefined, statement: Statement | Repeated) {
  return 'argLists' in statement ? opened(connection).runMany(statement) : opened(connection).run(statement);
}

async function connect(name: string): Promise<Connection> {
  const { sqlite3, files } = await pool;
  // Room for the file and its journal.
  await files.reserveMinimumCapacity(files.getFileCount() + 2);
  const connection = new Connection(sqlite3, new files.OpfsSAHPoolDb(name), takeStorageFailure);
  try {
    for (const pragma of PRAGMAS) connection.execute(`PRAGMA ${pragma}`);
  } catch (error) {
    connection.close();
    throw error;
  }
  return connection;
}

async function init(name: string) {
  main?.close();
  main = undefined;
  const { files } = await pool;
  files.unlink(FORMER_EXTERNAL);
  main = await openMain(fileOf(name, files)).catch(async (error) => {
    if (!(error instanceof DamageError)) throw error;
    await beginAnew(name, files);
    return openMain(fileOf(name, files));
  });
  const version = versionOf(main);
  replaceable = version ? name : undefined;
  return version;
}

const versionOf = (connection: Connection) => connection.execute('PRAGMA user_version').rows[0][0];

async function openMain(file: string): Promise<Connection> {
  const connection = await connect(file);
  if (versionOf(connection)) return connection;
  // New, or its creation was cut off: what is there of it would be in the way of the next attempt.
  connection.close();
  for (const part of [file, `${file}-wal`]) (await pool).files.unlink(part);
  return connect(file);
}

async function openExternal(path: string) {
  await closeExternal();
  const file = await readFile(path);
  const bytes = new Uint8Array(await explained(path, () => file.arrayBuffer()));
  const { sqlite3 } = await pool;
  external = { path, connection: new Connection(sqlite3, inMemory(sqlite3, bytes), takeStorageFailure) };
}

async function closeExternal() {
  if (!external) return;
  const { path, connection } = external;
  external = undefined;
  try {
    // Access handles claim a megabyte at least, which a full phone may not have.
    const save = (staging: Staging) => staging.write(locate(path), new Blob([...connection.pages()]));
    if (connection.changed) await Staging.run(save);
  } finally {
    connection.close();
  }
}

/** Writes a database into a file of the device: the whole of it, or nothing. */
function write(connection: Connection, path: string) {
  return Staging.run(async (staging) => {
    const file = await openSync(await staging.file(locate(path)), 'readwrite');
    try {
      let at = 0;
      for (const page of connection.pages()) at = writeAt(file, page, at);
      // The header says that there is a write-ahead log, which stays behind.
      writeAt(file, new Uint8Array([1, 1]), 18);
    } finally {
      file.close();
    }
  });
}

let previous = Promise.resolve();
let rest: ReturnType<typeof setTimeout> | undefined;
addEventListener('message', ({ data }: MessageEvent<Request[]>) => {
  clearTimeout(rest);
  previous = previous.then(() => answer(data));
  rest = setTimeout(() => (previous = previous.then(tidy)), QUIET);
});

/**
 * By itself, SQLite leaves the first eight megabytes in the log alone. A log that can't be read after a crash would then take
 * all that a young phone has.
 */
function tidy() {
  try {
    main?.checkpoint();
  } catch {
    // The storage is full, and the log stays as it is.
    takeStorageFailure();
  }
}

/** Has the page load again and find a new database. Answers false when that can't be done. */
async function replaceMain(): Promise<boolean> {
  if (!replaceable) return false;
  try {
    await beginAnew(replaceable, (await pool).files);
  } catch (error) {
    console.error('The damaged database could not be set aside', error);
    return false;
  }
  postMessage(DAMAGED);
  return true;
}

async function answer(requests: Request[]) {
  const answers: Answer[] = [];
  for (const { id, call } of requests) {
    try {
      const result = perform(call);
      answers.push({ id, result: result instanceof Promise ? await result : result });
    } catch (error) {
      const isMainDamaged = error instanceof DamageError && !call.op.endsWith('External');
      // Until the page is gone, nobody gets an answer.
      if (isMainDamaged && (await replaceMain())) return new Promise<void>(() => undefined);
      const code = error instanceof FileError ? error.code : undefined;
      answers.push({ id, error: error instanceof Error ? error.message : String(error), code });
    }
  }
  try {
    postMessage(answers);
  } catch (error) {
    // Too much for the memory that is left.
    postMessage(answers.map(({ id }) => ({ id, error: String(error) })));
  }
}
