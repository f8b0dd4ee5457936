/*
 * Builds a lesson of four stages about the water cycle, chained by their next and previous
 * parameters: a film, the same film with buttons, an animated picture with tappable steps, and an
 * ending. The list of steps feeds three things at once: the data file that the grid shows, the
 * slots of the sound file, and the phrases to be spoken in it. They share ids and order, so a step
 * is changed in that list alone.
 */
import {
  button,
  card,
  COLOURS,
  heading,
  holding,
  image,
  inline,
  loading,
  on,
  part,
  pictures,
  plainPage,
} from './parts';
import { run, sounds, stage, text, themeOf, WHOLE, type WrittenLesson } from './parts';

/**
 * The sound is both the id of a slot in the sound file and the first word spoken there: the first
 * step is heard as "one. The sun warms the sea."
 */
const STEPS = [
  ['one', 'The sun warms the sea.'],
  ['two', 'Vapour forms a cloud.'],
  ['three', 'Rain falls on the hills.'],
  ['four', 'Rivers run to the sea.'],
].map(([sound, fact], i) => ({ number: String(i + 1), sound, fact }));
/** Milliseconds of the one sound file for each step. */
const SLOT = 3500;
/**
 * Doesn't start by itself; the first film overrides this by setting autoplay after the spread.
 */
const VIDEO = { type: 'video/mp4', autoplay: false, controls: true };

// A film that is streamed takes the whole stage, so this one has no buttons beside it.
const film = stage(
  'film',
  { next: 'closely' },
  {},
  heading('The Journey of Water'),
  part('video', [15, 22, 70, 70], { asset: 'water', ...VIDEO, autoplay: true }),
);

/**
 * The card and the question lie beneath the clip, in the same box, because parts are stacked in
 * the order given. Hide uncovers them, and pauses the clip first so that it doesn't play on
 * unseen.
 */
const closely = stage(
  'closely',
  { previous: 'film', next: 'cycle' },
  {},
  heading('Stop the film when it rains'),
  card([11, 26, 56, 56]),
  text('Can you tell the journey without looking?', [14, 26, 50, 56]),
  part('video', [11, 26, 56, 56], { id: 'clip', asset: 'clip', ...VIDEO }),
  button('Play', [70, 22, 19, 14], [run('play', 'clip')], { id: 'play', fill: COLOURS.green }),
  button('Pause', [70, 39, 19, 14], [run('pause', 'clip')], { id: 'pause', fill: COLOURS.red }),
  button('Hide', [70, 56, 19, 14], [run('pause', 'clip'), { command: 'hideHtmlElements' }], { id: 'hide' }),
  button('Show', [70, 73, 19, 14], [{ command: 'showHtmlElements' }], { id: 'show' }),
);

/**
 * The second leg ends on the box in which the cloud is first placed, x 26, y 8 and 16 by 16, so
 * the loop starts over without a jump. Change both together.
 */
const drift = [
  { duration: 6000, ease: 'sineInOut', ...inline({ x: 58, y: 3, w: 26, h: 26 }) },
  { duration: 6000, ease: 'sineInOut', ...inline({ x: 26, y: 8, w: 16, h: 16 }) },
];
/**
 * Swells to 1.15 and returns to 1, keeping the sun's own box, so that a loop ends where it began.
 */
const pulse = [1.15, 1].map((scale) => ({
  duration: 1500,
  ease: 'sineInOut',
  ...inline({ x: 11, y: 5, w: 12, h: 21.3, scaleX: scale, scaleY: scale }),
}));

/**
 * The sound is looked up through the grid's variable step, so one action serves all four cells.
 */
const sayStep = { command: 'play', asset_model: 'step.sound' };

/**
 * The coast comes first to lie behind the sun and cloud, whose assets the animations name. Tapped
 * sounds are named by data alone, hence the explicit loading of the sound file.
 */
const cycle = stage(
  'cycle',
  { previous: 'closely', next: 'more' },
  {
    ...loading('steps'),
    event: on(
      'enter',
      { type: 'animation', asset: 'cloud', tween: { id: 'drift', loop: true, widthChangeEvent: true, to: drift } },
      { type: 'animation', asset: 'sun', tween: { id: 'pulse', loop: true, to: pulse } },
    ),
  },
  image('coast', WHOLE),
  image('sun', [11, 5, 12, 21.3]),
  image('cloud', [26, 8, 16, 16]),
  part(
    'grid',
    [10, 67, 80, 29],
    holding(
      { iterate: 'facts.steps', var: 'step', cols: 2, marginX: 2, marginY: 6, event: on('click', sayStep) },
      card(WHOLE),
      text('', [2, 0, 10, 100], { model: 'step.number', fontsize: 170, weight: 'bold', color: COLOURS.blue }),
      text('', [13, 0, 86, 100], { model: 'step.fact', fontsize: 135, align: 'left' }),
    ),
  ),
  text('Tap a step to hear it.', [10, 57, 40, 9], { fontsize: 52, align: 'left' }),
);

/**
 * Plays or pauses the sound file by its own id, not a single slot. It has no next parameter, being
 * the last stage.
 */
const more = stage(
  'more',
  { previous: 'cycle' },
  loading('steps'),
  heading('The same water, again and again'),
  image('cloud', [15, 34, 30, 30]),
  button('Listen or pause', [53, 26, 34, 15], [run('togglePlay', 'steps')], { id: 'listen', fill: COLOURS.green }),
  button('Read more', [53, 46, 34, 15], [{ command: 'external', href: 'https://en.wikipedia.org/wiki/Water_cycle' }]),
  button('Finish', [53, 66, 34, 15], [{ command: 'windowEvent' }, { command: 'defaultNext' }], { id: 'finish' }),
);

/**
 * A slot is cut 300 ms before the next begins: the third starts at 7000 and ends at 10200, ahead
 * of the fourth at 10500. The phrases start at the same multiples, so a phrase must fit into 3200
 * ms.
 */
const audioSprite = STEPS.map(({ sound }, i) => ({ id: sound, startTime: i * SLOT, duration: SLOT - 300 }));

/** A film, a cloud that drifts for ever, and four steps that are spoken from one sound file. */
export const journey: WrittenLesson = {
  format: 'vkml',
  theme: themeOf(
    'film',
    [
      ...pictures('coast', 'sun', 'cloud'),
      ...['water', 'clip'].map((id) => ({ id, src: 'assets/water.mp4', type: 'video' })),
      { ...sounds('steps')[0], type: 'audiosprite', data: { audioSprite } },
    ],
    {
      controller: { name: 'facts', type: 'data', id: 'facts' },
      stage: [plainPage('#eaf6fd'), film, closely, cycle, more],
    },
  ),
  streamed: ['water'],
  data: { 'data/facts.json': { steps: STEPS } },
  speech: { steps: { language: 'en', phrases: STEPS.map(({ sound, fact }, i) => [i * SLOT, `${sound}. ${fact}`]) } },
};
