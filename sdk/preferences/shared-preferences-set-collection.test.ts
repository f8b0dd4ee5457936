/*
 * Runs the set collection against a single preference held in memory. The tests look at both
 * sides: what the collection answers and which text has been stored. They cover duplicates,
 * overlapping changes, failed writes, the stream of lists and damaged text.
 */
import { defer, firstValueFrom, take, toArray } from 'rxjs';
import { expect, test } from 'vitest';
import { SharedPreferencesSetCollection } from './shared-preferences-set-collection';
import type { SharedPreferences } from './types';

interface Book {
  id: string;
  title?: string;
}

/** The one preference under test. */
function setUp(stored = '') {
  // Tests read `text` to see what was stored, and set `full` to make each later write fail.
  const preference = { text: stored, full: false };
  const preferences = {
    getString: () => defer(async () => preference.text),
    putString: (_key: string, text: string) =>
      defer(async () => {
        if (preference.full) throw new Error('full');
        preference.text = text;
        return undefined;
      }),
  } as Partial<SharedPreferences> as SharedPreferences;
  return { preference, books: new SharedPreferencesSetCollection<Book>(preferences, 'books', (book) => book.id) };
}

test('keeps one member for each id, in order, and stores every change', async () => {
  const { preference, books } = setUp('[{"id":"a","title":"first"}]');
  // "a" is there already. Without a `join` of its own the collection keeps the old member, so the
  // title stays "first" and the place stays at the front.
  await books.addAll([{ id: 'b' }, { id: 'a', title: 'second' }, { id: 'c' }]);
  expect(await books.remove({ id: 'b' })).toBe(true);
  expect(await books.remove({ id: 'b' })).toBe(false);
  expect(JSON.parse(preference.text)).toEqual([{ id: 'a', title: 'first' }, { id: 'c' }]);
  expect([await books.contains({ id: 'a' }), await books.contains({ id: 'b' })]).toEqual([true, false]);
});

test('loses nothing when changes overlap', async () => {
  const { preference, books } = setUp();
  // All four begin before any has finished. If they did not take turns, each could start from the
  // same empty set and the last write would wipe out the others.
  await Promise.all([
    books.add({ id: 'a' }),
    books.add({ id: 'b' }),
    books.remove({ id: 'a' }),
    books.add({ id: 'c' }),
  ]);
  expect(JSON.parse(preference.text)).toEqual([{ id: 'b' }, { id: 'c' }]);
});

test('a change that could not be stored has not happened', async () => {
  const { preference, books } = setUp('[{"id":"a"}]');
  preference.full = true;
  await expect(books.remove({ id: 'a' })).rejects.toThrow('full');
  // Answered from memory, which takes over a change only after the write has succeeded.
  expect(await books.asList()).toEqual([{ id: 'a' }]);
});

test('emits the list at once and after every change', async () => {
  const { books } = setUp();
  const lists = firstValueFrom(books.asListChanges().pipe(take(3), toArray()));
  // The await matters: a `clear` begun earlier would be queued ahead of the second reading, which
  // would then show an empty list.
  await books.add({ id: 'a' });
  await books.clear();
  expect(await lists).toEqual([[], [{ id: 'a' }], []]);
});

test('a text that is no list fails until the collection is cleared', async () => {
  const { preference, books } = setUp('{');
  await expect(books.add({ id: 'a' })).rejects.toThrow(SyntaxError);
  // Works because clearing writes an empty set without parsing the old text.
  await books.clear();
  expect(preference.text).toBe('[]');
});
