/*
 * Plays small lessons, put together as XML strings, in a real browser and checks how stages follow
 * each other, load, draw, get judged and clean up after themselves. Two cases at the start call
 * plain functions on stage records; the others open a lesson and drive it through taps, touches,
 * commands and bus events. What came of it is read from texts, pixels, parameters, telemetry and
 * the files fetched. Much settles only after timers, loads or transitions, so such checks poll
 * with a shared patience instead of reading once. Each test opens a lesson of its own, so nothing
 * carries over between them.
 */
import { expect, it, vi } from 'vitest';
import {
  FOLDER,
  oneStage,
  openLesson,
  PATIENCE,
  picture,
  playLesson,
  stageXml,
  themeXml,
  type LessonPlay,
} from '../../testing/lesson';
import type { Item } from '../evaluators/item';
import type { PictureNode } from '../scene';
import { mergeStages, neighbourOf } from './stage-records';

/**
 * The parsed form of a parameter, for the tests that work on stage records. The two helpers after
 * it write the same thing as XML, for lessons that are played.
 */
const param = (name: string, value: string) => ({ name, value });
const next = (id: string) => `<param name="next" value="${id}"/>`;
const previous = (id: string) => `<param name="previous" value="${id}"/>`;
const text = (words: string) => `<text x="10" y="10" w="80" h="20" fontsize="60">${words}</text>`;
/**
 * Places and sizes are hundredths of the stage, as are the points given to pixel and touch. An
 * image at x 70 with a width of 30 is therefore hit by a pixel read at x 80.
 */
const image = (asset: string, x = 0) => `<image asset="${asset}" x="${x}" y="0" w="30" h="100"/>`;
/**
 * The id doubles as the file name, so media('quick') needs an entry 'assets/quick.svg' among the
 * files of the lesson. An id without such an entry stands for a file that can't be loaded.
 */
const media = (...ids: string[]) =>
  `<manifest>${ids.map((id) => `<media id="${id}" src="/assets/${id}.svg" type="image"/>`).join('')}</manifest>`;
/**
 * Counts how often a stage enters. The count has content scope, so it is read from the theme:
 * undefined before the first entry, 1 after it, and 2 if a stage entered twice.
 */
const COUNT_ENTRIES =
  '<event type="enter"><action command="set" scope="content" param="entered" param-incr="1"/></event>';

/**
 * The right option comes first. Unless options are shuffled it therefore lies on the left, which
 * the touches at LEFT and RIGHT rely on.
 */
const question = (identifier: string) => ({
  identifier,
  qid: identifier,
  max_score: 1,
  type: 'mcq',
  title: identifier,
  options: ['right', 'wrong'].map((word) => ({
    value: { type: 'text', asset: `${identifier} ${word}` },
    answer: word === 'right',
  })),
});

/**
 * One stage that is visited once for each question drawn from the set. Settings are spread last,
 * so a test can replace the items or turn shuffling on, while the set still draws two. Params go
 * at the head of the stage, and each wrong_answer event adds 1 to "wrong".
 */
function quiz(settings: object = {}, params = ''): string {
  const items = { item_sets: [{ id: 'a', count: 2 }], items: { a: ['q1', 'q2'].map(question) }, ...settings };
  const data = JSON.stringify({ shuffle: false, optionShuffle: false, ...items });
  return themeXml(`<controller name="q" type="items" id="q"><![CDATA[${data}]]></controller>
    ${stageXml(
      's1',
      `${params}<text model="item.title" x="0" y="0" w="100" h="20"/>
      <mcq model="item"><options options="options" layout="table" cols="2" x="0" y="40" w="100" h="40"/></mcq>
      <shape id="validate" type="rect" x="0" y="90" w="10" h="10" fill="#000"/>
      <event type="wrong_answer"><action command="set" scope="content" param="wrong" param-incr="1"/></event>`,
      'iterate="q" var="item"',
    )}`);
}

/**
 * The options fill a table of two columns, from 0 to 100 across and from 40 to 80 down. The
 * middles of its cells are at 25 and 75 across, and at 60 down.
 */
const [LEFT, RIGHT] = [25, 75].map((x) => ({ x, y: 60 }));
/**
 * Names the picked options of the question that shows, by their asset, such as 'q1 right'. As the
 * question is part of the name, this also tells which item the lesson is on.
 */
const chosen = (lesson: LessonPlay) =>
  lesson
    .api<Item>('currentItem')
    .options?.filter(({ selected }) => selected)
    .map(({ value }) => value?.['asset']);

it('merges a stage with its base', () => {
  // The stage's x of 0 must win over the base's 5, so presence decides and not truth. Elements add
  // up instead, the stage's own first: for parameters the first declaration holds, so this order
  // lets a stage override its base. A lone event and an events group end up in one list of groups.
  const stage = { id: 'a', x: 0, w: '50', image: { asset: 'own' }, event: { type: 'exit' } };
  const base = { id: 'b', x: 5, w: '100', h: '100', image: [{ asset: '1' }, { asset: '2' }], events: { event: {} } };
  expect(mergeStages(stage, base)).toMatchObject({
    id: 'a',
    x: 0,
    w: '50',
    h: '100',
    image: [{ asset: 'own' }, { asset: '1' }, { asset: '2' }],
    events: [{ event: { type: 'exit' } }, { event: {} }],
  });
});

it.each([
  ['the stage that is named', 'a', 'next', 'c'],
  ['the one after it for a missing one', 'b', 'next', 'c'],
  ['the one before it for a missing one', 'c', 'previous', 'b'],
  ['the one after it for itself', 'c', 'next', 'd'],
  ['none after the last', 'd', 'next', undefined],
  ['none before the first', 'a', 'previous', undefined],
  ['none where none is named', 'b', 'previous', undefined],
] as const)('an arrow leads to %s', (_, from, side, to) => {
  // The base stands before 'a' but is only there to be extended, so it is no place to go: 'a' has
  // nothing before it. A missing target falls back to the neighbour in document order, yet 'b',
  // which names no previous stage at all, gets none.
  const stages = [
    { id: 'base' },
    { id: 'a', extends: 'base', param: [param('next', 'c'), param('previous', 'lost')] },
    { id: 'b', param: param('next', 'lost') },
    { id: 'c', param: [param('next', 'c'), param('previous', 'lost')] },
    { id: 'd', param: param('next', 'lost') },
  ];
  expect(
    neighbourOf(
      stages,
      stages.find(({ id }) => id === from)!,
      side,
    ),
  ).toBe(to);
});

it('walks from stage to stage, one step at a time, and past one that does not exist', async () => {
  // The start stage doesn't exist, so play begins at s1, the first stage that isn't a base. The
  // two bases extend each other, and merging has to stop after taking each of them once.
  const lesson = await playLesson(
    `<theme id="theme" startStage="s9">${stageXml('ground', text('ground'), 'extends="base"')}
      ${stageXml('base', text('base'), 'extends="ground"')}
      ${stageXml('s1', next('s2') + text('one'), 'extends="base"')}
      ${stageXml('s2', previous('s1') + next('lost') + text('two'))}
      ${stageXml('s3', previous('lost') + text('three'))}</theme>`,
  );
  await lesson.tap('Previous');
  expect(lesson.calls.at(-1)?.name).toBe('showExitConfirmPopup');
  // Only the first of three requests made at once may count. Had both calls of next counted, the
  // lesson would be at s3, and the last would have shown a base.
  await lesson.turn(() => [lesson.api('next'), lesson.api('next'), lesson.api('tansitionTo', 'base')]);
  expect(lesson.texts()).toEqual(['two']);
  await lesson.turn('Next');
  expect(lesson.texts()).toEqual(['three']);
  await lesson.turn('Previous');
  await lesson.turn('Previous');
  expect(lesson.texts()).toEqual(['one', 'base', 'ground']);
  // A command to a stage that doesn't exist behaves like an arrow to one: from s1 it leads to the
  // stage after it.
  await lesson.turn(() => lesson.run({ command: 'transitionTo', asset: 'theme', value: 'lost' }));
  expect(lesson.texts()).toEqual(['two']);
  // The record must keep its single text as it was parsed. Had the merge with the bases been
  // written back, text would be a list, with a length, and would grow with each visit.
  expect(lesson.api('getStage', 's1')).not.toHaveProperty('text.length');
});

it('walks through a list of data in both directions, and only then leaves its stage', async () => {
  const lesson = await playLesson(
    themeXml(`<controller name="words" type="data" id="words"><![CDATA[[{"say":"one"},{"say":"two"}]]]></controller>
      ${stageXml('s1', '<param name="overlayPrevious" value="on"/><text model="word.say"/>', 'iterate="words" var="word"')}`),
  );
  // Both entries show on the same stage, so the state of the arrow has to follow the entry: dimmed
  // on the first, where only the way out is left, and lit on the second.
  const dimmed = () => lesson.button('Previous')?.classList.contains('pc-nav-dimmed');
  await expect.poll(dimmed, PATIENCE).toBe(true);
  await lesson.turn('Next');
  expect(lesson.texts()).toEqual(['two']);
  await expect.poll(dimmed, PATIENCE).toBe(false);
  await lesson.turn('Previous');
  expect([lesson.texts(), lesson.calls.some(({ name }) => name === 'showExitConfirmPopup')]).toEqual([['one'], false]);
  await lesson.tap('Previous');
  expect(lesson.calls.at(-1)?.name).toBe('showExitConfirmPopup');
  await lesson.turn('Next');
  await lesson.tap('Next');
  await expect.poll(() => lesson.events('END'), PATIENCE).toHaveLength(1);
});

it('judges answers, and shows each again on the way back', async () => {
  const lesson = await playLesson(quiz());
  // A new question has no isEvaluated in its state. Only a change of the answer sets it to false,
  // which enables the button; judging sets it to true and disables it again.
  await expect.poll(() => lesson.button('SUBMIT')?.disabled, PATIENCE).toBe(true);
  expect(lesson.element('validate')._self.visible).toBe(false);
  lesson.touch(RIGHT);
  await lesson.tap('Next');
  await lesson.tap(/^try again/i);
  await expect.poll(() => lesson.button('SUBMIT')?.disabled, PATIENCE).toBe(true);
  lesson.touch(LEFT);
  await expect.poll(() => lesson.button('SUBMIT')?.disabled, PATIENCE).toBe(false);
  await lesson.tap('SUBMIT');
  // Nothing has changed since it was judged, so it moves on.
  await lesson.turn(() => lesson.dispatch('actionDefaultSubmit'));
  expect(lesson.texts()).toContain('q2');
  expect(lesson.events('ASSESS').map(({ edata }) => edata['pass'])).toEqual(['No', 'Yes']);

  // This answer is picked but not submitted. It must survive all the same, because the stage saves
  // its memory under a key that holds the index of the item.
  lesson.touch(RIGHT);
  await lesson.turn(() => lesson.api('previous'));
  expect(chosen(lesson)).toEqual(['q1 right']);
  await lesson.turn(() => lesson.api('skip'));
  expect(chosen(lesson)).toEqual(['q2 wrong']);
  // A reload takes the controller one item back, and building the stage takes it one forward
  // again. If both calls took it back, the lesson would land on q1.
  await lesson.turn(() => [lesson.api('refreshStage'), lesson.api('refreshStage')]);
  expect(lesson.texts()).toContain('q2');
  expect(lesson.events('INTERACT').filter(({ edata }) => edata['id'] === 'pc_reload')).toHaveLength(1);
  // Moving between items of one stage isn't navigation, so the only impression is that of the
  // first stage.
  expect(lesson.events('IMPRESSION')).toHaveLength(1);
});

it('gives each verdict its own sound', async () => {
  const lesson = await playLesson(quiz());
  const heard: string[] = [];
  // Records the address instead of playing, so the test needs neither sound nor the browser's
  // leave to play it.
  lesson.window.HTMLAudioElement.prototype.play = async function () {
    heard.push(this.src);
  };
  lesson.touch(RIGHT);
  lesson.api('next');
  await expect.poll(() => heard, PATIENCE).toHaveLength(1);
  await lesson.tap(/^try again/i);
  lesson.touch(LEFT);
  lesson.api('next');
  await expect.poll(() => heard, PATIENCE).toHaveLength(2);
  // Compares what the addresses deliver and not the addresses, which needn't be the same for the
  // same sound.
  const contents = (addresses: string[]) => Promise.all(addresses.map(async (each) => (await fetch(each)).text()));
  const files = ['letstryagain', 'goodjob'].map((name) => `/content-player/assets/sounds/${name}.mp3`);
  expect(await contents(heard)).toEqual(await contents(files));
});

it("leaves the verdict to the lesson's own button and events where the overlay's are off", async () => {
  const off = ['overlaySubmit', 'overlayTryAgain'].map((name) => `<param name="${name}" value="off"/>`).join('');
  const lesson = await playLesson(quiz({}, off));
  expect(lesson.element('validate')._self.visible).toBe(true);
  lesson.touch(RIGHT);
  // With the popup off, showing feedback reports that nothing was shown, and evaluate fires the
  // failure event of the stage instead. The handler of that event raises "wrong" to 1.
  lesson.api('next');
  expect(lesson.theme.getParam('wrong')).toBe(1);
});

it('counts questions by their share while some are to come', async () => {
  const lesson = await playLesson(quiz({ showImmediateFeedback: false }));
  // The share is the index of the item, plus 1 if it has been judged, over the number of items. On
  // q1 that is 0 of 2; on q2, not yet judged, 1 of 2; back on the judged q1, (0 + 1) of 2, so
  // going back loses nothing.
  const progress = () => Reflect.get(lesson.window, 'logContentProgress')();
  expect(progress()).toBe(0);
  lesson.touch(LEFT);
  await lesson.turn('SUBMIT');
  expect(progress()).toBe(50);
  await lesson.turn('Previous');
  expect(progress()).toBe(50);
  await lesson.turn('Next');
  await lesson.turn(() => lesson.dispatch('renderer:content:replay'));
  expect(progress()).toBe(0);
  // The replay closes the first play, whose summary must hold the 50 reached there and not the 0
  // of the new one.
  await expect.poll(() => lesson.events('END'), PATIENCE).toMatchObject([{ edata: { summary: [{ progress: 50 }] } }]);
});

it('gives no verdict on an answer that a plugin cannot judge, and goes on', async () => {
  const lesson = await playLesson(quiz());
  // With no result and the stage marked as broken, evaluate returns before any verdict. The
  // question still counts as judged, so the next tap finds nothing new to judge and moves on.
  const evaluate = () => {
    throw new Error('No judge today.');
  };
  lesson.api('registerEval', 'mcq', { evaluate, reset: () => undefined });
  lesson.touch(LEFT);
  lesson.api('next');
  await expect.poll(() => lesson.text(), PATIENCE).toContain("doesn't work");
  expect(lesson.text()).not.toMatch(/try again/i);
  await lesson.turn('Next');
  expect(lesson.texts()[0]).toBe('q2');
});

it('keeps options with their question, and nothing else, over ten restarts and replays', async () => {
  const items = { a: ['q1', 'q2', 'q3', 'q4'].map(question) };
  const lesson = await playLesson(quiz({ items, shuffle: true, optionShuffle: true, showImmediateFeedback: false }));
  // A snapshot of what could pile up: listeners on the bus, registered elements, nodes of the
  // theme and parts of the page. Listeners are sorted, as their order doesn't matter.
  const held = () => ({
    listeners: lesson.api<string>('getEvents').split('\n').sort(),
    elements: Object.keys(Reflect.get(lesson.window, 'PluginManager').pluginObjMap).length,
    nodes: lesson.theme._self.children.length,
    page: lesson.document.querySelectorAll('#gameArea > *, #loaderArea').length,
  });
  const atFirst = held();
  const again = [
    () => lesson.run({ command: 'restart', asset: 'theme' }),
    () => lesson.dispatch('renderer:content:replay'),
    () => lesson.run({ command: 'restart', asset: 'theme' }),
    () => lesson.api('replayContent'),
  ];
  // Ten rounds go through the four ways of starting again more than twice, so even a small
  // leftover of one of them adds up.
  for (let round = 0; round < 10; round++) {
    lesson.touch(LEFT);
    await lesson.turn(() => lesson.api('next'));
    await lesson.turn(again[round % again.length]);
    // Each play draws two of the four questions in any order, so the title that shows decides
    // which options to expect. Options of another question would mean that answers or lists were
    // carried over from an earlier draw.
    const [title, ...options] = lesson.texts();
    expect(options.sort()).toEqual([`${title} right`, `${title} wrong`]);
  }
  expect(held()).toEqual(atFirst);
});

it('judges the answers that a restart keeps anew, and scores only the new play', async () => {
  const lesson = await playLesson(quiz({ showImmediateFeedback: false }));
  lesson.touch(LEFT);
  await lesson.turn('SUBMIT');
  // As if the first play had drawn a question that the second does not.
  lesson.dispatch('telemetryEvent', { eid: 'ASSESS', edata: { score: 1, item: { id: 'q3', maxscore: 1 } } });
  await lesson.turn(() => lesson.run({ command: 'restart', asset: 'theme' }));
  // The restart keeps the answer but not its verdict: going on from here has to judge q1 again,
  // which gives the second play its two ASSESS events.
  expect(chosen(lesson)).toEqual(['q1 right']);
  await lesson.turn(() => lesson.api('next'));
  lesson.touch(RIGHT);
  lesson.api('next');
  const story = () => lesson.events().flatMap(({ eid }) => (['START', 'ASSESS', 'END'].includes(eid) ? eid : []));
  await expect.poll(story, PATIENCE).toEqual(['START', 'ASSESS', 'END', 'START', 'ASSESS', 'ASSESS', 'END']);
  // One point for q1 and none for q2. The point for q3, sent during the first play, must not show
  // up in this sum.
  await expect.poll(() => lesson.text(), PATIENCE).toMatch(/SCORE\s+1 \/ 2/);
});

it('shows its progress while a stage waits, draws it when ready, and lets it enter once', async () => {
  // Holds back one file until the test hands it over, so the waiting state can be looked at for as
  // long as needed.
  let deliver = (_file: Blob): void => undefined;
  const slow = new Promise<Blob>((resolve) => (deliver = resolve));
  const lesson = await playLesson(
    themeXml(
      media('quick', 'slow', 'missing') +
        stageXml('s1', next('s2')) +
        stageXml('s2', image('quick') + image('missing', 35) + image('slow', 70) + COUNT_ENTRIES),
    ),
    { files: { 'assets/quick.svg': picture('#f00'), 'assets/slow.svg': () => slow } },
  );
  await lesson.turn('Next');
  // Two of three files are settled, the loaded one and the missing one, which makes 67%. A file
  // that fails has to count, or the stage would wait for it in vain.
  await expect.poll(() => lesson.text(), PATIENCE).toMatch(/67%\s+Please Wait/);
  // Although the red picture is there, its place is still transparent: the stage is drawn as a
  // whole or not at all, and doesn't enter before that.
  expect([lesson.pixel({ x: 10, y: 50 })[3], lesson.theme.getParam('entered')]).toEqual([0, undefined]);
  deliver(picture('#00f'));
  await expect.poll(() => lesson.text(), PATIENCE).not.toContain('Please Wait');
  expect([10, 80].flatMap((x) => lesson.pixel({ x, y: 50 }))).toEqual([255, 0, 0, 255, 0, 0, 255, 255]);
  await expect.poll(() => lesson.stage._self.children.length, PATIENCE).toBe(3);
  expect(lesson.theme.getParam('entered')).toBe(1);
});

it('draws a stage whose file never comes', async () => {
  const lesson = await playLesson(
    themeXml(
      media('never') + stageXml('s1', next('s2')) + stageXml('s2', image('never') + text('two') + COUNT_ENTRIES),
    ),
    { files: { 'assets/never.svg': () => new Promise(() => undefined) } },
  );
  await lesson.turn('Next');
  // No event will end this wait, only the timer can: the panel shows after 500 ms, and 5000 ms
  // later the stage is drawn with what is there.
  await expect.poll(() => lesson.texts(), PATIENCE).toEqual(['two']);
  expect([lesson.text().includes('Please Wait'), lesson.theme.getParam('entered')]).toEqual([false, 1]);
});

it('holds the files of three stages at most, and fetches each once', async () => {
  // Every stage uses its picture twice, and neighbours are loaded ahead, so a file could be asked
  // for several times. The first and last stage also name neighbours that don't exist.
  const stages = [1, 2, 3].map((n) =>
    stageXml(`s${n}`, previous(`s${n - 1}`) + next(`s${n + 1}`) + image(`p${n}`) + image(`p${n}`, 50)),
  );
  const files = Object.fromEntries([1, 2, 3].map((n) => [`assets/p${n}.svg`, picture('#0f0')]));
  const lesson = await playLesson(themeXml(media('p1', 'p2', 'p3') + stages.join('')), { files });
  const held = () => Object.keys(Reflect.get(lesson.window, 'AssetManager').strategy.loaders);
  await lesson.turn('Next');
  expect(held()).toEqual(['s1', 's2', 's3']);
  await lesson.turn('Next');
  expect(held()).toEqual(['s2', 's3']);
  expect(lesson.fetched.filter((path) => path.endsWith('.svg'))).toEqual(
    Object.keys(files).map((path) => `${FOLDER}/${path}`),
  );
});

it('has the pixels of the next stage ready, and frees them when it is far behind', async () => {
  const canvas = new OffscreenCanvas(8, 8);
  Object.assign(canvas.getContext('2d')!, { fillStyle: '#0f0' }).fillRect(0, 0, 8, 8);
  const manifest = '<manifest><media id="photo" src="photo.png" type="image"/></manifest>';
  const stages = stageXml('s1', next('s2')) + stageXml('s2', next('s3') + image('photo')) + stageXml('s3');
  const files = { 'photo.png': await canvas.convertToBlob() };
  const lesson = await playLesson(themeXml(manifest + stages), { files });
  const { strategy } = Reflect.get(lesson.window, 'AssetManager');
  await vi.waitUntil(() => strategy.isStageAssetsLoaded('s2'), PATIENCE);
  const photo = strategy.getAsset('s2', 'photo');
  // The class is taken from the window of the lesson, since a bitmap made there is no instance of
  // the class of another window.
  expect(photo).toBeInstanceOf(lesson.window.ImageBitmap);
  await lesson.turn('Next');
  expect(lesson.pixel('photo')).toEqual([0, 255, 0, 255]);
  await lesson.turn('Next');
  // A closed ImageBitmap has a width of 0, which shows that its memory was given back and not
  // merely that a reference was dropped.
  await expect.poll(() => photo.width, PATIENCE).toBe(0);
});

it('holds of a photo what the screen can show, upright, and all of it where it is enlarged', async () => {
  const canvas = new OffscreenCanvas(4000, 3000);
  const pen = canvas.getContext('2d')!;
  for (const [x, color] of ['#f00', '#00f'].entries()) {
    pen.fillStyle = color;
    pen.fillRect(x * 2000, 0, 2000, 3000);
  }
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
  // As phones write it that are held upright: the left side is the top.
  const turned = '\xff\xe1\0\x22Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0';
  const mark = Uint8Array.from(turned, (char) => char.charCodeAt(0));
  // The mark goes in right behind the two bytes that open a JPEG, so the picture data itself stays
  // untouched.
  const files = { 'photo.jpg': new Blob([jpeg.slice(0, 2), mark, jpeg.slice(2)], { type: jpeg.type }) };
  const manifest = '<manifest><media id="photo" src="photo.jpg" type="image"/></manifest>';
  const lesson = await playLesson(oneStage('<image asset="photo" h="100"/>', manifest), { files });
  const node = lesson.element<{ _self: PictureNode }>('photo')._self;
  // Rounding each channel to 0 or 1 evens out the small losses of JPEG. The four points lie near
  // the edges and close to the middle, so a picture lying on its side or a shifted border would
  // show.
  const colors = () => [2, 48, 52, 98].map((y) => lesson.pixel({ x: 10, y }).map((value) => Math.round(value / 255)));
  const [red, blue] = [
    [1, 0, 0, 1],
    [0, 0, 1, 1],
  ];
  expect(colors()).toEqual([red, red, blue, blue]);
  // The bounds are those of the whole upright photo, with the sides swapped from 4000 by 3000,
  // though the bitmap behind it is smaller. Layout must not depend on how much is held.
  expect(node.getBounds()).toMatchObject({ width: 3000, height: 4000 });
  expect(node.image!.width).toBeLessThan(2000);
  node.scaleX = node.scaleY = 1;
  // Each poll updates the theme first, because the need for more pixels shows only when the node
  // is drawn at its new scale.
  await expect.poll(() => (lesson.theme.update(), node.image!.width), PATIENCE).toBe(3000);
  // At full size the canvas covers just the top of the photo, and the upper 2000 of its 4000 rows
  // are red.
  expect(colors()).toEqual([red, red, red, red]);
});

it('moves above the keyboard, but keeps the field in view', async () => {
  const lesson = await openLesson(oneStage('<input id="answer" type="text" x="30" y="50" w="30" h="10"/>'));
  let setHeight = (_height: number): void => undefined;
  // The listener has to be caught before the stage is built, as it subscribes while it is being
  // set up. That is why this lesson is opened first and awaited afterwards.
  lesson.window.nativeBridge!.onKeyboardHeight = (listener) => ((setHeight = listener), () => undefined);
  await expect.poll(() => lesson.entries, PATIENCE).toBe(1);
  const { _self: node } = lesson.stage;
  setHeight(300);
  expect(node.y).toBe(-300);
  lesson.drag({ x: 5, y: 5 }, { x: 5, y: 99 });
  // A drag moves the raised stage, but not below its resting place at 0, however far the finger
  // goes.
  expect(node.y).toBe(0);
  lesson.drag({ x: 5, y: 99 }, { x: 5, y: 1 });
  expect(node.y).toBe(-299);
  setHeight(0);
  lesson.theme.update();
  lesson.document.querySelector('input')!.focus();
  setHeight(300);
  // With the field focused, the stage rises by 172 and not by the full 300, which would push the
  // field out at the top.
  expect(node.y).toBe(-172);
});
