/*
 * Builds a lesson on plants from three rounds of questions, with a result stage before the last
 * one. choice(), blank() and match() make items that name their layout in `template`, and
 * templates holds one layout for each of those ids. A question stage loops over a controller, puts
 * the current question in `item` and embeds the layout that fits it. The large set travels as a
 * data file, while the first and last questions sit inline in their controllers.
 */
import type { Json } from '../../http';
import { button, card, COLOURS, goTo, heading, holding, image, inline, itemSets, loading, on, part } from './parts';
import { pictures, plainPage, run, stage, text, themeOf, WHOLE, wordCards, write, type WrittenLesson } from './parts';

/**
 * The theme declares its pictures from this list and the question stages load the same ones, so a
 * picture named in a new question has to be added here as well.
 */
const THINGS = 'mango carrot rice cotton tree shirt chair rope spoon bucket egg salt'.split(' ');

const pictured = (asset: string) => ({ type: 'image', asset, text: asset[0].toUpperCase() + asset.slice(1) });

/** Each right answer is worth a point. */
const choice = (title: string, right: string[], wrong: string[]): Json => ({
  ...{ type: right.length > 1 ? 'mmcq' : 'mcq', template: 'choice', title, max_score: right.length },
  options: [...wrong, ...right].sort().map((name) => {
    // With rice and mango both right, each scores 1, which adds up to that question's max_score of
    // 2. Sorting by name has already mixed right and wrong, so the right ones do not all stand at
    // the end.
    const answer = right.includes(name);
    return { value: pictured(name), answer, score: Number(answer) };
  }),
});

/**
 * The key `ans1` has to equal the id of the input in the blank template. `value` holds several
 * wordings in one string, parted by commas.
 */
const blank = (title: string, picture: string, value: string): Json => ({
  ...{ type: 'ftb', template: 'blank', title, picture, max_score: 1 },
  ...{ answer: { ans1: { value, score: 1 } }, model: {} },
});

/**
 * A word's `answer` is the index of the picture from the same pair: Jute carries 2 because the
 * rope is at index 2. Three pairs give a max_score of 3.
 */
const match = (title: string, pairs: [picture: string, word: string][]): Json => ({
  ...{ type: 'mtf', template: 'match', title, max_score: pairs.length, partial_scoring: true },
  lhs_options: pairs.map(([picture], index) => ({ value: pictured(picture), index })),
  rhs_options: pairs.map(([, asset], answer) => ({ value: { type: 'text', asset }, answer })),
});

const verdict = (min: number, max: number, asset: string) => ({
  range: { min, max },
  message: { type: 'text', asset },
});

/**
 * The number before each list says how many of its questions are drawn: 2 of 3, 1 of 1, 1 of 2 and
 * 1 of 1, so five out of seven. Whichever they are, the full score is 2 + 2 + 1 + 3 = 8, since
 * questions within one list are worth the same.
 */
const QUESTIONS = itemSets(
  {
    choice: [
      2,
      [
        choice('Which of these grows on a tree?', ['mango'], ['salt', 'egg', 'carrot']),
        choice('Which of these is a root?', ['carrot'], ['mango', 'rice', 'cotton']),
        choice('Which of these is made of wood?', ['chair'], ['spoon', 'bucket', 'shirt']),
      ],
    ],
    several: [1, [choice('Choose two foods from plants.', ['rice', 'mango'], ['egg', 'salt'])]],
    blank: [
      1,
      [
        blank('Cotton gives us ______ to wear.', 'cotton', 'cloth,clothes,shirts'),
        blank('A tree makes food in its green ______.', 'tree', 'leaves,leaf'),
      ],
    ],
    match: [
      1,
      [
        match('What is it made from? Drag the words.', [
          ['chair', 'Wood'],
          ['shirt', 'Cotton'],
          ['rope', 'Jute'],
        ]),
      ],
    ],
  },
  {
    subject: 'EVS',
    feedback: [
      verdict(0, 59, 'Look at the plants near you and try again.'),
      verdict(60, 100, 'Well done, you know your plants!'),
    ],
  },
);

const question = heading('', { model: 'item.title', fontsize: 64 });

/**
 * Four columns suit the choice questions here, as right and wrong names together make four in
 * each.
 */
const choices = holding(
  { options: 'options', layout: 'table', cols: 4, marginX: 1, padX: 5, padY: 4 },
  card(WHOLE),
  part('image', [8, 6, 84, 62], { model: 'option.value.asset' }),
  text('', [0, 72, 100, 22], { model: 'option.value.text', fontsize: 330 }),
);

/**
 * snapY is 72 because the pale strip for the word starts there, below the picture. Change the two
 * together.
 */
const targets = holding(
  { options: 'lhs_options', layout: 'table', cols: 3, marginX: 2, snapX: 0, snapY: 72 },
  card(WHOLE),
  part('image', [17, 6, 66, 61], { model: 'option.value.asset' }),
  card([0, 72, 100, 28], { fill: '#eef2f6' }),
);

/**
 * The word cards share x 13 and width 74 with the pictures above them, and both have three
 * columns, so words and targets line up.
 */
const templates = [
  holding(
    { id: 'choice' },
    question,
    part('mcq', WHOLE, holding({ model: 'item' }, part('options', [10, 26, 80, 46], choices))),
  ),
  holding(
    { id: 'match' },
    question,
    part(
      'mtf',
      WHOLE,
      holding({ model: 'item' }, part('options', [13, 20, 74, 46], targets), wordCards([13, 69, 74, 13], 3, 250)),
    ),
  ),
  holding(
    { id: 'blank' },
    question,
    part('image', [18, 26, 22, 39], { model: 'item.picture' }),
    part('input', [45, 38, 36, 15], { id: 'ans1', type: 'text', class: 'inputText', model: 'item.ans1', fontsize: 64 }),
  ),
];

const asking = (controller: string) => ({ iterate: controller, var: 'item', ...loading(...THINGS) });
/**
 * Here 'item' is the loop variable that asking() declares, not the id of a layout.
 */
const currentItem = part('embed', WHOLE, { template: 'item', 'var-item': 'item' });

/**
 * The overlay's own submit and verdicts are off, so Check runs the evaluation itself. Its success
 * and failure names must match the two handlers above, which write into the `reply` parameter that
 * the text shows.
 */
const warmUp = stage(
  'warmUp',
  {
    next: 'quiz',
    overlayGoodJob: 'off',
    overlayTryAgain: 'off',
    overlaySubmit: 'off',
    reply: 'Tap a picture, then check it.',
  },
  {
    ...asking('first'),
    event: [
      on('correct_answer', ...write('reply', 'Right! Now go on.')),
      on('wrong_answer', ...write('reply', 'No, look once more.')),
    ],
  },
  currentItem,
  text('', [11, 79, 54, 13], { id: 'reply', param: 'reply' }),
  button('Check', [68, 79, 21, 13], [run('eval', 'warmUp', { success: 'correct_answer', failure: 'wrong_answer' })], {
    id: 'validate',
  }),
);

/**
 * The summary finds the questions by the controller's name, `q`, and the reset by its id,
 * `plants`. The reset comes before the jump, so that the quiz is not entered with the old answers.
 */
const result = stage(
  'result',
  { previous: 'quiz', next: 'last' },
  {},
  image('tree', [38, 6, 24, 43]),
  part('summary', [12, 52, 76, 22], {
    controller: 'q',
    fontsize: 72,
    color: COLOURS.green,
    align: 'center',
    valign: 'middle',
  }),
  button('Look again', [20, 79, 28, 13], [{ command: 'reset', cType: 'items', controller: 'plants' }, goTo('quiz')], {
    id: 'again',
  }),
  button('From the start', [52, 79, 28, 13], [run('restart', 'theme')], { id: 'restart' }),
);

/**
 * One name serves as controller name, id and key of the set. `more` is spread last, so it can add
 * settings or replace the subject.
 */
const single = (name: string, item: Json, more?: Json): Json => ({
  ...{ name, type: 'items', id: name },
  ...inline(itemSets({ [name]: [1, [item]] }, { subject: 'EVS', ...more })),
});

/** A quiz: one question that the lesson answers itself, five of all kinds drawn at random, and one without a verdict. */
export const plants: WrittenLesson = {
  format: 'vkml',
  theme: themeOf('warmUp', pictures(...THINGS), {
    controller: [
      single('first', choice('Which of these is a plant?', ['tree'], ['egg', 'spoon', 'bucket'])),
      { name: 'q', type: 'items', id: 'plants' },
      single('last', choice('One for the road: which is a grain?', ['rice'], ['salt', 'carrot', 'cotton']), {
        showImmediateFeedback: false,
      }),
    ],
    template: templates,
    stage: [
      plainPage('#f2faf1'),
      warmUp,
      stage('quiz', { previous: 'warmUp', next: 'result' }, asking('q'), currentItem),
      result,
      stage('last', { previous: 'result' }, asking('last'), currentItem),
    ],
  }),
  data: { 'items/plants.json': QUESTIONS },
};
