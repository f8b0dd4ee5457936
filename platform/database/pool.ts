import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { fileError, hasCode, makeFolder, openSync } from '../files/opfs';
import { startInReserve } from '../files/reserve';

const FOLDER = 'databases';
/** Without the last, which the library's types lack, a second attempt would only repeat the failure of the first. */
const OPTIONS = { name: FOLDER, directory: FOLDER, forceReinitIfPreviouslyFailed: true };

export interface Pool {
  sqlite3: Sqlite3Static;
  files: SAHPoolUtil;
}

/** Opens the files that hold the databases. One page can have them at a time: this waits until another has gone. */
export async function openPool(): Promise<Pool> {
  try {
    const [sqlite3] = await Promise.all([loadSqlite(), takeFiles()]);
    // Opening takes a little space. On a full phone the reserve gives it, or the user could never delete anything.
    const files = await install(sqlite3).catch(async (error: Error) => {
      if (error.name !== 'QuotaExceededError') throw error;
      return startInReserve(() => install(sqlite3));
    });
    return { sqlite3, files };
  } catch (error) {
    throw new Error(`The database can't be opened: ${(error as Error).message}`, { cause: error });
  }
}

async function install(sqlite3: Sqlite3Static): Promise<SAHPoolUtil> {
  const handles = FileSystemDirectoryHandle.prototype;
  const { removeEntry } = handles;
  // When the library can't open one of its files it removes the folder of all, and every database would be lost.
  handles.removeEntry = function (name, options) {
    return options?.recursive
      ? Promise.reject(new Error('The databases stay.'))
      : removeEntry.call(this, name, options);
  };
  try {
    return await sqlite3.installOpfsSAHPoolVfs(OPTIONS);
  } finally {
    handles.removeEntry = removeEntry;
  }
}

/** The library's words for a write that was cut short, which is how Chromium often tells of a full storage. */
const SHORT_WRITE = 'Unknown write() failure.';

let lastFailure: unknown;

/** What the browser said when a file operation failed just now. SQLite itself only says "disk I/O error". */
export function takeStorageFailure(): Error | undefined {
  const failure = lastFailure;
  lastFailure = undefined;
  if (!(failure instanceof Error)) return undefined;
  const isFull = failure.name === 'QuotaExceededError' || failure.message === SHORT_WRITE;
  return isFull ? fileError('QUOTA', FOLDER) : failure;
}

function loadSqlite(): Promise<Sqlite3Static> {
  const config = { warn: () => undefined, error: (...details: unknown[]) => (lastFailure = details.at(-1)) };
  Object.assign(globalThis, { sqlite3ApiConfig: config });
  return new Promise((resolve, reject) => {
    const library = {
      /** The library replaces it. */
      locateFile: (name: string) => name,
      // Its own way insists on the type that the server names, and never tells of a failure.
      get instantiateWasm() {
        return (imports: WebAssembly.Imports, onReady: (instance: WebAssembly.Instance) => void) =>
          void instantiate(this.locateFile('sqlite3.wasm'), imports).then(onReady, reject);
      },
      set instantiateWasm(_ofLibrary) {
        // Ours stays.
      },
    };
    sqlite3InitModule(library).then(resolve, reject);
  });
}

async function instantiate(address: string, imports: WebAssembly.Imports): Promise<WebAssembly.Instance> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address} could not be loaded: ${response.status}.`);
  return (await WebAssembly.instantiate(await response.arrayBuffer(), imports)).instance;
}

async function takeFiles() {
  await new Promise<void>((resolve, reject) => {
    const hold = () => new Promise<never>(() => resolve());
    navigator.locks.request(FOLDER, hold).catch(reject);
  });
  await untilFree(await makeFolder(FOLDER));
}

/** The browser lets go of a page's files a moment after the page was closed. */
async function untilFree(folder: FileSystemDirectoryHandle) {
  for await (const entry of folder.values()) {
    if (entry instanceof FileSystemDirectoryHandle) await untilFree(entry);
    else await untilFileIsFree(entry as FileSystemFileHandle);
  }
}

async function untilFileIsFree(file: FileSystemFileHandle) {
  for (let attempt = 1; ; attempt++) {
    try {
      return (await openSync(file, 'readwrite')).close();
    } catch (error) {
      if (!hasCode(error, 'NOT_READABLE') || attempt === 200) throw error;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
}
