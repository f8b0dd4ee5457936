// An interactive lesson on the device, in the player under a stand-in for the app, on a processor slowed four times.
import { readFileSync } from 'node:fs';
import { withBuiltApp } from '../tools/server.mjs';
import { FOLDER, quietPage, run, script, storing } from './player.mjs';

/**
 * Each name is the asset's id in the lesson and, with .png, the file that is read and stored.
 */
const PICTURES = ['meadow', 'star', 'tree'];
const CHANGES = 200;
/**
 * Places and sizes are percentages of the stage: this is all of it.
 */
const WHOLE = { x: 0, y: 0, w: 100, h: 100 };

/** Half of them pictures, a quarter shapes and a quarter texts, in five rows. */
const ELEMENTS = Array.from({ length: 40 }, (_, i) => ({
  type: ['image', 'shape', 'image', 'text'][i % 4],
  box: { x: (i % 8) * 11, y: Math.floor(i / 8) * 18, w: 10, h: 16 },
  id: `element${i}`,
}));
const LOOKS = {
  image: { asset: 'star' },
  shape: { type: 'roundrect', fill: '#e5566d' },
  text: { __text: 'Seed', fontsize: 60 },
};

/**
 * A stage in the form the player reads. Its parameter "next" names the stage that follows, and the
 * turning of pages below reads it from there.
 */
function stage(id, next, asset, more) {
  const record = { id, ...WHOLE, param: { name: 'next', value: next }, image: [{ asset, ...WHOLE }], ...more };
  // Elements are gathered in one list for each type. The list of pictures already begins with the
  // background, which so comes before the 20 small ones.
  for (const { type, box, id } of ELEMENTS) (record[type] ??= []).push({ id, ...box, ...LOOKS[type] });
  return record;
}

/**
 * Each element glides 12 to the right in two seconds and back in two more, without end. The
 * rightmost begins at 77 and is 10 wide, so it reaches 99 and stays on the stage.
 */
const moves = ELEMENTS.map(({ id, box }) => {
  const to = [{ ...box, x: box.x + 12 }, box].map((place) => ({ duration: 2000, __cdata: JSON.stringify(place) }));
  return { type: 'animation', asset: id, tween: { loop: true, to } };
});

/**
 * The lesson starts on the moving stage and never returns to it: "one", "two" and "three" form a
 * ring, so "next" can be tapped any number of times. Only the first stage has animations; the
 * others must be still for the count of drawings at rest.
 */
const THEME = {
  id: 'theme',
  startStage: 'moving',
  manifest: { media: PICTURES.map((id) => ({ id, src: `${id}.png`, type: 'image' })) },
  stage: [
    stage('moving', 'one', 'meadow', { event: { type: 'enter', action: moves } }),
    stage('one', 'two', 'meadow'),
    stage('two', 'three', 'tree'),
    stage('three', 'one', 'meadow'),
  ],
};

/**
 * It ends only when the "next" button is there, so the player's frame can be used after it.
 */
const PLAY = `
  import { contentRecord, StandInApp } from './content-player/testing/stand-in-app';
  export async function run() {
    const content = contentRecord({ mimeType: 'application/vnd.drovan.vkml-archive', basePath: '${FOLDER}' });
    const app = (await new StandInApp({ content }).load()).start();
    // What the stand-in notes would count as the lesson's memory.
    app.sent.push = () => 0;
    while (!app.document.getElementById('nav-next')) await new Promise(requestAnimationFrame);
  }`;

/** In the frame. Every drawing of a stage begins by clearing the canvas. */
function watchDrawing() {
  // A canvas gives the same context at each call, so the player's own drawing goes through the
  // replaced method as well.
  const context = document.getElementById('gameCanvas').getContext('2d');
  const clear = context.clearRect.bind(context);
  window.drawings = 0;
  context.clearRect = (...box) => (window.drawings++, clear(...box));
}

/**
 * In the frame: the milliseconds of ten frames, ours and by bare canvas calls. Reading a pixel makes the browser really
 * paint. The two take turns, and the best round counts.
 */
async function timesOfFrames(elements) {
  // The player's stage is driven by hand through its tick, without waiting for the browser's next
  // frame, so only the work itself is timed.
  const { theme } = window.DrovanRendererAPI.getRenderer();
  const canvas = document.getElementById('gameCanvas');
  const { width, height } = canvas;
  const bare = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  const [meadow, star] = ['meadow', 'star'].map((id) => theme.getAsset(id));
  const drawBare = () => {
    // From 0 to just under 12 in two seconds, the same stretch that the lesson's animations cover.
    const shift = (performance.now() % 2000) / 167;
    bare.clearRect(0, 0, width, height);
    bare.drawImage(meadow, 0, 0, width, height);
    bare.font = `${width / 32}px NotoSans`;
    bare.textBaseline = 'hanging';
    for (const { type, box } of elements) {
      // Percentages become pixels: with x at 11, a shift of 6 and a canvas 800 wide, the element
      // is drawn at 136.
      const [x, y, w, h] = [(box.x + shift) * width, box.y * height, box.w * width, box.h * height].map((n) => n / 100);
      bare.fillStyle = type === 'text' ? '#000' : '#e5566d';
      if (type === 'image') bare.drawImage(star, x, y, w, h);
      else if (type === 'text') bare.fillText('Seed', x, y);
      else (bare.beginPath(), bare.roundRect(x, y, w, h, 10), bare.fill());
    }
  };
  const FRAMES = 10;
  const time = (draw, context) => {
    const start = performance.now();
    for (let i = 0; i < FRAMES; i++) (draw(), context.getImageData(0, 0, 1, 1));
    return performance.now() - start;
  };
  let [ours, plain] = [Infinity, Infinity];
  for (let round = 0; round < 20; round++) {
    // Each tick must clear the canvas at least once. If some tick drew nothing, our time would
    // look better than it is.
    const before = window.drawings;
    ours = Math.min(
      ours,
      time(() => theme.tick(), canvas.getContext('2d')),
    );
    if (window.drawings - before < FRAMES) throw new Error('The stage has not moved in every frame.');
    plain = Math.min(plain, time(drawBare, bare));
    // Lets the browser have a frame of its own between rounds.
    await new Promise(requestAnimationFrame);
  }
  return [ours, plain];
}

/** In the frame. For each tap on "next", the milliseconds until the new stage is first drawn. */
async function turn(times) {
  const api = window.DrovanRendererAPI;
  const { theme } = api.getRenderer();
  // Asks again in a new task each time, so the player can go on with its work in between.
  const until = async (condition) => {
    while (!condition()) await new Promise((later) => setTimeout(later));
  };
  const waits = [];
  for (let i = 0; i < times; i++) {
    const leaving = theme._currentScene;
    const next = leaving.params.next;
    // The pictures of the next stage must be there before the clock starts: loading them is no
    // part of the figure.
    await until(() => window.AssetManager.strategy.isStageAssetsLoaded(next));
    const start = performance.now();
    document.getElementById('nav-next').click();
    await until(() => theme._currentScene !== leaving);
    // Counted from the moment the scene has changed, so a last drawing of the old stage can't end
    // the wait.
    const before = window.drawings;
    await until(() => window.drawings > before);
    waits.push(performance.now() - start);
    // The scene changes before the transition is over. A tap during it would not be measured like
    // the others.
    await until(() => !theme.isStageChanging());
  }
  return waits;
}

/** In the frame. */
async function drawingsAtRest() {
  const frames = async (count) => {
    for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame);
  };
  // What the last change of stage still has to draw gets five frames to finish; the next 60 count.
  await frames(5);
  const before = window.drawings;
  await frames(60);
  return window.drawings - before;
}

/**
 * Stores the lesson from one page, then plays it in another and measures there. The order matters:
 * drawings are counted before anything relies on the count, the moving stage is timed before the
 * first tap leaves it, and the rest is watched after 21 taps, which end on the still stage
 * "three".
 */
export async function measure(browser, url) {
  const page = await quietPage(browser, url);
  await page.goto(url);
  // Nothing is stored until a service worker controls the page.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const files = PICTURES.map((id) => [`${id}.png`, readFileSync(`sample-platform/files/lesson-media/${id}.png`)]);
  for (const [name, bytes] of [...files, ['index.json', Buffer.from(JSON.stringify({ theme: THEME }))]])
    await run(page, await script(storing(name, bytes)));
  await page.close();

  const player = await quietPage(browser, url);
  await run(player, await script(PLAY));
  const frame = player.frames()[1];
  const session = await browser.newCDPSession(player);
  // Garbage is collected first, so that only what is still held counts, in MB.
  const heap = async () => {
    await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Runtime.getHeapUsage')).usedSize / 2 ** 20;
  };
  await frame.evaluate(watchDrawing);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // The function runs in the frame, where this module's constants don't exist: the elements go
  // along as an argument.
  const [ours, plain] = await frame.evaluate(timesOfFrames, ELEMENTS);
  // Sorted as numbers, since the default order is that of text. Of 21 waits, the one at index 10
  // is the median.
  const waits = (await frame.evaluate(turn, 21)).sort((a, b) => a - b);
  const atRest = await frame.evaluate(drawingsAtRest);
  // Memory doesn't depend on the processor's speed.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  // The 21 taps before have visited every stage of the ring, so what is loaded at a first visit
  // doesn't count as growth.
  const before = await heap();
  await frame.evaluate(turn, CHANGES);
  const growth = (await heap()) - before;
  await player.close();
  return {
    'frame of 40 moving elements : the same by bare canvas calls (at most 1.5)': ours / plain,
    'drawings of a still stage in 60 frames (0)': atRest,
    'tap until the next stage of 40 elements is drawn, median : ten frames by bare canvas calls (at most 2)':
      waits[10] / plain,
    [`MB by which the heap grows in ${CHANGES} changes of stage (about 0)`]: growth,
  };
}

export const bench = (browser) => withBuiltApp((url) => measure(browser, url));
