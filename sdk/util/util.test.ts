/*
 * Pins the results of the small helpers in this folder by tables of inputs and answers. The cases
 * for paths, dates and attribute texts fix exact strings, edge cases included. The last two tests
 * start several works at once to see how they share a run or wait for each other.
 */
import { describe, expect, it, test } from 'vitest';
import { ArrayUtil } from './array-util';
import { toAttributeText } from './attribute-text';
import { serialQueue, singleFlight } from './concurrency';
import { toArchiveStamp, toLocalIso, toLocalTimeWithZ } from './dates';
import { digest } from './hash';
import { FileUtil, toFileUrl, toStoredPath } from './paths';

describe('paths', () => {
  test.each([
    [FileUtil.getFileExtension, { 'a/b.vkar': 'vkar', 'a/b': 'a/b', 'a/b.': '' }],
    [FileUtil.getFileName, { 'a/b.c': 'b.c', b: 'b' }],
    [FileUtil.getParentDir, { 'a/b/c': 'a/b/', 'a/b/c/': 'a/b/', '/a': '/', a: '/' }],
    [FileUtil.getDirectoryName, { 'a/b/c/': 'c', 'a/b/c': 'b' }],
    [FileUtil.getDirecory, { 'a/b/c': 'a/b', 'a/b/': 'a/b', a: '' }],
    [toStoredPath, { 'file:///a/': '/a/', '/a/': '/a/' }],
    [toFileUrl, { 'file:///a/': 'file:///a/', '/a/': 'file:///a/' }],
  ])('%o', (operation, cases) => {
    // The keys of a table are the inputs. Rebuilding the whole table lets one comparison show each
    // path that went wrong.
    const answers = Object.fromEntries(Object.keys(cases).map((path) => [path, operation(path)]));
    expect(answers).toEqual(cases);
  });

  // A margin of 0 stands for the default of 10240: 10000 + 10240 is more than 20000, so the first
  // case fails, while 10000 + 5000 fits. In the last case 0 is more than -20000 + 10240, yet a
  // storage with nothing free is refused.
  test.each([
    [20000, 10000, 0, false],
    [20000, 10000, 5000, true],
    [0, -20000, 0, false],
  ])('%i free bytes, %i needed, margin %i: %s', (free, needed, margin, expected) => {
    expect(FileUtil.isFreeSpaceAvailable(free, needed, margin)).toBe(expected);
  });
});

describe('dates', () => {
  // The date is built from local parts, so its hours read the same wherever the test runs; only
  // the offset is replaced. `getTimezoneOffset` counts the minutes behind UTC, so -330 means
  // +05:30.
  const at = (hours: number, offset = 0) =>
    Object.assign(new Date(2020, 2, 5, hours, 7, 9), { getTimezoneOffset: () => offset });

  it('writes local time with its offset', () => {
    expect([-330, 0, 210].map((offset) => toLocalIso(at(14, offset)))).toEqual([
      '2020-03-05T14:07:09+05:30',
      '2020-03-05T14:07:09+00:00',
      '2020-03-05T14:07:09-03:30',
    ]);
  });

  it('writes local time with a fixed Z, whatever the zone', () => {
    expect(toLocalTimeWithZ(at(14, -330))).toBe('2020-03-05T14:07:09Z');
  });

  it('stamps archives on the 12-hour clock', () => {
    // Hours 0 and 12 both become 12, and 2 and 14 both become 02: stamps half a day apart can be
    // equal.
    expect([0, 2, 12, 14].map((hours) => toArchiveStamp(at(hours)))).toEqual([
      '20200305120709',
      '20200305020709',
      '20200305120709',
      '20200305020709',
    ]);
  });
});

test('lists', () => {
  expect([undefined, null, [], ['a']].map(ArrayUtil.isEmpty)).toEqual([true, true, true, false]);
  expect(ArrayUtil.contains(['a', 'b'], 'b')).toBe(true);
  expect(ArrayUtil.deDupe(['b', 'a', 'b'])).toEqual(['b', 'a']);
  expect(ArrayUtil.joinPreservingQuotes(['a', 'b c'])).toBe("'a','b c'");
});

test('attribute text is sorted before it is turned to lower case', () => {
  // Capitals sort before small letters, so "Zulu" comes before "hindi". Lower case first would
  // give another order.
  expect(toAttributeText(['hindi', 'English', 'Zulu'])).toBe('~english~zulu~hindi~');
  expect(toAttributeText('State Board')).toBe('~state board~');
  expect([toAttributeText([]), toAttributeText(undefined)]).toEqual(['', '']);
});

test('the digest never changes: the servers know devices by it', () => {
  // The text is outside ASCII, so this holds the UTF-8 encoding in place too.
  expect(digest('स्कूल')).toBe('1ae89e452f66a63a097f3b14d1881cddf45c0a410845e9866187c6bcde3366e5');
});

test('singleFlight lets later callers join, also in a failure, and starts anew afterwards', async () => {
  let runs = 0;
  const work = singleFlight(async () => {
    await Promise.resolve();
    if (++runs === 1) throw new Error('first');
    return runs;
  });
  // Only the first run throws. Had the second call begun its own run, it would have been
  // fulfilled.
  expect(await Promise.allSettled([work(), work()])).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
  // One shared run again: separate ones would give 2 and 3.
  expect(await Promise.all([work(), work()])).toEqual([2, 2]);
});

test('serialQueue runs one work after the other and survives a failed one', async () => {
  const inTurn = serialQueue();
  const log: string[] = [];
  const work = (name: string, fails = false) =>
    inTurn(async () => {
      log.push(`${name} starts`);
      // Gives "b" the chance to start too early, if the queue didn't hold it back.
      await new Promise((resolve) => setTimeout(resolve));
      log.push(`${name} ends`);
      if (fails) throw new Error(name);
      return name;
    });
  const results = await Promise.allSettled([work('a', true), work('b')]);
  expect(results).toMatchObject([{ reason: { message: 'a' } }, { value: 'b' }]);
  expect(log).toEqual(['a starts', 'a ends', 'b starts', 'b ends']);
});
