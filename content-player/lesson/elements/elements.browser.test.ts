/*
 * Plays small lessons from inline markup in a browser and checks what their elements paint, where
 * they stand and how they answer taps, drags, keys and commands. A test hands its markup to
 * playLesson, directly or through show, which adds a shared manifest and class data, then reads
 * nodes, canvas pixels, stage parameters or the page. Markup and pixel points count in percent of
 * the stage, while node positions count in units of 640 by 360, so x="50" is 320 and h="50" is
 * 180. Steps within a test build on each other, but a test plays its own lesson. Where pictures
 * load or time passes, the checks poll.
 */
import { expect, test, vi } from 'vitest';
import { FOLDER, oneStage, PATIENCE, picture, playLesson, type LessonPlay } from '../../testing/lesson';
import type { ContainerNode, SpriteNode, TextNode } from '../scene';
import type { Plugin } from './element';

/**
 * Red, green, blue and alpha as pixel() reports them. NOTHING has alpha 0, so it stands for an
 * unpainted spot and not for black.
 */
const [RED, BLUE, NOTHING] = [
  [255, 0, 0, 255],
  [0, 0, 255, 255],
  [0, 0, 0, 0],
];
/**
 * The sheet of the bird is 200 by 50 and its frames are 100 wide, which gives frames 0 and 1. Both
 * are red, so a test has to read currentFrame to tell them apart.
 */
const MEDIA = `<manifest><media id="red" src="red.svg" type="image"/><media id="blue" src="blue.svg" type="image"/>
  <media id="bird" src="bird.svg" type="spritesheet"><frames width="100" height="50"/><animations fly="[0,1]"/></media>
</manifest>`;
const files = { 'red.svg': picture('red'), 'blue.svg': picture('blue'), 'bird.svg': picture('red', 200, 50) };
/**
 * Tests lean on the gaps here: only Mina has a pic, Ali has no star, and the score is 0, which
 * must show as "0" and not as a blank.
 */
const KIDS = `<controller name="class" type="data" id="class"><![CDATA[{"kids":[
  {"name":"Mina","star":"a","pic":"blue"},{"name":"Ravi","star":"b"},{"name":"Ali"}],"score":0}]]></controller>`;

const show = (inner: string, inTheme = '') => playLesson(oneStage(inner, MEDIA + KIDS + inTheme), { files });
/**
 * The cast to Node is not checked at run time, so the caller must name the node type that fits the
 * element.
 */
const nodeOf = <Node>(lesson: LessonPlay, id: string) => lesson.element<Plugin>(id)._self as Node;
const setOnClick = (attributes = '') =>
  `<event type="click"><action command="set" asset="s1" scope="stage" param="hit" param-value="yes" ${attributes}/></event>`;

test('a text is sized by its parent, aligned in its box, and keeps its words when a refresh finds none', async () => {
  const lesson = await show(`<param name="word" value="seed"/>
    <text id="scaled" x="10" w="50" h="50" fontsize="60" align="CENTER" valign="bottom" param="word"/>
    <text id="plain" fontsize="40" align="justify" x="10" model="class.score"/><text id="em" w="9" fontsize="2em">a</text>`);
  const [scaled, plain, em] = ['scaled', 'plain', 'em'].map((id) => nodeOf<TextNode>(lesson, id));
  // The plain number 60 shrinks to 20 in a text with a width, 40 stays 40 in one without, and 2em
  // gives 2 × 16 = 32.
  expect([scaled.fontSize, plain.fontSize, em.fontSize]).toEqual([20, 40, 32]);
  // The box starts at 64 and is 320 wide, so its centre is 64 + 160 = 224. Its height is 180,
  // where the bottom of the words must lie. The justified text starts at its own x, 10 percent of
  // 640.
  expect([scaled.x, scaled.y + scaled.getMeasuredHeight(), plain.x]).toEqual([224, 180, 64]);
  expect(lesson.texts()).toEqual(['seed', '0', 'a']);

  // The second round sets an empty word, and the text must still read "tree" from the first round.
  for (const word of ['tree', '']) {
    lesson.stage.setParam('word', word);
    lesson.run({ command: 'refresh', asset: 'scaled' });
    expect(scaled.text).toBe('tree');
  }
});

test('shapes paint their outlines', async () => {
  // A missing coordinate counts as 0, so these points form a triangle over the upper left half of
  // the box. The point (2, 5) lies a tenth along both sides and is inside; (18, 45) lies nine
  // tenths along both and is outside.
  const points = '<config><![CDATA[{"points":[{},{"x":100},{"y":100}]}]]></config>';
  // Each row holds the attributes, the inner markup, a point that must be red and one that must
  // stay empty. The circle's points fit a centre on the corner of the box, not in its middle: (18,
  // 1) is about 115 units from that corner, (18, 30) about 158, and the box is 128 wide.
  const cases = [
    ['type="RoundRect" radius="40"', '', { x: 10, y: 10 }, { x: 0.5, y: 1 }],
    ['type="polygon" sides="3"', '', { x: 10, y: 45 }, { x: 2, y: 5 }],
    ['type="star" corners="4"', '', { x: 10, y: 25 }, { x: 16, y: 42 }],
    ['type="trapezium" sides="4"', '', { x: 2, y: 48 }, { x: 1, y: 5 }],
    ['type="circle"', '', { x: 18, y: 1 }, { x: 18, y: 30 }],
    ['type="leaf"', points, { x: 2, y: 5 }, { x: 18, y: 45 }],
  ] as const;
  const shapes = cases.map(
    ([type, inner], id) => `<shape id="f${id}" ${type} w="20" h="50" fill="red" visible="false">${inner}</shape>`,
  );
  const lesson = await show(shapes.join(''));
  // All shapes share the same corner of the stage, so only one may be visible while its pixels are
  // read; otherwise a neighbour could paint the outside point.
  cases.forEach(([type, , inside, outside], id) => {
    lesson.run({ command: 'show', asset: `f${id}` });
    expect([lesson.pixel(inside), lesson.pixel(outside)], type).toEqual([RED, NOTHING]);
    lesson.run({ command: 'hide', asset: `f${id}` });
  });
});

test.each([
  ['hotspot', 'fill="red"', 'yes'],
  ['g', 'hitArea="true"', 'yes'],
  ['g', 'hitArea="false"', undefined],
  ['shape', 'stroke="red"', undefined],
])('a tap on the empty middle of <%s %s> gives %s', async (type, attributes, hit) => {
  const lesson = await show(`<${type} id="e" w="50" h="50" ${attributes}>${setOnClick()}</${type}>`);
  lesson.touch('e');
  // The middle is unpainted in all four cases, even for the hotspot with a fill, so a hit can't
  // come from painted pixels there.
  expect([lesson.stage.params['hit'], lesson.pixel('e')]).toEqual([hit, NOTHING]);
});

test('pictures are aligned by their scaled size, also late ones, and a refresh prefers the model', async () => {
  const lesson = await show(`<image id="late" model="class.kids[0].pic" h="25" align="right" valign="bottom"/>
    <image id="both" asset="red" model="class.kids[0].pic" w="50" h="20" align="center"/><image id="lost" asset="none"/>`);
  // The bottom right corner turns blue only once the picture has arrived, so polling here also
  // makes the position below ready to read.
  await expect.poll(() => lesson.pixel({ x: 99, y: 99 })).toEqual(BLUE);
  // A height of 25 percent is 90, and the square picture is then 90 wide as well: 640 - 90 = 550
  // and 360 - 90 = 270.
  expect(lesson.element('late')._self).toMatchObject({ x: 550, y: 270 });
  // Half the stage is 320 wide, so centring leaves (640 - 320) / 2 = 160 on the left. The asset
  // wins at first; the model's blue picture takes over only with the refresh.
  expect([lesson.element('both')._self.x, lesson.pixel('both')]).toEqual([160, RED]);
  lesson.run({ command: 'refresh', asset: 'both' });
  expect(lesson.pixel('both')).toEqual(BLUE);
  expect(lesson.text()).not.toContain('failed');
});

test.each([
  ['no size', ''],
  ['a size in percent', 'width="100%" height="100%"'],
  ['a width alone', 'width="4000"'],
])('a drawing with %s shows whole, in its proportions', async (_, size) => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4000 2000" ${size}>
    <path fill="red" d="M0 0h2000v2000h-2000z"/><path fill="blue" d="M2000 0h2000v2000h-2000z"/></svg>`;
  const media = `<manifest><media id="flag" src="flag.svg" type="image"/>
    <media id="sheet" src="flag.svg" type="spritesheet"><frames width="2000" height="2000"/><animations end="1"/></media></manifest>`;
  const lesson = await playLesson(
    oneStage('<image asset="flag" w="50"/><sprite asset="sheet" start="end" x="50" w="50" h="50"/>', media),
    { files: { 'flag.svg': new Blob([drawing], { type: 'image/svg+xml' }) } },
  );
  // The image is 320 wide and, at 2 to 1, 160 high, which is 44.4 percent of the stage. Row 43
  // therefore still hits it and row 46 misses it. The colours change at x = 25, between the points
  // 24 and 26.
  const row = (y: number) => [1, 24, 26, 49, 51, 99].map((x) => lesson.pixel({ x, y }));
  await expect.poll(() => row(43)).toEqual([RED, RED, BLUE, BLUE, BLUE, BLUE]);
  // Only the first four points belong to the image. The last two lie on the sprite, whose box
  // reaches down to 50 percent and shows the second, blue frame.
  expect(row(46).slice(0, 4)).toEqual([NOTHING, NOTHING, NOTHING, NOTHING]);
});

test('a photo takes no more memory than the screen can show of it, however it was held', async () => {
  const canvas = new OffscreenCanvas(4000, 3000);
  canvas.getContext('2d')!.fillRect(0, 0, 4000, 3000);
  const photo = await canvas.convertToBlob({ type: 'image/jpeg' });
  // Says that it is to be turned by a quarter.
  const orientation = 'ffe100224578696600004d4d002a00000008000101120003000000010006000000000000';
  // The extra block has to follow the first two bytes, which mark the start of a JPEG, and come
  // before the rest. The regular expression cuts the hex string into pairs, one for each byte.
  const upright = new Blob([
    photo.slice(0, 2),
    Uint8Array.from(orientation.match(/../g)!, (hex) => parseInt(hex, 16)),
    photo.slice(2),
  ]);
  const media = ['photo', 'upright'].map((id) => `<media id="${id}" src="${id}.jpg" type="image"/>`);
  const lesson = await playLesson(
    oneStage('<image asset="photo" w="50"/><image asset="upright" w="20"/>', `<manifest>${media.join('')}</manifest>`),
    { files: { 'photo.jpg': photo, 'upright.jpg': upright } },
  );
  const sizeOf = (id: string) => nodeOf<SpriteNode>(lesson, id).image as ImageBitmap;
  // The turned photo must report 3 to 4 although its stored pixels are 4 to 3, so the bitmap has
  // to be upright already.
  for (const [id, shape] of Object.entries({ photo: 4 / 3, upright: 3 / 4 })) {
    const { width, height } = sizeOf(id);
    expect(width / height).toBeCloseTo(shape, 2);
    // The bound is four times the physical pixels of the screen, so it varies with the machine
    // that runs the test.
    expect(width * height).toBeLessThan(4 * screen.width * screen.height * devicePixelRatio ** 2);
  }
});

test('a sprite fills its box, toggles, and names its sheet once however often it is built', async () => {
  const lesson = await show('<sprite id="b" asset="bird" start="fly" w="31.25" h="50"/>');
  await lesson.turn(() => lesson.run({ command: 'reload' }));
  const bird = nodeOf<SpriteNode>(lesson, 'b');
  // The box is 200 by 180 and a frame 100 by 50, hence the scales 2 and 3.6. The single image
  // shows that the reload did not add the sheet a second time.
  expect([bird.scaleX, bird.scaleY, lesson.theme.getMedia('bird')?.images?.length]).toEqual([2, 3.6, 1]);
  // The animation has two frames and loops, so a short interval is needed to meet frame 1 before
  // it is gone again.
  await expect.poll(() => bird.currentFrame, { interval: 7 }).toBe(1);
  lesson.run({ command: 'togglePlay', asset: 'b' });
  expect(bird.paused).toBe(true);
  // Naming an animation starts it from its first frame instead of going on from where the pause
  // left it.
  lesson.run({ command: 'togglePlay', asset: 'b', animation: 'fly' });
  expect([bird.paused, bird.currentFrame]).toEqual([false, 0]);
});

test('each cell of a grid shows its item and acts for it', async () => {
  const lesson = await show(`<shape id="a" visible="false"/><shape id="b" visible="false"/>
    <grid iterate="class.kids" var="kid" count="2" cols="2" w="100" h="50"><text model="kid.name"/>
      <event type="click"><action command="show" asset_model="kid.star"/>
        <action command="set" asset="s1" scope="stage" param="who" ev-model="kid.name"/></event></grid>`);
  expect(lesson.texts()).toEqual(['Mina', 'Ravi']);
  // With two columns over the full width, x = 40 falls in the first cell. Its event must resolve
  // kid to Mina, whose star is "a", so shape b stays hidden.
  lesson.touch({ x: 40, y: 40 });
  expect([lesson.element('a')._self.visible, lesson.element('b')._self.visible]).toEqual([true, false]);
  expect(lesson.stage.params['who']).toBe('Mina');
});

test('a grid with gaps draws the borders of its cells, and none around or between them', async () => {
  const lesson = await show(
    '<grid count="2" cols="2" marginX="20" x="10" y="10" w="80" h="50" stroke="#f00" stroke-width="6"><text>-</text></grid>',
  );
  const isDrawn = (x: number) => lesson.pixel({ x, y: 10 })[3] > 0;
  // The grid runs from 10 to 90, so 50 lies in the gap between the columns. A border around the
  // whole grid would paint there too, as y = 10 is its top edge.
  expect([20, 50, 80].map(isDrawn)).toEqual([true, false, true]);
});

test('two embeds of one template read their own variables', async () => {
  // The var- attribute passes its path on as written, while ev- has its expression replaced first,
  // which turns n = 2 into class.kids[2], Ali. The backslash keeps TypeScript from filling in the
  // expression itself. An unknown template name builds nothing.
  const lesson = await show(
    `<param name="n" value="2"/><embed template-name="card" var-kid="class.kids[0]"/>
     <embed template-name="card" ev-kid="class.kids[\${stage.n}]"/><embed template-name="missing"/>`,
    '<template id="card"><text model="kid.name"/></template>',
  );
  expect(lesson.texts()).toEqual(['Mina', 'Ali']);
});

test('a set element steps through its list, reads a key, and wraps at the maximum', async () => {
  const lesson = await show(`<set id="list" param="n" scope="stage" ev-value="[1,2,5]"/>
    <set id="record" param="kid" ev-model="class.kids[1]"/>`);
  expect(lesson.stage.params['n']).toBe(1);
  const [next, count] = [{ 'param-index': 'next' }, { 'param-incr': '1', 'param-max': '3' }];
  // The steps run in order on one value. From 1, the first entry, "previous" wraps to 5, then
  // "next" gives 1 and 2. Adding 1 reaches the maximum 3 and becomes 0, and so does a value of 7,
  // with no remainder kept. A key that the list lacks gives an empty string.
  const steps = [
    [{ 'param-index': 'previous' }, 5],
    [next, 1],
    [next, 2],
    [count, 0],
    [count, 1],
    [{ 'param-value': 7, 'param-max': '3' }, 0],
    [{ asset: 'record', 'param-key': 'name' }, 'Ravi'],
    [{ 'param-key': 'name' }, ''],
  ] as const;
  for (const [fields, value] of steps) {
    // The fields are spread last so that a step can replace the asset, as the one for "record"
    // does.
    lesson.run({ command: 'set', asset: 'list', param: 'n', scope: 'stage', ...fields });
    expect(lesson.stage.params['n'], JSON.stringify(fields)).toBe(value);
  }
});

test('copies stay in the target and return from elsewhere; a refresh replaces what a placeholder shows', async () => {
  const lesson = await show(`<param name="n" value="3"/><shape id="box" x="70" y="50" w="30" h="50"/>
    <placeholder id="plate" type="gridLayout" asset="red" param-count="stage.n" enabledrag="true" snapTo="box" x="30" y="50" w="30" h="20"/>
    <placeholder id="label" type="text" param-asset="stage.n" w="20" h="20"/>`);
  const copies = () => nodeOf<ContainerNode>(lesson, 'plate').children;
  lesson.drag({ x: 31, y: 52 }, { x: 81, y: 72 });
  lesson.drag({ x: 41, y: 52 }, { x: 11, y: 12 });
  // Cells are 64 wide. The first copy moves by 50 percent, from 0 to 320, and stays, as 192 + 320
  // = 512 lies in the box that starts at 448. The second is dropped outside and returns to 64.
  // Dragged copies move to the end of the children, so the untouched third one, at 128, comes
  // first.
  expect(copies().map(({ x }) => Math.round(x))).toEqual([128, 320, 64]);

  // A count of 0 must empty the plate and show as "0", not fall back to a default or to the
  // earlier copies.
  for (const n of [5, 0]) {
    lesson.stage.setParam('n', n);
    for (const asset of ['plate', 'label']) lesson.run({ command: 'refresh', asset });
    expect([copies().length, lesson.texts()]).toEqual([n, [String(n)]]);
  }
  lesson.run({ command: 'hide', asset: 'label' });
  expect(lesson.texts()).toEqual([]);
});

test('a scribble draws only inside its pad, is erased, and hides without its stage', async () => {
  const lesson = await show('<scribble id="pad" x="20" y="20" w="40" h="60" color="red" thickness="8"/>');
  lesson.pointer('pointerdown', { x: 30, y: 50 });
  for (const x of [90, 50]) lesson.pointer('pointermove', { x, y: 50 });
  lesson.pointer('pointerup', { x: 50, y: 50 });
  // The pointer leaves the pad, which ends at x = 60, and comes back at 50. The result fits a line
  // from 30 straight to 50 with the outer point left out, so 55 stays empty although it is inside
  // the pad.
  expect([40, 55, 80].map((x) => lesson.pixel({ x, y: 50 }))).toEqual([RED, NOTHING, NOTHING]);
  lesson.run({ command: 'erase', asset: 'pad' });
  expect(lesson.pixel({ x: 40, y: 50 })).toEqual(NOTHING);
  lesson.run({ command: 'hide', asset: 'pad' });
  expect([lesson.element('pad')._self.visible, lesson.stage._self.visible]).toEqual([false, true]);
});

test('keys put copies down side by side, move what has no place by arrows, and draw', async () => {
  const lesson =
    await show(`<shape id="box" x="70" y="50" w="30" h="50"/><shape id="card" w="10" h="10" enableDrag="true"/>
    <placeholder type="gridLayout" asset="red" count="2" enabledrag="true" snapTo="box" x="30" y="50" w="20" h="20"/>
    <scribble id="pad" x="20" y="10" w="40" h="30" color="red" thickness="8"/>`);
  await lesson.focusOn('Pick up: red');
  lesson.press('Enter', 'Enter');
  await lesson.focusOn('Pick up: red');
  lesson.press('Enter', 'Enter');
  // The placeholder has no id of its own and is found by its asset, "red". Corners are taken in
  // stage units, where the box starts at 448, 180.
  const corners = nodeOf<ContainerNode>(lesson, 'red').children.map((copy) => copy.localToGlobal(0, 0));
  expect(corners.every(({ x, y }) => x >= 448 && y >= 180)).toBe(true);
  expect(Math.abs(corners[0].x - corners[1].x) + Math.abs(corners[0].y - corners[1].y)).toBeGreaterThan(30);

  await lesson.focusOn('Pick up: card');
  lesson.press('Enter', 'ArrowRight', 'ArrowDown', 'ArrowDown', 'Enter', 'ArrowDown');
  // An arrow moves the card by 12, so one step right and two down give 12 and 24. The last
  // ArrowDown comes after the card was put down and must not count.
  expect(lesson.element('card')._self).toMatchObject({ x: 12, y: 24 });

  await lesson.focusOn('Pick up: Pen');
  lesson.press('Enter', 'ArrowRight', 'ArrowRight', 'Enter');
  // The pad's middle is at 40, 25. Two steps of 12 from there end at 43.75 percent, which takes
  // the line across x = 42.
  expect(lesson.pixel({ x: 42, y: 25 })).toEqual(RED);
});

test('a tween takes its steps in percent and factors, and the next action waits for it', async () => {
  const lesson = await show(`<image id="p" asset="red" w="7.8125" h="25"><event type="click">
    <action id="move" type="animation"><tween><to duration="30"><![CDATA[{"x":10,"y":10,"alpha":0.5}]]></to>
      <to duration="30" ease="sineIn"><![CDATA[{"x":50,"scaleX":2}]]></to></tween></action>
    <action after="move" command="set" asset="s1" scope="stage" param="hit" param-value="yes"/></event></image>`);
  lesson.touch('p');
  expect(lesson.stage.params['hit']).toBeUndefined();
  await expect.poll(() => lesson.stage.params['hit']).toBe('yes');
  // The picture starts at scales 0.5 and 0.9, and scaleX 2 is a factor on that: 0.5 × 2 = 1. The
  // second step names neither y nor alpha, yet y ends at 0 instead of the first step's 36, while
  // alpha keeps its 0.5.
  expect(lesson.element('p')._self).toMatchObject({ x: 320, y: 0, alpha: 0.5, scaleX: 1, scaleY: 0.9 });
});

test.each([
  [844, 390],
  [390, 844],
])('the controls stand beside a lesson on %i by %i pixels, and above all of its page elements', async (...size) => {
  // This is the highest z-index browsers keep, and an open popover lies in the top layer, above
  // any z-index. The player's menu has to win against both.
  const top = 'position: fixed; z-index: 2147483647 !important';
  const lesson = await playLesson(
    oneStage(`<param name="next" value="s1"/><div id="sheet" w="100" h="100" style="${top}"><![CDATA[
      <button popovertarget="top">Open</button><b id="top" popover="manual" style="width: 100vw; height: 100vh; ${top}">Over all</b>]]></div>`),
    { size },
  );
  lesson.document.querySelector<HTMLElement>('[popovertarget]')?.click();
  const canvas = lesson.canvas.getBoundingClientRect();
  for (const name of ['Menu', 'Previous', 'Next', 'Reload']) {
    const button = await vi.waitUntil(() => lesson.button(name), PATIENCE);
    const { left, right, top, bottom } = button.getBoundingClientRect();
    // Two rectangles are apart if one ends before the other begins on at least one axis, so the
    // controls may stand on any side of the canvas.
    const isBeside = right <= canvas.left || left >= canvas.right || bottom <= canvas.top || top >= canvas.bottom;
    expect(isBeside, name).toBe(true);
  }
  await lesson.tap('Menu');
  const entry = await vi.waitUntil(() => lesson.button('Replay'), PATIENCE);
  const isOnTop = () => {
    const { x, y, width, height } = entry.getBoundingClientRect();
    // The hit may be a child of the entry, hence contains. If the popover covers the entry, or no
    // element is found, the result is false and the poll goes on.
    return entry.contains(lesson.document.elementFromPoint(x + width - 5, y + height / 2));
  };
  await expect.poll(isOnTop).toBe(true);
});

test('keys press what markup and elements of the page answer to a tap', async () => {
  const lesson = await show(`<div w="20" h="20"><![CDATA[<p data-event="go">Go</p>]]></div>
    <div id="block" x="50" w="20" h="20"><![CDATA[Block]]><event type="click"><action command="set" scope="stage" param="block" param-value="yes"/></event></div>
    <event type="go"><action command="set" scope="stage" param="hit" param-value="yes"/></event>`);
  for (const target of ['p[data-event]', '#block']) {
    // A paragraph or div can't take focus by default, so this works only if the player has made
    // them focusable. If not, Enter misses them and the parameters below stay unset.
    lesson.document.querySelector<HTMLElement>(target)?.focus();
    lesson.press('Enter');
  }
  expect(lesson.stage.params).toMatchObject({ hit: 'yes', block: 'yes' });
});

test('pictures in page text are looked for in the lesson', async () => {
  const lesson = await show(`<div id="box" style="background: url(back.png)"><![CDATA[<img src="/assets/a b.png">
    <img src="https://example.org/b.png"><img src="../../up.png"><video src="c.mp4" poster="'c'.png"></video>
    <p style="background: url('d.png')">D</p><svg><image href="e.png"/><path fill="url(#f)"/></svg>]]></div>`);
  const box = lesson.document.querySelector<HTMLElement>('#box')!;
  // Attributes fill the first group and url() the second. In outerHTML the quotes inside a style
  // attribute appear as &quot;, so the pattern accepts that form as well.
  const addresses = [
    ...`${box.outerHTML}`.matchAll(/(?:src|poster|href)="(.*?)"|url\((?:&quot;|['"])?(.*?)(?:&quot;|['"])?\)/g),
  ];
  // A leading slash means the lesson's folder, not the site's root. A path that climbs out of the
  // folder becomes empty, while full addresses and fragments stay as they are. The ?? keeps that
  // empty match, which || would skip.
  expect(addresses.map(([, attribute, style]) => attribute ?? style)).toEqual([
    `${FOLDER}/back.png`,
    `${FOLDER}/assets/a%20b.png`,
    'https://example.org/b.png',
    '',
    `${FOLDER}/c.mp4`,
    `${FOLDER}/'c'.png`,
    `${FOLDER}/d.png`,
    `${FOLDER}/e.png`,
    '#f',
  ]);
});

test('markup runs in the direction of its words', async () => {
  const lesson = await show(
    '<div id="ur"><![CDATA[<p>بارش (rain)!</p>]]></div><div id="en"><![CDATA[<p>Rain</p>]]></div>',
  );
  const directionOf = (id: string) =>
    lesson.window.getComputedStyle(lesson.document.querySelector(`#${id} p`)!).direction;
  // The Urdu paragraph contains a Latin word in brackets, which must not turn it to left to right.
  expect(['ur', 'en'].map(directionOf)).toEqual(['rtl', 'ltr']);
});

test("markup fires the stage's events, but runs nothing and takes nothing of the player", async () => {
  const lesson = await show(`<div id="gameCanvas" w="50" h="50"><![CDATA[<script>top.ran = 1</script>
      <img src="x" onerror="top.ran = 1"><iframe srcdoc="hello"></iframe><style>#overlay { display: none }</style>
      <form action="/away"><button id="overlay">Send</button></form><a href="javascript:top.ran = 1">Run</a>
      <a href="/away">Away</a><a href="https://example.org/">More</a>
      <a href="https://example.org/go" data-event="go" class="big" style="color: red">Go</a>]]></div>
    <input id="overlay" w="9" h="9"/><htext id="gameArea">&lt;img&#9;src=x&#9;onerror=top.ran=1&gt;</htext>
    <event type="go"><action command="set" scope="stage" param="hit" param-value="yes"/></event>`);
  const page = lesson.document;
  // Every link and button of the markup is clicked, so the single opened address below also shows
  // that the other links open nothing. The one with data-event fires its event instead of
  // following its href.
  for (const control of page.querySelectorAll<HTMLElement>('[data-lesson] :is(a, button)')) control.click();

  expect(lesson.stage.params['hit']).toBe('yes');
  expect(lesson.opened).toEqual(['https://example.org/']);
  expect(page.querySelector<HTMLElement>('.big')?.style.color).toBe('red');
  const unsafe = '[data-lesson] :is(script, iframe, style, form, [onerror], [href^=javascript])';
  expect(page.querySelectorAll(unsafe)).toHaveLength(0);
  const holders = [...page.querySelectorAll('#gameArea, #gameCanvas, #overlay')];
  // The lesson uses ids that the player needs for itself. Only the player's own three elements may
  // keep them, which the tag names confirm: the lesson's gameCanvas was a div, but the one found
  // is a canvas.
  expect(holders.map(({ localName, id }) => `${localName}#${id}`)).toEqual([
    'div#gameArea',
    'canvas#gameCanvas',
    'div#overlay',
  ]);
  // The div, the input and the htext are still on the page, so the checks above did not pass
  // merely because the elements were dropped.
  expect(page.querySelectorAll('[data-lesson]')).toHaveLength(3);
});
