/*
 * Runs the scene in a real browser and judges it by what comes out: pixels of the canvas, styles
 * of a page element, events heard and fields of nodes. A test builds nodes in a fresh scene, moves
 * a mocked clock by hand with `tickAt`, and reads the result. `colourAt` ticks as well, so a
 * change made just before it is drawn before the pixel is read. Pointer tests send real DOM events
 * instead, and after each test the ticker must rest.
 */
import { shapes } from 'konva/lib/Shape';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import * as graph from '.';
import { ContainerNode, Director, PictureNode, rect, Scene, ShapeNode, TextNode, Ticker, tween } from '.';

const [RED, BLUE, NOTHING] = ['255,0,0,255', '0,0,255,255', '0,0,0,0'];
let scene: Scene;
let now: number;

beforeEach(() => {
  now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  // The canvas counts 200 by 100 and holds two pixels for each unit, hence the doubled coordinates
  // in `colourAt`.
  scene = new Scene(document.body.appendChild(document.createElement('canvas')), 200, 100, 2);
});

afterEach(() => {
  scene.destroy();
  scene.canvas.remove();
  vi.restoreAllMocks();
  // Checked after the scene is destroyed, so a ticker kept awake fails the test that caused it.
  // Konva's list of shapes stays empty because every `Leaf` takes itself out of it when built.
  expect([Ticker.isRunning, Object.keys(shapes)]).toEqual([false, []]);
});

/**
 * The argument is evaluated first, so `performance.now` already gives the new time when the tick
 * runs.
 */
const tickAt = (time: number) => Ticker.tick((now = time));
const box = (fill: string, fields: Partial<ShapeNode> = {}) =>
  Object.assign(new ShapeNode().draw(rect(0, 0, 40, 40), { fill }), fields);

function colourAt(x: number, y: number): string {
  Ticker.tick();
  return scene.canvas
    .getContext('2d')!
    .getImageData(2 * x, 2 * y, 1, 1)
    .data.join();
}

function pointer(type: string, x: number, y: number): void {
  const { left, top } = scene.canvas.getBoundingClientRect();
  const init = { clientX: left + x, clientY: top + y, bubbles: true };
  // From x 200 on, the event goes to the body, as for a pointer that has left the canvas. It must
  // bubble, since moves and releases are heard on the document. No event names a pointer id, so
  // all belong to the same pointer.
  (x < 200 ? scene.canvas : document.body).dispatchEvent(new PointerEvent(`pointer${type}`, init));
}

/** Three squares of ten pixels: red, clear, blue. */
function strip(): HTMLCanvasElement {
  // The size comes first: setting it later would wipe what was painted. The middle square is left
  // untouched and so stays transparent.
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 10 });
  Object.assign(canvas.getContext('2d')!, { fillStyle: 'red' }).fillRect(0, 0, 10, 10);
  Object.assign(canvas.getContext('2d')!, { fillStyle: 'blue' }).fillRect(20, 0, 10, 10);
  return canvas;
}

describe('drawing', () => {
  it('draws a change by itself, in z order, and then rests', async () => {
    scene.addChild(box('red', { 'z-index': 1 }));
    const blue = scene.addChild(box('blue'));
    // Nothing has ticked by hand yet, so this waits for the scene's own drawing to end.
    await expect.poll(() => Ticker.isRunning).toBe(false);
    expect(colourAt(39, 39)).toBe(BLUE);
    scene.sortChildren();
    blue.x = 20;
    // Blue now covers 20 to 60. Sorting has put red, with its z-index of 1, on top, so 39 is red,
    // 59 is blue and 61 is bare.
    expect([colourAt(39, 39), colourAt(59, 39), colourAt(61, 39)]).toEqual([RED, BLUE, NOTHING]);
  });

  it('casts the shadow of a container, blurs, and freezes while cached', () => {
    const group = scene.addChild(new ContainerNode());
    const red = group.addChild(box('red', { x: 20, y: 20 }));
    group.shadow = { color: 'blue', offsetX: 100, offsetY: 0, blur: 0 };
    // The square spans 20 to 60, and its shadow, found through the parent, lies 100 further right,
    // from 120 to 160.
    expect(colourAt(130, 30)).toBe(BLUE);
    group.shadow = undefined;
    red.filters = ['blur'];
    // Three units beyond the square's edge a blur leaves a partly clear red, neither the full
    // colour nor nothing.
    expect([RED, NOTHING]).not.toContain(colourAt(63, 40));
    red.filters = [];
    group.cache();
    expect(colourAt(63, 40)).toBe(NOTHING);
    // The group goes on showing its bitmap, so the move is seen only after `uncache`.
    red.x = 100;
    expect(colourAt(30, 30)).toBe(RED);
    group.uncache();
    expect([colourAt(30, 30), colourAt(110, 30)]).toEqual([NOTHING, RED]);
  });

  it('clones deeply', () => {
    const group = new ContainerNode();
    const red = group.addChild(box('red', { x: 50 }));
    scene.addChild(group.clone()).y = 50;
    // Emptying the original after the copy was made shows that the two share no drawing.
    red.clear();
    expect(colourAt(60, 60)).toBe(RED);
  });

  it.each(['20px serif', '1.25em serif', '20 serif', 'bold 20 serif'])('wraps a text in %s between words', (font) => {
    const text = new TextNode('mmm mmm\nm', { font, lineWidth: 70, lineHeight: 30, textAlign: 'right' });
    const { x, width } = text.getBounds()!;
    // The first line breaks at its space and the newline starts a third: 3 times 30 is 90.
    // Right-aligned text ends at the node's x, so its box ends at 0. An em counts as 16 pixels:
    // 1.25 times 16 is 20.
    expect([text.fontSize, text.getMeasuredHeight(), x + width]).toEqual([20, 90, 0]);
  });

  it('keeps a page element on its node, and takes it along when destroyed', () => {
    const element = document.body.appendChild(document.createElement('div'));
    const group = Object.assign(scene.addChild(new ContainerNode()), { x: 10, scaleX: 2 });
    group.addChild(new graph.PageElementNode(element)).x = 5;
    expect(element.style.visibility).toBe('hidden');
    Ticker.tick();
    // The element's own x of 5 is doubled by the group's scale and moved by its 10: 5 * 2 + 10 =
    // 20.
    expect(element.style).toMatchObject({ transform: 'matrix(2, 0, 0, 1, 20, 0)', visibility: '' });
    group.visible = false;
    Ticker.tick();
    expect(element.style.visibility).toBe('hidden');
    group.destroy();
    expect(element.isConnected).toBe(false);
  });

  it.each([
    ['[0, 2]', [0, 1, 2, 0], false],
    [{ frames: [2, 0], next: false }, [2, 0, 0, 0], true],
    [[0, 1, 'sit', 0.5], [0, 0, 1, 1], false],
    [[0, 1, 'sit'], [0, 1, 2, 2], true],
  ])('plays the sprite animation %j', (fly, frames, paused) => {
    const sheet = { frames: { width: '10', height: '10' }, animations: { fly, sit: 2 } };
    const sprite = scene.addChild(new graph.SpriteNode(strip(), sheet));
    sprite.play('fly');
    // The readings are 42 ms apart, one frame at normal speed; at speed 0.5 each frame is
    // therefore read twice. A pair of numbers is a range, so 0 to 2 includes 1, while a `frames`
    // list is played as it stands.
    const shown = [1, 43, 85, 127].map((time) => (tickAt(time), colourAt(5, 5)));
    expect([shown, sprite.paused]).toEqual([frames.map((frame) => [RED, NOTHING, BLUE][frame]), paused]);
  });
});

describe('the pointer', () => {
  it('meets painted pixels and hit areas of nodes that listen', () => {
    const ground = scene.addChild(Object.assign(new ContainerNode(), { id: 'ground', hitArea: rect(0, 0, 200, 100) }));
    const picture = scene.addChild(Object.assign(new PictureNode(strip()), { id: 'picture', scaleX: 2, scaleY: 2 }));
    const ring = scene.addChild(new ShapeNode().draw(graph.circle(100, 50, 20), { stroke: 'red', strokeWidth: 4 }));
    ring.id = 'ring';
    scene.addChild(new TextNode('a label over it'));
    // Without a listener or a cursor a node is passed over, as the label is here.
    for (const node of [ground, picture, ring]) node.on('click', () => undefined);
    const points = [
      { x: 5, y: 5 },
      { x: 30, y: 5 },
      { x: 120, y: 50 },
      { x: 100, y: 50 },
    ];
    // At double scale, x 30 falls on the strip's clear square (15) and reaches the ground. The
    // ring is met on its stroke at 120, but not in its unpainted middle.
    expect(points.map((point) => scene.targetAt(point)?.id)).toEqual(['picture', 'ground', 'ring', 'ground']);
  });

  it('tells a container of taps, and of a drag that ends outside', () => {
    const group = scene.addChild(new ContainerNode());
    // The cursor alone makes the square a target; the group hears the events as its container.
    group.addChild(box('red')).cursor = 'pointer';
    const heard: string[] = [];
    for (const type of graph.POINTER_TYPES) group.on(type, ({ stageX }) => heard.push(`${type} ${stageX}`));
    const play = (...steps: [string, number][]) => {
      for (const [type, x] of steps) pointer(type, x, 5);
      return heard.splice(0).join(', ');
    };
    expect(play(['down', 5], ['up', 6])).toBe('mouseover 5, rollover 5, mousedown 5, click 6, pressup 6');
    expect(play(['down', 5], ['up', 5])).toBe('mousedown 5, click 5, dblclick 5, pressup 5');
    // A slide of 25 exceeds the tap slop of 10 and the group listens for `pressmove`, so this is a
    // drag: no click follows, although the pointer is still over the square.
    expect(play(['down', 5], ['move', 30], ['up', 30])).toBe('mousedown 5, pressmove 30, pressup 30');
    expect(play(['down', 5], ['move', 250], ['up', 260])).toBe('mousedown 5, pressmove 250, pressup 260');
    // Leaving doesn't update the position, so the events carry the 260 of the last release.
    expect(play(['leave', 199])).toBe('mouseout 260, rollout 260');
  });
});

describe('tweens', () => {
  // One round lasts 1000 ms, as the middle step has no duration and applies at once. Numbers may
  // come as strings, `parent` is not a numeric field and must be left alone, and `constructor` is
  // no ease, though every plain object inherits a property of that name.
  const steps = [
    { to: { x: 100 }, duration: '500', ease: 'quadIn' },
    { to: { alpha: '0.5', parent: 1 } },
    { to: { x: 0, width: 10 }, duration: 500, ease: 'constructor' },
  ];

  it.each([false, true])('runs steps in order, with loop %s', (loop) => {
    const node = scene.addChild(box('red'));
    const onComplete = vi.fn();
    tween(node, steps, { loop, onComplete });
    // At 250 the first step is half done, and quadIn makes that 0.5 * 0.5, so x is 25. At 750 the
    // last step is halfway: x 50, width 5. A loop starts again from the original values, which is
    // why alpha is back at 1 at 1250.
    const seen = [250, 750, 1250, 2000].map((time) => (tickAt(time), [node.x, node.alpha, node.width].join()));
    expect(seen).toEqual(['25,1,0', '50,0.5,5', ...(loop ? ['25,1,0', '0,1,0'] : ['0,0.5,10', '0,0.5,10'])]);
    expect(onComplete).toHaveBeenCalledTimes(loop ? 2 : 1);
  });

  it('gives way to the next tween of its node', () => {
    const node = scene.addChild(box('red'));
    const onComplete = vi.fn();
    tween(node, steps, { onComplete });
    tickAt(250);
    tween(node, [{ to: { y: 7 } }]);
    tickAt(2000);
    // The first tween stops where it was at 250, with x at 25, and never reports completion.
    expect([node.x, node.y, onComplete.mock.calls]).toEqual([25, 7, []]);
  });
});

describe('the director', () => {
  const pose = ({ x, y, scaleX, alpha }: graph.SceneNode) => [x, y, scaleX, alpha].join();
  const STILL = '0,0,1,1';

  it.each([
    ['FADEIN', undefined, 100, STILL, '0,0,1,0.25', 1],
    ['fadeOut', undefined, 100, '0,0,1,0.75', STILL, 0],
    ['fadeInOut', undefined, 250, '0,0,1,0.5', '0,0,1,0', 0],
    ['scaleIn', undefined, 100, STILL, '75,37.5,0.25,1', 1],
    ['scaleOut', undefined, 100, '25,12.5,0.75,1', STILL, 0],
    ['scaleInOut', undefined, 750, '100,50,0,1', '50,25,0.5,1', 1],
    ['moveIn', 'top_right', 100, STILL, '150,-75,1,1', 1],
    [undefined, undefined, 100, '-50,0,1,1', '150,0,1,1', 1],
    ['scroll', 'TOP_LEFT', 100, STILL, STILL, 1],
    ['zoom', 'Bottom', 100, '0,25,1,1', STILL, 0],
  ])('changes stages by %s, direction %s', (effect, direction, time, leaving, entering, layer) => {
    const [director, first, second, entered] = [new Director(scene), box('red'), box('blue'), vi.fn()];
    second.on('sceneenter', entered);
    // A stage that grows from nothing must still get a usable bitmap; the colour read at the end
    // depends on it.
    second.cache();
    director.replace(first);
    director.replace(second, graph.getTransitionEffect({ effect, direction }));
    tickAt(time);
    // The last value is the entering stage's index: 1 lies over the leaving one, 0 under it. At
    // 100 ms a plain effect is a quarter done: `scaleIn` has scale 0.25, centred at x = 200 * 0.75
    // / 2 = 75. The InOut effects let one stage go for 500 ms before the other comes.
    expect([pose(first), pose(second), scene.children.indexOf(second)]).toEqual([leaving, entering, layer]);
    expect(entered).not.toHaveBeenCalled();
    tickAt(1000);
    expect([pose(second), colourAt(5, 5), first.isDestroyed]).toEqual([STILL, BLUE, true]);
    expect(entered).toHaveBeenCalledOnce();
  });

  it('lets only the newest of two quick changes enter', () => {
    const [director, entered] = [new Director(scene), [] as string[]];
    for (const colour of ['red', 'green', 'blue']) {
      const stage = box(colour);
      stage.on('sceneenter', () => entered.push(colour));
      director.replace(stage, graph.getTransitionEffect({}));
    }
    tickAt(400);
    // Green is replaced before the clock has moved, so it never enters, and only blue is left in
    // the scene. Red had no stage to replace.
    expect([entered, scene.children.length]).toEqual([['red', 'blue'], 1]);
  });
});
