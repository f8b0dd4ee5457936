/*
 * Checks that the query builder joins clauses and values in order, and that it throws on clauses
 * with quotes, separators or comments and on a wrong number of values.
 */
import { expect, test } from 'vitest';
import { QueryBuilder } from './query-builder';

test('puts clauses and their values together in order', () => {
  const { selection, selectionArgs } = new QueryBuilder()
    .where(' uid = ? AND status > ? ')
    .args(["it's", 1])
    .or()
    .where('identifier IN (SELECT value FROM json_each(?))')
    .args(['["a"]'])
    .and()
    .where('path IS NOT NULL')
    .args([])
    .end()
    .build();
  expect(selection).toBe(
    'uid = ? AND status > ? OR identifier IN (SELECT value FROM json_each(?)) AND path IS NOT NULL',
  );
  expect(selectionArgs).toEqual(["it's", 1, '["a"]']);
});

// The two comment cases contain only permitted characters, so the separate comment pattern has to
// catch them; the blank one fails because nothing is left after trimming.
test.each(["uid = 'a'", 'uid = "a"', 'uid = ?; DROP TABLE users', 'uid = ? -- ', 'uid = ? /* AND', ' '])(
  'refuses a clause that is more than names and places: %s',
  (clause) => {
    expect(() => new QueryBuilder().where(clause)).toThrow('Not a plain clause');
  },
);

test('refuses values that belong to another clause', () => {
  expect(() => new QueryBuilder().where('uid = ?').args(['a', 'b'])).toThrow('2 values for 1 places');
});
