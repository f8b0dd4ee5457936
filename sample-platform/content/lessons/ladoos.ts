/*
 * Builds a lesson of three stages, chained by next and previous: counting ladoos on a tray,
 * dragging them into a box, and finding the child who has the most. What is shown depends on
 * parameters: an action sets one, then refreshes the elements that read it by their ids. The last
 * stage also draws on the list of children, which supplies its grid, its hint and its pictures.
 */
import { button, card, COLOURS, heading, holding, image, inline, loading, on, part, pictures } from './parts';
import { plainPage, run, sounds, stage, text, themeOf, WHOLE, write, type WrittenLesson } from './parts';

/**
 * Ravi's 6 has to remain the highest share, because the number 6 in the controller's data and the
 * words of praise are written out separately.
 */
const KIDS = [
  { name: 'Mina', picture: 'mina', share: 3 },
  { name: 'Ravi', picture: 'ravi', share: 6 },
  { name: 'Zoya', picture: 'zoya', share: 4 },
];
/**
 * Leaves out the count, which each placeholder adds from its own source: a parameter of the stage
 * or the content, or the child's share.
 */
const LADOOS = { type: 'gridLayout', asset: 'ladoo' };
const ring = run('play', 'bell');
/**
 * Comes after the action that changes n. The plate and the number both show n and would keep the
 * old value without a refresh.
 */
const recount = [run('refresh', 'plate'), run('refresh', 'number'), ring];

/**
 * The set with the id bag offers 2, 5 and 10 for n. One button asks for an increment of 1 with 13
 * as the maximum, the other for the next value, and both act on that same set.
 */
const count = stage(
  'count',
  { next: 'pack' },
  { set: { id: 'bag', param: 'n', scope: 'stage', 'ev-value': '[2,5,10]' }, audio: { asset: 'bell' } },
  heading('How many ladoos are on the tray?'),
  card([11, 23, 52, 54]),
  part('placeholder', [13, 26, 48, 48], { id: 'plate', ...LADOOS, 'param-count': 'stage.n' }),
  text('', [65, 23, 24, 54], { id: 'number', param: 'n', fontsize: 300, weight: 'bold', color: COLOURS.red }),
  button(
    'One more',
    [11, 82, 25, 13],
    [run('set', 'bag', { param: 'n', scope: 'stage', 'param-incr': 1, 'param-max': 13 }), ...recount],
    { id: 'more', fill: COLOURS.green },
  ),
  button(
    'Another tray',
    [38, 82, 25, 13],
    [run('set', 'bag', { param: 'n', scope: 'stage', 'param-index': 'next' }), ...recount],
    { id: 'other' },
  ),
);

/**
 * The box comes before the ladoos and the lid, so it lies behind what is dragged onto it, and both
 * find it by its id. Starting again reloads the whole stage.
 */
const pack = stage(
  'pack',
  { previous: 'count', next: 'share' },
  { set: { param: 'packed', scope: 'content', value: 6 } },
  heading('Fill the box, then put on the lid'),
  card([11, 23, 34, 40]),
  card([53, 23, 36, 52], { id: 'box', fill: '#fff3d6', stroke: '#c98a2b', 'stroke-width': 5, snapX: 0.1, snapY: 0.1 }),
  part('placeholder', [13, 26, 30, 35], {
    ...LADOOS,
    'param-count': 'content.packed',
    enabledrag: true,
    snapTo: 'box',
  }),
  image('lid', [10, 70, 36, 20], { enableDrag: true, snapTo: 'box' }),
  button('Start again', [58, 82, 26, 13], [run('reload', 'pack', { effect: 'fadeIn', duration: 200 })], {
    id: 'again',
  }),
);

/**
 * The tapped child's share must be stored first, since the conditions after it compare it with the
 * highest. Mina's 3 is below 6 and asks for another count; Ravi's 6 equals it and brings praise
 * and the bell. The condition is put on every single action, as changing the words takes both a
 * set and a refresh.
 */
const choose = [
  run('set', 'answer', { param: 'chosen', scope: 'app', 'ev-model': 'kid.share' }),
  ...write('answer', 'Count again. Who has more?').map((action) => ({ ...action, 'ev-if': 'app.chosen < stage.most' })),
  ...[...write('answer', 'Yes! Ravi has the most.'), ring].map((action) => ({
    ...action,
    'ev-if': 'app.chosen == stage.most',
  })),
];

/** The hint answers `show`, `hide` and `toggleShow` itself: by the figures that it holds. */
const hint = holding(
  {
    id: 'hint',
    set: { param: 'children', scope: 'parent', value: KIDS.length },
    event: ['show', 'hide', 'toggleShow'].map((type) => on(type, ...KIDS.map(({ name }) => run(type, `of${name}`)))),
  },
  ...KIDS.map(({ name, share }, i) =>
    text(String(share), [i * 34.5 + 22, 0, 8, 100], {
      id: `of${name}`,
      visible: false,
      fontsize: 110,
      color: COLOURS.red,
    }),
  ),
);

/**
 * The highest share is added to the stage's other parameters, where the conditions of a tap read
 * it. The hint has the same left edge and width as the grid and comes after it, so its figures, at
 * 22, 56.5 and 91 percent, lie over the three columns. The children's pictures are named by data
 * alone and so are loaded explicitly.
 */
const share = stage(
  'share',
  { previous: 'pack', answer: 'Tap the child.' },
  {
    ...loading('ladoo', 'bell', ...KIDS.map(({ picture }) => picture)),
    param: [{ name: 'most', model: 'fair.most' }],
    event: on('enter', run('hide', 'hint')),
  },
  heading('Who has the most ladoos?'),
  part(
    'grid',
    [11, 21, 78, 58],
    holding(
      { iterate: 'fair.kids', var: 'kid', cols: 3, marginX: 3, event: on('click', ...choose) },
      card(WHOLE),
      part('image', [28, 3, 44, 33], { model: 'kid.picture' }),
      text('', [0, 37, 100, 14], { model: 'kid.name', fontsize: 240 }),
      part('placeholder', [8, 54, 84, 42], { ...LADOOS, 'model-count': 'kid.share' }),
    ),
  ),
  part('g', [11, 22, 78, 12], hint),
  text('', [11, 82, 58, 13], { id: 'answer', param: 'answer' }),
  button('Help me', [71, 82, 18, 13], [run('toggleShow', 'hint')], { id: 'help' }),
);

/** Counting, dragging and comparing. */
export const ladoos: WrittenLesson = {
  format: 'vkml',
  theme: themeOf(
    'count',
    [
      ...pictures('ladoo', 'lid', ...KIDS.map(({ picture }) => picture)),
      ...sounds('bell'),
      { id: 'fair', src: 'data/fair.json', type: 'json' },
    ],
    {
      controller: { name: 'fair', type: 'data', id: 'fair', ...inline({ kids: KIDS, most: 6 }) },
      stage: [plainPage('#fff8ec'), count, pack, share],
    },
  ),
  data: { 'data/fair.json': { kids: KIDS } },
};
