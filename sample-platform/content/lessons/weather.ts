/*
 * Hands two picture questions to a question set plugin, which gets them as settings of the
 * lesson's one question stage.
 */
import { at, inline, loading, pictures, plainPage, plugin, stage, themeOf, WHOLE } from './parts';
import type { WrittenLesson } from './parts';

const SET = 'org.drovan.questionset';
/**
 * The theme loads this plugin and each question names it, with version 1.0 in both places.
 */
const UNIT = 'org.drovan.questionunit.picture';
const PICTURES = ['sun', 'cloud', 'rain'];

/**
 * `right` must be in PICTURES, or no option is correct. It also forms the id, as in `weather-sun`,
 * so two questions with the same answer would clash.
 */
const question = (title: string, right: string) => ({
  ...{ id: `weather-${right}`, type: 'picture', pluginId: UNIT, pluginVer: '1.0' },
  data: inline({
    question: { text: title },
    options: PICTURES.map((image) => ({
      ...{ text: image[0].toUpperCase() + image.slice(1), image },
      isCorrect: image === right,
    })),
  }),
  config: inline({ metadata: { title, max_score: 1 } }),
});

/** A question set whose units draw with the player's own elements. */
export const weather: WrittenLesson = {
  format: 'json',
  theme: themeOf('questions', [plugin(SET, '2.0'), plugin(UNIT, '1.0'), ...pictures(...PICTURES)], {
    stage: [
      plainPage('#e8f5fc'),
      stage(
        'questions',
        {},
        {
          ...loading(...PICTURES),
          [SET]: {
            ...{ ...at(WHOLE), id: 'set' },
            'org.drovan.question': [question('What warms the sea?', 'sun'), question('What fills our wells?', 'rain')],
          },
        },
      ),
    ],
  }),
};
