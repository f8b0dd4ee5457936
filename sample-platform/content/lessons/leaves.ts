/*
 * Builds a test of five questions on a single stage, which iterates over them and shows the
 * current one's title and options. The questions are made with marks on each option, numbered by
 * itemSets and stored as JSON in the controller, from where the stage reads them through the
 * variable item.
 */
import type { Json } from '../../http';
import { card, heading, holding, inline, itemSets, part, plainPage, stage, text, themeOf, WHOLE } from './parts';
import type { WrittenLesson } from './parts';

/** The right answers share the marks. */
const choice = (title: string, description: string, marks: number, right: string[], wrong: string[]): Json => ({
  ...{ type: right.length > 1 ? 'mmcq' : 'mcq', title, description, max_score: marks, partial_scoring: true },
  options: [...right, ...wrong].map((asset) => {
    // Found by its words, so a wrong answer must not repeat a right one. With 1 mark and two right
    // answers, Air and Warmth score 0.5 each and Salt 0.
    const answer = right.includes(asset);
    return { value: { type: 'text', asset }, answer, score: answer ? marks / right.length : 0 };
  }),
});

/**
 * The marks are 1, 1, 1, 2 and 10, which is the max_score of 15 given below. That has to be given,
 * as itemSets would reckon five times the first question's mark, 5. Adjust it when marks change.
 */
const QUESTIONS = [
  choice(
    'Which part of a plant is called its "kitchen"?',
    'Where a plant makes its food',
    1,
    ['Leaf'],
    ['Root', 'Stem'],
  ),
  choice('What do roots take from the soil?', '', 1, ['Water'], ['Light', 'Sugar']),
  choice('To sprout, a seed needs two of these', 'Half a mark for each', 1, ['Air', 'Warmth'], ['Salt']),
  choice('Which part becomes the fruit?', 'From flower to fruit', 2, ['Flower'], ['Thorn', 'Bark']),
  choice('Which gas do leaves give off by day?', 'Plants and the air', 10, ['Oxygen'], ['Smoke', 'Helium']),
];

/**
 * Three columns put the three options of a question in one row. The card comes first so that it
 * lies behind the words.
 */
const options = holding(
  { options: 'options', layout: 'table', cols: 3, marginX: 2, padX: 4, padY: 8 },
  card(WHOLE),
  text('', WHOLE, { model: 'option.value.asset', fontsize: 250 }),
);

/** A test to try the reports with: its questions have different marks, all but one a description, and come in order. */
export const leaves: WrittenLesson = {
  format: 'json',
  theme: themeOf('ask', [], {
    controller: {
      ...{ name: 'questions', type: 'items', id: 'questions' },
      ...inline(
        itemSets(
          { leaf: [QUESTIONS.length, QUESTIONS] },
          { max_score: 15, shuffle: false, showImmediateFeedback: false },
        ),
      ),
    },
    stage: [
      plainPage('#f2faf1'),
      stage(
        'ask',
        {},
        { iterate: 'questions', var: 'item' },
        heading('', { model: 'item.title', fontsize: 64 }),
        part('mcq', WHOLE, holding({ model: 'item' }, part('options', [12, 36, 76, 26], options))),
      ),
    ],
  }),
};
