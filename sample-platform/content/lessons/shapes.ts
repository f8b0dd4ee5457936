/*
 * Shows shapes that react to different pointer events, a pad for drawing, and a menu whose doors
 * open with different effects. The tables at the top drive the stages: SHAPES gives the first one
 * its figures, EFFECTS and DIRECTIONS give the menu its buttons, and SIGHTS gives the stages
 * behind the doors. Commands reach their targets by id, so the ids made here and the names used in
 * actions have to agree. A sight leads back to the menu, so the learner can try door after door.
 */
import type { Json } from '../../http';
import { button, card, COLOURS, goTo, heading, image, inline, on, part, pictures, plainPage, run } from './parts';
import { stage, text, themeOf, type Box, type WrittenLesson } from './parts';

/**
 * The widest point lies at 40 of 100, which makes the lower part of the kite longer than the
 * upper.
 */
const LEAF = [
  { x: 50, y: 0 },
  { x: 90, y: 40 },
  { x: 50, y: 100 },
  { x: 10, y: 40 },
];

/** What to do with each shape, the pointer event that this is, and the command that answers. */
const SHAPES: [label: string, event: string, command: string, shape: Json][] = [
  ['Tap', 'click', 'toggleShadow', { type: 'rect', fill: '#e5566d' }],
  ['Tap twice', 'dblclick', 'toggleShadow', { type: 'polygon', sides: 6, fill: '#ffa11d' }],
  ['Press', 'mousedown', 'toggleShadow', { type: 'ellipse', fill: '#2b87c8' }],
  ['Rub', 'pressmove', 'blur', { type: 'roundrect', fill: '#8e5bd0' }],
  ['Let go', 'pressup', 'blur', { type: 'kite', fill: '#07bc81', config: inline({ points: LEAF }) }],
  ['Touch', 'mouseover', 'toggleShadow', { type: 'star', corners: 5, fill: '#f2b705' }],
  ['Leave', 'mouseout', 'toggleShadow', { type: 'polygon', sides: 3, fill: '#d9622b' }],
  ['Stroke', 'rollover', 'blur', { type: 'polygon', sides: 5, fill: '#23a5b8' }],
  ['Slide off', 'rollout', 'blur', { type: 'trapezium', fill: '#c2569b' }],
];
/**
 * Nine names fill a square of three by three, and each is both the effect and the id of its
 * button.
 */
const EFFECTS = 'fadeIn fadeOut fadeInOut scaleIn scaleOut scaleInOut moveIn moveOut scroll'.split(' ');
/** As they lie around the middle of a square of nine. */
const DIRECTIONS = ['TOP_LEFT', 'TOP', 'TOP_RIGHT', 'LEFT', '', 'RIGHT', 'BOTTOM_LEFT', 'BOTTOM', 'BOTTOM_RIGHT'];
/**
 * The first word is a picture and also the id of the stage that shows it. The drawing stage uses
 * the kite too, and it is declared only through this list.
 */
const SIGHTS = [
  ['rangoli', 'A rangoli is full of circles.'],
  ['kite', 'A kite is made of four triangles.'],
  ['window', 'A window has four rectangles.'],
];

const idOf = (i: number) => `shape${i + 1}`;
/**
 * Some shapes answer with a blur and others with a shadow, so both are undone on all nine without
 * asking which was used.
 */
const calm = SHAPES.flatMap((_, i) => [run('unblur', idOf(i)), run('custom', idOf(i), { invoke: 'removeShadow' })]);

/**
 * The two buttons in the div are HTML, and their `data-event` names the stage event to raise.
 * `calm` and `go` must therefore match the handlers in the event list.
 */
const touch = stage(
  'touch',
  { next: 'draw' },
  { event: [on('calm', ...calm), on('go', goTo('draw', { effect: 'moveIn', direction: 'TOP_LEFT', duration: 400 }))] },
  heading('Each shape likes another touch'),
  ...SHAPES.flatMap(([label, type, command, shape], i) => {
    // Five shapes stand in the first row, from 11 to 75 in steps of 16. The other four start at
    // 19, half a step further in, so that they sit between those above.
    const [x, y] = i < 5 ? [11 + i * 16, 21] : [19 + (i - 5) * 16, 52];
    const glow = { shadowColor: COLOURS.ink, blur: 18 };
    // Shape and label share a middle: x + 2 + 10/2 and x - 1 + 16/2 are both x + 7.
    return [
      part('shape', [x + 2, y, 10, 17.8], { id: idOf(i), ...shape, ...glow, event: on(type, run(command, idOf(i))) }),
      text(label, [x - 1, y + 19, 16, 8], { fontsize: 48 }),
    ];
  }),
  part('div', [11, 83, 78, 13], {
    id: 'choices',
    style: 'display: flex; gap: 4%; justify-content: center; font: bold 4.6vmin NotoSans',
    __cdata: [
      ['calm', 'Make them plain'],
      ['go', 'Draw your own'],
    ]
      .map(([event, label]) => {
        const style = `padding: 0 1em; border: 0; border-radius: 10px; color: #fff; background: ${COLOURS.blue}`;
        return `<button data-event="${event}" style="${style}">${label}</button>`;
      })
      .join(''),
  }),
);

const draw = stage(
  'draw',
  { previous: 'touch', next: 'menu' },
  { preload: true },
  heading('Draw the kite with your finger'),
  image('kite', [11, 30, 22, 39]),
  part('scribble', [35, 21, 54, 58], { id: 'pad', fill: '#ffffff', stroke: '#999999', color: '#168e64', thickness: 6 }),
  button('Rub out', [50, 83, 24, 13], [run('erase', 'pad')], { id: 'rub', fill: COLOURS.red }),
);

/**
 * Counts along the rows of a grid with three columns. For i = 4, left 11 and width 12 the column
 * is 1 and the row is 1, which gives 24, 51, 12, 19.
 */
const cell = (left: number, width: number, i: number): Box => [
  left + (i % 3) * (width + 1),
  30 + Math.floor(i / 3) * 21,
  width,
  19,
];
/**
 * The remainder goes round the three sights, so door 4 opens the first again. `how` comes last and
 * may replace the duration.
 */
const visit = (i: number, how: Json) => [goTo(SIGHTS[i % SIGHTS.length][0], { duration: 700, ...how })];

const menu = stage(
  'menu',
  { previous: 'draw' },
  {},
  heading('Open a door and find a shape'),
  text('Magic doors', [11, 20, 38, 9], { fontsize: 52 }),
  ...EFFECTS.map((effect, i) => button(String(i + 1), cell(11, 12, i), visit(i, { effect }), { id: effect })),
  text('Sliding doors', [54, 20, 35, 9], { fontsize: 52 }),
  ...DIRECTIONS.flatMap((direction, i) => {
    const actions = visit(i, { effect: 'moveIn', direction });
    // The space stands for the empty middle of DIRECTIONS and keeps the letters in step: index 5
    // is RIGHT and gets E.
    const letter = 'ABCD EFGH'[i];
    // The middle yields no button but still uses up its index, so the other eight lie around a
    // gap.
    return direction ? [button(letter, cell(54, 11, i), actions, { id: direction, fill: COLOURS.green })] : [];
  }),
);

/**
 * Both neighbours are the menu, so going on and going back do the same as the button.
 */
const sights = SIGHTS.map(([picture, sentence]) =>
  stage(
    picture,
    { previous: 'menu', next: 'menu' },
    {},
    heading(sentence),
    card([32, 20, 36, 60]),
    image(picture, [34.5, 22.5, 31, 55], { id: 'sight' }),
    button('Another door', [36, 83, 28, 13], [goTo('menu')], { id: 'back' }),
  ),
);

/** Shapes that answer the finger, a pad to draw on, and every way from one stage to another. */
export const shapes: WrittenLesson = {
  format: 'json',
  theme: themeOf('touch', pictures(...SIGHTS.map(([picture]) => picture)), {
    stage: [plainPage('#f1f7ff'), touch, draw, menu, ...sights],
  }),
};
