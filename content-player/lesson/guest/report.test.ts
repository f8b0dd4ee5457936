/*
 * Checks that `readReport` turns JSON text into an event with only the expected fields, and gives
 * undefined for what it refuses.
 */
import { expect, test } from 'vitest';
import { readReport } from './report';

const touch = { type: 'TOUCH', id: 'next' };
const answer = {
  item: { id: 'q1', maxscore: 1 },
  ...{ pass: 'Yes', score: 1, index: 0, duration: 3, resvalues: [] },
};
const read = (event: unknown) => readReport(JSON.stringify(event));

test('takes what has happened, and nothing of who, where and when', () => {
  const claims = { actor: { id: 'bilal' }, object: { id: 'exam' }, context: { cdata: [] }, ets: 0, mid: 'x' };
  // `toEqual` fails on any extra field with a value, so every one of the claims must be gone.
  expect(read({ ...claims, eid: 'INTERACT', edata: touch, ver: '3.0' })).toEqual({
    ...{ eid: 'INTERACT', edata: touch, ver: '3.0' },
  });
  expect(read({ eid: 'ASSESS', edata: answer, ver: '3.1' })).toMatchObject({ edata: answer, ver: '3.1' });
});

// `constructor` is a name that plain objects inherit, so a bare lookup by `eid` would find
// something.
test.each([
  ['END', { summary: [{ progress: 100 }] }],
  ['constructor', {}],
  ['INTERACT', { type: 'TOUCH' }],
  ['ASSESS', { ...answer, score: '1' }],
  ['ASSESS', { ...answer, item: { maxscore: 1 } }],
  ['ASSESS', { ...answer, resvalues: null }],
  ['INTERACT', { ...touch, extra: 'x'.repeat(100_000) }],
])('refuses %s %o', (eid, edata) => expect(read({ eid, edata })).toBeUndefined());

// `{` breaks off early, while `null` and `[]` parse but are no event. An error thrown would fail
// the row.
test.each([undefined, '', 'null', '{', '[]'])('refuses %o', (text) => expect(readReport(text)).toBeUndefined());
