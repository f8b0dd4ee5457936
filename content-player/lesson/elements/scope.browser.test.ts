/*
 * Plays small lessons in a real browser and checks which controller, element or variable a name on
 * a page stands for. String helpers build the lesson XML: controllers with JSON inside, quizzes,
 * choices and the links between pages. The tests start it with playLesson, move with skip, back or
 * the buttons, and compare the visible words, the selected options and the reported events. Words,
 * names and ids are reused on purpose between pages and controllers, so that a mix-up shows as the
 * wrong text.
 */
import { beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { oneStage, PATIENCE, playLesson, silence, stageXml, themeXml, type LessonPlay } from '../../testing/lesson';

/**
 * Name and id are the same here, so a test that needs them to differ replaces the id in the
 * finished string. Passing `more` replaces the type attribute, as quiz does.
 */
const data = (name: string, value: unknown, more = 'type="data"') =>
  `<controller name="${name}" id="${name}" ${more}><![CDATA[${JSON.stringify(value)}]]></controller>`;

/**
 * The first word is the right answer: "cow milk" makes cow correct and milk wrong. What `rest`
 * holds comes last, which is how a test gives a question its own id.
 */
const question = (words: string, rest = {}) => ({
  type: 'mcq',
  options: words.split(' ').map((asset, index) => ({ value: { type: 'text', asset }, answer: !index })),
  ...rest,
});
/**
 * Shuffling is off because the tests compare words in a fixed order, and the count equals the
 * number of items so that none is left out. `settings` is spread last and can override all of
 * this.
 */
const quiz = (name: string, items: object[], settings = {}) => {
  const order = { shuffle: false, optionShuffle: false, showImmediateFeedback: false };
  const sets = { item_sets: [{ id: 'all', count: items.length }], items: { all: items } };
  return data(name, { ...order, ...sets, ...settings }, 'type="items"');
};
const choice = (model: string, y = 60, h = 30) =>
  `<mcq model="${model}"><options options="options" layout="table" cols="2" x="0" y="${y}" w="100" h="${h}"/></mcq>`;
const goes = (next: string, previous: string) =>
  `<param name="next" value="${next}"/><param name="previous" value="${previous}"/>`;

const words = (lesson: LessonPlay) => lesson.texts().join(' ');
/**
 * A shadow is taken as the mark of a selected option. The answer follows the order in which the
 * ids are passed, not the order of the taps.
 */
const chosen = (lesson: LessonPlay, ...ids: string[]) => ids.filter((id) => lesson.element(id).hasShadow()).join(' ');
const skip = (lesson: LessonPlay) => lesson.turn(() => lesson.api('skip'));
const back = (lesson: LessonPlay) => lesson.turn(() => lesson.api('previous'));

// A page may play sound only after a real tap.
beforeAll(() => userEvent.click(document.documentElement));

// Both pages use the names words, card, star and item, but with different data behind them. On
// page one the grid gives "one two", the embedded card takes list[1], "two", and the options add
// "cow milk". The exit action toggles the star of the page being left; on the way back it must be
// visible again, as its page declares it.
test('two pages that use the same names for everything show and score each their own', async () => {
  const page = (id: string, quizName: string, list: string[], own: string) =>
    stageXml(
      id,
      `${goes('s2', 's1')} ${data('words', { list: list.map((say) => ({ say })) })}
      <param name="title" model="words.list[0].say"/>
      <grid iterate="words.list" var="word" cols="2" w="100" h="20"><text model="word.say" w="100" h="50"/></grid>
      <embed template-name="card" var-card="words.list[1]" y="20" h="20"/>
      <shape id="star" type="rect" y="40" w="10" h="10" fill="#f00" visible="${own}"/>
      <event type="exit"><action command="toggleShow" asset="star"/></event>
      ${choice('item')}`,
      `iterate="${quizName}" var="item"`,
    );
  const lesson = await playLesson(
    themeXml(`${quiz('first', [question('cow milk')])} ${quiz('second', [question('sun moon')])}
      <template id="card"><text model="card.say" w="100" h="50"/></template>
      ${page('s1', 'first', ['one', 'two'], 'true')} ${page('s2', 'second', ['red', 'blue'], 'false')}`),
  );
  const seen = () => [words(lesson), lesson.stage.getParam('title'), lesson.element('star')._self.visible];
  const [first, second] = [
    ['one two two cow milk', 'one', true],
    ['red blue blue sun moon', 'red', false],
  ];
  expect(seen()).toEqual(first);
  lesson.touch('cow');
  await lesson.turn('SUBMIT');
  expect(seen()).toEqual(second);
  lesson.touch('moon');
  await back(lesson);
  // Coming back must restore the page's texts, title and star as well as the tapped option. The
  // same holds for moon, which was tapped but not submitted before going back.
  expect([seen(), chosen(lesson, 'cow', 'milk')]).toEqual([first, 'cow']);
  await skip(lesson);
  expect([seen(), chosen(lesson, 'sun', 'moon')]).toEqual([second, 'moon']);
  lesson.api('next');
  // Cow is the first option and so right, moon the second and so wrong. Polling allows for a
  // report that arrives after the page has been left.
  await expect.poll(() => lesson.events('ASSESS').map(({ edata }) => edata['pass']), PATIENCE).toEqual(['Yes', 'No']);
});

const text = (model: string) => `<text model="${model}" w="100" h="50"/>`;
const grid = (list: string, name: string, inner: string) =>
  `<grid iterate="${list}" var="${name}" cols="2" w="100" h="50">${inner}</grid>`;
const say = (...all: string[]) => all.map((word) => ({ say: word }));
const SAID = `<template id="said">${text('item.say')}</template>`;
const LIST = data('list', { words: say('Hi', 'Ho'), rows: [{ cells: say('a', 'b') }, { cells: say('c') }] });

// The pages run in an order that tempts names to leak: a page that names its own list is followed
// by one that expects the lesson's list again. So "Me" must give way to "Hi", and "You" shows that
// a controller is found by its name even when its id differs.
test('every page shows what its own names stand for, forwards and backwards', async () => {
  const first = text('list.words[0].say');
  const asks = (name: string) => [choice('item'), `iterate="${name}" var="item"`];
  // Holds the words expected on the page, its content and, for quiz pages, the attributes that
  // iterate over the questions. The position in this list gives the stage its id, so the first
  // entry is s1, and the links between pages follow from that.
  const pages = [
    ['Hi Ho', grid('list.words', 'item', text('item.say'))],
    ['Q A', ...asks('q')],
    ['Ho', '<embed template-name="said" var-item="list.words[1]"/>'],
    ['R B', ...asks('r')],
    ['Me', data('list', { words: say('Me') }) + first],
    ['Hi', first],
    ['You', data('list', { words: say('You') }).replace('id="list"', 'id="other"') + first],
    ['Hi', '<controller name="same" type="data" id="list"/>' + text('same.words[0].say')],
    ['Ho', '<embed template-name="said" var-left="list.words[0]" var-item="list.words[1]"/>'],
    // Nobody but an earlier page has named it.
    ['Hi', text('left.say')],
  ];
  const stages = pages.map(([, inner, more], index) =>
    stageXml(`s${index + 1}`, goes(`s${index + 2}`, index ? `s${index}` : '') + inner, more),
  );
  const quizzes = quiz('q', [question('Q A')]) + quiz('r', [question('R B')]);
  const lesson = await playLesson(themeXml(LIST + quizzes + SAID + stages.join('')));
  const expected = pages.map(([words]) => words);
  const seen = [words(lesson)];
  // The turns must run one after another, since the words are read from the page that is open at
  // that moment.
  for (let page = 1; page < pages.length; page++) seen.push(await skip(lesson).then(() => words(lesson)));
  expect(seen).toEqual(expected);
  for (let page = 1; page < pages.length; page++) seen.push(await back(lesson).then(() => words(lesson)));
  // Going forward through ten pages leaves ten texts in `seen`, and going back adds nine, because
  // the last page is already open. Hence the slice from 10, compared with the reversed list
  // without its first entry.
  expect(seen.slice(pages.length)).toEqual(expected.toReversed().slice(1));
});

// Covers grids within grids, an inner variable that hides an outer one of the same name, and
// variables that are bound together. In the fourth case item is written before row but depends on
// it: row has to be bound first, to list.rows[0], so that item becomes list.rows[0].cells[1],
// which says "b".
test('one variable may lead to another', async () => {
  const cases = [
    ['a b c', grid('list.rows', 'row', grid('row.cells', 'cell', text('cell.say')))],
    ['a b c', grid('list.rows', 'item', grid('item.cells', 'item', text('item.say')))],
    ['Hi Ho', grid('list.words', 'word', '<embed template-name="said" var-item="word"/>')],
    ['b', '<embed template-name="said" var-item="row.cells[1]" var-row="list.rows[0]"/>'],
    ['c', '<embed template-name="said" var-item="row.cells[0]" var-row="list.rows[1]"/>'],
  ];
  // Elements are built type by type.
  const inner = cases.map(([, element]) => element).join('');
  const lesson = await playLesson(oneStage(inner, LIST + SAID));
  expect(words(lesson)).toBe(cases.map(([expected]) => expected).join(' '));
});

// One of the three questions comes through a template variable, while the others name their quiz
// directly. All are on one page, so an answer kept for the page as a whole would overwrite the
// others.
test('each of several questions on a page has its own options, and its own answer on coming back', async () => {
  const own = ['cow milk', 'sun moon', 'tea cup'].map((options, index) => quiz(`q${index}`, [question(options)]));
  const questions = choice('q0', 0, 20) + '<embed template-name="ask" var-item="q1"/>' + choice('q2', 60, 20);
  const lesson = await playLesson(
    themeXml(`<template id="ask">${choice('item', 30, 20)}</template>
      ${stageXml('s1', goes('s2', '') + own.join('') + questions)} ${stageXml('s2', goes('', 's1'))}`),
  );
  const options = ['cow', 'milk', 'sun', 'moon', 'tea', 'cup'];
  // Both sides are sorted because only the set of options matters here, not the order in which the
  // elements were built.
  expect(words(lesson).split(' ').sort()).toEqual([...options].sort());
  // The taps mix second and first options, so one question's choice can't pass for another's.
  for (const id of ['milk', 'sun', 'cup']) lesson.touch(id);
  await skip(lesson);
  await back(lesson);
  expect(chosen(lesson, ...options)).toBe('milk sun cup');
});

test('reports every question under an id of its own', async () => {
  const ask = (...ids: object[]) => ids.map((id, index) => question(['A B', 'C D'][index], id));
  const asks = (name: string) => `iterate="${name}" var="item"`;
  // Both quizzes end up with the id "a", while their names stay a and b. Questions without an id
  // are reported by quiz id and position, as in "a.1"; the others use their own identifier or qid,
  // which is expected as text.
  const quizzes = quiz('a', ask({}, {})) + quiz('b', ask({ identifier: 7 }, { qid: 3 })).replace('id="b"', 'id="a"');
  const lesson = await playLesson(
    themeXml(`${quizzes} ${stageXml('s1', goes('s2', '') + choice('item'), asks('a'))}
      ${stageXml('s2', goes('', 's1') + choice('item'), asks('b'))}`),
  );
  for (const answer of ['A', 'C', 'A']) {
    lesson.touch(answer);
    await lesson.turn('SUBMIT');
  }
  lesson.touch('C');
  await lesson.tap('SUBMIT');
  const asked = () => lesson.events('ASSESS').map(({ edata }) => (edata['item'] as { id: string }).id);
  await expect.poll(asked, PATIENCE).toEqual(['a.1', 'a.2', '7', '3']);
});

// The tween has the same id on both pages, so one that was built for the first page and then
// reused would move the star too far on the second. The target is 50 percent of the group: 320
// where the group takes the full width, and 160 where it takes half.
test('an animation with an id is built for the page on which it plays', async () => {
  const move = `<event type="go"><action type="animation" asset="star"><tween id="wave">
    <to duration="1"><![CDATA[{"x":50,"y":0,"w":10,"h":10}]]></to></tween></action></event>`;
  const page = (id: string, width: number) =>
    stageXml(id, `${goes('s2', 's1')}<g w="${width}" h="50"><shape id="star" type="rect" w="10" h="10"/></g>${move}`);
  const lesson = await playLesson(themeXml(page('s1', 100) + page('s2', 50)));
  // The event goes out before polling begins, and the poll is returned so that the caller can add
  // the expected position.
  const play = () => (lesson.stage.dispatchEvent('go'), expect.poll(() => lesson.element('star')._self.x, PATIENCE));
  await play().toBe(320);
  await skip(lesson);
  await play().toBe(160);
  // As if the phone had been turned.
  lesson.theme.updateCanvas(320, 180);
  await back(lesson);
  // The canvas is now 320 wide, so half of the full-width group is 160. A result of 320 would come
  // from a tween built for the old size.
  await play().toBe(160);
});

// The options lion and star share their names with a sound and a shape. Hiding star must reach the
// shape and leave the option's text, and playing lion must reach the sound. The parameter is set
// only after the play action, so "yes" shows that the action has finished.
test('elements that go by the name of what they show leave it to its owner', async () => {
  const twin = (x: number) => `<shape asset="twin" type="rect" x="${x}" y="20" w="10" h="10" fill="#f00">
    <event type="click"><action command="hide"/></event></shape>`;
  const lesson = await playLesson(
    oneStage(
      `${quiz('q', [question('lion star')])} <shape id="star" type="rect" w="10" h="10"/> ${twin(0) + twin(50)}
      <audio asset="lion"/> ${choice('q')}
      <event type="go"><action command="hide" asset="star"/><action id="roar" command="play" asset="lion"/>
        <action command="set" scope="content" param="heard" param-value="yes" after="roar"/></event>`,
      '<manifest><media id="lion" src="lion.wav" type="sound"/></manifest>',
    ),
    { files: { 'lion.wav': silence(20) } },
  );
  lesson.stage.dispatchEvent('go');
  expect([words(lesson), lesson.element('star')._type]).toEqual(['lion star', 'shape']);
  await expect.poll(() => lesson.theme.getParam('heard'), PATIENCE).toBe('yes');
  lesson.touch({ x: 5, y: 25 });
  // The fourth value of a pixel is its alpha. The tapped twin at x 5 is gone, so 0, while the one
  // at x 55 is still opaque, though both go by the same asset name.
  expect([5, 55].map((x) => lesson.pixel({ x, y: 25 })[3])).toEqual([0, 255]);
});

// The lesson counts in a parameter that is called s1, like the stage, and sets stage parameters
// whose names could collide with the player's notes. Skip, back and skip leave s1 twice, so the
// count is 2, and progress must still reach 100.
test("what the player notes doesn't meet the lesson's own parameters", async () => {
  const count = (param: string) => `<action command="set" scope="content" param="${param}" param-incr="1"/>`;
  const flag =
    '<set scope="stage" param="isBroken" value="true"/><set scope="stage" param="askedQuestions" value="3"/>';
  const lesson = await playLesson(
    themeXml(`${stageXml('s1', `${goes('s2', '')}${flag}<event type="exit">${count('s1')}</event>`)}
      ${stageXml('s2', goes('', 's1'))}`),
  );
  for (const step of [skip, back, skip]) await step(lesson);
  expect([lesson.theme.getParam('s1'), lesson.theme.progress]).toEqual([2, 100]);
});

// One quiz turns saveState off with a boolean, the other with the text "false", and both must
// forget the tapped option. The words also show that the first question is open again.
test('a quiz that keeps no answers asks anew', async () => {
  const questions = [question('cow milk'), question('sun moon')];
  const lesson = await playLesson(
    themeXml(`${quiz('q', questions, { saveState: false })}
      ${stageXml('s1', quiz('own', [question('tea cup')], { saveState: 'false' }) + choice('item') + choice('own', 0), 'iterate="q" var="item"')}`),
  );
  for (const id of ['cow', 'tea']) lesson.touch(id);
  await skip(lesson);
  await back(lesson);
  expect([words(lesson), chosen(lesson, 'cow', 'milk', 'tea', 'cup')]).toEqual(['cow milk tea cup', '']);
});

// Four cards contain an element with the id "back", two from a template and two from grid cells. A
// tap on a card's red half must toggle the text of that card alone.
test('what a page shows several times acts on its own elements', async () => {
  const card = `<text id="back" visible="false" model="card.say" w="100" h="40"/>
    <shape type="rect" y="50" w="100" h="50" fill="#f00"><event type="click"><action command="toggleShow" asset="back"/></event></shape>`;
  const embed = (index: number) =>
    `<embed template-name="card" var-card="list.words[${index}]" x="${index * 50}" w="50" h="50"/>`;
  const lesson = await playLesson(
    oneStage(
      `${embed(0)} ${embed(1)} <grid iterate="list.rows[0].cells" var="card" cols="2" y="50" w="100" h="50">${card}</grid>`,
      `${LIST}<template id="card">${card}</template>`,
    ),
  );
  // These points hit the lower halves of the cards, column by column: the embedded card at y 37,
  // then the grid cell at y 87. That is why the expected words run Hi, a, Ho, b. The second tap
  // hides the text again, so the next card starts from an empty page.
  const places = [25, 75].flatMap((x) => [37, 87].map((y) => ({ x, y })));
  const seen = places.map((place) => {
    lesson.touch(place);
    const shown = words(lesson);
    lesson.touch(place);
    return [shown, words(lesson)];
  });
  expect(seen).toEqual(['Hi', 'a', 'Ho', 'b'].map((word) => [word, '']));
});

// Leaving the quiz page and returning must neither advance the quiz nor restart it. For "sun" the
// return is of type next instead of skip, which must not move on to "tea cup" either. Only SUBMIT
// advances, and it is left out after the last question.
test('a quiz that is left for another page goes on with the question that is open', async () => {
  const questions = ['cow milk', 'sun moon', 'tea cup'].map((options) => question(options));
  const lesson = await playLesson(
    themeXml(`${quiz('q', questions)} ${stageXml('s1', goes('', 's2') + choice('item'), 'iterate="q" var="item"')}
      ${stageXml('s2', text('none'))}`),
  );
  const go = (value: string, transitionType: string) =>
    lesson.turn(() => lesson.run({ command: 'transitionTo', asset: 'theme', value, transitionType }));
  const seen: string[] = [];
  for (const answer of ['cow', 'sun', 'cup']) {
    await go('s2', 'skip');
    await go('s1', answer === 'sun' ? 'next' : 'skip');
    seen.push(words(lesson));
    lesson.touch(answer);
    if (answer !== 'cup') await lesson.turn('SUBMIT');
  }
  expect(seen).toEqual(['cow milk', 'sun moon', 'tea cup']);
});
