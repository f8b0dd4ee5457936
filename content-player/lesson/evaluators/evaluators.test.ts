import { expect, it, vi } from 'vitest';
import { FTBEvaluator, MCQEvaluator, MTFEvaluator } from './evaluators';
import type { Item } from './item';

vi.spyOn(console, 'warn').mockImplementation(() => undefined);

const choice = (answers: string, chosen: string): Item => ({
  feedback: 'hint',
  options: [...'abc'].map((name) => ({
    value: { resvalue: name },
    answer: answers.includes(name),
    selected: chosen.includes(name),
  })),
});

it.each([
  ['a', 'a', false, { pass: true, score: 1, res: [{ a: 'true' }] }],
  ['a', 'b', false, { pass: false, score: 0, res: [{ b: 'true' }], feedback: 'hint' }],
  ['ab', 'a', false, { pass: false, score: 0 }],
  ['ab', 'abc', true, { pass: false, score: 2 }],
])('a choice of %s answered with %s, partial scoring %s', (answers, chosen, partial_scoring, result) => {
  expect(MCQEvaluator.evaluate({ ...choice(answers, chosen), partial_scoring })).toMatchObject(result);
});

it('clears a wrong choice only where one answer is right', () => {
  const items = [choice('a', 'c'), choice('ab', 'c')];
  items.forEach((item) => MCQEvaluator.evaluate(item));
  expect(items.map((item) => item.options?.[2].selected)).toEqual([undefined, true]);
});

it.each([
  ['Paris,paris city', 'PARIS CITY', true],
  ['a, b', 'b', false],
  ['1,000', '1,000', true],
  ['cloth', 'Cloth ', true],
  [5, '5', true],
  [0, '0', true],
  [0, '', false],
  ['cloth', undefined, false],
])('a blank that expects %j, filled with %j: %s', (value, given, pass) => {
  const result = FTBEvaluator.evaluate({ answer: { one: { value, score: 2 } }, model: { one: given } });
  expect(result).toMatchObject({ pass, score: pass ? 2 : 0 });
});

const _ = undefined;

it.each([
  ['all placed, a decoy left', [0, 1, _], [0, 1, _], _, true, 2],
  ['one missing', [0, 1, _], [0, _, _], _, false, 1],
  ['a decoy placed', [0, 1, _], [0, _, 1], _, false, 1],
  ['three fruits in two baskets', [0, 0, 1], [0, 0, 1], _, true, 3],
  ['one fruit left out', [0, 0, 1], [0, _, 1], _, false, 2],
  ['either of two, where only one fits', [0, 0, 1], [0, _, 1], false, true, 2],
])('a match with %s', (_name, answers, placed, multiple, pass, score) => {
  const rhs_options = answers.map((answer, index) => ({ answer, selected: placed[index], value: {} }));
  const item = { lhs_options: [{}, {}], rhs_options, multiple, partial_scoring: true };
  expect(MTFEvaluator.evaluate(item)).toMatchObject({ pass, score });
  MTFEvaluator.reset(item);
  expect(MTFEvaluator.evaluate(item).res).toEqual([]);
});
