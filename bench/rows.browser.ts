/*
 * Compares how long the app's database takes to insert 50,000 rows with how long SQLite takes by
 * itself in a worker. The two take turns for three rounds, and the best time of the one is divided
 * by that of the other. A result of 1.5 means half as much time again.
 */
import { database } from '@platform/database';
import { time } from './measuring';

const ROWS = Array.from({ length: 50_000 }, (_, i): [string, number] => [
  `A row of some length, number ${i}. `.repeat(4),
  i,
]);

/** The same rows written by SQLite with nothing around it, in milliseconds. */
function writeBare(): Promise<number> {
  const worker = new Worker(new URL('./rows.worker', import.meta.url), { type: 'module' });
  return new Promise<number>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message));
    // The worker answers with a time it took itself, so its start and the copying of the rows to
    // it don't count.
    worker.postMessage(ROWS);
  }).finally(() => worker.terminate());
}

export async function benchRows(): Promise<Record<string, number>> {
  await database.init('rows-bench.db', 1, async () => undefined);
  const ours: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < 3; round++) {
    await database.execute('DROP TABLE IF EXISTS rows');
    await database.execute('CREATE TABLE rows (id INTEGER PRIMARY KEY, text TEXT, number INTEGER)');
    ours.push(await time(() => database.executeMany('INSERT INTO rows (text, number) VALUES (?, ?)', ROWS)));
    bare.push(await writeBare());
  }
  return { 'writing 50,000 rows : SQLite alone': Math.min(...ours) / Math.min(...bare) };
}
