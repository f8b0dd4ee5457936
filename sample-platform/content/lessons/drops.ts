/*
 * Builds a lesson whose main stage holds one question of each of five kinds, followed by a closing
 * stage. The questions are prepared as records with their data and settings packed as JSON, and
 * the set takes them as its children. The theme's media list then names the plugins, pictures and
 * sound that the questions refer to, so a new kind or picture has to be added there as well.
 */
import type { Json } from '../../http';
import { at, heading, image, inline, pictures, plainPage, plugin, sounds, stage, text, themeOf, WHOLE } from './parts';
import type { WrittenLesson } from './parts';

/**
 * Serves twice, as the id of the plugin in the media list and as the name of the element on the
 * stage, so the two can't drift apart.
 */
const ID = 'org.drovan.questionset';
/** The kinds of question, each with the version of its plugin. */
const UNITS = { mcq: '1.1', ftb: '1.0', mtf: '1.1', reorder: '1.0', sequence: '1.0' };

/**
 * Used for a question's pluginId and for the plugin's entry in the media list, which have to
 * agree: mcq gives org.drovan.questionunit.mcq in both.
 */
const unitId = (type: string) => `org.drovan.questionunit.${type}`;

/** An answer, or a question, with the picture of this name. */
const shown = (words: string, picture?: string): Json => ({
  text: `<p>${words}</p>`,
  ...(picture && { image: `/assets/${picture}.png` }),
});

/**
 * The version comes from UNITS, as it does in the media list. Data and settings become separate
 * JSON texts, since they are nested too deeply to be attributes.
 */
const question = (type: keyof typeof UNITS, title: string, data: Json): Json => ({
  ...{ id: `every-drop-${type}`, type, pluginId: unitId(type), pluginVer: UNITS[type] },
  data: inline(data),
  config: inline({ metadata: { title, description: 'The water cycle', max_score: 1 } }),
});

/**
 * Positions count from 1. In the match, mapIndex 2 joins "waters the seeds" to Rain, the second on
 * the left; in the gaps, [[1]] stands for "cloud", the first answer. The left side of the match
 * makes its picture names from the words in lower case, so renaming Bucket would also change the
 * file it asks for.
 */
const QUESTIONS = [
  question('mcq', 'What happens to the water in the bowl?', {
    question: shown('A bowl of water stands in the sun. In the evening there is less water in it. Why?', 'sun'),
    options: [
      shown('It has turned into salt', 'salt'),
      { ...shown('It has risen into the air', 'cloud'), isCorrect: true },
      shown('It has soaked into the bowl', 'bucket'),
    ],
  }),
  question('ftb', 'Where does the vapour go?', {
    question: shown('Vapour cools high up in the air and becomes a [[1]]. From there it falls as [[2]].', 'cloud'),
    answer: ['cloud', 'rain'],
  }),
  question('mtf', 'Who does what?', {
    question: shown('Who does what? Tap the partner of each picture.'),
    option: {
      optionsLHS: ['Sun', 'Rain', 'Bucket'].map((text) => ({ text, image: `/assets/${text.toLowerCase()}.png` })),
      optionsRHS: [
        { text: 'waters the seeds', mapIndex: 2 },
        { text: 'warms the sea', mapIndex: 1 },
        { text: 'saves water for later', mapIndex: 3 },
      ],
    },
  }),
  question('reorder', 'Put the words in order', {
    question: { ...shown('Listen, then tap the words in their order.'), audio: '/assets/en2.mp3' },
    sentence: 'Save every drop of rain',
  }),
  question('sequence', 'The journey of a drop', {
    question: shown('A drop leaves the sea. What comes first, and what next?', 'coast'),
    options: [
      { ...shown('The sun warms the sea', 'sun'), sequenceOrder: 1 },
      { ...shown('Vapour becomes a cloud', 'cloud'), sequenceOrder: 2 },
      { ...shown('Rain falls on the hills', 'rain'), sequenceOrder: 3 },
      { ...shown('A plant drinks the water', 'sprout'), sequenceOrder: 4 },
    ],
  }),
];

/** A question set, which brings its own plugins. */
export const drops: WrittenLesson = {
  format: 'vkml',
  theme: themeOf(
    'questions',
    [
      plugin(ID, '1.0'),
      ...Object.entries(UNITS).map(([type, ver]) => plugin(unitId(type), ver)),
      ...pictures('sun', 'salt', 'cloud', 'bucket', 'rain', 'coast', 'sprout'),
      ...sounds('en2'),
    ],
    {
      stage: [
        plainPage('#e8f5fc'),
        stage('questions', { next: 'done' }, { [ID]: { ...at(WHOLE), id: 'set', 'org.drovan.question': QUESTIONS } }),
        stage(
          'done',
          { previous: 'questions' },
          {},
          heading('Every drop comes back'),
          image('rain', [39, 24, 22, 39]),
          text('From the sea to the roots, and back again.', [14, 70, 72, 16]),
        ),
      ],
    },
  ),
};
