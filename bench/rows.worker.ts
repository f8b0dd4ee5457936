/// <reference lib="webworker" />
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';

/** SQLite by itself, on storage and with settings like the app's: writes rows one after the other and answers how long it took. */
onmessage = async ({ data: rows }: MessageEvent<[string, number][]>) => {
  const sqlite = await sqlite3InitModule();
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'bare', directory: 'bare' });
  const db = new pool.OpfsSAHPoolDb('/bare.db');
  db.exec('PRAGMA locking_mode = exclusive; PRAGMA journal_mode = wal; PRAGMA synchronous = normal;');
  db.exec('DROP TABLE IF EXISTS rows; CREATE TABLE rows (id INTEGER PRIMARY KEY, text TEXT, number INTEGER)');
  const start = performance.now();
  db.exec('BEGIN');
  const insert = db.prepare('INSERT INTO rows (text, number) VALUES (?, ?)');
  for (const row of rows) insert.bind(row).stepReset();
  insert.finalize();
  db.exec('COMMIT');
  postMessage(performance.now() - start);
  db.close();
  await pool.removeVfs();
};
