import type { DbStatements, UpdateQuery } from './types';

/**
 * Writes over the selected rows or, where there is none, adds one. Answers whether anything was written. Two that run side
 * by side could both add a row, so it belongs into a transaction or a queue.
 */
export async function put(db: Pick<DbStatements, 'insert' | 'update'>, query: UpdateQuery): Promise<boolean> {
  return (await db.update(query)) > 0 || (await db.insert(query)) > 0;
}
