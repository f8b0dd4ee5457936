/*
 * Feeds Setbacks repeated rounds of line, server and busy failures and counts how many it takes
 * before it gives a download up.
 */
import { expect, test } from 'vitest';
import { Setbacks } from './setbacks';

const LINE = {};
const BROKEN = { isServerFailure: true };
const BUSY = { isBusy: true };

/** After how many setbacks of these kinds, one kind after the other and again, a download that gets nothing is given up. */
function patienceWith(kinds: object[], receive = () => 0): number {
  const setbacks = new Setbacks();
  for (let count = 1; count <= 100; count++) {
    const end = { is: 'interrupted' as const, reason: '', ...kinds[(count - 1) % kinds.length] };
    if (setbacks.add({ end, hasBegunAnew: false, received: receive(), version: 'v' })) return count;
  }
  return Infinity;
}

// In the mixed row only six of the twelve are server failures, below their limit of 8, so the
// common limit decides. In the last row a line failure follows every seven and sets both counts
// back to 0.
test.each([
  ['whose server is broken or silent', [BROKEN], 8],
  ['whose server is busy', [BUSY], 12],
  ['whose server is now busy and now silent', [BUSY, BROKEN], 12],
  ['whose line is down now and then', [...Array(7).fill(BROKEN), LINE], Infinity],
])('a download %s is waited for, but not for ever', (_, kinds, expected) => {
  expect(patienceWith(kinds)).toBe(expected);
});

test('a download that gets on between its setbacks is never given up', () => {
  let received = 0;
  expect(patienceWith([BROKEN, BUSY], () => ++received)).toBe(Infinity);
});
