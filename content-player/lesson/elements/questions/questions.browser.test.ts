/*
 * Plays short lessons in the browser and checks what questions show, store and report. Most tests
 * build their lesson with quiz(), which puts the same item on two pages and a summary after them,
 * and then act on it by touch, drag, key or field event. The small helpers read the current item,
 * the highlights and the telemetry. Going on with skip() shows that the second question starts
 * without the answer to the first, and back() that the first answer is still there.
 */
import { expect, test } from 'vitest';
import { PATIENCE, playLesson, stageXml, themeXml, type LessonPlay } from '../../../testing/lesson';
import type { Item } from '../../evaluators/item';

/**
 * The highlight is plain red without blur, so that a pixel of it can be compared exactly. The
 * first list asks for 8 columns, more than any item here has options. The two field templates
 * differ only in the path by which they reach the answer.
 */
const TEMPLATES = `
  <template id="mcq"><mcq model="item" shadow="blue" highlight="red" blur="0">
    <options options="options" layout="table" cols="8" x="10" y="20" w="80" h="40" marginX="5"/></mcq></template>
  <template id="own"><mcq model="item"><options options="options" layout="table" rows="1" w="80" h="40">
    <text>No. $current</text><text model="option.value.asset"/></options></mcq></template>
  <template id="ftb"><input id="a" model="item.ans" x="30" y="80" w="30" h="12"/></template>
  <template id="ftb by path"><input id="a" model="item.model.ans" x="30" y="80" w="30" h="12"/></template>`;
/**
 * The right-hand list stands before the left-hand one, so an earlier match can be shown only when
 * both have been built. The snap point is the left edge, halfway down.
 */
const match = (id: string, question = '', left = '') => `<template id="${id}"><mtf model="item" ${question}>
  <options options="rhs_options" layout="table" cols="3" x="10" y="70" w="60" h="10"/>
  <options options="lhs_options" layout="table" cols="2" x="10" y="10" w="80" h="40" snapX="0" snapY="50" ${left}/></mtf></template>`;

const option = (asset: string, rest = {}) => ({ value: { type: 'text', asset }, ...rest });
/**
 * choice(true, false, true) makes the options A, B and C, of which A and C are right. The letters
 * allow for three options at most.
 */
const choice = (...answers: boolean[]) => ({
  type: 'mcq',
  template: 'mcq',
  options: answers.map((answer, index) => option('ABC'[index], { answer })),
});
/**
 * Each answer is the index of a left-hand option: pairs('plain', 0, 1) wants Wood on Tree and Milk
 * on Cow.
 */
const pairs = (template: string, ...answers: number[]) => ({
  type: 'MTF',
  template,
  lhs_options: [option('Tree', { index: 0 }), option('Cow', { index: 1 })],
  rhs_options: answers.map((answer, index) => option(['Wood', 'Milk', 'Fruit'][index], { answer })),
});

/** The item twice over, and a page with the summary. */
function quiz(item: object): Promise<LessonPlay> {
  const feedback = [{ range: { min: 50, max: 100 }, message: { type: 'text', asset: 'Well done' } }];
  const items = { all: ['q1', 'q2'].map((identifier) => ({ identifier, ...item })) };
  // Nothing is shuffled, so the tests can rely on positions and on the order of the options.
  const data = {
    shuffle: false,
    optionShuffle: false,
    item_sets: [{ id: 'all', count: 2 }],
    total_items: 2,
    max_score: 2,
    feedback,
    items,
  };
  const question = '<param name="next" value="end"/><embed template="item" var-item="item"/>';
  return playLesson(
    themeXml(`<controller name="q" type="items" id="q"><![CDATA[${JSON.stringify(data)}]]></controller>
      ${TEMPLATES + match('plain') + match('forced', 'force="true"') + match('baskets', '', 'multiple="true"')}
      ${stageXml('s1', question, 'iterate="q" var="item"') + stageXml('end', '<summary controller="q" w="50"/>')}`),
  );
}

const itemOf = (lesson: LessonPlay) => lesson.stage._stageController?.getModel() as Item;
/**
 * The highlighted options as one string, in the order of the alphabet and not of the taps.
 */
const lit = (lesson: LessonPlay) => ['A', 'B', 'C'].filter((id) => lesson.element(id).hasShadow()).join('');
/**
 * For each right-hand option, the index of the left-hand one it lies on: [1, undefined] means that
 * the first lies on Cow and the second is not placed.
 */
const placed = (lesson: LessonPlay) => itemOf(lesson).rhs_options?.map(({ selected }) => selected);
const passes = (lesson: LessonPlay) => lesson.stage._stageController?.evalItem()?.pass;
const skip = (lesson: LessonPlay) => lesson.turn(() => lesson.api('skip'));
const back = (lesson: LessonPlay) => lesson.turn(() => lesson.api('previous'));
const reports = (lesson: LessonPlay, type: string) =>
  lesson.events('INTERACT').filter(({ edata }) => edata['type'] === type);

// The taps are A, B, B, C. With one right answer, B takes the highlight from A, the second tap on
// B clears it, and C is left. With several, B is added and taken away again, so A stays and C
// joins it. With none right, the type MMCQ allows several choices in the same way.
test.each([
  ['one', choice(true, false, false), ['A', 'B', '', 'C']],
  ['several', choice(true, false, true), ['A', 'AB', 'A', 'AC']],
  ['none', { ...choice(false, false, false), type: 'MMCQ' }, ['A', 'AB', 'A', 'AC']],
])('taps on a choice with %s right, and the answer on coming back', async (_, item, expected) => {
  const lesson = await quiz(item);
  expect(lesson.stage.isReadyToEvaluate()).toBe(false);
  // The comma operator taps first and then reads the highlights, which gives the state after each
  // tap.
  const states = ['A', 'B', 'B', 'C'].map((id) => (lesson.touch(id), lit(lesson)));
  expect(states).toEqual(expected);
  expect(lesson.stage.isReadyToEvaluate()).toBe(true);
  expect(reports(lesson, 'CHOOSE').map(({ edata }) => edata['id'])).toEqual(['A', 'B', 'B', 'C']);

  await skip(lesson);
  // The second page holds an equal item, which must not show the choice made on the first.
  expect(lit(lesson)).toBe('');
  lesson.touch('A');
  // The list starts at 10, 20, so this point lies just inside A, clear of its centred letter.
  expect(lesson.pixel({ x: 12, y: 25 }), 'the colour of the template').toEqual([255, 0, 0, 255]);
  await back(lesson);
  expect(lit(lesson)).toBe(expected[3]);
});

test('the canvas speaks its questions, and keys choose as fingers do', async () => {
  const lesson = await quiz(choice(true, false, false));
  // Joins each button's text with its pressed state, so "Btrue" is a chosen B.
  const spoken = () =>
    [...lesson.document.querySelectorAll('.pc-spoken > button')].map((each) => each.textContent + each.ariaPressed);
  await expect.poll(spoken, PATIENCE).toEqual(['Afalse', 'Bfalse', 'Cfalse']);
  const second = lesson.document.querySelectorAll<HTMLElement>('.pc-spoken > button')[1];
  second.focus();
  // A click on the button must take the same path as a touch on the canvas: one report, and the
  // choice shown.
  second.click();
  expect(reports(lesson, 'CHOOSE').map(({ edata }) => edata['id'])).toEqual(['B']);
  await expect.poll(spoken, PATIENCE).toEqual(['Afalse', 'Btrue', 'Cfalse']);
  expect(lesson.document.activeElement).toBe(second);

  // Where the next stage takes the place of what had the focus, reading goes on there.
  await skip(lesson);
  await expect.poll(spoken, PATIENCE).toEqual(['Afalse', 'Bfalse', 'Cfalse']);
  expect(lesson.document.activeElement?.className).toBe('pc-spoken');
});

test('a wrong choice loses its highlight, and the summary tells of the right one', async () => {
  const lesson = await quiz(choice(true, false, false));
  // B is wrong and loses its highlight when it is judged; A is right and keeps it.
  for (const [id, left] of [
    ['B', ''],
    ['A', 'A'],
  ]) {
    lesson.touch(id);
    lesson.run({ command: 'eval' });
    expect(lit(lesson)).toBe(left);
  }
  // The second question is passed over without an answer before the summary shows its message.
  await skip(lesson);
  await skip(lesson);
  expect(lesson.texts()).toEqual(['Well done']);
});

test('options show the children of their list, each for its own record', async () => {
  const lesson = await quiz({ ...choice(true, false), template: 'own' });
  // The number comes from "$current" and the letter from the option's record, so the order shows
  // that the two belong together.
  expect(lesson.texts()).toEqual(['No. 0', 'A', 'No. 1', 'B']);
});

test('a match snaps, replaces an occupant, returns from outside, and is there on coming back', async () => {
  const lesson = await quiz(pairs('plain', 0, 1));
  // Tree starts at 10 percent across, and its snap point is at 10 + 40 / 2 = 30 percent down. On a
  // stage of 640 by 360 that is 64 and 108; Cow starts at 50 percent, which is 320.
  const places = () => ['Wood', 'Milk'].map((id) => lesson.element(id)._self).map(({ x, y }) => [x, y]);
  const [woodHome, milkHome] = places();
  lesson.drag('Milk', 'Tree');
  expect(places()).toEqual([woodHome, [64, 108]]);
  // Tree holds one option at a time, so Wood sends Milk home and Milk's answer is cleared.
  lesson.drag('Wood', 'Tree');
  expect([places(), placed(lesson)]).toEqual([
    [[64, 108], milkHome],
    [0, undefined],
  ]);
  // This point is on neither left-hand option, so Wood goes home and loses its answer.
  lesson.drag('Wood', { x: 50, y: 95 });
  expect([places(), placed(lesson)]).toEqual([
    [woodHome, milkHome],
    [undefined, undefined],
  ]);
  // A drop that hits nothing is reported like the others.
  expect([reports(lesson, 'DRAG').length, reports(lesson, 'DROP').length]).toEqual([3, 3]);

  lesson.drag('Wood', 'Tree');
  lesson.drag('Milk', 'Cow');
  await skip(lesson);
  // The options of the second question are still at home.
  expect(places()).toEqual([woodHome, milkHome]);
  await back(lesson);
  // Both axes have a snap point, so the options come back to exactly where they were dropped.
  expect([places(), passes(lesson)]).toEqual([
    [
      [64, 108],
      [320, 108],
    ],
    true,
  ]);
});

test('keys match as fingers do: they pick up, choose a place and put down', async () => {
  const lesson = await quiz(pairs('plain', 0, 1));
  // Blanks the two fields that are not compared between finger and keys, `pos` being where the
  // pointer was.
  const told = () => lesson.events('INTERACT').map(({ edata }) => ({ ...edata, pos: undefined, extra: undefined }));
  // The first question is answered by finger and the second, equal one by keys, so that their
  // reports can be compared.
  lesson.drag('Wood', 'Cow');
  const byFinger = told();
  await lesson.focusOn('Pick up: Wood (Cow)');
  await skip(lesson);

  await lesson.focusOn('Pick up: Wood');
  // Enter picks Wood up with Tree as the first place. The arrows go round, from Cow on to Tree and
  // back to Cow, and the second Enter puts it down there.
  expect(lesson.press('Enter', 'ArrowRight', 'ArrowRight', 'ArrowLeft', 'Enter')).toEqual([
    ...['Put down on: Tree', 'Put down on: Cow', 'Put down on: Tree', 'Put down on: Cow'],
    'Pick up: Wood (Cow)',
  ]);
  expect([placed(lesson), told().slice(byFinger.length)]).toEqual([[1, undefined], byFinger]);

  // Tab does not move on while an option is held, and Escape lets go of it with its old match
  // intact.
  expect(lesson.press('Enter', 'Tab', 'Escape')).toEqual([
    ...['Put down on: Tree', 'Put down on: Tree'],
    'Pick up: Wood (Cow)',
  ]);
  await lesson.focusOn('Pick up: Milk');
  // Moving the focus away also ends a pick-up: the next Enter on Milk does not put it down
  // anywhere.
  lesson.press('Enter');
  await lesson.focusOn('Pick up: Milk');
  expect(lesson.press('Enter')).toEqual(['Pick up: Milk']);
  await lesson.focusOn('Pick up: Wood (Cow)');
  // The two reports are from the finger and from the first match by keys. Pick-ups that were
  // broken off add none.
  expect([placed(lesson), reports(lesson, 'DRAG').length]).toEqual([[1, undefined], 2]);
  // An option that is already placed can also be put back. ArrowLeft from the first place goes
  // round to that choice, and Enter then clears the match.
  expect(lesson.press('Enter', 'ArrowLeft', 'Enter').slice(1)).toEqual(['Put back', 'Pick up: Wood']);
  expect(placed(lesson)).toEqual([undefined, undefined]);
});

// Wood and Fruit belong on Tree, Milk on Cow. The forced match refuses Wood on Cow, so nothing
// lies wrong. In the plain one Milk pushes Wood out. The baskets keep both on Cow, where Wood is
// wrong.
test.each([
  ['forced', [undefined, 1, 0], true],
  ['plain', [undefined, 1, undefined], false],
  ['baskets', [1, 1, 0], false],
])('drops in a %s match', async (template, expected, pass) => {
  const lesson = await quiz(pairs(template, 0, 1, 0));
  lesson.drag('Wood', 'Cow');
  lesson.drag('Milk', 'Cow');
  if (template !== 'plain') lesson.drag('Fruit', 'Tree');
  expect([placed(lesson), passes(lesson)]).toEqual([expected, pass]);
});

test('baskets are right when every option lies in its own', async () => {
  const lesson = await quiz(pairs('baskets', 0, 1, 0));
  lesson.drag('Wood', 'Tree');
  lesson.drag('Milk', 'Cow');
  // With `multiple` set, two options in the right place are not enough while the third is still at
  // home.
  expect(passes(lesson)).toBe(false);
  lesson.drag('Fruit', 'Tree');
  expect(passes(lesson)).toBe(true);
});

test.each(['ftb', 'ftb by path'])(
  'an answer typed into %s counts at once, is judged once, and comes back',
  async (template) => {
    const lesson = await quiz({ type: 'ftb', template, answer: { ans: { value: '1,000' } }, model: {} });
    const field = () => lesson.document.querySelector('input')!;
    // The blank at the end does not make the answer wrong, and has to be there again on coming
    // back.
    field().value = '1,000 ';
    field().dispatchEvent(new Event('input'));
    lesson.run({ command: 'eval' });
    // The text is the same as at the "input" event, so this must not count as a new answer; a
    // single ASSESS event is expected below.
    field().dispatchEvent(new Event('change'));
    await lesson.turn(() => lesson.run({ command: 'eval' }));
    expect(lesson.events('ASSESS').map(({ edata }) => edata['pass'])).toEqual(['Yes']);
    // This is the empty field of the second question.
    expect(field().value).toBe('');
    await back(lesson);
    expect([field().value, field().checkVisibility({ visibilityProperty: true })]).toEqual(['1,000 ', true]);
    // Disabled fields are hidden, not just locked.
    lesson.theme.disableInputs();
    expect(field().checkVisibility()).toBe(false);
    lesson.theme.enableInputs();
    expect(field().checkVisibility()).toBe(true);
  },
);

/**
 * Setting the value from a script fires no event, so the "input" event is sent by hand.
 */
function type(lesson: LessonPlay, value: string): void {
  const field = lesson.document.querySelector('input')!;
  field.value = value;
  field.dispatchEvent(new Event('input'));
}

test('a survey is taken without a verdict, and costs no marks', async () => {
  // No option is right, so the reported maximum is 0 although the item states 1.
  const lesson = await quiz({ ...choice(false, false), max_score: 1 });
  for (const id of ['A', 'B']) {
    lesson.touch(id);
    await lesson.turn('SUBMIT');
  }
  const answers = lesson.events('ASSESS').map(({ edata }) => edata);
  expect(answers).toMatchObject(
    ['A', 'B'].map((id) => ({ item: { maxscore: 0 }, score: 0, resvalues: [{ [id]: 'true' }] })),
  );
  expect(lesson.text()).not.toMatch(/fail|again/i);
});

test('a plugin judges its own type from the first letter on, and another only on its page', async () => {
  const lesson = await quiz({ type: 'Spell', template: 'ftb' });
  // The score is a string here and is expected as the number 0.5 in the report.
  const judge = { evaluate: ({ model }: Item) => ({ pass: true, score: '0.5', res: [model] }), reset: () => undefined };
  // The item's type is written "Spell", so the lookup must not depend on upper and lower case.
  lesson.api('registerEval', 'SPELL', judge);
  // SUBMIT stays disabled until something has been typed.
  expect(lesson.button('SUBMIT')?.disabled).toBe(true);
  type(lesson, 'rain');
  await expect.poll(() => lesson.button('SUBMIT')?.disabled, PATIENCE).toBe(false);
  await lesson.tap('SUBMIT');
  await lesson.turn(() => lesson.tap(/^next$/i));
  type(lesson, 'cloud');
  await lesson.tap('SUBMIT');
  const answers = () => lesson.events('ASSESS').map(({ edata }) => [edata['score'], edata['resvalues']]);
  await expect.poll(answers, PATIENCE).toEqual([
    [0.5, [{ ans: 'rain' }]],
    [0.5, [{ ans: 'cloud' }]],
  ]);

  const other = await quiz(choice(true, false));
  // Replaces the judge of a built-in type. It holds for this page only: after skip(), a right
  // choice passes again.
  other.api('registerEval', 'mcq', { ...judge, evaluate: () => ({ pass: false, score: 0, res: [] }) });
  expect(passes(other)).toBe(false);
  await skip(other);
  other.touch('A');
  expect(passes(other)).toBe(true);
});

test('what is typed into a field of no question comes back as it was typed', async () => {
  const field = '<param name="next" value="s2"/><input id="depth" w="50" h="10"/>';
  const lesson = await playLesson(
    themeXml(stageXml('s1', field) + stageXml('s2', '<param name="previous" value="s1"/>')),
  );
  const input = lesson.document.querySelector('input')!;
  // Comes back as the text "-3", stored under the field's id because the page has no item.
  input.value = '-3';
  input.dispatchEvent(new Event('input'));
  await lesson.turn('Next');
  await lesson.turn('Previous');
  expect(lesson.document.querySelector('input')?.value).toBe('-3');
});

test('what is typed beside the entries of a data list stays with its entry', async () => {
  // Both entries use the same stage and the same field id, so the id alone could not keep their
  // texts apart.
  const stage = stageXml('s1', '<input id="note" w="50" h="10"/>', 'iterate="words" var="word"');
  const words =
    '<controller name="words" type="data" id="words"><![CDATA[[{"say":"one"},{"say":"two"}]]]></controller>';
  const lesson = await playLesson(themeXml(words + stage));
  const field = () => lesson.document.querySelector('input')!;
  field().value = 'a bird';
  field().dispatchEvent(new Event('input'));
  await lesson.turn('Next');
  expect(field().value).toBe('');
  await lesson.turn('Previous');
  expect(field().value).toBe('a bird');
});

test('options that read like the names of buttons stay in sight', async () => {
  const words = ['next', 'previous', 'validate'];
  // choice() without answers has an empty list, which the words replace.
  const lesson = await quiz({ ...choice(), options: words.map((word) => option(word, { answer: word === 'next' })) });
  expect(lesson.texts()).toEqual(words);
});

test('options that are none are left out', async () => {
  // null and 3 are no records. The last entry is one, but its value is a bare string without a
  // type, so it shows no text.
  const lesson = await quiz({ ...choice(), options: [null, 3, option('A'), { value: 'B' }] });
  expect(lesson.texts()).toEqual(['A']);
});

test('a set that has no questions gives no verdict, and leads on', async () => {
  // Without sets and items the controller has no current item to judge, so Next leads straight to
  // the stage named in the parameter.
  const empty = '<controller name="q" type="items" id="q"><![CDATA[{"item_sets":[],"items":{}}]]></controller>';
  const stages = stageXml('s1', '<param name="next" value="s2"/>', 'iterate="q" var="item"') + stageXml('s2');
  const lesson = await playLesson(themeXml(empty + stages));
  await lesson.turn('Next');
  expect(lesson.stage._id).toBe('s2');
});
