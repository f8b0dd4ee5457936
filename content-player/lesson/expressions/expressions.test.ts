/*
 * Checks expressions, conditions and paths, the first two against one shared set of scopes.
 * `evaluate` turns a failure into `undefined` plus a warning, so the tables watch `console.warn`
 * to tell a failure from a value that is really undefined.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { conditionValue, evaluate, plainCondition, substitute } from './expressions';
import { readPath, writePath } from './paths';

const scopes = {
  app: { user: { uid: 'u1' } },
  stage: { count: 2, typed: '2', name: 'cat', नाम: 'मीना', quote: "it's", money: '$& ${stage.count}', run: () => 1 },
  content: { list: [1, null, 'x'] },
};
const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
// Without this, warnings of earlier rows would be counted in later ones.
afterEach(() => warn.mockClear());

describe('expressions', () => {
  // Prefixes bind tighter than `%`, so `1 + 2 * 3 - -4 % 3` is 7 - (-1) = 8. The unknown name
  // `nobody` does no harm because `||` doesn't reach it.
  it.each<[unknown, unknown]>([
    ['${stage.count + 1}', 3],
    ['${stage.typed + 1}', '21'],
    [' stage.count > 1 ', true],
    ['1 + 2 * 3 - -4 % 3', 8],
    ['10 - 2 - 3 == 5 && !(1 > 2) || nobody', true],
    ["['10' < '9', '10' < 9, 'a' >= 0]", [true, false, false]],
    ["[+'0x10', +[], +' 1e2 ', +'', -true, null + 1]", [NaN, NaN, 100, 0, -1, 1]],
    [
      "['1' == true, null == 0, [1,2] == '1,2', [5] == 5, [1] == true, 2 === '2']",
      [true, false, true, true, false, false],
    ],
    ['stage.missing == undefined', true],
    ['stage.missing && stage.missing.field', undefined],
    ["['a', 'b'][1] + content.list + content.list['2'].length", 'b1,,x1'],
    ["app['user'].uid[0] + stage.नाम + 'it\\'s'", "uमीनाit's"],
    ['[stage.constructor, stage.__proto__, stage.run, content.list.map]', Array(4).fill(undefined)],
    ['${}', undefined],
    [undefined, ''],
    [0, 0],
  ])('%s gives %j without a warning', (text, value) => {
    expect(evaluate(text, scopes)).toEqual(value);
    expect(warn).not.toHaveBeenCalled();
  });

  // The brackets and minus signs fail while parsing, at the depth limit. The long sum parses in a
  // loop, but its closures nest 50,000 deep and overflow the stack when run.
  it.each([
    ['a call', "stage.constructor.constructor('throw 1')()"],
    ['a way to the prototype', 'stage.__proto__.x'],
    ['an assignment', 'stage.count = 5'],
    ['a conditional', 'true ? 1 : 2'],
    ['another name', 'window'],
    ['a member of nothing', 'stage.missing.field'],
    ['an open list', '[1, 2'],
    ['5,000 brackets', '('.repeat(5000) + '1' + ')'.repeat(5000)],
    ['200,000 minus signs', '-'.repeat(200_000) + '1'],
    ['a sum too long for the stack', '1+'.repeat(50_000) + '1'],
  ])('%s gives no value and one warning', (_name, text) => {
    expect(evaluate(text, scopes)).toBeUndefined();
    expect(warn).toHaveBeenCalledOnce();
  });

  // "$&" would be special in a replacement text, and the inserted "${stage.count}" must not become
  // 2.
  it('substitutes values as they read, once', () => {
    const text = '${stage.money}|${stage.count}|${stage.missing}|${open';
    expect(substitute(text, scopes)).toBe('$& ${stage.count}|2|undefined|${open');
  });

  // The model gets the substituted text, and only when evaluation gives `undefined`; a plain false
  // is an answer.
  it.each([
    ["'${stage.name}' == 'cat'", true],
    ["${stage.name} == 'cat'", "model of cat == 'cat'"],
    ["'${stage.quote}' == 'x'", "model of 'it's' == 'x'"],
    [' item.correct', 'model of item.correct'],
    ['stage.count > 2', false],
  ])('the condition %s gives %j', (text, value) => {
    expect(conditionValue(text, scopes, (path) => `model of ${path}`)).toBe(value);
  });

  // In the third condition the quoted "${stage.name}" stays literal text, so it doesn't equal
  // "cat".
  it('does not substitute in a plain condition', () => {
    const conditions = ['stage.count', '${stage.count}', "'${stage.name}' == 'cat'", 'item.correct'];
    expect(conditions.map((text) => plainCondition(text, scopes))).toEqual([true, true, false, false]);
  });
});

describe('paths', () => {
  // Built anew at each call, since `writePath` changes its root in place.
  const record = () => ({ options: [{ value: { 'two words': 0 } }], text: 'abc' });

  it.each([
    ["options[0].value['two words']", 0],
    ['options.length', 1],
    ['options[3].value.text', undefined],
    ['options[0 + 0]', undefined],
    ['toString', undefined],
  ])('reads %s', (path, value) => expect(readPath(record(), path)).toBe(value));

  // JSON turns NaN into null, and the later push doesn't reach the copy.
  it('writes a JSON copy', () => {
    const [root, value] = [record(), { list: [NaN] }];
    writePath(root, 'options[1]', value);
    value.list.push(1);
    expect(root.options[1]).toEqual({ list: [null] });
  });

  it.each(['__proto__', '__proto__.x', 'constructor.prototype.x', 'missing.x', 'text.x', 'options.length'])(
    'writes nothing at %s',
    (path) => {
      const root = record();
      writePath(root, path, { x: 1 });
      expect(root).toStrictEqual(record());
      // `in` also looks up the prototype chain, so it would notice an x written to
      // `Object.prototype`, which the comparison above could miss.
      expect('x' in root).toBe(false);
    },
  );
});
