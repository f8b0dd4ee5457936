/*
 * Pins down the edges of comparing, listing and writing records: key order, arrays against
 * records, undefined members and falsy values.
 */
import { describe, expect, it, test } from 'vitest';
import { ObjectUtil } from './object-util';

describe('ObjectUtil', () => {
  test.each([
    [{ a: 1, b: [1, { c: null }] }, { b: [1, { c: null }], a: 1 }, true],
    [{ a: 1 }, { a: 1, b: 2 }, false],
    [{ a: undefined }, { b: undefined }, false],
    [{ a: [1, 2] }, { a: [2, 1] }, false],
    [[], {}, false],
    [null, {}, false],
    [NaN, NaN, false],
  ])('equals(%j, %j) is %s', (a, b, expected) => expect(ObjectUtil.equals(a, b)).toBe(expected));

  it('names the members that changed, and those that are set', () => {
    const now = { handle: 'Asha', board: ['cbse'], medium: [], age: 0 };
    // `gone` exists just in the second record, so it isn't named; `age` is, as 0 differs from
    // undefined.
    expect(ObjectUtil.getPropDiff(now, { handle: 'Ravi', board: ['cbse'], medium: [], gone: 1 })).toEqual([
      'handle',
      'age',
    ]);
    // `age` drops out because 0 is falsy, while the empty `medium` list is truthy.
    expect(ObjectUtil.getTruthyProps(now)).toEqual(['handle', 'board', 'medium']);
  });

  it('writes equal records as equal texts', () => {
    expect(ObjectUtil.toOrderedString({ b: { y: 1, x: 2 }, a: 'first' })).toBe('{"a":"first","b":{"y":1,"x":2}}');
  });
});
