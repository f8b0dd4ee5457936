/*
 * Runs tables of questions through the evaluators and compares pass, score and reported answers.
 * The first tests call one evaluator directly; the last table goes through `judge` and
 * `maxScoreOf`, which pick the evaluator by the item's type and treat surveys apart. Evaluating
 * may change an item, so items are built for the test that uses them. `toMatchObject` ignores
 * fields that a row leaves out.
 */
import { expect, it, test, vi } from 'vitest';
import { FTBEvaluator, judge, maxScoreOf, MCQEvaluator, MTFEvaluator } from './evaluators';
import type { Item } from './item';

vi.spyOn(console, 'warn').mockImplementation(() => undefined);

/**
 * Each letter in the two texts marks one of the options a, b and c: `choice('ab', 'a')` makes a
 * and b right, but only a chosen.
 */
const choice = (answers: string, chosen: string): Item => ({
  feedback: 'hint',
  options: [...'abc'].map((name) => ({
    value: { resvalue: name },
    answer: answers.includes(name),
    selected: chosen.includes(name),
  })),
});

// A wrong choice costs no marks but prevents a pass. In the last row a and b earn 2, kept by
// partial scoring; in the third, the 1 earned for a becomes 0.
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
  // Evaluating deletes `selected` in the item itself, so the same two items are looked at
  // afterwards.
  items.forEach((item) => MCQEvaluator.evaluate(item));
  expect(items.map((item) => item.options?.[2].selected)).toEqual([undefined, true]);
});

// The whole expected text is tried before its parts, so "1,000" matches itself. Parts keep their
// blanks: "a, b" offers "a" and " b", and a typed "b" equals neither.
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

// Both sides go through `asSpelled`, so either may have the unusual form. For a wide 2, 0xff12 -
// 0xfee0 gives 0x32, the plain digit.
test.each([
  ['one sign or two', '\u09df', '\u09af\u09bc'],
  ['one sign or two', '\u0a36', '\u0a38\u0a3c'],
  ['one sign or two', 'பொன்', 'ப\u0bc6\u0bbeன்'],
  ['with a joiner', 'അവൻ', 'അവന്\u200d'],
  ['with a joiner', 'എന്റെ', 'എൻ്റെ'],
  ['with a joiner', 'উৎসব', 'উত্\u200dসব'],
  ['with a joiner', 'दऱ्या', 'दर्\u200dया'],
  ['with a joiner that changes nothing', 'क्षमा', 'क्\u200cषमा\u200b'],
  ['in other digits', '12.5', '१२.५'],
  ['in other digits', '౪', '4'],
  ['as a number', 12, '১২'],
  ['in wide signs', 'H2O', 'Ｈ２Ｏ'],
  ['with a hard blank', 'New Delhi', 'new\u00a0 delhi\u3000'],
  ["as an author's word processor has it", '−3 or don’t', "-3 or don't"],
])('%s: %s is also %s', (_name, value, one) => {
  expect(FTBEvaluator.evaluate({ answer: { one: { value } }, model: { one } }).pass).toBe(true);
});

// Guards against folding too much: `normalize()` without a form keeps "²" apart from "2", and runs
// of blanks shrink to one but don't vanish.
test.each([
  ['पढ़', 'पढ'],
  ['अवन', 'अवन्'],
  ['അവൻ', 'അവന്'],
  ['র\u200d্যাব', 'র্যাব'],
  ['दऱ्या', 'दर्या'],
  ['x²', 'x2'],
  ['résumé', 'resume'],
  ['New Delhi', 'NewDelhi'],
  ['12', '१३'],
])('%s is not %s', (value, one) => {
  expect(FTBEvaluator.evaluate({ answer: { one: { value } }, model: { one } }).pass).toBe(false);
});

/**
 * Keeps the table narrow: an option without a place, or `multiple` left unsaid.
 */
const _ = undefined;

// Numbers are left positions, listed by right option. With answers 0, 0, 1 all three options are
// demanded, as two share a place; `multiple` false demands one for each place, so two suffice.
it.each([
  ['all placed, a decoy left', [0, 1, _], [0, 1, _], _, true, 2],
  ['one missing', [0, 1, _], [0, _, _], _, false, 1],
  ['a decoy placed', [0, 1, _], [0, _, 1], _, false, 1],
  ['three fruits in two baskets', [0, 0, 1], [0, 0, 1], _, true, 3],
  ['one fruit left out', [0, 0, 1], [0, _, 1], _, false, 2],
  ['either of two, where only one fits', [0, 0, 1], [0, _, 1], false, true, 2],
  ['one thing for two places', [1], [1], _, true, 1],
  ['one thing on the wrong place', [1], [0], _, false, 0],
  ['a decoy that belongs nowhere', [0, -1, -1], [0, _, _], _, true, 1],
  ['numbers as texts', ['0', '1'], [0, 1], _, true, 2],
])('a match with %s', (_name, answers, placed, multiple, pass, score) => {
  const rhs_options = answers.map((answer, index) => ({ answer, selected: placed[index], value: {} }));
  const item = { lhs_options: [{}, {}], rhs_options, multiple, partial_scoring: true };
  expect(MTFEvaluator.evaluate(item)).toMatchObject({ pass, score });
  MTFEvaluator.reset(item);
  // An empty `res` shows that `reset` left no option placed.
  expect(MTFEvaluator.evaluate(item).res).toEqual([]);
});

const two = { a: { value: 'x' }, b: { value: 'y', score: '0.5' } };
const right = (score?: string) => ({ value: { resvalue: 'r' }, answer: 'TRUE', selected: true, score });
/**
 * Position 0 is falsy but still counts as placed.
 */
const placed = (answer?: number) => ({ value: { resvalue: 'r', mapped: 'l' }, answer, selected: 0 });

// The last number is the most that can be earned: at least 1 unless it is a survey, whose
// `max_score` is ignored. Blanks worth 1 and "0.5" make 1.5, which an author's maximum of 4
// doesn't scale.
test.each<[string, Item, score: number, most: number, res: object[]]>([
  ['a part of a mark', { type: 'mcq', options: [right('0.5')] }, 0.5, 1, [{ r: 'true' }]],
  ['two right choices', { type: 'mmcq', options: [right(), right()] }, 2, 2, [{ r: 'true' }, { r: 'true' }]],
  ['blanks', { type: 'FTB', answer: two, model: { a: 'X', b: 'y' } }, 1.5, 1.5, [{ a: 'X' }, { b: 'y' }]],
  [
    'the marks of its author',
    { type: 'ftb', max_score: '4', answer: two, model: { a: 'x', b: 'y' } },
    1.5,
    4,
    [{}, {}],
  ],
  [
    'a survey by choice',
    { type: 'mcq', max_score: 1, options: [{ ...right(), answer: false }] },
    0,
    0,
    [{ r: 'true' }],
  ],
  ['a survey in words', { type: 'ftb', model: { a: 'Good ' } }, 0, 0, [{ a: 'Good' }]],
  ['a survey with a named blank', { type: 'ftb', answer: { a: {} }, model: { a: 'Good' } }, 0, 0, [{ a: 'Good' }]],
  ['a survey by sorting', { type: 'mtf', lhs_options: [{}], rhs_options: [placed()] }, 0, 0, [{ r: 'l' }]],
])('counts %s', (_name, item, score, most, res) => {
  expect([judge(item), maxScoreOf(item)]).toMatchObject([{ pass: true, score, res }, most]);
});
