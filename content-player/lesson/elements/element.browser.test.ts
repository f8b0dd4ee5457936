/*
 * Plays small lessons in the browser to check what elements share: their place, order and
 * visibility, dragging, and plugins from outside, including ones that fail. Most tests write a
 * lesson as XML, start it with `playLesson` and then compare nodes, pixels, texts or reported
 * events. The expected pixels rest on a stage of 640 by 360, while points for dragging are in
 * percent of it.
 */
import { expect, it } from 'vitest';
import { oneStage, PATIENCE, picture, playLesson, stageXml, themeXml } from '../../testing/lesson';
import type { ContainerNode, Point } from '../scene';
import { sizeIn } from './box';
import type { Plugin } from './element';

const square = (id: string, more = '', inner = '') =>
  `<shape id="${id}" type="rect" w="10" h="10" fill="#f00" ${more}>${inner}</shape>`;

// In the fourth row a width of 200 asks for a height of 200 * 200 / 100 = 400. The parent allows
// 300, so the width shrinks to 300 * 100 / 200 = 150.
it.each([
  ['fills a stretched box', { w: 50, h: 50 }, [100, 200], { w: 50, h: 50 }],
  ['keeps the width of a tall picture', { w: 50, h: 50, stretch: false }, [100, 200], { w: 50, h: 100 }],
  ['keeps the height of a wide one', { w: 50, h: 50, stretch: false }, [200, 100], { w: 100, h: 50 }],
  ["stays within the parent's height", { w: 200, h: 0 }, [100, 200], { w: 150, h: 300 }],
  ["stays within the parent's width", { w: 0, h: 300 }, [200, 100], { w: 400, h: 200 }],
])('scaling %s', (_, box, [width, height], size) => {
  const corner = { x: 0, y: 0 };
  expect(sizeIn({ ...corner, ...box }, { ...corner, w: 400, h: 300 }, { ...corner, width, height })).toEqual(size);
});

it('places elements in their parents, orders them, and hides what is not to show', async () => {
  const lesson = await playLesson(
    oneStage(`<param name="n" value="2"/>
      <g id="group" x="25" y="0" w="50" h="100">
        ${square('top', 'x="10" z-index="3" font="Verdana"')} ${square('zero', 'z-index="0" font=" Arial "')}
        ${square('plain')} ${square('low', 'z-index="-5"')}
      </g>
      ${square('true', 'ev-if="stage.n == 2"')} ${square('unknown', 'ev-if="stage.nothing"')}
      ${square('false', 'ev-if="stage.n == 3"')} ${square('hidden', 'visible="false" ev-if="stage.n == 2"')}`),
  );
  // The group is 320 wide and 360 high, so 10 percent of it gives 32 and 36.
  expect(lesson.element('top').dimensions()).toMatchObject({ x: 32, w: 32, h: 36 });
  const { children } = lesson.element('group')._self as ContainerNode;
  // A `z-index` that is missing or 0 becomes -1 in `invokeChildren`. So "zero" and "plain" are
  // equal and keep their declared order, between -5 and 3.
  expect(children.map(({ id }) => id)).toEqual(['low', 'zero', 'plain', 'top']);
  expect(['top', 'zero'].map((id) => lesson.element(id)._data.font)).toEqual([
    expect.stringMatching(/^NotoSans,/),
    'Arial',
  ]);
  // A condition without a value does not hide its element, and `visible="false"` holds even where
  // the condition is true.
  const shown = ['true', 'unknown', 'false', 'hidden'].filter((id) => lesson.element(id)._self.visible);
  expect(shown).toEqual(['true', 'unknown']);
});

it('snaps what is dropped on its target, and sends the rest back', async () => {
  const lesson = await playLesson(
    oneStage(`<shape id="box" type="rect" x="50" y="50" w="40" h="40" fill="#00f" snapX="25"/>
      ${square('lid', 'x="10" y="10" enableDrag="true" snapTo="box"')}`),
  );
  const { _self: lid } = lesson.element('lid');
  // The middle of the lid lands at 307, left of the box that begins at 320. Its right edge
  // overlaps the box, but only the middle counts.
  lesson.drag('lid', { x: 48, y: 60 });
  expect([lid.x, lid.y]).toEqual([64, 36]);
  lesson.drag('lid', { x: 52, y: 60 });
  // The middle is now at 333, inside the box. With `snapX` of 25, x becomes 320 + 256 / 4 = 384;
  // without a `snapY`, y stays where the lid was dropped.
  expect([lid.x, lid.y]).toEqual([384, expect.closeTo(198)]);
});

const card = `<g id="card" x="10" y="10" w="20" h="20" stroke="#0f0" stroke-width="9" enableDrag="true" snapTo="box">
  <shape type="rect" w="100" h="100" fill="#f00"/></g>`;
const box = '<shape id="box" type="rect" x="50" y="50" w="40" h="40" fill="#00f" snapX="25" snapY="25"/>';
const group = (inner: string) => `<g x="10" y="20" w="80" h="80">${inner}</g>`;

it.each([
  ['out of its group', group(card) + box],
  ['into a group', card + group(box)],
  ['from group to group', group(card) + group(box)],
])('a card is dropped where it is seen to lie: %s, and takes its frame along', async (_, inner) => {
  const lesson = await playLesson(oneStage(inner));
  const corner = (id: string) => lesson.element(id)._self.localToGlobal(0, 0);
  // For the corner and for a point 10 pixels inside it, the index of the channel that is 255: 0 is
  // red, 1 is green, -1 is none. The frame reaches 4.5 pixels inwards, so a card gives [1, 0].
  const colours = ({ x, y }: Point) =>
    [0, 10].map((inside) =>
      lesson
        .pixel({ x: (x + inside) / 6.4, y: (y + inside) / 3.6 })
        .slice(0, 3)
        .indexOf(255),
    );
  // Measured on the canvas, since x and y of a node change their meaning when it moves to another
  // group.
  const home = corner('card');
  const { x, y } = corner('box');
  const { w, h } = lesson.element('box').dimensions();
  const snapped = { x: x + w / 4, y: y + h / 4 };
  // The second round starts after the card has changed containers and come back, so its converted
  // home position must still be right.
  for (let round = 0; round < 2; round++) {
    lesson.drag('card', { x: (x + w / 2) / 6.4, y: (y + h / 2) / 3.6 });
    expect(corner('card')).toEqual({ x: expect.closeTo(snapped.x), y: expect.closeTo(snapped.y) });
    expect([colours(snapped), colours(home)]).toEqual([
      [1, 0],
      [-1, -1],
    ]);
    lesson.drag('card', { x: 95, y: 3 });
    expect(corner('card')).toEqual({ x: expect.closeTo(home.x), y: expect.closeTo(home.y) });
    expect(colours(home)).toEqual([1, 0]);
  }
  // By keyboard, the first Enter picks the card up and the second puts it on the one place that
  // `offerPlace` names.
  await lesson.focusOn('Pick up: card');
  lesson.press('Enter', 'Enter');
  expect(corner('card')).toEqual({ x: expect.closeTo(snapped.x), y: expect.closeTo(snapped.y) });
});

it('builds element types from outside, and reports one that fails', async () => {
  const lesson = await playLesson(oneStage(square('first')));
  // Taken from the lesson's window, as plugins from outside find it; the import above gives only
  // the type.
  const base: typeof Plugin = Reflect.get(lesson.window, 'Plugin') as never;
  const registry = Reflect.get(lesson.window, 'PluginManager');
  function initPlugin(this: Plugin, data: { start: number }) {
    this.setPluginParam('count', data.start);
  }
  registry.registerPlugin('counter', base.extend({ _type: 'counter', _render: false, initPlugin }));
  // Without an `initPlugin` of its own it gets the base's, which throws. `init` catches that, so
  // the counter declared after it is still built.
  registry.registerPlugin('broken', base.extend({ _type: 'broken' }));
  lesson.stage.invokeChildren({ broken: { id: 'b' }, counter: { id: 'c', start: 1 } });

  const counter = lesson.element('c');
  // From 1 the count goes to 2; the next step reaches the maximum of 3 and gives 0; a step back
  // from 0 leaves 0.
  const counts = [1, 1, -1].map(
    (step) => (counter.setPluginParam('count', 0, step, 3), counter.getPluginParam('count')),
  );
  expect(counts).toEqual([2, 0, 0]);
  await expect.poll(() => lesson.text(), PATIENCE).toContain('broken:Plugin failed');
  await expect.poll(() => lesson.events('ERROR'), PATIENCE).toHaveLength(1);
});

it('gives the elements of a configured plugin their events, and destroys one without its type', async () => {
  const bell = (id: string) =>
    `<bell id="${id}"><event type="ring"><action command="toggleShow" asset="lamp"/></event></bell>`;
  const lesson = await playLesson(oneStage(square('lamp') + bell('first')), {
    config: { repos: 'testing/plugins', plugins: [{ id: 'bell', ver: '1.0', type: 'plugin' }] },
  });
  lesson.run({ command: 'event', asset: 'first', value: 'ring' });
  expect(lesson.element('lamp')._self.visible).toBe(false);

  lesson.element('first').destroy();
  // `destroy` forgets only the one element, so its type can still build another.
  lesson.stage.invokeChildren({ bell: { id: 'second' } });
  expect(['first', 'second'].map((id) => lesson.element(id)?._type)).toEqual([undefined, 'bell']);
});

const next = (id: string) => `<param name="next" value="${id}"/>`;
const withCards = {
  config: { repos: 'testing/plugins', plugins: [{ id: 'card', ver: '1.0', type: 'plugin' }] },
  files: { 'sun.svg': picture('#fa0') },
};

it('knows what a plugin makes while it is built, or later, as elements of its stage', async () => {
  const card = (id: string) => `<card id="${id}" picture="sun" word="${id}"/>`;
  const lesson = await playLesson(
    themeXml(`<manifest><media id="sun" src="sun.svg" type="image"/></manifest>
      ${stageXml('s1', next('s2') + card('one'))} ${stageXml('s2', card('two'))}`),
    withCards,
  );
  const left = lesson.element<Plugin & { addLater(): void }>('one');
  for (const id of ['one', 'two']) {
    // The picture loads on its own time, hence the polling; the colour is the #fa0 of `sun.svg`.
    await expect.poll(() => lesson.pixel(`${id}-picture`), PATIENCE).toEqual([255, 170, 0, 255]);
    expect(lesson.texts()).toEqual([id]);
    lesson.touch(`${id}-button`);
    expect(lesson.texts()).toEqual([]);
    lesson.api('show', `${id}-word`);
    lesson.element<typeof left>(id).addLater();
    expect(lesson.texts()).toEqual([id, 'later']);
    lesson.api('hide', `${id}-later`);
    lesson.api('hide', `${id}-group`);
    expect(lesson.texts()).toEqual([]);
    if (id === 'one') await lesson.turn(() => lesson.api('next'));
  }
  // The stage of this card has been left. `build` then destroys the new node before it is
  // registered, so no id and no text may appear on the second stage.
  left.addLater();
  expect([lesson.element('one-later'), lesson.element('one-word'), lesson.texts()]).toEqual([undefined, undefined, []]);
  expect(lesson.text()).not.toMatch(/fail/i);
});

it('says that a question of a plugin is broken, plays the rest, and does not count its stage', async () => {
  const lesson = await playLesson(
    themeXml(`<manifest><media id="sun" src="sun.svg" type="image"/></manifest>
      ${stageXml('s1', '<card id="one" broken="true"/><card id="two" picture="sun" word="two"/>')} ${stageXml('s2')}`),
    { ...withCards, config: { ...withCards.config, languageInfo: { brokenPart: 'यह भाग नहीं चलता' } } },
  );
  await expect.poll(() => lesson.text(), PATIENCE).toContain('यह भाग नहीं चलता');
  expect(lesson.texts()).toEqual(['two']);
  await lesson.tap('Next');
  // One of the two stages has a broken question and does not count, which leaves 50 percent.
  await expect.poll(() => lesson.events('END'), PATIENCE).toMatchObject([{ edata: { summary: [{ progress: 50 }] } }]);
});
