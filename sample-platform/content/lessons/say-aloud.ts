/*
 * Lets a learner choose a language, hear two lines and record them, and then build sentences by
 * dragging words. The choice is kept in the app parameter `lang`, which decides the controller
 * that supplies the line on both speaking stages. Each speaking stage is driven by events: a
 * recorder command names the event for success and for failure, and the handlers change the note
 * and the stop button. The sentence part exists twice, and the ready stage leads to the version
 * that can be judged.
 */
import type { Json } from '../../http';
import {
  button,
  card,
  COLOURS,
  goTo,
  heading,
  holding,
  image,
  inline,
  itemSets,
  loading,
  on,
  part,
  pictures,
} from './parts';
import { plainPage, run, sounds, stage, text, themeOf, WHOLE, wordCards, write, type WrittenLesson } from './parts';

/**
 * A language needs a line for each speaking stage, at present two. The code also forms ids: `hi`
 * with 1 gives `hi1`, which names a controller, a sound and an entry in speech.
 */
const LANGUAGES = [
  { code: 'hi', name: 'हिन्दी', lines: ['पानी ही जीवन है।', 'वर्षा की प्रत्येक बूँद बचाओ।'] },
  { code: 'en', name: 'English', lines: ['Water is life.', 'Save every drop of rain.'] },
  { code: 'ur', name: 'اردو', lines: ['پانی ہی زندگی ہے۔', 'بارش کا ہر قطرہ بچاؤ۔'] },
];
/** The words of a sentence as they are dealt, and the orders that are right, the usual one first. */
const SENTENCES = [
  { words: 'water daily we drink', orders: ['we drink water daily', 'daily we drink water'] },
  { words: 'है पानी बहता में नदी', orders: ['नदी में पानी बहता है', 'पानी नदी में बहता है'] },
];

/**
 * Hindi is set on entry, so the speaking stages find a line even if the learner goes on without
 * tapping a language. The buttons start at 13, 38.5 and 64 and are 23 wide, which leaves 13 free
 * on both sides.
 */
const welcome = stage(
  'welcome',
  { next: 'say1' },
  { set: { param: 'lang', scope: 'app', value: 'hi' } },
  heading('Say It Aloud'),
  image('microphone', [41, 21, 18, 32]),
  text('In which language will you speak?', [12, 56, 76, 12]),
  ...LANGUAGES.map(({ code, name }, i) =>
    button(
      name,
      [13 + i * 25.5, 73, 23, 17],
      [run('set', 'welcome', { param: 'lang', scope: 'app', 'param-value': code }), goTo('say1')],
      {
        id: code,
        fontsize: code === 'ur' ? 84 : 60,
      },
    ),
  ),
);

function say(number: number, previous: string, next: string): Json {
  const id = `say${number}`;
  // The controllers all bear the name `line`, and their conditions exclude one another, so the
  // texts below can bind to `line.words` whatever the language. Stages count from 1 and lines from
  // 0, hence the subtraction.
  const controller = LANGUAGES.map(({ code, lines }) => ({
    ...{ name: 'line', type: 'data', id: code + number, 'ev-if': `app.lang == '${code}'` },
    ...inline({ model: [{ words: lines[number - 1], sound: code + number }] }),
  }));
  // `after` names the playback that is started with the id `hear`, so the judging waits until the
  // learners have heard themselves.
  const check = run('processRecord', id, {
    'data-lineindex': number,
    success: 'well',
    failure: 'again',
    after: 'hear',
  });
  // The stop button is shown only once recording has begun, and both outcomes of stopping hide it
  // again. Without that, a failed stop would leave it lying over the microphone.
  const event = [
    on('rec_on', ...write('note', 'Speak now…'), run('show', 'stop')),
    on('rec_no', ...write('note', 'Allow the microphone, then tap it again.')),
    on(
      'rec_stopped',
      ...write('note', 'This is your voice.'),
      run('hide', 'stop'),
      run('play', 'current_rec', { id: 'hear' }),
      check,
    ),
    on('rec_stop_failed', ...write('note', 'That was not recorded. Try again.'), run('hide', 'stop')),
    on('well', ...write('note', 'Well spoken!')),
    on('again', ...write('note', 'Listen once more, and try again.')),
  ];
  const record = run('startRecord', id, { timeout: 5000, success: 'rec_on', failure: 'rec_no' });
  const stop = run('stopRecord', id, { success: 'rec_stopped', failure: 'rec_stop_failed' });
  // The stop picture has the same box as the microphone and comes after it, so it takes its place
  // while recording. The two events of stopping are also listed in appEvents, and a new name has
  // to be changed there too.
  return stage(
    id,
    { previous, next, note: 'Listen first. Then tap the microphone.' },
    {
      controller,
      event,
      appEvents: { list: 'rec_stopped, rec_stop_failed' },
      ...loading(...LANGUAGES.map(({ code }) => code + number)),
    },
    card([12, 12, 76, 28]),
    text('', [12, 12, 76, 28], { model: 'line.words', fontsize: 100 }),
    image('ear', [29, 46, 16, 28.4], { event: on('click', { command: 'play', asset_model: 'line.sound' }) }),
    image('microphone', [55, 46, 16, 28.4], { event: on('click', record) }),
    image('stop', [55, 46, 16, 28.4], { visible: false, event: on('click', stop) }),
    text('', [12, 80, 76, 13], { id: 'note', param: 'note' }),
  );
}

/** As "order" every right order counts. As "mtf", which needs no plugin, only the usual one does. */
function sentences(type: 'order' | 'mtf'): Json {
  const items = SENTENCES.map(({ words, orders }) => {
    // Answers are positions in the usual order: for "we drink water daily" the dealt words water,
    // daily, we, drink get 2, 3, 0, 1. A word may occur only once in a sentence, as indexOf would
    // give both copies the same place.
    const usual = orders[0].split(' ');
    // Only the first word of the usual order scores, so the scores add up to the max_score of 1.
    // The template id follows the number of words, and a sentence of another length needs its own
    // template() in the theme.
    return {
      ...{ type, orders, template: `order${usual.length}`, title: 'Put the words in order', max_score: 1 },
      lhs_options: usual.map((_, index) => ({ index, value: { type: 'text', asset: index + 1, resvalue: index + 1 } })),
      rhs_options: words.split(' ').map((word) => ({
        value: { type: 'text', asset: word, resvalue: word },
        ...{ answer: usual.indexOf(word), score: Number(word === usual[0]) },
      })),
    };
  });
  return {
    name: type,
    type: 'items',
    id: type,
    ...inline(itemSets({ [type]: [items.length, items] }, { shuffle: false })),
  };
}

/**
 * The font size grows with the columns, 320 for four and 400 for five, as the slots get narrower.
 */
const slots = (cols: number) =>
  holding(
    { options: 'lhs_options', layout: 'table', cols, marginX: 2, snapX: 0, snapY: 0 },
    card(WHOLE),
    text('', WHOLE, { model: 'option.value.asset', fontsize: cols * 80, color: '#66727f' }),
  );

const template = (cols: number) =>
  holding(
    { id: `order${cols}` },
    heading('', { model: 'item.title' }),
    part(
      'mtf',
      WHOLE,
      holding(
        { model: 'item' },
        part('options', [11, 27, 78, 18], slots(cols)),
        wordCards([11, 57, 78, 18], cols, cols * 90),
      ),
    ),
  );

// The plugin that judges "order" says by this parameter that it is there.
const begin = [
  goTo('order', { 'ev-if': 'app.canJudgeOrder == true' }),
  goTo('mtf', { 'ev-if': 'app.canJudgeOrder != true' }),
];

/**
 * The overlay's next button is off because the way forward depends on a condition. The two jumps
 * in begin exclude each other, and without the parameter the learner gets `mtf`.
 */
const ready = stage(
  'ready',
  { previous: 'say2', next: 'mtf', overlayNext: 'off' },
  {},
  heading('Now build a sentence'),
  text('The words are mixed up. Drag each one to its place.', [18, 28, 64, 30], { fontsize: 68 }),
  button('Begin', [38, 68, 24, 16], begin, { id: 'begin', fill: COLOURS.green }),
);

/**
 * The type is at once stage id, controller name and target of a jump, so these must stay equal.
 * Both stages lead to `done`, and a learner passes through one of them.
 */
const ordering = (type: string) =>
  stage(
    type,
    { previous: 'ready', next: 'done' },
    { iterate: type, var: 'item' },
    part('embed', WHOLE, { template: 'item', 'var-item': 'item' }),
  );

/**
 * Going back leads to `ready`, since either of the two sentence stages may have come before.
 */
const done = stage(
  'done',
  { previous: 'ready' },
  {},
  heading('शाबाश! Well done!'),
  image('star', [39, 24, 22, 39]),
  button('Finish', [22, 72, 26, 15], [{ command: 'defaultNext' }], { id: 'finish', fill: COLOURS.green }),
  button('Leave', [52, 72, 26, 15], [{ command: 'startPelma' }], { id: 'leave' }),
);

/**
 * The keys run from `hi1` to `ur2` and also supply the theme's list of sounds. Each line is a
 * single phrase starting at 0.
 */
const speech = Object.fromEntries(
  LANGUAGES.flatMap(({ code, lines }) =>
    lines.map((line, i) => [code + (i + 1), { language: code, phrases: [[0, line] as [number, string]] }]),
  ),
);

/** Listen, record, hear yourself; then put words in order. */
export const sayAloud: WrittenLesson = {
  format: 'vkml',
  theme: themeOf('welcome', [...pictures('ear', 'microphone', 'stop', 'star'), ...sounds(...Object.keys(speech))], {
    controller: [sentences('order'), sentences('mtf')],
    template: [template(4), template(5)],
    stage: [
      plainPage('#f8f4ff'),
      ...[welcome, say(1, 'welcome', 'say2'), say(2, 'say1', 'ready')],
      ...[ready, ordering('order'), ordering('mtf'), done],
    ],
  }),
  speech,
};
