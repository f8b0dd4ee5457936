/*
 * Runs the search history against a real table, emptied before each test. `historyOf` gives a user
 * an own service over the shared database, so the users differ only in the `uid` of their session.
 * The tests cover the limit for each place, repeated searches and the text filter.
 */
import { firstValueFrom } from 'rxjs';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { openDatabase, profilesOf } from '../content/testing';
import type { DbService } from '../db/types';
import { SearchHistoryServiceImpl } from './search-history-service-impl';

let db: DbService;
beforeAll(async () => {
  db = await openDatabase();
});
beforeEach(() => db.execute('DELETE FROM search_history'));

const historyOf = (uid: string) => {
  const service = new SearchHistoryServiceImpl(db, profilesOf(uid));
  return {
    add: async (namespace: string, ...queries: string[]) => {
      // One after the other, so that the order of the arguments is the order of the entries. For
      // two within the same millisecond, `_id` decides.
      for (const query of queries) await firstValueFrom(service.addEntry({ query, namespace }));
    },
    list: async (namespace: string, like?: string, limit = 20) =>
      (await firstValueFrom(service.getEntries({ namespace, like, limit }))).map(({ query }) => query),
  };
};

it('keeps the ten latest searches of a user in each place', async () => {
  const [asha, ravi] = [historyOf('asha'), historyOf('ravi')];
  const queries = Array.from({ length: 11 }, (_, i) => `query ${i}`);
  await ravi.add('LIBRARY', 'atoms');
  await asha.add('COURSE', 'maths');
  await asha.add('LIBRARY', ...queries);
  // Eleven searches are one too many: `query 0` goes, and `query 10` down to `query 1` remain.
  expect(await asha.list('LIBRARY')).toEqual(queries.slice(1).reverse());
  expect(await asha.list('LIBRARY', undefined, 2)).toEqual(['query 10', 'query 9']);
  // These entries are older than the eleven, yet stay, as the limit counts each user and place
  // separately.
  expect(await asha.list('COURSE')).toEqual(['maths']);
  expect(await ravi.list('LIBRARY')).toEqual(['atoms']);
});

it('keeps a repeated search once, where it was made last', async () => {
  const asha = historyOf('asha');
  await asha.add('LIBRARY', 'light', 'sound', ' light ');
  expect(await asha.list('LIBRARY')).toEqual(['light', 'sound']);
  // The same query in another place takes the entry away from the first one.
  await asha.add('COURSE', 'light');
  expect([await asha.list('LIBRARY'), await asha.list('COURSE')]).toEqual([['sound'], ['light']]);
});

it('finds a text anywhere in a search, sign by sign', async () => {
  const asha = historyOf('asha');
  await asha.add('LIBRARY', 'Light and shadow', 'moonlight', '100% cotton', 'snake_case');
  expect(await asha.list('LIBRARY', ' light ')).toEqual(['moonlight', 'Light and shadow']);
  // Taken as a wildcard, the sign would match all four entries.
  expect(await asha.list('LIBRARY', '%')).toEqual(['100% cotton']);
  expect(await asha.list('LIBRARY', '_')).toEqual(['snake_case']);
});
