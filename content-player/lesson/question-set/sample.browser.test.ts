/*
 * Plays the sample lesson's question set with the plugins' real scripts and acts as a learner, by
 * tapping cards and typing words. `playQuestions` first opens a small lesson, loads the plugins
 * into its page and then renders the sample there, so the classes exist before the set needs them.
 * `QUESTIONS` holds both the input for `answer` and the report expected for it, in the order in
 * which the set asks. The tests compare telemetry, progress, addresses of pictures and sizes of
 * letters.
 */
import { beforeAll, expect, inject, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { FOLDER, LESSON, oneStage, PATIENCE, playLesson, type LessonPlay } from '../../testing/lesson';
import type { Untyped } from '../../testing/plain-launcher';

const SAMPLE = `${inject('platformUrl')}/content-files/every-drop`;
const PLUGINS = '/sample-platform/files/content-plugins';
const UNITS = ['mcq-1.1', 'ftb-1.0', 'mtf-1.1', 'reorder-1.0', 'sequence-1.0'];

/** Runs the plugins' own scripts, as the loader does with those of a package. */
async function loadPlugins(page: Untyped): Promise<void> {
  const { pluginManager } = page.org.drovan.pluginframework;
  for (const name of ['questionset-1.0', ...UNITS.map((unit) => `questionunit.${unit}`)]) {
    const folder = `${PLUGINS}/org.drovan.${name}`;
    const manifest = await (await fetch(`${folder}/manifest.json`)).json();
    const { main, dependencies = [] } = manifest.renderer;
    // Dependencies come before the main script, which may use what they define.
    for (const src of [...dependencies.map((file: { src: string }) => file.src), main]) {
      const isStyle = src.endsWith('.css');
      const element = page.document.createElement(isStyle ? 'link' : 'script');
      Object.assign(element, isStyle ? { rel: 'stylesheet', href: `${folder}/${src}` } : { src: `${folder}/${src}` });
      page.document.head.append(element);
      // Scripts added this way run as soon as they arrive, so waiting for each one is what keeps
      // their order. A file that fails to load rejects and ends the test.
      await new Promise((resolve, reject) => Object.assign(element, { onload: resolve, onerror: reject }));
    }
    // By now the main script has entered its class under the manifest's id. It is registered again
    // together with its manifest.
    pluginManager.registerPlugin(manifest, pluginManager.plugins[manifest.id].p);
  }
}

/** Plays the sample's question set from this folder. What it mixes, it turns round. */
async function playQuestions(basepath = SAMPLE, config = {}): Promise<LessonPlay> {
  const document = await (await fetch(`${SAMPLE}/index.vkml`)).text();
  const lesson = await playLesson(oneStage(''), { files: { 'drops/index.vkml': document }, config });
  await loadPlugins(lesson.window);
  // Fixes the outcome of shuffling, on which the order of the options in `QUESTIONS` depends. It
  // must be set before the content is rendered, and on the lesson's window, which has its own
  // `Math`.
  lesson.window.Math.random = () => 0;
  await lesson.turn(() => lesson.api('renderContent', { ...LESSON, identifier: 'every-drop', basepath }));
  return lesson;
}

/**
 * The results are compared as strings, so the text has to come before the picture, and a card
 * without a picture must have no `image` key.
 */
const shown = (text: string, picture?: string) =>
  JSON.stringify({ text, ...(picture && { image: `/assets/${picture}.png` }) });
/**
 * Counts from one: `['a', 'b']` becomes `[{ 1: 'a' }, { 2: 'b' }]`.
 */
const numbered = (values: string[]) => values.map((value, index) => ({ [index + 1]: value }));

const CHOICES = [
  shown('It has turned into salt', 'salt'),
  shown('It has risen into the air', 'cloud'),
  shown('It has soaked into the bowl', 'bucket'),
];
const LEFT = JSON.stringify(numbered([shown('Sun', 'sun'), shown('Rain', 'rain'), shown('Bucket', 'bucket')]));
const WORDS = ['Save', 'every', 'drop', 'of', 'rain'];
/**
 * In the order shown, which is the reverse of the right one. Reversing the numbered list keeps
 * each step's number, so the expected answer starts with 4, the sun.
 */
const STEPS = [
  shown('A plant drinks the water', 'sprout'),
  shown('Rain falls on the hills', 'rain'),
  shown('Vapour becomes a cloud', 'cloud'),
  shown('The sun warms the sea', 'sun'),
];

/** Each question with the cards to tap or the words to type, and what the platform gets to know. */
const QUESTIONS = [
  {
    ...{ type: 'mcq', title: 'What happens to the water in the bowl?', taps: ['risen'] },
    params: [...numbered(CHOICES), { answer: '{"correct":["2"]}' }],
    resvalues: [{ 2: CHOICES[1] }],
  },
  {
    ...{ type: 'ftb', title: 'Where does the vapour go?', words: ['Cloud', ' rain '] },
    params: [...numbered([shown('cloud'), shown('rain')]), { eval: 'order' }],
    resvalues: numbered([shown('Cloud'), shown('rain')]),
  },
  {
    ...{ type: 'mtf', title: 'Who does what?', taps: ['warms', 'waters', 'saves'] },
    params: [
      { lhs: LEFT },
      {
        rhs: JSON.stringify(
          numbered(['waters the seeds', 'warms the sea', 'saves water for later'].map((text) => shown(text))),
        ),
      },
      { answer: '{"lhs":["1","2","3"],"rhs":["2","1","3"]}' },
    ],
    resvalues: [
      { lhs: LEFT },
      {
        rhs: JSON.stringify(
          numbered(['warms the sea', 'waters the seeds', 'saves water for later'].map((text) => shown(text))),
        ),
      },
    ],
  },
  {
    ...{ type: 'reorder', title: 'Put the words in order', taps: WORDS },
    params: [...numbered(WORDS.map((word) => shown(word))), { answer: '{"seq":["1","2","3","4","5"]}' }],
    resvalues: numbered(WORDS.map((word) => shown(word))),
  },
  {
    ...{ type: 'sequence', title: 'The journey of a drop', taps: ['sun', 'Vapour', 'Rain', 'plant'] },
    params: [...numbered(STEPS), { answer: '{"seq":["4","3","2","1"]}' }],
    resvalues: numbered(STEPS).reverse(),
  },
];

async function answer(lesson: LessonPlay, { taps = [], words = [] }: { taps?: string[]; words?: string[] }) {
  for (const card of taps) await lesson.tap(new RegExp(card));
  const fields = lesson.document.querySelectorAll('input');
  for (const [index, word] of words.entries()) {
    fields[index].value = word;
    // Setting `value` from a script fires no event, so the field has to announce the change
    // itself.
    fields[index].dispatchEvent(new Event('input', { bubbles: true }));
  }
  await lesson.tap('Check');
}

const images = ({ document }: LessonPlay) => [...document.querySelectorAll<HTMLImageElement>('form img')];

// A page may play sound only after a real tap.
beforeAll(() => userEvent.click(document.documentElement));

it('reports every question in its exact form, and ends with the score', async () => {
  const lesson = await playQuestions();
  // The typed answer " rain " is expected back without its spaces, while "Cloud" keeps its capital
  // and still passes.
  for (const question of QUESTIONS) {
    await answer(lesson, question);
    expect(lesson.text()).toContain('Well done!');
    await lesson.tap('Next');
  }
  const expected = QUESTIONS.map(({ type, title, params, resvalues }, index) => ({
    item: {
      ...{ id: `every-drop-${type}`, maxscore: 1, type, exlength: 0, params, uri: '', title },
      ...{ mmc: [], mc: [], desc: 'The water cycle' },
    },
    ...{ index: index + 1, pass: 'Yes', score: 1, resvalues, duration: expect.any(Number) },
  }));
  // Compares the complete data of all five events, so a missing, repeated or reordered report
  // fails too. The duration alone may be any number.
  expect(lesson.events('ASSESS').map(({ edata }) => edata)).toEqual(expected);

  await expect.poll(() => lesson.stage._id, PATIENCE).toBe('done');
  await lesson.tap('Next');
  await expect.poll(() => lesson.text(), PATIENCE).toMatch(/5 \/ 5/);
  await expect.poll(() => lesson.messages, PATIENCE).toEqual(['renderer:question:submitscore']);
});

it('lets a wrong answer be mended, and reports both tries', async () => {
  const lesson = await playQuestions();
  await lesson.tap('Skip');
  // The empty first field is left out of the report, and "rain" keeps its number 2.
  await answer(lesson, { words: ['', 'rain'] });
  expect(lesson.text()).toContain('Not yet.');
  await lesson.tap('Try again');
  // Fills the first field alone; "rain" is still there from the first try, so the second report
  // has both words.
  await answer(lesson, { words: ['cloud'] });
  const tries = lesson.events('ASSESS').map(({ edata }) => [edata['pass'], edata['score'], edata['resvalues']]);
  expect(tries).toEqual([
    ['No', 0, [{ 2: shown('rain') }]],
    ['Yes', 1, numbered([shown('cloud'), shown('rain')])],
  ]);
  await lesson.tap('Back');
  expect(lesson.text()).toContain('1 / 5');
});

it('counts by its share until the learner is past the last question', async () => {
  const lesson = await playQuestions();
  // The set is on the second of three stages.
  const share = () => (Reflect.get(lesson.window, 'logContentProgress')() * 3) / 100 - 1;
  // A third of the lesson, 33.3 percent, gives 33.3 * 3 / 100 - 1 = 0. One answered question of
  // five makes it 40 percent, and the share 0.2.
  expect(share()).toBeCloseTo(0);
  await answer(lesson, QUESTIONS[0]);
  expect(share()).toBeCloseTo(1 / 5);
  await lesson.tap('Next');
  await lesson.tap('Skip');
  expect(share()).toBeCloseTo(2 / 5);
  // Going back lowers the share again: it follows the learner's place in the set.
  await lesson.tap('Back');
  expect(share()).toBeCloseTo(1 / 5);
  // Three skips lead from the second question to the fifth, with four of five behind the learner.
  for (let index = 1; index < QUESTIONS.length - 1; index++) await lesson.tap('Skip');
  expect(share()).toBeCloseTo(4 / 5);
  await lesson.turn('Skip');
  // Past the set the lesson counts as complete: 100 * 3 / 100 - 1 = 2.
  expect(share()).toBeCloseTo(2);
});

it('asks the other questions when one fails', async () => {
  const lesson = await playQuestions();
  const { pluginManager } = (lesson.window as Untyped).org.drovan.pluginframework;
  // Replaces the method on the prototype, so the units that the replay builds will throw. The set
  // then leaves that question out and counts four, starting with the one where words are typed.
  pluginManager.plugins['org.drovan.questionunit.mcq'].p.prototype.buildAnswers = () => {
    throw new Error('No answers today.');
  };
  await lesson.turn(() => lesson.dispatch('renderer:content:replay'));
  expect(lesson.text()).toContain('1 / 4');
  expect(lesson.text()).toContain("doesn't work");
  await answer(lesson, QUESTIONS[1]);
  expect(lesson.text()).toContain('Well done!');
});

it('finds its pictures and sounds in a stream', async () => {
  const lesson = await playQuestions();
  for (let index = 0; index < QUESTIONS.length; index++) {
    // `decode` rejects for a picture that can't be loaded, so a wrong address fails the test here.
    await Promise.all(images(lesson).map((image) => image.decode()));
    if (lesson.button('Listen')) {
      await lesson.tap('Listen');
      const sound = lesson.document.querySelector('audio')!;
      // A position that moves on shows that the sound was found and is playing, which needs the
      // real click made before the tests.
      await expect.poll(() => sound.currentTime, PATIENCE).toBeGreaterThan(0);
      expect(images(lesson).map(({ src }) => src)).toEqual([
        `${SAMPLE}/content-plugins/org.drovan.questionset-1.0/renderer/speaker.svg`,
      ]);
    }
    await lesson.tap('Skip');
  }
});

it('finds them on the device', async () => {
  const lesson = await playQuestions(`${FOLDER}/drops`);
  // The first question's own picture comes first, followed by those of its three choices.
  expect(images(lesson).map(({ src }) => new URL(src).pathname)).toEqual(
    ['sun', 'salt', 'cloud', 'bucket'].map((name) => `${FOLDER}/drops/assets/${name}.png`),
  );
});

it('writes questions and options in letters of at least the set size', async () => {
  const lesson = await playQuestions(SAMPLE, { questionMinFontSize: '3em' });
  const sizes = () =>
    [...lesson.document.querySelectorAll('form p[style]')].map((text) => lesson.window.getComputedStyle(text).fontSize);
  // 3em of 16px letters is 48px. The four paragraphs are the question and its three options.
  expect(sizes()).toEqual(Array(4).fill('48px'));
  await lesson.tap('Skip');
  await lesson.tap('Skip');
  // Two skips on is the matching question: its text and three options on either side make seven.
  expect(sizes()).toEqual(Array(7).fill('48px'));
});
